import { check } from './errors'
import { LosslessNumber } from './json'
import { textOf, trim } from './values'

/**
 * Ids, sequences, versions and times of the service are signed 64-bit integers. They are held as canonical decimal
 * text ("-12", "0", "9223372036854775807") because a number would round them.
 */
export type IntegerText = string

export const MAX_INT64 = '9223372036854775807'
export const MIN_INT64 = '-9223372036854775808'

export function toInt64Text(value: unknown): IntegerText | null
export function toInt64Text<F>(value: unknown, fallback: F): IntegerText | F
export function toInt64Text(value: unknown, fallback: unknown = null): unknown {
  if (typeof value === 'number') {
    return Number.isSafeInteger(value) ? String(value) : fallback
  }
  const text = trim(textOf(value))
  const hexadecimal = /^([+-]?)0x([0-9a-f]+)$/i.exec(text)
  if (hexadecimal) {
    const pattern = BigInt(`0x${hexadecimal[2]}`)
    if (pattern >= 2n ** 64n) return fallback
    return BigInt.asIntN(64, hexadecimal[1] === '-' ? -pattern : pattern).toString()
  }
  if (!/^[+-]?\d+$/.test(text)) return fallback
  const digits = magnitude(text)
  const result = text[0] === '-' && digits !== '0' ? `-${digits}` : digits
  if (digits.length < 19) return result
  return compare(result, MIN_INT64) < 0 || compare(result, MAX_INT64) > 0 ? fallback : result
}

/** Integer text, or "0" for what is no integer. */
export function integerOrZero(value: unknown): IntegerText {
  return toInt64Text(value, '0')
}

/** A number for counts and flags; what is no safe integer gives the fallback. */
export function smallInteger<F = number>(value: unknown, fallback: F = 0 as F): number | F {
  const number = Number(toInt64Text(value, 'none'))
  return Number.isSafeInteger(number) ? number : fallback
}

export function compare(a: IntegerText, b: IntegerText): -1 | 0 | 1 {
  if (a === b) return 0
  const digitsA = magnitude(a)
  const digitsB = magnitude(b)
  const negativeA = a[0] === '-' && digitsA !== '0'
  const negativeB = b[0] === '-' && digitsB !== '0'
  if (negativeA !== negativeB) return negativeA ? -1 : 1
  if (digitsA === digitsB) return 0
  const smaller = digitsA.length === digitsB.length ? digitsA < digitsB : digitsA.length < digitsB.length
  return smaller !== negativeA ? -1 : 1
}

export function add(a: IntegerText, b: IntegerText): IntegerText {
  return (toBigInt(a) + toBigInt(b)).toString()
}

export function subtract(a: IntegerText, b: IntegerText): IntegerText {
  return (toBigInt(a) - toBigInt(b)).toString()
}

export function largest(first: IntegerText, ...others: IntegerText[]): IntegerText {
  return others.reduce((best, next) => (compare(next, best) > 0 ? next : best), first)
}

export function smallest(first: IntegerText, ...others: IntegerText[]): IntegerText {
  return others.reduce((best, next) => (compare(next, best) < 0 ? next : best), first)
}

/** What `encode` writes as a bare JSON number with all its digits. */
export function wireInteger(value: unknown): LosslessNumber {
  const text = toInt64Text(value)
  check(text !== null, 'invalid_integer')
  return new LosslessNumber(text)
}

function magnitude(text: IntegerText): string {
  // Canonical text, which is nearly everything, needs no copy.
  const first = text.charCodeAt(0)
  if ((first > 48 && first < 58) || text === '0') return text
  return text.replace(/^[+-]?0*/, '') || '0'
}

function toBigInt(text: IntegerText): bigint {
  const value = BigInt(magnitude(text))
  return text[0] === '-' ? -value : value
}
