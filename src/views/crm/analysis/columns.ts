/*
 * Defines the columns of four analysis tables: funnel, sources, owners and service. Two helpers
 * build the right-aligned number columns, and money is itself made from figure with other text and
 * width. The titles are translated once, when the module is evaluated.
 */
import type { CrmFunnelRow, CrmOwnerRow, CrmSourceRow, CrmTicketStatsRow } from '@/api/crm/analysis'
import type { TableColumn } from '@/composables/useTable'
import { formatPercent } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { formatYuan, toNumber } from '@/utils/number'

/**
 * Without a text function the cell shows the raw field in a column 90 wide; with one, the whole
 * row is passed to it, so the text may combine several fields, and the width is 110.
 */
function figure<Row extends object>(
  title: string,
  field: keyof Row & string,
  text?: (row: Row) => string,
): TableColumn<Row> {
  const column = { title: translate(title), key: field, dataIndex: field, align: 'right' } as const
  return text ? { ...column, width: 110, render: (_, row) => text(row) } : { ...column, width: 90 }
}

function money<Row extends object>(title: string, field: keyof Row & string): TableColumn<Row> {
  // The width comes after the spread to replace the 110 that figure sets.
  return { ...figure<Row>(title, field, (row) => formatYuan(row[field])), width: 140 }
}

/**
 * Three of twelve gives 25. A whole of zero yields null instead of a division by zero, and
 * formatPercent decides how that looks.
 */
const share = (part: number, whole: number) => formatPercent(whole ? (toNumber(part) * 100) / whole : null)

export const funnelColumns: TableColumn<CrmFunnelRow>[] = [
  { title: translate('crm.common.f.stage'), dataIndex: 'stage', width: 120, dict: 'crm_opp_stage' },
  figure('crm.analysis.col.current', 'count'),
  money('common.field.amount', 'amount'),
  figure('crm.analysis.col.reached', 'reached'),
  figure<CrmFunnelRow>('crm.analysis.col.conversion', 'conversion', (row) => formatPercent(row.conversion)),
]

export const sourceColumns: TableColumn<CrmSourceRow>[] = [
  { title: translate('crm.common.f.source'), dataIndex: 'source', width: 100, dict: 'crm_source' },
  { ...figure('crm.analysis.col.leads', 'leads'), width: 70 },
  figure('crm.analysis.col.converted', 'converted'),
  {
    title: translate('crm.analysis.col.conversion'),
    key: 'conversion',
    width: 100,
    align: 'right',
    // The rate is worked out here from two counts of the row, while the funnel's conversion
    // arrives as a field.
    render: (_, row) => share(row.converted, row.leads),
  },
  { ...figure('crm.analysis.col.opps', 'opps'), width: 70 },
  money('crm.analysis.wonAmount', 'wonAmount'),
]

/**
 * The rank column has a key but neither a field nor a render function, so this definition yields
 * no text for its cells. The same goes for satisfaction below.
 */
export const ownerColumns: TableColumn<CrmOwnerRow>[] = [
  { title: translate('crm.analysis.col.rank'), key: 'rank', width: 64 },
  { title: translate('crm.analysis.col.sales'), dataIndex: 'name', width: 120 },
  figure('crm.analysis.col.customers', 'customers'),
  figure('crm.analysis.col.openOpps', 'openOpps'),
  money('crm.analysis.col.pipeline', 'pipeline'),
  figure('crm.analysis.col.wonCount', 'wonCount'),
  money('crm.analysis.col.wonAmount', 'wonAmount'),
  figure('crm.analysis.col.followups', 'followups'),
]

/**
 * The average is kept in minutes and shown in hours: 90 becomes 1.5. Only a missing average gives
 * a dash; zero shows as 0.0. The on-time share is measured against resolved tickets, not against
 * all of them.
 */
export const serviceColumns: TableColumn<CrmTicketStatsRow>[] = [
  { title: translate('crm.analysis.col.ticketType'), dataIndex: 'type', width: 140, dict: 'crm_ticket_type' },
  figure('crm.analysis.col.ticketCount', 'count'),
  figure('crm.analysis.col.open', 'open'),
  figure<CrmTicketStatsRow>('crm.analysis.col.avgHours', 'avgMinutes', ({ avgMinutes }) =>
    avgMinutes == null ? '-' : translate('crm.analysis.hours', { n: (avgMinutes / 60).toFixed(1) }),
  ),
  figure<CrmTicketStatsRow>('crm.analysis.col.onTime', 'onTime', (row) => share(row.onTime, row.resolved)),
  { title: translate('crm.analysis.col.satisfaction'), key: 'satisfaction', width: 140, align: 'right' },
]
