/*
 * Checks the table that shows a form's data: rows follow the field list if there is one, otherwise
 * the keys of the data.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import type { ProcessFormField } from '@/api/workflow/model'
import FormView from './FormView.vue'

const field = (key: string, label: string, type: ProcessFormField['type'] = 'INPUT') => ({
  field: key,
  label,
  type,
})

const rowsOf = (props: InstanceType<typeof FormView>['$props']) =>
  mount(FormView, { props })
    .findAll('tr')
    .map((row) => row.findAll('th, td').map((cell) => cell.text()))

test('shows the fields in their order, whatever they hold', () => {
  const fields = [
    field('days', '天数', 'NUMBER'),
    field('reason', '事由', 'TEXTAREA'),
    field('city', '城市'),
    field('constructor', '施工方'),
    field('tags', '标签'),
  ]
  // `0` must not pass for empty, while `''` and a missing key become `-`. An inherited
  // `constructor` doesn't count as a value, and `hidden` has no field and so no row.
  const data = { reason: '<b>验收</b>\n培训', city: '', days: 0, tags: ['甲'], hidden: 1 }
  expect(rowsOf({ fields, data })).toEqual([
    ['天数', '0'],
    ['事由', '<b>验收</b>\n培训'],
    ['城市', '-'],
    ['施工方', '-'],
    ['标签', '["甲"]'],
  ])
})

test('shows the values by their keys when there are no fields, and says so when there is nothing', () => {
  expect(rowsOf({ data: { days: 3 } })).toEqual([['days', '3']])
  expect(mount(FormView).text()).toContain('无表单数据')
})
