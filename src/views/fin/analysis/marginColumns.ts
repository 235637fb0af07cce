/*
 * Builds the columns of the gross margin tables, one for grouped rows and one for single document
 * lines. Both end in the same four money columns, which take a callback that decides whether a
 * row's cost gets a warning tag. Groups are tagged by a count of missing costs, lines by a flag of
 * their own.
 */
import { Tag } from 'antdv-next'
import { h } from 'vue'
import type { GrossMargin, GrossMarginGroupRow, GrossMarginLine } from '@/api/fin/analysis'
import DictTag from '@/components/common/DictTag.vue'
import { markNegative } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import type { GrossMarginGroup } from '@/enums'
import { formatPeriod } from '@/utils/fin/period'
import { translate } from '@/utils/i18n'
import { formatAmount } from '@/utils/scm/lines'
import { formatQty, materialText } from '@/utils/wms/helpers'
import { figureColumn, text } from './cells'

/**
 * The raw value decides the marking, the formatted text is only what is shown.
 */
const signedAmount = (value: number) => markNegative(value, formatAmount(value))

/**
 * The label goes in as a function because Vue expects a component's children as slots.
 */
const estimateTag = (label: string, title: string) => h(Tag, { color: 'warning', title }, () => text(label))

/**
 * When tagOf gives false, Vue draws nothing in its place and the amount stands alone. The cost
 * column is 60 wider than its neighbours to leave room for the tag. A margin of null shows a dash,
 * while 0 is still a percentage.
 */
function marginColumns<Row extends GrossMargin>(
  width: number,
  tagOf: (row: Row) => ReturnType<typeof estimateTag> | false,
): TableColumn<Row>[] {
  return [
    figureColumn(text('revenue'), 'revenue', width, signedAmount),
    figureColumn<Row>(text('cost'), 'cost', width + 60, (cost, row) => [
      tagOf(row),
      ` ${formatAmount(cost)}`,
    ]),
    figureColumn(text('grossProfit'), 'profit', width, signedAmount),
    figureColumn(text('grossMargin'), 'margin', 120, (margin: number | null) =>
      margin == null ? '-' : markNegative(margin, `${formatAmount(margin)}%`),
    ),
  ]
}

/**
 * Quantities are shown only when grouping by material; the empty array otherwise adds no column.
 */
export const groupColumns = (groupBy: GrossMarginGroup): TableColumn<GrossMarginGroupRow>[] => [
  {
    title: text(groupBy.toLowerCase()),
    key: 'group',
    width: 240,
    // A month arrives as a group key and has to be a number for formatPeriod; other groups show
    // their name, or a dash if it is empty.
    render: (_, row) => (groupBy === 'MONTH' ? formatPeriod(Number(row.groupKey)) : row.groupName || '-'),
  },
  ...(groupBy === 'MATERIAL' ? [figureColumn(text('salesQty'), 'qty', 110, formatQty)] : []),
  ...marginColumns<GrossMarginGroupRow>(
    140,
    ({ missingCost: n }) => n > 0 && estimateTag('hasRefCost', text('missingCostTip', { n })),
  ),
]

export const lineColumns = (): TableColumn<GrossMarginLine>[] => [
  { title: translate('common.field.date'), dataIndex: 'bizDate', width: 110 },
  {
    title: text('doc'),
    key: 'doc',
    width: 230,
    render: (_, { docNo, kind }) => [`${docNo} `, h(DictTag, { type: 'scm_trade_kind', value: kind })],
  },
  { title: text('customer'), dataIndex: 'customerName', width: 180 },
  {
    title: text('material'),
    key: 'material',
    width: 260,
    render: (_, row) => materialText(row),
    below: ({ spec }) => spec,
  },
  figureColumn(translate('common.field.quantity'), 'qty', 100, formatQty),
  { title: translate('common.field.unit'), dataIndex: 'unit', width: 70 },
  ...marginColumns<GrossMarginLine>(
    130,
    ({ costed }) => !costed && estimateTag('refCost', text('refCostTip')),
  ),
]
