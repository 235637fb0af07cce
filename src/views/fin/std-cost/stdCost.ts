/*
 * Supplies the edit permission, texts, cost formatting and part counts for standard costs.
 */
import type { StdCostVersion } from '@/api/fin/stdCost'
import { moneyColumn } from '@/components/table/moneyColumns'
import { translate } from '@/utils/i18n'
import { formatPrice } from '@/utils/number'

export const EDIT_PERM = 'fin:stdCost:edit'

export const text = (key: string, values?: Record<string, unknown>) => translate(`fin.stdCost.${key}`, values)

/**
 * A missing cost stays blank, while 0 is formatted as a price.
 */
export const formatCost = (value: unknown) => (value == null || value === '' ? '' : formatPrice(value))

export const costColumn = <Row extends object>(title: string, field: string) =>
  moneyColumn<Row>(text(title), field, 120, formatCost)

/**
 * Parts that aren't made count as bought: 10 items with 4 made leave 6.
 */
export const partCounts = ({ itemCount, makeCount }: StdCostVersion) => ({
  make: makeCount,
  buy: itemCount - makeCount,
})
