/*
 * Works out what salespeople earn in commission for one period and keeps the result as a sheet
 * with one line per salesperson. Trade documents, stock movements and write-offs are first turned
 * into signed credits, which calculateSheet totals per basis and runs through the rules. A sheet
 * goes from DRAFT to CONFIRMED, and recalculation is refused while it is confirmed. The link to a
 * payroll sits on the sheet, while the adjustments sit on the lines.
 */
import type {
  CommissionLine,
  CommissionLineDetail,
  CommissionRule,
} from '../../../../src/api/fin/commission.ts'
import type { CommissionBasis, CommissionSheetStatus } from '../../../../src/enums.ts'
import { userName } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { writeOffs } from '../../../books/bills.ts'
import { movements } from '../../../books/stockTables.ts'
import { periodOf } from '../../../clock.ts'
import { round2, sumOf } from '../../../money.ts'
import { defineTable, type Database, type Row } from '../../../state.ts'
import { payrolls, type StoredPayroll } from '../../hr/payrollBook.ts'
import { orders } from '../../scm/orderBook.ts'
import { customers } from '../../scm/partners.ts'
import { tradeDocs, TRADES } from '../../scm/tradeBook.ts'
import { materials } from '../../wms/catalogue.ts'

/**
 * The final amount is left out because it follows from the commission and the adjustment;
 * finalAmount derives it whenever it is needed, so the two cannot drift apart.
 */
type StoredLine = Omit<CommissionLine, 'finalAmount'> & { period: number; salesmanId: number }

/** A contribution to what a salesperson has sold, earned or collected. */
interface Credit {
  /**
   * Empty when the order or customer has nobody assigned; such a credit earns no one a line.
   */
  salesmanId?: number | null
  basis: CommissionBasis
  /**
   * Left off receipts, so a RECEIPT rule that names a material category finds a base of zero and
   * pays nothing.
   */
  category?: string | null
  /**
   * Signed: returns and the cost of goods delivered reduce the totals.
   */
  amount: number
}

/**
 * The rate is a percentage: 0.5 on a base of 10,000 gives 50. Unless overridden, a rule is in
 * force, covers every salesperson and category, and has no threshold.
 */
const rule = (name: string, basis: CommissionBasis, rate: number, more: Partial<CommissionRule> = {}) => ({
  name,
  basis,
  rate,
  salesmanId: null,
  materialCategory: null,
  threshold: 0,
  status: 1,
  remark: null,
  ...more,
})

export const commissionRules = defineTable<CommissionRule>(() => [
  rule('成品销售提成', 'SALES', 0.5, { materialCategory: 'FINISHED' }),
  rule('毛利奖励', 'PROFIT', 1, { threshold: 20_000, remark: '当月毛利达到两万元' }),
  rule('回款提成', 'RECEIPT', 0.2),
])

/** The id is the period; `payrollId` is the payroll that has taken the amounts over. */
export const commissionSheets = defineTable<Row & { status: CommissionSheetStatus; payrollId?: number }>()
export const commissionLines = defineTable<StoredLine>()

export const finalAmount = ({ commissionAmount, adjustAmount }: StoredLine) =>
  round2(commissionAmount + adjustAmount)

export const linesOf = (db: Database, period: number) =>
  db(commissionLines).rows.filter((line) => line.period === period)

/** A draft of a payroll may have been deleted. */
export const payrollWith = (db: Database, period: number): StoredPayroll | undefined =>
  db(payrolls).find(db(commissionSheets).get(period).payrollId)

/**
 * A period without a sheet passes, so this also suits the first calculation.
 */
export function expectUnconfirmed(db: Database, period: number): void {
  if (db(commissionSheets).find(period)?.status === 'CONFIRMED') {
    throw new Refusal('本期提成已确认', 'The commissions of this period are confirmed')
  }
}

