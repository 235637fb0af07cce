import { translate } from '../i18n'
import { formatNumber } from '../number'

/** The value of a metric; `money` formats those whose unit is the base currency. */
export function metricValue(
  value: number | null | undefined,
  unit: string | null | undefined,
  money: (amount: number) => string,
): string {
  if (value == null) return '-'
  return unit === translate('bi.common.yuanUnit') ? money(value) : formatNumber(value, { max: 3 })
}
