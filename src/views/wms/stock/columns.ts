/*
 * Builds the table columns for stock, either slot by slot or summed per material. Both lists share
 * the frozen column and, if the caller lets costs be shown, the two cost columns; without that
 * flag these are absent from the list, not just hidden. Titles are translated when a list is
 * built.
 */
import { h } from 'vue'
import type { StockRow, StockSummaryRow } from '@/api/wms/stock'
import { numberColumn } from '@/components/table/moneyColumns'
import {
  batchColumn,
  expiryColumn,
  locationColumn,
  materialColumn,
  moneyOr,
  priceOr,
  withTip,
} from '@/components/wms/stockColumns'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatQty } from '@/utils/wms/helpers'

/** A slot, or a material's sum. */
export type Row = StockRow & Partial<Pick<StockSummaryRow, 'safetyStock'>>

/**
 * A quantity equal to the safety stock is not low, and without a safety stock nothing is. Number()
 * matters if values arrive as texts: '9' < '10' is false, while 9 < 10 is true.
 */
export const isLow = ({ qty, safetyStock }: Row): boolean =>
  safetyStock != null && Number(qty) < Number(safetyStock)

/**
 * The helpers used here are constants defined further down, so this may be called only after the
 * module has loaded.
 */
export const detailColumns = (showsCosts: boolean): TableColumn<Row>[] => [
  materialColumn(170, 'overCode'),
  { title: translate('wms.inout.spec'), dataIndex: 'spec', width: 100, ellipsis: true },
  { title: translate('wms.common.warehouse'), dataIndex: 'warehouseName', width: 100 },
  locationColumn(85),
  batchColumn(110),
  numberColumn(translate('common.field.quantity'), 'qty', 90),
  frozenColumn(90),
  { title: translate('common.field.unit'), dataIndex: 'unit', width: 50 },
  ...(showsCosts ? costColumns() : []),
  { title: translate('wms.common.productionDate'), dataIndex: 'productionDate', width: 105 },
  expiryColumn(),
]

/**
 * The quantity column still reads qty but gets the key summaryQty, set after the spread so that it
 * wins over a key from numberColumn.
 */
export const summaryColumns = (showsCosts: boolean): TableColumn<Row>[] => [
  materialColumn(220, 'overCode'),
  { title: translate('wms.inout.spec'), dataIndex: 'spec', width: 160, ellipsis: true },
  {
    title: translate('wms.inout.category'),
    dataIndex: 'category',
    width: 100,
    dict: 'wms_material_category',
  },
  { title: translate('common.field.unit'), dataIndex: 'unit', width: 70 },
  numberColumn(translate('wms.stock.safetyStock'), 'safetyStock', 120),
  { ...numberColumn(translate('wms.stock.qty'), 'qty', 200), key: 'summaryQty' },
  frozenColumn(100),
  ...(showsCosts ? costColumns() : []),
]

const costColumns = (): TableColumn<Row>[] => [
  numberColumn(translate('wms.stock.unitCost'), 'unitCost', 90, priceOr('-')),
  numberColumn(translate('wms.stock.amount'), 'amount', 110, moneyOr('-')),
]

/**
 * A frozen quantity other than 0 is shown in the warning colour with a tip; tabindex lets the
 * keyboard reach it. Zero and null become a muted '-'.
 */
const frozenColumn = (width: number): TableColumn<Row> => ({
  ...numberColumn(translate('wms.stock.frozen'), 'frozenQty', width, (qty: number) =>
    Number(qty)
      ? withTip(translate('wms.stock.frozenTip'), () =>
          h('span', { style: 'color: var(--ant-color-warning-text)', tabindex: 0 }, formatQty(qty)),
        )
      : h('span', { class: 'cell-below' }, '-'),
  ),
  // Exports the plain quantity in place of the rendered cell.
  exportValue: ({ frozenQty }: Row) => frozenQty,
})
