/*
 * Types texts into the date, time, period and range pickers within a form drawer and compares what
 * the field shows, what the model holds and what is sent. Each test opens a form with one picker,
 * types into it and then submits. The first table holds texts that are taken, the second those
 * that are refused with a reason, and the last test replaces a refused text from outside. The
 * clock is fixed, because texts without a year are completed from today.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { FormItem } from 'antdv-next'
import { defineComponent, h, type Component } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import PeriodPicker from '@/components/fin/PeriodPicker.vue'
import { useFormDrawer } from '@/composables/useFormDrawer'
import { isFutureDay, withUsualTime, zonedDate } from '@/utils/date'
import CheckedForm from './CheckedForm'
import QuickDatePicker from './QuickDatePicker.vue'
import WeekPicker from './WeekPicker.vue'
import ZonedDatePicker from './ZonedDatePicker'
import ZonedRangePicker from './ZonedRangePicker'
import ZonedTimePicker from './ZonedTimePicker'

// At this moment it is still the 27th in UTC, but the tables expect the 28th at 01:00 as now. A
// picker that took its day from UTC would fail. Only Date is faked, so timers and promises run as
// usual.
beforeEach(() => vi.useFakeTimers({ now: new Date('2026-12-27T17:00:00Z'), toFake: ['Date'] }))
afterEach(() => vi.useRealTimers())

/**
 * Each name stands for a component and the props it gets. The satisfies clause checks the shape
 * but keeps the keys, so a misspelt name in the tables below is a type error.
 */
const pickers = {
  date: [ZonedDatePicker],
  'past date': [ZonedDatePicker, { disabledDate: isFutureDay }],
  'coming date': [ZonedDatePicker, { minDate: zonedDate('2026-12-28') }],
  'delivery date': [ZonedDatePicker, { ahead: true }],
  'needed date': [ZonedDatePicker, { allowClear: false }],
  moment: [
    ZonedDatePicker,
    { showTime: true, format: 'YYYY-MM-DD HH:mm', valueFormat: 'YYYY-MM-DD HH:mm:ss' },
  ],
  appointment: [ZonedDatePicker, { showTime: withUsualTime('09:00:00'), valueFormat: 'YYYY-MM-DD HH:mm:ss' }],
  month: [ZonedDatePicker, { picker: 'month', valueFormat: 'YYYY-MM' }],
  time: [ZonedTimePicker, { format: 'HH:mm', valueFormat: 'HH:mm' }],
  period: [PeriodPicker],
  week: [WeekPicker],
  'quick date': [QuickDatePicker],
  range: [ZonedRangePicker],
  'open range': [ZonedRangePicker, { allowEmpty: [true, true] }],
} satisfies Record<string, [Component, object?]>
type Name = keyof typeof pickers

/** A form with one picker, which sends its values. */
async function openForm(name: Name, value: unknown) {
  // The wider type makes the props optional; entries that hold just a component leave them
  // undefined, and spreading that adds nothing.
  const [picker, props]: [Component, object?] = pickers[name]
  const create = vi.fn(async (_payload: object) => 1)
  const changed = vi.fn()
  let drawer!: ReturnType<typeof useFormDrawer<{ value: unknown }>>
  const page = mount(
    defineComponent({
      setup() {
        // The value under test enters as the empty form, so it is there before anything is typed.
        drawer = useFormDrawer({ about: null, emptyForm: () => ({ value }), create })
        return () =>
          h(CheckedForm, { ref: drawer.formRef as never, model: drawer.form.value }, () =>
            h(FormItem, { name: 'value' }, () =>
              h(picker, {
                ...props,
                value: drawer.form.value.value,
                'onUpdate:value': (given: unknown) => (drawer.form.value.value = given),
                onChange: changed,
              }),
            ),
          )
      },
    }),
    { attachTo: document.body },
  )
  await drawer.openCreate()
  return {
    page,
    drawer,
    changed,
    // A range has two inputs, so the texts are always compared as a list.
    fields: () => page.findAll('input').map(({ element }) => element.value),
    /** Leaves each text by Tab. */
    async type(...texts: string[]) {
      // The inputs are looked up anew at each step, as a render in between may have replaced them.
      // Fewer texts than inputs leave the rest alone: one text for a range is typed into its start
      // only.
      for (const [at, text] of texts.entries()) {
        page.findAll('input')[at]!.element.focus()
        await flushPromises()
        await page.findAll('input')[at]!.setValue(text)
        await page.findAll('input')[at]!.trigger('keydown', { key: 'Tab' })
      }
      ;(document.activeElement as HTMLElement).blur()
      await flushPromises()
    },
    // Gives undefined when create was never called. That tells a form that was held back from one
    // that sent null for a cleared field.
    async sent() {
      await drawer.submit()
      return (create.mock.lastCall?.[0] as { value: unknown } | undefined)?.value
    },
    reason: () => page.find('.ant-form-item-explain-error').text(),
  }
}

const march = ['2026-03-01', '2026-03-31']
const may = ['2026-05-01', '2026-05-31']

