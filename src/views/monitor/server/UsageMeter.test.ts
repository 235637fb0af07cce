/*
 * Checks that the meter keeps its percentage within 0 and 100, and that its warning words start
 * exactly at 70 and 90.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import UsageMeter from './UsageMeter.vue'

test.each([
  [-3, '0.0%'],
  [69.9, '69.9%'],
  [70, '偏高70.0%'],
  [89.9, '偏高89.9%'],
  [90, '告警90.0%'],
  [105, '告警100.0%'],
])('%d percent read %s', (percent, text) => {
  const meter = mount(UsageMeter, { props: { label: 'CPU', percent } })
  expect(meter.text().replaceAll(' ', '')).toBe(`CPU${text}`)
})
