/*
 * Formats offsets for display: the side, the period and how far the red bill is used.
 */
import type { Offset } from '@/api/fin/offset'
import { dateSpan } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { formatMoney } from '@/utils/number'

/**
 * A function, so the labels are translated at each call.
 */
export const sideOptions = () => [
  { value: 'AR', label: translate('fin.offset.kindAr') },
  { value: 'AP', label: translate('fin.offset.kindAp') },
]

export const sideLabel = ({ kind }: Offset): string =>
  sideOptions().find(({ value }) => value === kind)?.label ?? kind

export const periodText = ({ beginDate, endDate }: Offset): string => dateSpan(beginDate, endDate)

/** How much of the red bill has been netted. */
export function usageText({ billNo, billSettledAmount, amount }: Offset): string {
  // The sign is dropped, so -30 settled counts as 30 used; of an amount of 100 that is partial
  // use.
  const used = Math.abs(billSettledAmount ?? 0)
  if (!billNo) return ''
  if (!used) return translate('fin.offset.notUsed')
  return translate(used >= amount ? 'fin.offset.usedAll' : 'fin.offset.usedN', { amount: formatMoney(used) })
}
