/*
 * Checks which redirect targets are kept and which fall back to "/".
 */
import { expect, it } from 'vitest'
import { inAppPath } from './inAppPath'

it.each([
  ['/fin/voucher?id=3#lines', '/fin/voucher?id=3#lines'],
  ['/', '/'],
  [undefined, '/'],
  [null, '/'],
  [['/a', '/b'], '/'],
  ['fin/voucher', '/'],
  ['https://example.com/', '/'],
  ['javascript:alert(1)', '/'],
  ['//example.com', '/'],
  ['/\\example.com', '/'],
  ['/\t/example.com', '/'],
  ['/\n\\example.com', '/'],
])('%j leads to %s', (target, path) => {
  expect(inAppPath(target)).toBe(path)
  // The URL parser drops tabs and line breaks as a browser does, so a path that slipped through
  // would show a foreign origin.
  expect(new URL(inAppPath(target), 'https://client.test').origin).toBe('https://client.test')
})
