/*
 * Decides which columns the lines of a trade document have, by the kind of document, by whether it
 * is direct, and by what its materials need. Direct documents show price, tax rate and amount,
 * while the others show the quantity still open or returnable.
 */
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { TRADE_DOC_KINDS, type TradeDocKind } from '@/utils/scm/kinds'
import type { TradeFormLine } from './tradeForm'

type Column = TableColumn<TradeFormLine>

interface Lines {
  direct: boolean
  lineWarehouse: boolean
  /** Whether a material of the document has them. */
  hasBatches: boolean
  hasSerials: boolean
}

export function lineColumns(
  kind: TradeDocKind,
  { direct, lineWarehouse, hasBatches, hasSerials }: Lines,
): Column[] {
  const { fromStock, returns } = TRADE_DOC_KINDS[kind]
  // Answers a list of one column or none, so that the final `flat` leaves out what isn't shown.
  const column = (key: string, title: string, width: number, shown = true, more?: Column): Column[] =>
    shown ? [{ key, title: translate(title), width, ...more }] : []
  // Goods from stock get one slot column for location and batch together; incoming goods get
  // separate ones, with the batch only where a material has batches.
  return [
    column('material', 'scm.trade.material', 200),
    column('limit', returns ? 'scm.trade.returnableQty' : 'scm.trade.openQty', 110, !direct),
    column('warehouse', 'scm.trade.warehouse', 125, lineWarehouse),
    column('slot', 'scm.trade.locationBatch', 170, fromStock),
    column('location', 'scm.trade.location', 125, !fromStock),
    column('batch', 'scm.trade.batchNo', 110, !fromStock && hasBatches),
    column('qty', 'common.field.quantity', 100),
    column('price', 'scm.trade.taxPrice', 115, direct),
    column('taxRate', 'scm.trade.taxRate', 85, direct),
    column('amount', 'scm.trade.totalAmount', 110, direct, { align: 'right' }),
    column('serials', 'scm.trade.serialNo', direct ? 130 : 240, hasSerials),
    column('action', 'common.action.operation', 80, true, { fixed: 'right' }),
  ].flat()
}