// A missing year depends on the picker. On 2026-12-28 a plain 1/5 becomes 2027-01-05, 5/1 stays in
// 2026 where coming days are disabled, and 12/1 moves to 2027 with ahead. The ends of a range are
// read together: 12/20 and 1/10 give 2026-12-20 to 2027-01-10. A day typed without a time keeps
// the time chosen before, 14:30, or else takes the usual 09:00.
test.each<[name: Name, before: unknown, texts: string[], shown: string[], sent: unknown]>([
  ['date', '2026-12-01', ['2026-1-5'], ['2026-01-05'], '2026-01-05'],
  ['date', '2026-12-01', [''], [''], null],
  ['moment', null, ['1/5 8:30:59'], ['2027-01-05 08:30'], '2027-01-05 08:30:00'],
  ['moment', null, ['1/5'], ['2027-01-05 00:00'], '2027-01-05 00:00:00'],
  ['appointment', null, ['1/5'], ['2027-01-05 09:00:00'], '2027-01-05 09:00:00'],
  ['appointment', '2026-12-01 14:30:00', ['1/5'], ['2027-01-05 14:30:00'], '2027-01-05 14:30:00'],
  ['month', null, ['202601'], ['2026-01'], '2026-01'],
  ['time', '08:30', ['930'], ['09:30'], '09:30'],
  ['period', 202612, ['2026年1月'], ['2026-01'], 202601],
  ['week', '2026-12-01', ['1/5'], ['2027-01-05'], '2027-01-05'],
  ['quick date', '2026-12-01', ['２０２６／１／５'], ['2026-01-05'], '2026-01-05'],
  ['range', null, ['2026-3-1', '3/31'], march, march],
  ['range', march, ['5/1'], may, may],
  ['range', null, ['1/1', '12/31'], ['2026-01-01', '2026-12-31'], ['2026-01-01', '2026-12-31']],
  ['range', null, ['12/20', '1/10'], ['2026-12-20', '2027-01-10'], ['2026-12-20', '2027-01-10']],
  ['past date', null, ['5/1'], ['2026-05-01'], '2026-05-01'],
  ['delivery date', null, ['12/1'], ['2027-12-01'], '2027-12-01'],
  ['range', march, ['', ''], ['', ''], null],
  ['open range', null, ['3/1'], ['2026-03-01', ''], ['2026-03-01', null]],
])('%s %j, %j typed: the field shows %j, %j is sent', async (name, before, texts, shown, sent) => {
  const form = await openForm(name, before)
  await form.type(...texts)
  expect(form.fields()).toEqual(shown)
  expect(form.drawer.form.value.value).toEqual(sent)
  // Typing both ends of a range may report one change at most, not one for each end.
  expect(form.changed.mock.calls.length).toBeLessThan(2)
  expect(await form.sent()).toEqual(sent)
})

// An end that could be read is still written out in full, as 3/1 becomes 2026-03-01, though the
// range as a whole is refused. Clearing one end is refused too, while clearing both, in the table
// above, sends null.
test.each<[name: Name, before: unknown, texts: string[], shown: string[], reason: string]>([
  ['date', '2026-12-01', ['05/01/2026'], ['05/01/2026'], '请写成 2026-12-28'],
  ['needed date', '2026-12-01', [''], [''], '不能为空'],
  ['past date', null, ['2027-1-5'], ['2027-1-5'], '不能晚于 2026-12-28'],
  ['coming date', null, ['12/1'], ['12/1'], '不能早于 2026-12-28'],
  ['time', '08:30', ['25:00'], ['25:00'], '请写成 01:00'],
  ['range', null, ['3/1'], ['2026-03-01', ''], '请选择结束日期'],
  ['range', march, [''], ['', '2026-03-31'], '请选择开始日期'],
  ['range', march, ['3/9', '3/1'], ['2026-03-09', '2026-03-01'], '结束不能早于开始'],
])('%s %j, %j typed: %j stays with "%s"', async (name, before, texts, shown, reason) => {
  const form = await openForm(name, before)
  await form.type(...texts)
  expect(form.fields()).toEqual(shown)
  // Undefined means that create was not called at all.
  expect(await form.sent()).toBeUndefined()
  expect(form.reason()).toBe(reason)

  // Escape gives up the refused text, after which the form sends the value from before, also where
  // that is null.
  const [field] = form.page.findAll('input')
  field!.element.focus()
  await field!.trigger('keydown', { key: 'Escape' })
  expect(await form.sent()).toEqual(before)
})

test.each<[by: string, replace: (form: Awaited<ReturnType<typeof openForm>>) => unknown]>([
  ['a reset of the filters', ({ page }) => page.get('form').element.dispatchEvent(new Event('reset'))],
  ['another date from the page', ({ drawer }) => (drawer.form.value.value = '2026-12-02')],
])('%s takes the place of what could not be read', async (_by, replace) => {
  const form = await openForm('date', '2026-12-01')
  await form.type('soon')
  expect(form.fields()).toEqual(['soon'])
  replace(form)
  await flushPromises()
  // Compared with the model as it is now, so the same check serves the reset and the new date.
  expect(form.fields()).toEqual([form.drawer.form.value.value])
  expect(await form.sent()).toBe(form.fields()[0])
})
