/*
 * Mounts the list with two records under a pager of ten a page, and checks when paging is offered
 * and which page its next button asks for.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import MobileRecordList from './MobileRecordList.vue'

// Ten records fill one page; the eleventh needs a second.
test.each([
  [10, false],
  [11, true],
])('%i records in all: a pager %s', async (total, hasPager) => {
  const list = mount(MobileRecordList<{ id: number }>, {
    props: { dataSource: [{ id: 1 }, { id: 2 }], pagination: { current: 1, pageSize: 10, total } },
    slots: { default: '<b>{{ params.record.id }}</b>' },
  })
  expect(list.findAll('li b').map((card) => card.text())).toEqual(['1', '2'])
  const next = list.find('.ant-pagination-next')
  expect(next.exists()).toBe(hasPager)
  if (!hasPager) return
  await next.trigger('click')
  expect(list.emitted('change')).toEqual([[{ current: 2, pageSize: 10 }]])
})
