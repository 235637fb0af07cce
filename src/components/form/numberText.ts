/** Commas stand only between groups of three: 1,5 may mean one and a half, and 0,125 surely isn't 125. */
const ONE_NUMBER = /^[+-]?(?:(?:\d+|[1-9]\d{0,2}(?:,\d{3})+)(?:\.\d*)?|\.\d+)$/

/** Null for an empty text, nothing for one that isn't plainly one number. */
export function readNumber(text: string): number | null | undefined {
  const plain = plainText(text)
  if (!plain) return null
  const number = ONE_NUMBER.test(plain) ? Number(plain.replaceAll(',', '')) : NaN
  return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : undefined
}

/** Whether more digits could make a number of it, as of "-" or "1,2". */
export function mayBecomeNumber(text: string): boolean {
  return ['', '0', '00', '000'].some((digits) => readNumber(text + digits) !== undefined)
}

/** Fills up with zeros, but hides no decimal that the number has. */
export function withDecimals(number: number | null, decimals: number): string {
  if (number === null) return ''
  const filled = number.toFixed(decimals)
  return Number(filled) === number
    ? filled
    : number.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 })
}

/** Chinese keyboards write full-width digits and points. */
function plainText(text: string): string {
  return text
    .replace(/[！-～]/g, (wide) => wide.normalize('NFKC'))
    .replaceAll('。', '.')
    .replace('−', '-')
    .trim()
}
