/*
 * Drives the partner select as a user would: open it, type, press Enter or click, then look at the
 * requests, the options in the document body and the emitted events. The API is mocked and
 * timeouts are faked, so a test decides when a search goes out and in which order answers arrive.
 * Each test begins with openSelect, whose type helper moves the clock.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { listPartnerOptions, type PartnerOption } from '@/api/scm/partner'
import { deferred } from '@/composables/testing'
import PartnerSelect from './PartnerSelect.vue'

vi.mock('@/api/scm/partner')

const partner = (id: number, name: string): PartnerOption => {
  return { id, code: `C000${id}`, name, level: 'VIP', contact: '钱莹', phone: null, address: null }
}
const first = partner(1, '杭州云栖暖通设备有限公司')
const second = partner(2, '南京安居智能家居有限公司')

const request = vi.mocked(listPartnerOptions)

async function openSelect(props: { value?: number; label?: string } = {}) {
  const select = mount(PartnerSelect, { props: { type: 'customer', ...props }, attachTo: document.body })
  const input = select.get('input')
  await input.trigger('focusin')
  await select.get('.ant-select').trigger('mousedown')
  await flushPromises()
  // The default wait of 299 ms stops just short of the 300 ms after which a search is sent.
  const type = async (text: string, wait = 299) => {
    await input.setValue(text)
    vi.advanceTimersByTime(wait)
    await flushPromises()
  }
  return { select, input, type }
}

const offered = () =>
  [...document.querySelectorAll('.ant-select-item-option')].map((option) => option.textContent)
const clickOn = async (name: string) => {
  const options = [...document.querySelectorAll('.ant-select-item-option')]
  options
    .find((option) => option.textContent.includes(name))!
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await flushPromises()
}

// Only the timeouts are faked, so flushPromises still works. The returned function runs after each
// test and restores them.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  request.mockReset().mockResolvedValue([first, second])
  return () => vi.useRealTimers()
})

test('asks once for what was typed, and a slow older answer changes nothing', async () => {
  const { type } = await openSelect()
  expect(request.mock.calls).toEqual([['customer', '']])
  const slow = deferred<PartnerOption[]>()
  // The search for "ab" hangs until the test resolves it, while "abc" is answered at once.
  request.mockReset().mockReturnValueOnce(slow.promise).mockResolvedValueOnce([second])

  await type('a')
  // Typing again restarts the wait, so "a" is not asked for.
  await type('ab', 300)
  await type('abc', 300)
  expect(request.mock.calls).toEqual([
    ['customer', 'ab'],
    ['customer', 'abc'],
  ])
  slow.resolve([first])
  await flushPromises()
  expect(offered()).toEqual(['C0002 南京安居智能家居有限公司'])
})

test('Enter takes the first match, but nothing before the matches are there', async () => {
  const { select, input, type } = await openSelect({ value: 42, label: 'C0042 旧客户' })
  const enter = () => input.trigger('keydown', { key: 'Enter', which: 13 })
  request.mockResolvedValue([second, first])
  await type('南京')
  await enter()
  expect(select.emitted('update:value')).toBeUndefined()

  await type('南京市', 300)
  // The present choice, 42, heads the list without being a match, so Enter must pass it over and
  // take partner 2.
  expect(offered()[0]).toBe('C0042 旧客户')
  await enter()
  expect(select.emitted('update:value')).toEqual([[2]])
  expect(select.emitted('select')).toEqual([[second]])
})

test('names the chosen partner whatever the list holds', async () => {
  const { select, type } = await openSelect({ value: 42, label: 'C0042 旧客户' })
  const shown = () => select.get('.ant-select-content').text()
  expect(shown()).toBe('C0042 旧客户')
  await select.setProps({ label: undefined })
  expect(shown()).toBe('42')

  // The click teaches the select the name of partner 1. Later neither a list without that partner
  // nor the outdated label may replace it.
  await clickOn('杭州')
  request.mockResolvedValue([second])
  await select.setProps({ value: 1, label: 'C0042 旧客户' })
  await type('x', 300)
  await type('', 300)
  expect(shown()).toBe('C0001 杭州云栖暖通设备有限公司')
})

test('a failed search keeps the list, and clearing chooses nobody', async () => {
  const { select, type } = await openSelect({ value: 1 })
  request.mockRejectedValue(new Error())
  await type('x', 300)
  expect(offered()).toHaveLength(2)
  await select.setProps({ allowClear: true } as object)
  await select.get('.ant-select-clear').trigger('mousedown')
  // Clearing emits null as the value, but no select event, since there is no partner to hand over.
  expect(select.emitted('update:value')).toEqual([[null]])
  expect(select.emitted('select')).toBeUndefined()
})
