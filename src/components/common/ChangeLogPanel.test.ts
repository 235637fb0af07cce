/*
 * Follows the change log from a record without an id, through one full page, to a second page.
 * Setting `bizId` is what starts the first request, and the mocked totals decide whether a pager
 * appears.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as api from '@/api/system/file'
import { testRouter } from '@/composables/testing'
import ChangeLogPanel from './ChangeLogPanel.vue'

const change = (id: number, oldValue: string | null, newValue: string | null): api.ChangeLogEntry => ({
  id,
  createTime: '2025-03-01 09:00:00',
  createByName: '林晓彤',
  fieldName: 'price',
  fieldLabel: null,
  oldValue,
  newValue,
})

test('shows what changed, twenty entries a page', async () => {
  // An old value of '' adds no text, while null reads （空）. Markup in a value must come out as
  // plain text, and the missing label gives way to the field name.
  const list = vi
    .spyOn(api, 'listChangeLog')
    .mockResolvedValue({ records: [change(1, '', '5'), change(2, null, '<i>6</i>')], total: 20 })
  const panel = mount(ChangeLogPanel, {
    props: { bizType: 'scm_sales', bizId: undefined as number | undefined },
    global: { plugins: [testRouter()] },
  })
  await flushPromises()
  expect(list).not.toHaveBeenCalled()

  await panel.setProps({ bizId: 7 })
  await flushPromises()
  expect(panel.findAll('.change').map((cell) => cell.text())).toEqual(['5', '（空）<i>6</i>'])
  expect(panel.text()).toContain('price')
  expect(panel.find('.pager').exists()).toBe(false)

  // At twenty entries a page, a total of 20 fits on one and needs no pager, while 21 leaves one
  // entry for page 2.
  list.mockResolvedValue({ records: [change(3, '5', null)], total: 21 })
  await panel.setProps({ bizId: 8 })
  await flushPromises()
  await panel.get('[title="2"]').trigger('click')
  await flushPromises()
  expect(list).toHaveBeenLastCalledWith({ bizType: 'scm_sales', bizId: 8, current: 2, size: 20 })
})
