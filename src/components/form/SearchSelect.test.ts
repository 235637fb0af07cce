/*
 * Tests the searching select against a mocked find, whose answers can be delayed or made to fail.
 * Opening it asks with an empty text, and typing asks again only after a pause, which fake timers
 * step through. The tests then compare what was asked, what the list offers, which name the field
 * shows and what the page is told.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import type { Component, Plugin } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { deferred, testRouter } from '@/composables/testing'
import SearchSelect from './SearchSelect.vue'

const first = { id: 1, name: '杭州云栖' }
const second = { id: 2, name: '南京安居' }
type Row = typeof first

const find = vi.fn<(text: string) => Promise<Row[]>>()

/**
 * Focuses, then presses, and lets the promises settle in between. When it returns, the first
 * search has already been made, so tests that care about that answer must set up the mock
 * beforehand.
 */
async function openSelect(props: Record<string, unknown> = {}, plugins: Plugin[] = []) {
  const select = mount(SearchSelect as Component, {
    props: { find, optionLabel: (row: Row) => row.name, ...props },
    global: { plugins },
    attachTo: document.body,
  })
  select.get('input').element.focus()
  await flushPromises()
  await select.get('.ant-select').trigger('mousedown')
  await flushPromises()
  return {
    select,
    shown: () => select.get('.ant-select-content').text(),
    enter: () => select.get('input').trigger('keydown', { key: 'Enter', which: 13 }),
    // 300 ms is just enough for the search to start; a test passes 299 to stop right before it.
    async type(text: string, wait = 300) {
      await select.get('input').setValue(text)
      vi.advanceTimersByTime(wait)
      await flushPromises()
    },
  }
}

const options = () => [...document.querySelectorAll<HTMLElement>('.ant-select-item-option')]
const offered = () => options().map((option) => option.textContent)
async function click(element: HTMLElement | null | undefined) {
  element!.click()
  await flushPromises()
}

beforeEach(() => {
  // Only the timeouts are faked. The returned function runs after each test and brings the real
  // ones back.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  find.mockReset().mockResolvedValue([first, second])
  return () => vi.useRealTimers()
})

const chosenIn = (select: VueWrapper) => select.emitted('update:value')!.map(([value]) => value)

test('asks once for what was typed, and a slow older answer changes nothing', async () => {
  const { type } = await openSelect()
  expect(find.mock.calls).toEqual([['']])
  const slow = deferred<Row[]>()
  find.mockReset().mockReturnValueOnce(slow.promise).mockResolvedValueOnce([second])

  // The a is replaced after 299 ms and never asked for. The answer for ab arrives after the one
  // for abc and must not push out its matches.
  await type('a', 299)
  await type('ab')
  await type('abc')
  expect(find.mock.calls).toEqual([['ab'], ['abc']])
  slow.resolve([first])
  await flushPromises()
  expect(offered()).toEqual(['南京安居'])
})

test('Enter takes the first match, but nothing before the matches are there', async () => {
  const { select, enter, type } = await openSelect({ value: 42, label: '旧客户' })
  find.mockResolvedValue([second, first])
  // The list of the opening still belongs to the old text at this moment, so Enter must not choose
  // from it. Once the new answer is there, its first match is record 2.
  await type('南京', 299)
  await enter()
  expect(select.emitted('update:value')).toBeUndefined()

  await type('南京市')
  await enter()
  expect(chosenIn(select)).toEqual([2])
  expect(select.emitted('select')).toEqual([[second]])
})

test('names the chosen record whatever the list holds, and clearing chooses none', async () => {
  const { select, type, shown } = await openSelect({ value: 42, label: '旧客户', allowClear: true })
  expect(shown()).toBe('旧客户')
  await select.setProps({ label: undefined })
  expect(shown()).toBe('已停用或已删除')

  await click(options()[0])
  find.mockResolvedValue([second])
  // The page now passes an outdated label for record 1, and the list no longer holds that record.
  // The name remembered from the pick has to win.
  await select.setProps({ value: 1, label: '旧客户' })
  await type('x')
  await type('')
  expect(shown()).toBe('杭州云栖')

  await select.get('.ant-select-clear').trigger('mousedown')
  expect(chosenIn(select)).toEqual([1, null])
  // Clearing reports null as the value but no chosen record, so the count stays at the one pick.
  expect(select.emitted('select')).toHaveLength(1)
})

test('a value that the page cannot name is looked up at once', async () => {
  const select = mount(SearchSelect as Component, {
    props: { find, optionLabel: (row: Row) => row.name, value: 2 },
  })
  expect(select.text()).toBe('')
  await flushPromises()
  expect(select.text()).toBe('南京安居')
})

test('several values keep their own names when one of them goes', async () => {
  const { select, shown } = await openSelect({ multiple: true, value: [7, 8], label: ['七', '八'] })
  await click(options()[1])
  expect(chosenIn(select)).toEqual([[7, 8, 2]])
  // The labels still read 七, 八 while the values are now 8 and 2. Matching them by position would
  // call 8 by the name of 7.
  await select.setProps({ value: [8, 2] })
  expect(shown().replace(/\s/g, '')).toBe('八南京安居')
})

test('a failed search offers another try in place of the old matches', async () => {
  const { type } = await openSelect()
  // Only the first search fails. The second try has to use the same text again, not the empty one.
  find.mockRejectedValueOnce(new Error()).mockResolvedValue([second])
  await type('南')
  expect(offered()).toEqual([])
  expect(document.querySelector('.search-status')!.textContent).toContain('加载失败')
  await click(document.querySelector<HTMLElement>('.search-status button'))
  expect(find).toHaveBeenLastCalledWith('南')
  expect(offered()).toEqual(['南京安居'])
})

test('an answer for another scope is not offered', async () => {
  const slow = deferred<Row[]>()
  find.mockReturnValueOnce(slow.promise)
  const { select } = await openSelect({ scope: 'customer' })
  // The scope changes while the first answer is still on its way, so the customer found for the
  // old scope must not appear among the suppliers.
  await select.setProps({ scope: 'supplier' })
  slow.resolve([first])
  await flushPromises()
  expect(offered()).toEqual([])
})

test('an empty list tells a search without matches from records that nobody has made yet', async () => {
  find.mockResolvedValue([])
  const { type } = await openSelect({ madeOn: '/customer' }, [testRouter()])
  const status = () => document.querySelector('.search-status')!.textContent
  expect(status()).toBe('还没有可选的记录请先在「采购订单」中新增')
  // The same empty answer reads differently now, because something was typed.
  await type('南京')
  expect(status()).toBe('没有匹配的记录')
})
