/*
 * Rounds an amount to whole cents, splits them into yuan, jiao and fen, and writes the yuan
 * through a helper that reads the digits in groups of four.
 */
import { toNumber } from '@/utils/number'

const NUMERALS = '零壹贰叁肆伍陆柒捌玖'
const UNITS = ['', '拾', '佰', '仟']
const GROUP_UNITS = ['', '万', '亿', '万亿']

/** An amount in the Chinese capital numerals that vouchers carry against forgery. */
export function amountInCapitals(value: unknown): string {
  const amount = toNumber(value)
  const cents = Math.round(Math.abs(amount) * 100)
  if (!cents) return '零元整'

  const yuan = Math.floor(cents / 100)
  const jiao = Math.floor(cents / 10) % 10
  const fen = cents % 10
  let text = (amount < 0 ? '负' : '') + (yuan ? `${wholeInCapitals(yuan)}元` : '')
  if (!jiao && !fen) return `${text}整`
  if (jiao) text += `${NUMERALS[jiao]}角`
  else if (yuan) text += '零'
  return fen ? `${text}${NUMERALS[fen]}分` : text
}

function wholeInCapitals(whole: number): string {
  const digits = [...String(whole)].map(Number)
  let text = ''
  let skippedZero = false
  for (const [index, digit] of digits.entries()) {
    const place = digits.length - 1 - index
    if (digit) text += `${skippedZero ? '零' : ''}${NUMERALS[digit]}${UNITS[place % 4]}`
    // A run of zeros waits for the next digit in its group and gives one 零 there: in 100010 the
    // last group, 0010, becomes 零壹拾, and its final zero adds nothing.
    skippedZero = !digit
    if (place % 4 === 0) {
      // A group of four zeros has no unit.
      if (!/[万亿]$/.test(text)) text += GROUP_UNITS[place / 4]
      skippedZero = false
    }
  }
  return text
}
