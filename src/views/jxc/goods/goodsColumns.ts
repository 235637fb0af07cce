/*
 * Builds the table columns of the goods report, one set for each view. Small helpers tie a field
 * to a title key and a formatter, and VIEW_COLUMNS maps a view to a function that puts its set
 * together. The columns are made when that function is called, so the titles translated here are
 * looked up then and not at import.
 */
import { h } from 'vue'
import type { GoodsFigure, GoodsView, JxcGoodsRow } from '@/api/bi/jxc'
import { figureColumn, signedColumn } from '@/components/jxc/figureColumns'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { jxcPercent } from '@/components/jxc/jxc'
import { formatDecimal, formatMoney } from '@/utils/number'

type Column = TableColumn<JxcGoodsRow>

const qty = (field: GoodsFigure): Column => figureColumn(`jxc.goods.${field}`, field, formatDecimal)
const money = (field: GoodsFigure, title = `jxc.goods.${field}`): Column =>
  signedColumn(title, field, formatMoney)
/**
 * Null and undefined show as "-", while 0 shows as "0", because ?? lets a zero through.
 */
const ratio = (field: GoodsFigure, title = `jxc.goods.${field}`): Column =>
  figureColumn(title, field, (value) => String(value ?? '-'))
/**
 * The spread comes first, so the title and the other settings stay those of qty and only render is
 * replaced.
 */
const withUnit = (field: GoodsFigure): Column => ({
  ...qty(field),
  render: (value, { unit }) => [formatDecimal(value), ' ', h('span', { class: 'cell-below' }, unit)],
})

export const VIEW_COLUMNS: Record<GoodsView, () => Column[]> = {
  top: () => [
    withUnit('salesQty'),
    money('salesAmount'),
    money('cost', 'jxc.field.cost'),
    money('profit', 'jxc.field.profit'),
    figureColumn('jxc.field.margin', 'margin', jxcPercent, 100),
    qty('stockQty'),
  ],
  slow: () => [
    withUnit('stockQty'),
    money('stockAmount'),
    qty('salesQty'),
    money('salesAmount'),
    {
      title: translate('jxc.goods.lastSaleDate'),
      dataIndex: 'lastSaleDate',
      width: 120,
      // A row without a date gets the "never" text instead of a blank cell.
      render: (date) => date || translate('jxc.goods.never'),
    },
  ],
  overstock: () => [withUnit('stockQty'), money('stockAmount'), qty('salesQty'), ratio('coverDays')],
  shortage: () => [
    withUnit('availableQty'),
    qty('safetyStock'),
    qty('soOpen'),
    { ...qty('gapQty'), render: (gap) => h('strong', { class: 'qty-negative' }, formatDecimal(gap)) },
    qty('poOpen'),
    qty('stockQty'),
  ],
  turnover: () => [
    withUnit('openQty'),
    qty('closeQty'),
    qty('salesQty'),
    money('cost', 'jxc.field.cost'),
    ratio('turnover', 'jxc.goods.turnoverTimes'),
    ratio('turnoverDays'),
  ],
}
