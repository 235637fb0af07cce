import type { DealerReportLine } from '@/api/scm/dealer'
import { findDictItem, useDicts } from '@/composables/useDict'
import { translate } from '@/utils/i18n'
import { roundTo } from '@/utils/number'

/** How many months the stock lasts at this month's sales. */
export function coverText({ sellQty, stockQty }: Pick<DealerReportLine, 'sellQty' | 'stockQty'>): string {
  if (!(sellQty > 0)) return '-'
  // The first rounding takes the noise of the division away from an exact half.
  return translate('scm.channel.months', { n: roundTo(roundTo(stockQty / sellQty, 10), 1).toFixed(1) })
}

export function useRegionText(): (region: string | null) => string {
  const dicts = useDicts('scm_region')
  return (region) => findDictItem(dicts.scm_region, region)?.label || region || '-'
}
