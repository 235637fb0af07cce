/*
 * Checks that `trimTexts` changes the form in place, nested lines included, and leaves passwords
 * and `ssid` as typed.
 */
import { expect, test } from 'vitest'
import { trimTexts } from './texts'

test('takes the blanks around texts, but not where they must fit exactly', () => {
  const point = { name: ' Hall ', ssid: ' Office ' }
  const form = { name: ' a b ', newPassword: ' x ', count: 1, wifiAccessPoints: [point] }
  trimTexts(form)
  expect(form).toEqual({
    name: 'a b',
    newPassword: ' x ',
    count: 1,
    wifiAccessPoints: [{ name: 'Hall', ssid: ' Office ' }],
  })
})
