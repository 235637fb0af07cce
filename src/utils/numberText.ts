import { narrow } from './halfWidth'

/**
 * Commas and blanks stand only between groups of three: 1,5 may mean one and a half, and 0,125 surely isn't 125.
 */
const ONE_NUMBER = /^[+-]?(?:(?:\d+|[1-9]\d{0,2}(?:(?:,\d{3})+|(?: \d{3})+))(?:\.\d*)?|\.\d+)$/

const YUAN = ['¥', '元', 'yuan', 'cny', 'rmb']

/**
 * Null for an empty text, nothing for one that isn't plainly one number. The number may come with the units that its
 * field shows, or as yuan where there are none.
 */
export function readNumber(text: string, ...units: (string | undefined)[]): number | null | undefined {
  const plain = withoutUnit(plainText(text), units)
  if (!plain) return null
  const number = ONE_NUMBER.test(plain) ? Number(plain.replace(/[, ]/g, '')) : NaN
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : undefined
}

/** Whether more digits could make a number of it, as of "-" or "1,2". */
export function mayBecomeNumber(text: string, ...units: (string | undefined)[]): boolean {
  return ['', '0', '00', '000'].some((digits) => readNumber(text + digits, ...units) !== undefined)
}

/** Fills up with zeros, but hides no decimal that the number has. */
export function withDecimals(number: number | null, decimals: number): string {
  if (number === null || Number.isNaN(number)) return ''
  const filled = number.toFixed(decimals)
  return Number(filled) === number
    ? filled
    : number.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 })
}

/** Chinese keyboards write full-width digits and points, word processors long dashes, and tables narrow blanks. */
function plainText(text: string): string {
  return narrow(text)
    .replace(/[\p{Pd}−]/gu, '-')
    .replace(/[^\S\t\r\n]/g, ' ')
    .trim()
}

function withoutUnit(text: string, units: (string | undefined)[]): string {
  const own = units.flatMap((unit) => (unit && plainText(unit).toLowerCase()) || [])
  const isYuan = own.some((unit) => YUAN.some((sign) => unit.startsWith(sign)))
  const known = [...own, ...(isYuan || !own.length ? YUAN : [])]
  const [, sign = '', amount = ''] = /^([+-]?)\s*(.*)$/s.exec(text)!
  const lower = amount.toLowerCase()
  const before = known.find((unit) => lower.startsWith(unit))?.length ?? 0
  const after = known.find((unit) => lower.endsWith(unit))?.length ?? 0
  return sign + amount.slice(before, Math.max(before, amount.length - after)).trim()
}
