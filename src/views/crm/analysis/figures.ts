/*
 * Builds the headline cards of the analysis from the overview, in a fixed order. Every card has a
 * label, a value and a note that puts the value in context.
 */
import type { CrmOverview } from '@/api/crm/analysis'
import { formatCompactNumber, formatPercent } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'

/**
 * Takes a partial overview, so it can be called before the data is there.
 */
export function keyFigures(overview: Partial<CrmOverview>) {
  const count = (field: keyof CrmOverview) => toNumber(overview[field])
  const money = (field: keyof CrmOverview) => `¥${formatCompactNumber(overview[field])}`
  // One name yields two translation keys: won reads kpi.won for the label and kpi.wonSub for the
  // note. A new card needs both, with placeholders matching the values given here.
  const figure = (name: string, value: string | number, values: Record<string, string | number>) => ({
    label: translate(`crm.analysis.kpi.${name}`),
    value,
    note: translate(`crm.analysis.kpi.${name}Sub`, values),
  })
  const { satisfaction, weightedPipeline, winRate } = overview
  return [
    figure('newCustomers', count('newCustomers'), {
      owned: count('ownedCustomers'),
      pool: count('poolCustomers'),
    }),
    figure('newLeads', count('newLeads'), { n: count('convertedLeads') }),
    figure('pipeline', money('pipeline'), { n: count('openOpps'), w: formatCompactNumber(weightedPipeline) }),
    figure('won', money('wonAmount'), { n: count('wonCount') }),
    figure('winRate', formatPercent(winRate), { won: count('wonTotal'), lost: count('lostTotal') }),
    figure('openTickets', count('openTickets'), {
      overdue: count('overdueTickets'),
      s: satisfaction == null ? '-' : Number(satisfaction).toFixed(1),
    }),
  ]
}