/** Adjustments by hand outlast a recalculation. */
export function calculateSheet(db: Database, period: number): void {
  expectUnconfirmed(db, period)
  if (!db(commissionSheets).find(period)) db(commissionSheets).insert({ id: period, status: 'DRAFT' })
  // Must be read before the lines are removed, since adjustments and remarks are carried over from
  // this copy.
  const before = linesOf(db, period)
  const credits = [...salesCredits(db, period), ...receiptCredits(db, period)]
  const adjusted = before.filter(({ adjustAmount }) => adjustAmount)
  db(commissionLines).remove(before.map(({ id }) => id))
  // Someone with an adjustment but no credits left still gets a line, or the adjustment would
  // vanish. Missing ids drop out here, because flatMap flattens the empty array.
  for (const salesmanId of new Set([...credits, ...adjusted].flatMap((each) => each.salesmanId ?? []))) {
    const own = credits.filter((credit) => credit.salesmanId === salesmanId)
    const total = (basis: CommissionBasis, category?: string | null) =>
      round2(
        sumOf(own, (each) =>
          each.basis === basis && (!category || each.category === category) ? each.amount : 0,
        ),
      )
    // Rules add up: when several fit the same salesperson, each gives its own detail entry.
    const detail = db(commissionRules).rows.flatMap((each): CommissionLineDetail[] => {
      const { basis, materialCategory: category, name: ruleName, rate, threshold } = each
      const base = total(basis, category)
      const applies = each.status === 1 && (each.salesmanId ?? salesmanId) === salesmanId
      // The threshold is a gate, not an allowance: at 1 percent from 20,000, a profit of 25,000
      // pays 250 on the whole base, and 19,999 pays nothing. Without a threshold, a negative base
      // gives a negative commission.
      if (!applies || !base || (threshold && base < threshold)) return []
      return [{ basis, category, base, ruleName, rate, amount: round2((base * rate) / 100) }]
    })
    const { adjustAmount = 0, remark = null } = before.find((line) => line.salesmanId === salesmanId) ?? {}
    db(commissionLines).insert({
      period,
      salesmanId,
      salesmanName: userName(db, salesmanId),
      salesAmount: total('SALES'),
      profitAmount: total('PROFIT'),
      receiptAmount: total('RECEIPT'),
      commissionAmount: sumOf(detail, ({ amount }) => amount),
      adjustAmount,
      remark,
      detail: JSON.stringify(detail),
    })
  }
}

/** Deliveries less returns without tax, for the salesperson of their order. */
function salesCredits(db: Database, period: number): Credit[] {
  const categoryOf = (materialId: number) => db(materials).find(materialId)?.category
  // Links a warehouse document number to the order's salesperson. It holds documents of this
  // period alone, which is what limits the movements further down to the period.
  const sellers = new Map<string | null, number | null | undefined>()
  const credits: Credit[] = []
  for (const { kind, bizDate, orderId, wmsDocNo, items } of db(tradeDocs).rows) {
    if (TRADES[kind].orderKind !== 'sales' || periodOf(bizDate) !== period) continue
    const salesmanId = db(orders.sales).find(orderId)?.salesmanId
    sellers.set(wmsDocNo, salesmanId)
    for (const { materialId, amount, taxRate } of items) {
      // The document's sign is turned round so that a delivery counts as positive. With sign -1,
      // an amount of 113 at 13 percent tax gives 113 / 1.13 = 100.
      const net = round2((-TRADES[kind].sign * amount) / (1 + taxRate / 100))
      const credit = { salesmanId, category: categoryOf(materialId), amount: net }
      // Profit starts as the full net sale; the cost is taken off by the movements below.
      credits.push({ ...credit, basis: 'SALES' }, { ...credit, basis: 'PROFIT' })
    }
  }
  // Costs are added with the sign they carry: a delivery sold for 100 whose movement has a cost of
  // -70 leaves a profit of 30. This loop needs the sellers map complete, so it runs after the
  // documents.
  for (const { docNo, materialId, costAmount: amount } of db(movements).rows) {
    const salesmanId = sellers.get(docNo)
    if (salesmanId) credits.push({ salesmanId, basis: 'PROFIT', category: categoryOf(materialId), amount })
  }
  return credits
}

/** What has settled receivables, for whoever looks after the customer. */
const receiptCredits = (db: Database, period: number): Credit[] =>
  db(writeOffs)
    .rows.filter(({ kind, type, date }) => kind === 'AR' && type !== 'BAD_DEBT' && periodOf(date) === period)
    .map(({ partnerId, amount }) => ({
      salesmanId: db(customers).find(partnerId)?.ownerId,
      basis: 'RECEIPT',
      amount,
    }))
