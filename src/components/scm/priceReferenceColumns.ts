/*
 * Chooses the table columns for one section of the price reference. There are three layouts:
 * purchased quantities by partner, a comparison of the last, lowest and highest prices, and, for
 * the other sections, a list of single documents. Small local builders give all layouts the same
 * titles and number formats.
 */
import type { PriceReference } from '@/api/scm/pricing'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatDecimal, formatMoney } from '@/utils/number'

export type ReferenceSection = keyof PriceReference
export type ReferenceRow = Record<string, unknown>

export const SALES_SECTIONS: readonly ReferenceSection[] = ['sales', 'quotations', 'customerCompare']
export const PURCHASE_SECTIONS: readonly ReferenceSection[] = ['purchases', 'purchaseQty', 'supplierCompare']

/**
 * Goes by the ending of the key, so a new section named like this gets the comparison layout
 * without further changes.
 */
export const isComparison = (section: string) => section.endsWith('Compare')

/** The columns whose cells can be taken over into a line. */
export const PRICE_COLUMNS = ['price', 'avgPrice', 'lastPrice', 'minPrice', 'maxPrice'] as const

type Column = TableColumn<ReferenceRow>

export function referenceColumns(section: ReferenceSection): Column[] {
  // The word for the partner, offered to each title as `name`. A section outside the sales list
  // counts as the supplier's.
  const name = translate(
    SALES_SECTIONS.includes(section) ? 'pricing.reference.customer' : 'pricing.reference.supplier',
  )
  // `more` is spread last and so can override the defaults: the date column keeps the key `date`
  // but reads `bizDate`.
  const text = (field: string, width: number, more?: Partial<Column>): Column => ({
    title: translate(`pricing.reference.${field}`, { name }),
    key: field,
    dataIndex: field,
    width,
    ...more,
  })
  const figure = (field: string, width: number, more?: Partial<Column>) =>
    text(field, width, { align: 'right', ...more })
  const partner = (width: number) => [
    text('partnerCode', 110),
    text('partnerName', width, { ellipsis: true }),
  ]
  const qty = (width: number) => figure('qty', width, { render: (value: unknown) => formatDecimal(value) })
  const amount = (width: number) =>
    figure('amount', width, { render: (value: unknown) => formatMoney(value) })

  if (section === 'purchaseQty') {
    return [
      ...partner(200),
      figure('times', 80),
      qty(110),
      amount(120),
      figure('avgPrice', 100),
      text('lastDate', 105),
    ]
  }
  if (isComparison(section)) {
    // Gives lastDate, lastPrice, minDate, minPrice and so on; the price keys must match those in
    // `PRICE_COLUMNS`.
    const extremes = ['last', 'min', 'max'].flatMap((which) => [
      text(`${which}Date`, 105),
      figure(`${which}Price`, 100),
    ])
    return [...partner(180), ...extremes]
  }
  return [
    text('date', 105, { dataIndex: 'bizDate' }),
    text('docNo', 150),
    ...partner(180),
    qty(100),
    figure('price', 100),
    amount(110),
    text('remark', 160, { ellipsis: true }),
  ]
}
