// The lines of deliveries, receipts and returns, as all sales and purchase figures count them.
import type { JxcDetailLine, JxcFigures, JxcReport } from '../../../src/api/bi/jxc.ts'
import { userName } from '../../access.ts'
import { movements } from '../../books/stockTables.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { orders } from '../scm/orderBook.ts'
import { includedTax } from '../scm/orderLines.ts'
import { customers } from '../scm/partners.ts'
import { tradeDocs, TRADES } from '../scm/tradeBook.ts'
import { materials } from '../wms/catalogue.ts'

/** In CNY; a return is negative. */
export interface TradeLine extends JxcDetailLine {
  /**
   * Kept beside the negative figures, so that returns can be summed apart from deliveries and
   * receipts.
   */
  isReturn: boolean
  partnerId: number
  /**
   * Null on purchase lines, and for customers without a region.
   */
  region: string | null
  /**
   * Comes from the order behind the document; null for purchases and where the order or its
   * salesman is missing.
   */
  salesmanId: number | null
  materialId: number
  warehouseId: number
  /**
   * Carries the line's sign, so that a return takes its cost back out of the sums.
   */
  cost: number
  profit: number
}

/**
 * Turns each trade document of the wanted side into one line per item, joining its order,
 * customer, material and stock movement. No date or filter applies here; callers narrow the
 * result.
 */
export function tradeLines(db: Database, report: JxcReport): TradeLine[] {
  const isSales = report === 'sales'
  const docs = db(tradeDocs).rows.filter(({ kind }) => TRADES[kind].orderKind === report)
  return docs.flatMap((doc) => {
    const { code: kind, returns } = TRADES[doc.kind]
    // Subtracting from 0 keeps a returned zero as 0, where a plain minus would give -0.
    const signed = (value: number) => (returns ? 0 - value : value)
    const order = db(orders[report]).find(doc.orderId)
    const salesmanId = (isSales && order?.salesmanId) || null
    // The document's own tax is shared among its items, weighted by the tax included in each, so
    // the lines follow the document's figure rather than a tax worked out afresh for each line.
    const taxes = spread(
      doc.taxAmount,
      doc.items.map(({ amount, taxRate }) => includedTax(amount, taxRate)),
    )
    return doc.items.map((item, index): TradeLine => {
      const { code, name, spec, unit, category, brand } = db(materials).get(item.materialId)
      // An item of 113 with a tax share of 13 gives 100, or -100 on a return.
      const amount = signed(round2(item.amount - (taxes[index] || 0)))
      // A line has the id of its movement.
      const cost = signed(Math.abs(db(movements).get(item.id).costAmount))
      // Profit needs no sign of its own, because both parts already have one: 100 less 80 is 20 on
      // a sale, and -100 less -80 is -20 on its return. A warehouse given on the item takes
      // precedence over that of the document.
      return {
        docId: doc.id,
        docNo: doc.docNo,
        kind,
        isReturn: returns,
        bizDate: doc.bizDate,
        partnerId: doc.partnerId,
        partnerName: doc.partnerName,
        region: (isSales && db(customers).find(doc.partnerId)?.region) || null,
        salesmanId,
        salesmanName: salesmanId ? userName(db, salesmanId) : null,
        materialId: item.materialId,
        materialCode: code,
        materialName: name,
        spec,
        unit,
        category,
        brand,
        warehouseId: item.warehouseId ?? doc.warehouseId,
        warehouseName: item.warehouseName ?? doc.warehouseName,
        qty: signed(item.qty),
        price: item.price,
        amount,
        taxedAmount: signed(item.amount),
        cost,
        costed: 1,
        profit: round2(amount - cost),
        remark: doc.remark,
      }
    })
  })
}

/**
 * To two decimals, with null when the whole is 0: 1 of 3 gives 33.33.
 */
export const percentOf = (part: number, whole: number): number | null =>
  whole ? round2((part / whole) * 100) : null

/**
 * Sums a set of lines into one row of figures. Lines of 10 sent and -2 returned give 10 sent, 2
 * returned and 8 net, as returned quantities and amounts are turned positive for display. The
 * average price is null when the net quantity is 0, and a document counts once however many lines
 * it has.
 */
export function figuresOf(lines: TradeLine[]): JxcFigures & { cost: number; profit: number } {
  const sum = (field: 'qty' | 'amount' | 'taxedAmount' | 'cost' | 'profit', rows = lines) =>
    sumOf(rows, (line) => line[field])
  const [sent, returned] = [
    lines.filter(({ isReturn }) => !isReturn),
    lines.filter(({ isReturn }) => isReturn),
  ]
  // Returns are already negative, so plain sums over all lines are the net figures.
  const [netQty, netAmount, profit] = [sum('qty'), sum('amount'), sum('profit')]
  return {
    bizQty: sum('qty', sent),
    returnQty: 0 - sum('qty', returned),
    netQty,
    bizAmount: sum('amount', sent),
    returnAmount: 0 - sum('amount', returned),
    netAmount,
    taxedAmount: sum('taxedAmount'),
    cost: sum('cost'),
    missingCost: 0,
    profit,
    margin: percentOf(profit, netAmount),
    avgPrice: netQty ? round4(netAmount / netQty) : null,
    docCount: new Set(lines.map(({ docId }) => docId)).size,
  }
}

/**
 * Dates without a time are read as midnight UTC, so clock changes cannot produce fractions:
 * 2024-02-28 to 2024-03-01 is 2. The result is negative when the second date is the earlier one.
 */
export const daysBetween = (from: string, to: string): number =>
  (Date.parse(to) - Date.parse(from)) / 86_400_000
