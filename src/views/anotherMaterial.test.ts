/*
 * Runs one check on four line editors: choosing another material must clear the old price, set the
 * tax rate and take over the serial flag. Each editor is mounted with a single line, and the
 * choice is played by an event from its MaterialSelect.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { reactive, type Component } from 'vue'
import { apiClient } from '@/api/client'
import SalesContractLines from '@/components/crm/contract/SalesContractLines.vue'
import OrderChangeAdditions from '@/components/scm/order/detail/OrderChangeAdditions.vue'
import { testRouter } from '@/composables/testing'
import OpportunityFormLines from '@/views/crm/opportunity/OpportunityFormLines.vue'
import QuotationFormLines from '@/views/scm/quotation/QuotationFormLines.vue'

test.each<[string, Component, 'items' | 'lines']>([
  ['a contract', SalesContractLines, 'items'],
  ['an order that is changed', OrderChangeAdditions, 'lines'],
  ['an opportunity', OpportunityFormLines, 'items'],
  ['a quotation', QuotationFormLines, 'items'],
])(
  'another material in %s has neither the price of the last one nor parts of a piece',
  (_, component, name) => {
    // GET requests answer with an empty list, so mounting needs no server.
    vi.spyOn(apiClient, 'get').mockResolvedValue([])
    // The old rate of 6 differs from the 13 expected later, so a rate that is merely kept would
    // fail the test.
    const line = reactive({ key: '1', materialId: 7, materialLabel: 'M7', price: 5, taxRate: 6, qty: 1 })
    // The name of the prop also decides the currency: the editor that takes lines is given one,
    // those that take items are not.
    const props = { [name]: [line], ...(name === 'lines' && { currency: 'CNY' }) }
    const lines = mount(component, { props, global: { plugins: [testRouter()] } })
    lines
      .getComponent({ name: 'MaterialSelect' })
      .vm.$emit('select', { id: 8, label: 'M8', serialEnabled: 1 })
    expect(line).toMatchObject({ price: null, taxRate: 13, serialEnabled: 1 })
    // Compares identity: the quantity input must hold the very line that the choice changed, not a
    // copy with the old serial flag.
    expect(lines.getComponent({ name: 'QtyInput' }).props('line')).toBe(line)
  },
)
