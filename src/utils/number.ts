interface NumberFormatOptions {
  /** Fewest decimals. */
  min?: number
  /** Most decimals. */
  max?: number
  locale?: string
}

export function formatNumber(
  value: unknown,
  { min = 0, max = min, locale = 'zh-CN' }: NumberFormatOptions = {},
) {
  const number = Number(value)
  return Number.isNaN(number) ? '-' : numberFormat(locale, min, Math.max(min, max)).format(number)
}

export function formatMoney(value: unknown, emptyText = '-') {
  return isEmpty(value) ? emptyText : formatNumber(value, { min: 2 })
}

/** "¥1,200.00", or "-" for no amount. */
export const formatYuan = (amount: unknown): string => moneyText(amount)

/** "¥1,200.00", "USD 1,200.00", or "-" for no amount. */
export function moneyText(amount: unknown, currency?: string | null): string {
  if (isEmpty(amount)) return '-'
  return `${currency && currency !== 'CNY' ? `${currency} ` : '¥'}${formatMoney(amount)}`
}

/** For columns in which most amounts are zero, such as debit and credit. */
export function formatMoneyOrBlank(value: unknown) {
  return isEmpty(value) || Number(value) === 0 ? '' : formatNumber(value, { min: 2 })
}

export function formatPrice(value: unknown) {
  return formatNumber(value, { min: 2, max: 4 })
}

export function formatDecimal(value: unknown, max = 4, locale = 'zh-CN') {
  return isEmpty(value) ? '-' : formatNumber(value, { max, locale })
}

export function formatInteger(value: unknown, max = 0) {
  return isEmpty(value) ? '-' : formatNumber(value, { max })
}

/**
 * Money, such as sums and quantities times prices: two decimals, halves up. It goes by the binary value, which for 1.005 lies
 * just below the half; where somebody sees the decimals that are rounded, take `roundTo`.
 */
export function round2(value: number) {
  return Math.round(value * 100) / 100
}

/** Quantities and rates: four decimals, rounded like money. */
export function round4(value: number) {
  return Math.round(value * 10000) / 10000
}

/** What somebody types or reads, such as hours and percentages: rounded as on paper, so that 1.005 is 1.01. */
export function roundTo(value: number, decimals: number) {
  return shiftPoint(Math.round(shiftPoint(value, decimals)), -decimals)
}

function shiftPoint(value: number, places: number) {
  const [digits, exponent = 0] = String(value).split('e')
  return Number(`${digits}e${Number(exponent) + places}`)
}

/** NaN is an amount that is typed but can't be read, so no sum with it is known either. */
export function toNumber(value: unknown) {
  return Number.isNaN(value) ? NaN : Number(value) || 0
}

/** How much of the whole is done, at most 100. */
export function percentOf(done: unknown, whole: unknown, decimals = 0) {
  return toNumber(whole) ? Math.min(100, roundTo((toNumber(done) * 100) / toNumber(whole), decimals)) : 0
}

/** For a field in which nothing and 0 mean different things. */
export function numberOrNull(value: unknown) {
  return isEmpty(value) ? null : Number(value)
}

export function sumBy<T>(
  list: readonly T[] | null | undefined,
  amount: keyof T | ((item: T) => unknown),
  round: (sum: number) => number = round2,
) {
  let sum = 0
  for (const item of list ?? []) sum += toNumber(typeof amount === 'function' ? amount(item) : item[amount])
  return round(sum)
}

/** Whether a field couldn't take a number of this line, which no filter may hide then. */
export const isRefused = (line: object): boolean => Object.values(line).some(Number.isNaN)

function isEmpty(value: unknown): value is null | undefined | '' {
  return value === null || value === undefined || value === '' || Number.isNaN(value)
}

const formats = new Map<string, Intl.NumberFormat>()

/** Creating a formatter costs far more than using one, and tables format thousands of cells. */
function numberFormat(locale: string, min: number, max: number) {
  const key = `${locale}/${min}/${max}`
  let format = formats.get(key)
  if (!format) {
    format = new Intl.NumberFormat(locale, {
      minimumFractionDigits: min,
      maximumFractionDigits: max,
      signDisplay: 'negative', // what rounds to zero shows as 0.00, not as -0.00
    })
    formats.set(key, format)
  }
  return format
}
