/*
 * Mounts selects over one list of options and reads from the page what each of them offers and
 * shows as chosen. The tests go through `offered`, which mounts a select, opens it, reads the
 * labels and unmounts it again, so that a later call finds no options left over from an earlier
 * one. `SELECTS` puts three kinds of select through the same expectations; the tree select has a
 * test of its own.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, type Component } from 'vue'
import { expect, test } from 'vitest'
import ListSelect from '@/components/form/ListSelect'
import RecordSelect from '@/components/form/RecordSelect.vue'
import SearchSelect from '@/components/form/SearchSelect.vue'
import TreeListSelect from '@/components/form/TreeListSelect'
import { offerAll } from './useOffer'

const options = [
  { value: 1, label: '原料仓', status: 0 },
  { value: 2, label: '成品仓', status: 1 },
  { value: 3, label: '线边仓', status: 0 },
]
const records = options.map(({ value: id, ...rest }) => ({ id, ...rest }))

const SELECTS: [string, Component, object][] = [
  ['a-select', ListSelect, { options }],
  ['record-select', RecordSelect, { options }],
  [
    'search-select',
    SearchSelect as Component,
    { find: () => Promise.resolve(records), optionLabel: ({ label }: { label: string }) => label },
  ],
]

const Filters = defineComponent({
  setup(_, { slots }) {
    // Provided from a parent, because `inject` looks in the ancestors of the select.
    offerAll()
    return () => slots.default?.()
  },
})

async function offered(select: Component, props: object, inFilter = false) {
  // Focus needs an attached element, and the options are looked up in the whole document.
  const page = mount(() => (inFilter ? h(Filters, () => h(select, props)) : h(select, props)), {
    attachTo: document.body,
  })
  page.get('input').element.focus()
  await flushPromises()
  await page.get('.ant-select').trigger('mousedown')
  await flushPromises()
  const shown = [
    ...document.querySelectorAll('.ant-select-item-option, .ant-select-tree-treenode:not([aria-hidden])'),
  ]
  const labels = shown.map(({ textContent }) => textContent)
  const chosen = page.get('.ant-select-content').text()
  page.unmount()
  return { labels, chosen }
}

test.each(SELECTS)(
  '%s: a form offers what is on and what it has; a filter offers all',
  async (_, select, props) => {
    expect((await offered(select, props)).labels).toEqual(['成品仓'])
    // Value 3 is off but chosen, so it follows what is on; value 1 is off and not chosen, so it
    // stays out.
    expect(await offered(select, { ...props, value: 3 })).toEqual({
      labels: ['成品仓', '线边仓（停用）'],
      chosen: '线边仓（停用）',
    })
    // What is on comes first, so the second option leads and the other two keep their order.
    expect((await offered(select, props, true)).labels).toEqual([
      '成品仓',
      '原料仓（停用）',
      '线边仓（停用）',
    ])
  },
)

test('a closed department heads its open branches, but can only be searched for', async () => {
  const treeData = [{ value: 1, label: '销售部', status: 0, children: [{ value: 2, label: '华东组' }] }]
  const props = { treeData, treeDefaultExpandAll: true }
  // The child has no status and counts as on, which keeps its parent as a heading.
  expect((await offered(TreeListSelect, props)).labels).toEqual(['销售部（停用）', '华东组'])
})
