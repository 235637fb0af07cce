import { isZhLocale, translate, translateOr } from '@/utils/i18n'
import { formatInteger, formatNumber, toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'

type Maybe<T> = T | null | undefined

export function dictLabel(type: Maybe<string>, value: unknown, fallback = ''): string {
  return !type || (value ?? '') === '' ? fallback : translateOr(`dict.${type}.${String(value)}`, fallback)
}

/** A share link can't read dictionaries, so labels come from the message tables, else from the record. */
export function withDictLabels<Item extends object>(
  list: Maybe<Item[]>,
  type: string | ((item: Item) => Maybe<string>),
  valueField: keyof Item,
  labelField: keyof Item,
): Item[] {
  return (list ?? []).map((item) => ({
    ...item,
    [labelField]: dictLabel(
      typeof type === 'string' ? type : type(item),
      item[valueField],
      String(item[labelField] ?? ''),
    ),
  }))
}

export const formatScreenNumber = (value: unknown, decimals = 0): string => formatInteger(value, decimals)

export const formatOneDecimal = (value: Maybe<number>): string =>
  value === null || value === undefined ? '-' : Number(value).toFixed(1)

/** The divisor and unit in which people say this amount. */
export function moneyScale(amount: unknown): { divisor: number; unit: string } {
  const size = Math.abs(toNumber(amount))
  if (size >= 1e6 && !isZhLocale()) return { divisor: 1e6, unit: translate('screen.unit.mYuan') }
  const scale = fixedMoneyScale()
  return size >= scale.divisor ? scale : { divisor: 1, unit: translate('screen.unit.yuan') }
}

/** One scale for all the amounts of a chart. */
export const fixedMoneyScale = () =>
  isZhLocale()
    ? { divisor: 1e4, unit: translate('screen.unit.tenKYuan') }
    : { divisor: 1e3, unit: translate('screen.unit.kYuan') }

export function formatMoneyScaled(amount: unknown): [number: string, unit: string] {
  if (amount === null || amount === undefined) return ['-', '']
  const { divisor, unit } = moneyScale(amount)
  return [formatNumber(toNumber(amount) / divisor, { max: 2 }), unit]
}

export const amountText = (amount: unknown): string => formatMoneyScaled(amount).join(' ')

export const shortDate = (date: Maybe<string>): string => date?.slice(5) ?? ''

export const shortDateTime = (time: Maybe<string>): string => time?.replace('T', ' ').slice(5, 16) ?? ''

/** For yields and pass rates, in percent. */
export function yieldColor(rate: Maybe<number>): string {
  const { cyan, green, orange, red } = SCREEN_COLORS
  if (rate === null || rate === undefined) return cyan
  return rate >= 98 ? green : rate >= 95 ? orange : red
}

/** The look of a figure that should be zero. */
export const alarm = (count: unknown) =>
  toNumber(count)
    ? ({ color: SCREEN_COLORS.red, subClass: 'down' } as const)
    : ({ color: SCREEN_COLORS.green, subClass: 'up' } as const)

/** In percent, to one decimal; null when there is no whole. */
export const shareOf = (part: unknown, whole: unknown): number | null =>
  toNumber(whole) ? Math.round((toNumber(part) * 1000) / toNumber(whole)) / 10 : null
