/*
 * Checks that detail text without a readable list gives no entries and that equal entries get
 * distinct ids.
 */
import { expect, it } from 'vitest'
import { detailsOf } from './commission'

it.each([null, '', '{broken', '{"rate":1}'])('finds no details in %j', (detail) => {
  expect(detailsOf({ detail })).toEqual([])
})

it('keys the details by their position', () => {
  expect(detailsOf({ detail: '[{"rate":1},{"rate":1}]' }).map(({ id }) => id)).toEqual([0, 1])
})
