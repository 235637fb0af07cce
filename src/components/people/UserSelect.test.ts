/*
 * Checks how the select searches, names and remembers people. The fetcher is a mock that returns
 * both people unless a test queues other answers, and fake timeouts let a test step through the
 * typing delay. openSelect opens the list straight away, which already causes one request, so
 * later checks on the fetcher first reset or clear it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import type { UserRecord } from '@/api/system/user'
import { deferred } from '@/composables/testing'
import { useUserStore } from '@/stores/user'
import UserSelect from './UserSelect.vue'

type Answer = { records: UserRecord[] }

const fetcher = vi.fn<(query: object) => Promise<Answer>>()
const people: UserRecord[] = [
  { id: 4, nickname: '周明轩', roleNames: ['销售'] },
  { id: 5, nickname: '陈悦' },
]

async function openSelect(props: { value?: number; label?: string } = {}) {
  useUserStore().user = { id: 3, username: 'sales' }
  const wrapper = mount(UserSelect, { props: { fetcher, ...props }, attachTo: document.body })
  await wrapper.get('.ant-select').trigger('mousedown')
  await flushPromises()
  return wrapper
}

const options = () => [...document.querySelectorAll('.ant-select-item-option .person-name')]
const names = () => options().map((option) => option.textContent)

beforeEach(() => {
  localStorage.clear()
  // Only timeouts are faked; everything else keeps running on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  fetcher.mockReset().mockResolvedValue({ records: people })
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers()
})

test('asks once for what was typed, and a slow older answer changes nothing', async () => {
  const wrapper = await openSelect()
  expect(fetcher).toHaveBeenCalledExactlyOnceWith({ current: 1, size: 20, username: undefined })
  const slow = deferred<Answer>()
  fetcher
    .mockReset()
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce({ records: [people[1]!] })
  // Stops 1 ms short of the 300 ms delay. "c" never gets a request, because "ch" restarts the wait
  // at 299 ms.
  const type = async (text: string) => {
    await wrapper.get('input').setValue(text)
    vi.advanceTimersByTime(299)
  }
  await type('c')
  await type('ch')
  expect(fetcher).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  await type('chen')
  vi.advanceTimersByTime(1)
  expect(fetcher.mock.calls.map(([query]) => (query as { username: string }).username)).toEqual([
    'ch',
    'chen',
  ])
  await flushPromises()
  // The answer for "ch" comes after the one for "chen" and must not bring both people back.
  slow.resolve({ records: people })
  await flushPromises()
  expect(names()).toEqual(['陈悦'])
})

test('shows the given name until the person is known, and remembers who was picked', async () => {
  const wrapper = await openSelect({ value: 99, label: '王芳 13812345678' })
  expect(wrapper.text()).toContain('王芳')
  expect(wrapper.text()).not.toContain('138')
  // Person 99 is not among those fetched, so the given name is put in front; index 1 below is
  // therefore person 4.
  expect(names()).toEqual(['王芳', '周明轩', '陈悦'])
  options()[1]!.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await flushPromises()
  expect(wrapper.emitted('update:value')).toEqual([[4]])
  expect(localStorage.getItem('kesto_erp_people_recent:v1:platform%3A3:user')).toContain('"id":"4"')
  // Without a label, the name has to come from the person who was loaded before.
  await wrapper.setProps({ value: 4, label: undefined })
  expect(wrapper.text()).toContain('周明轩')
})

test('an empty scope says why and asks for nothing', async () => {
  await openSelect()
  // Forgets the request made on opening but keeps the answer.
  fetcher.mockClear()
  const [, recent, department] = document.querySelectorAll<HTMLInputElement>('.ant-segmented input')
  expect(department!.disabled).toBe(true)
  recent!.click()
  await flushPromises()
  expect(document.querySelector('[role=listbox]')!.textContent).toBe('暂无最近选择，请先从全部人员中选择')
  expect(fetcher).not.toHaveBeenCalled()
})

test('a typed name is looked for among all, whatever the closed list was filtered by', async () => {
  const view = await openSelect()
  // Leaves the list on the recent people, of whom there are none, before it is closed.
  document.querySelectorAll<HTMLInputElement>('.ant-segmented input')[1]!.click()
  await flushPromises()
  await view.get('input').trigger('keydown', { key: 'Escape', keyCode: 27, which: 27 })
  await flushPromises()
  await view.get('input').setValue('陈悦')
  // Tab chooses at once, without the timers being moved on. The fetcher returns both people
  // whatever is asked, so getting 5, the second one, shows that the typed name decides.
  await view.get('input').trigger('keydown', { key: 'Tab' })
  await flushPromises()
  expect(view.emitted('update:value')).toEqual([[5]])
})
