/*
 * Builds the columns of two tables that show what a change does to items and to operations. Both
 * lists begin with the tag for the kind of change, and their old and new values go through one
 * shared cell builder that decides whether there is a difference to show. The lists are functions,
 * so titles are translated when a table asks for them.
 */
import { h } from 'vue'
import type { ChangeAction, ItemChange, OperationChange } from '@/api/mes/plm'
import LightTag from '@/components/common/LightTag'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatDecimal } from '@/utils/number'
import { formatQty, materialText } from '@/utils/wms/helpers'

/**
 * The keys are the action values themselves; the same value also picks the translated label.
 */
const COLORS = { ADDED: 'green', REMOVED: 'red', CHANGED: 'blue' }

const actionColumn = (): TableColumn => ({
  title: translate('mes.ecn.change'),
  dataIndex: 'action',
  width: 100,
  render: (action: ChangeAction) =>
    h(LightTag, { color: COLORS[action] }, () => translate(`mes.ecn.action.${action}`)),
})

/** The old value struck through before the new one; a value that stays is shown once. */
function changeColumn<Row extends object, Value>(
  titleKey: string,
  sides: (row: Row) => [old: Value | null | undefined, next: Value | null | undefined, unit?: string | null],
  format: (value: Value) => string = String,
): TableColumn<Row> {
  // Null, undefined and an empty text count as missing. Zero doesn't: it is formatted like other
  // values, so a change from 0 to 5 shows both sides.
  const textOf = (value?: Value | null) => (value == null || value === '' ? '-' : format(value))
  return {
    title: translate(titleKey),
    key: titleKey,
    width: 170,
    render(_, row) {
      const [old, next, unit] = sides(row)
      // The sides are compared as formatted text, not as raw values: loss rates of "2.50" and 2.5
      // both read 2.5% and count as unchanged. A formatter must therefore keep each digit whose
      // change should be seen.
      const [before, after, suffix] = [textOf(old), textOf(next), unit ? ` ${unit}` : '']
      return before === after
        ? after + suffix
        : [before === '-' ? before : h('del', before), ' → ', h('strong', after), suffix]
    },
  }
}

/**
 * The unit is passed for the quantity alone; the loss rate brings its percent sign from its
 * formatter, and designators are shown as text.
 */
export const itemColumns = (): TableColumn<ItemChange>[] => [
  actionColumn(),
  { title: translate('mes.bom.item'), key: 'material', width: 260, render: (_, row) => materialText(row) },
  // Quantities are entered with six decimals, and a change in the last ones must show.
  changeColumn(
    'mes.ecn.qty',
    (row: ItemChange) => [row.oldQty, row.newQty, row.unit],
    (qty) => formatDecimal(qty, 6),
  ),
  changeColumn(
    'mes.bom.lossRate',
    (row: ItemChange) => [row.oldLossRate, row.newLossRate],
    (rate) => `${Number(rate)}%`,
  ),
  changeColumn('mes.bom.refDes', (row: ItemChange) => [row.oldRefDes, row.newRefDes]),
]

/**
 * A first-article flag of 1 shows the label and other present values show "no". A missing flag
 * never reaches the formatter and shows a dash, so an added operation doesn't seem to have had
 * "no" before.
 */
export const operationColumns = (): TableColumn<OperationChange>[] => [
  actionColumn(),
  { title: translate('mes.wo.opSeq'), dataIndex: 'seq', width: 80 },
  changeColumn('mes.bom.opName', (row: OperationChange) => [row.oldName, row.newName]),
  changeColumn('mes.wo.workCenter', (row: OperationChange) => [row.oldWorkCenter, row.newWorkCenter]),
  changeColumn('mes.bom.stdHours', (row: OperationChange) => [row.oldStdHours, row.newStdHours], formatQty),
  changeColumn(
    'mes.bom.pieceRate',
    (row: OperationChange) => [row.oldPieceRate, row.newPieceRate],
    formatQty,
  ),
  changeColumn(
    'mes.bom.firstArticle',
    (row: OperationChange) => [row.oldFirstArticle, row.newFirstArticle],
    (flag) => translate(flag === 1 ? 'mes.bom.firstArticle' : 'common.status.no'),
  ),
]
