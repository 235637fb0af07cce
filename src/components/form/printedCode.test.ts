/*
 * Checks that an EAN code stays whole, one with a leading zero loses it, UPC-E shrinks to eight
 * digits, and other formats stay untouched.
 */
import { expect, it } from 'vitest'
import { printedCode } from './printedCode'

it.each([
  ['ean_13', '6901234567892', '6901234567892'],
  ['ean_13', '0036000291452', '036000291452'],
  ['upc_e', '0012100004574', '01245714'],
  ['upc_e', '0012300000451', '01234531'],
  ['upc_e', '0012340000058', '01234548'],
  ['upc_e', '0012345000058', '01234558'],
  ['code_128', '0012345678905', '0012345678905'],
])('gives the %s code %s as printed', (format, rawValue, printed) => {
  expect(printedCode({ format, rawValue })).toBe(printed)
})
