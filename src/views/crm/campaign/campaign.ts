/*
 * Computes a campaign's two ratios, leads converted and money returned, and gives a neutral result
 * where the divisor is missing or zero.
 */
import type { Campaign } from '@/api/crm/campaign'
import { formatPercent } from '@/utils/chart'
import { toNumber } from '@/utils/number'

export const conversionRate = ({ leadCount, convertedCount }: Partial<Campaign>): string =>
  formatPercent(leadCount ? (toNumber(convertedCount) * 100) / leadCount : null)

/** Collected money over the cost; ordered money while nothing has been collected. */
export function returnOnCost({ receivedAmount, orderAmount, actualCost }: Partial<Campaign>) {
  const cost = toNumber(actualCost)
  if (cost <= 0) return { text: '-', tone: 'unknown' }
  const ratio = (toNumber(receivedAmount) || toNumber(orderAmount)) / cost
  // The tone uses the unrounded ratio, and breaking even at exactly 1 counts as a gain.
  return { text: ratio.toFixed(2), tone: ratio >= 1 ? 'gain' : 'loss' }
}
