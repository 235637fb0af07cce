/*
 * Pins down how integers kept as decimal text are read, ordered, calculated with and carried
 * through JSON without losing digits.
 */
import { expect, it } from 'vitest'
import { add, compare, subtract, toInt64Text, wireInteger } from './integers'
import { decode, encode } from './json'

// Hexadecimal is read as a 64-bit pattern, so sixteen F digits give -1, and a seventeenth digit is
// refused. The number 2 ** 53 is refused because it may already be rounded, while the same value
// as text is exact.
it.each([
  ['007', '7'],
  ['-0', '0'],
  [' +12\u0085', '12'],
  ['0x10', '16'],
  ['0xFFFFFFFFFFFFFFFF', '-1'],
  ['-0x1', '-1'],
  ['0x8000000000000000', '-9223372036854775808'],
  ['0x10000000000000000', null],
  ['9223372036854775807', '9223372036854775807'],
  ['9223372036854775808', null],
  ['-9223372036854775809', null],
  [2 ** 53, null],
  [String(2 ** 53), '9007199254740992'],
  [1.5, null],
  [decode('42'), '42'],
  [null, null],
  ['', null],
  ['1e3', null],
])('reads %o as %o', (value, text) => {
  expect(toInt64Text(value)).toBe(text)
})

it('orders by value, not by text', () => {
  const sorted = ['-12', '-3', '0', '3', '99', '100', '9007199254740993', '9007199254740994']
  // Sorting as text would put '100' before '99'.
  expect([...sorted].reverse().sort(compare)).toEqual(sorted)
  expect(compare('-0', '0')).toBe(0)
})

it('adds and subtracts without rounding or range limit', () => {
  expect(add('999', '1')).toBe('1000')
  expect(add('-5', '3')).toBe('-2')
  expect(add('5', '-5')).toBe('0')
  expect(subtract('1', '2')).toBe('-1')
  // The result is one above the signed 64-bit maximum, which `toInt64Text` would refuse.
  expect(subtract('9223372036854775807', '-1')).toBe('9223372036854775808')
})

it('sends integers as bare numbers and reads them back unharmed', () => {
  const text = encode({ seq: wireInteger('9223372036854775807') })
  expect(text).toBe('{"seq":9223372036854775807}')
  expect(encode(decode(text))).toBe(text)
  expect(() => wireInteger('twelve')).toThrow('invalid_integer')
})

it('reads JSON as the standard does, and names failures', () => {
  expect(encode(undefined)).toBe('null')
  expect(encode(decode('{"a":1,"a":2}'))).toBe('{"a":2}')
  expect(() => decode('{')).toThrow('invalid_json')
})
