/*
 * Checks how typed and bound texts become dates in UTC+08:00 while the browser stands in another
 * zone. The first tests call the parser and the reader of bound values directly. The last ones
 * mount the pickers, to see that the calendar, the emitted value and the accessible name follow.
 */
import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import ZonedDatePicker from './ZonedDatePicker'
import { dateOfText, zonedPickerConfig } from './zonedPickers'
import ZonedRangePicker from './ZonedRangePicker'

beforeEach(() => {
  // The faked moment is 23:30 on 30 April in New York but 11:30 on 1 May in UTC+08:00, so a date
  // taken in the browser's zone shows up as the wrong day.
  vi.stubEnv('TZ', 'America/New_York')
  // Only Date is faked; timers stay real, so the mounted pickers can still update.
  vi.useFakeTimers({ now: new Date('2024-05-01T03:30:00Z'), toFake: ['Date'] })
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

const full = 'YYYY-MM-DD HH:mm:ss'

describe('what the user types', () => {
  // The second row fails its first format and matches the next one. The week text skips the strict
  // loop, is read by the kit and then moved to UTC+08:00 with its clock time unchanged.
  it.each([
    ['2024-03-10', ['YYYY-MM-DD'], '2024-03-10 00:00:00'],
    ['2024/3/9', ['YYYY-MM-DD', 'YYYY/M/D'], '2024-03-09 00:00:00'],
    ['2024-18周', ['gggg-wo'], '2024-04-29 00:00:00'],
    ['2024-3', ['YYYY-MM-DD'], undefined],
    ['soon', ['YYYY-MM-DD'], undefined],
  ])('%s with %j is %s', (text, formats, shown) => {
    expect(zonedPickerConfig.locale.parse('zh_CN', text, formats)?.format(full)).toBe(shown)
  })

  it('gets the month names of the language', () => {
    const date = zonedPickerConfig.locale.parse('zh_CN', '2024-05-01', ['YYYY-MM-DD'])
    expect(date?.format('MMM')).toBe('5月')
    expect(zonedPickerConfig.locale.parse('en_US', '2024-05-01', ['YYYY-MM-DD'])?.format('MMM')).toBe('May')
  })
})

it.each([
  ['2024-05-01', 'YYYY-MM-DD', '2024-05-01 00:00:00'],
  ['2024-05-01 08:15:00', 'YYYY-MM-DD', '2024-05-01 08:15:00'],
  ['2024-05-01 08:15:00', 'YYYY-MM-DDTHH:mm:ss', '2024-05-01 08:15:00'],
  ['2024-05-01T08:15:00+08:00', 'YYYY-MM-DDTHH:mm:ssZ', '2024-05-01 08:15:00'],
  ['202405', 'YYYY-MM', '2024-05-01 00:00:00'],
  ['2024-05-01', undefined, '2024-05-01 00:00:00'],
  ['08:30:00', 'HH:mm', expect.stringMatching(/ 08:30:00$/)],
  ['', 'YYYY-MM-DD', undefined],
])('a page can bind %s with the value format %s', (text, valueFormat, shown) => {
  // toEqual, because toBe would not apply the pattern that one row expects in place of a text.
  expect(dateOfText(text, valueFormat)?.format(full)).toEqual(shown)
})

it('marks the day of UTC+08:00 as today and answers in the value format', async () => {
  const choose = vi.fn()
  const picker = mount(ZonedDatePicker, {
    props: {
      open: true,
      value: '2024-05-02 00:00:00',
      valueFormat: 'YYYY-MM-DDTHH:mm:ssZ',
      'onUpdate:value': choose,
    },
    attachTo: document.body,
  })
  await nextTick()
  expect(picker.find('input').element.value).toBe('2024-05-02')
  const today = document.querySelector<HTMLElement>('.ant-picker-cell-today')
  expect(today?.title).toBe('2024-05-01')
  vi.setSystemTime(new Date('2024-05-01T03:30:01Z')) // Vue drops clicks of the very moment of mounting.
  today?.click()
  await nextTick()
  expect(choose).toHaveBeenCalledWith('2024-05-01T00:00:00+08:00')
  picker.unmount()
})

it('a range tells what its two dates are about', () => {
  const picker = mount(ZonedRangePicker, { attrs: { 'aria-label': '入库日期' } })
  expect(picker.get('[role=group]').attributes('aria-label')).toBe('入库日期')
})
