/*
 * Checks which messages `parseAppUpdateReady` accepts as a version and which it answers with null.
 */
import { expect, it } from 'vitest'
import { parseAppUpdateReady } from './appShell'

const announce = (versionName: unknown, versionCode: unknown) =>
  `tavora:app-update-ready:${JSON.stringify({ versionName, versionCode, extra: 1 })}`

it('reads the version of the installed app', () => {
  expect(parseAppUpdateReady(announce('2.5.57', 257))).toEqual({ versionName: '2.5.57', versionCode: 257 })
})

// 65 characters and 2 ** 31 are each one past the limit. Trailing spaces are valid JSON, so only
// the length rejects that message.
it.each([
  announce('.5', 1),
  announce('1'.repeat(65), 1),
  announce('1.0', 0),
  announce('1.0', 2 ** 31),
  announce('1.0', '1'),
  `${announce('1.0', 1)}${' '.repeat(300)}`,
  'tavora:app-update-ready:null',
  'tavora:wifi-ready:1',
  7,
])('finds none in %s', (text) => {
  expect(parseAppUpdateReady(text)).toBeNull()
})
