/*
 * Turns a stock age analysis into summary cards and table columns, both with one entry for each
 * age bucket. Buckets carry only labels, so their figures are found by position: the ages of the
 * total and of every row must be in the order of the buckets.
 */
import type { StockAgeAnalysis, StockAgeRow } from '@/api/fin/analysis'
import type { Figure } from '@/components/common/FigureCard.vue'
import type { TableColumn } from '@/composables/useTable'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { formatAmount } from '@/utils/scm/lines'
import { formatQty } from '@/utils/wms/helpers'
import { toNumber } from '@/utils/number'
import { figureColumn, materialColumn, text } from './cells'

/** So many of the last buckets count as old stock. */
const OLD_BUCKETS = 2

/**
 * An amount of 50 in a total of 200 is noted as 25.0%, and a total of 0 gives a dash instead of a
 * division by zero. With five buckets, those at index 3 and 4 get the warning tone.
 */
export function ageFigures({ buckets, total, rows }: StockAgeAnalysis): Figure[] {
  const cards = buckets.map(({ label }, index): Figure => {
    const amount = total.ages[index]?.amount ?? 0
    return {
      label,
      prefix: '¥',
      value: formatAmount(amount),
      note: toNumber(total.amount) ? `${((amount / total.amount) * 100).toFixed(1)}%` : '-',
      tone: index >= buckets.length - OLD_BUCKETS ? 'warning' : undefined,
    }
  })
  const [label, note] = [translate('common.field.total'), text('nMaterials', { n: rows.length })]
  return [...cards, { label, prefix: '¥', value: formatAmount(total.amount), note }]
}

export const ageColumns = ({ buckets }: StockAgeAnalysis): TableColumn<StockAgeRow>[] => [
  { ...materialColumn(210), fixed: 'left', below: ({ spec }: StockAgeRow) => spec },
  figureColumn<StockAgeRow>(text('balanceQty'), 'qty', 130, (qty, { unit }) =>
    joinWords(formatQty(qty), unit),
  ),
  figureColumn(text('balanceAmount'), 'amount', 140),
  ...buckets.map(({ label }, index): TableColumn<StockAgeRow> => ({
    title: label,
    key: `age${index}`,
    width: 110,
    align: 'right',
    // The quantity decides both lines of the cell: where it is 0 or missing, the amount below
    // stays blank too.
    render: (_, { ages }) => (toNumber(ages[index]?.qty) ? formatQty(ages[index]!.qty) : ''),
    below: ({ ages }) => (toNumber(ages[index]?.qty) ? formatAmount(ages[index]!.amount) : null),
  })),
  {
    title: text('oldestDate'),
    dataIndex: 'oldestDate',
    width: 115,
    render: (date) => date || text('beforeRecords'),
  },
]
