/*
 * Only undefined, null and white space turn into a dash; 0 is a value and stays.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import DetailItem from './DetailItem'

test.each([
  [undefined, '-'],
  [null, '-'],
  [' ', '-'],
  [0, '0'],
  ['A-1', 'A-1'],
])('a detail shows %j as %s', (value, shown) => {
  expect(
    mount(DetailItem, { props: { label: 'Spec', value } })
      .get('dd')
      .text(),
  ).toBe(shown)
})
