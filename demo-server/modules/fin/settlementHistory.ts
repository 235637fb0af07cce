// How customers paid and suppliers were paid.
import type { Actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { bills, openFc, raiseBill, type StoredBill } from '../../books/bills.ts'
import { addDays, day, monthDay, now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Story } from '../../story.ts'
import { approveFully } from '../workflow/start.ts'
import { applyAdvance, recordAdvance } from './advanceBook.ts'
import { rateOn } from './currency.ts'
import { draftOffset, reviewOffset } from './offsets.ts'
import { SIDES, type Direction } from './partnerMoney.ts'
import { createRefund, createSettlement, makeSettlementVoucher } from './settlementBook.ts'
import { drawUpStatement, unstatedBills } from './supplierStatements.ts'

const FOREIGN_CUSTOMER = 3

export default defineModule({
  name: 'fin',
  // Two recurring runs settle what is due, from customers every 7 days and to suppliers every 14;
  // the rest are single events on set days. They go through the modules' own functions, so
  // periods, amounts and approvals are checked here as well.
  history(story) {
    story.every(7, 'settle', 'shixin', (by) => settleWhatIsDue(by, 'RECEIPT', story.today))
    story.every(14, 'settle', 'shixin', (by) => settleWhatIsDue(by, 'PAYMENT', story.today))
    foreignServices(story)
    advancesAndOffsets(story)
    supplierStatements(story)
  },
})

/**
 * The account is found by its code, so no row id is fixed here.
 */
const transfer = ({ db }: Actor) => ({ accountId: accountByCode(db, '100201').id, method: 'TRANSFER' })

/**
 * Makes one settlement for each partner and currency, since a settlement takes its single currency
 * from its first bill.
 */
function settleWhatIsDue(by: Actor, kind: Direction, today: string): void {
  // Ids such as 4, 13 and 22 stay unpaid while their due date is less than 130 days before today,
  // so the books show overdue bills. Older ones are settled after all.
  const isLate = ({ id, dueDate }: StoredBill) => id % 9 === 4 && dueDate > addDays(today, -130)
  const groups = new Map<string, StoredBill[]>()
  for (const bill of by.db(bills).rows) {
    // day() moves with the story while today stays fixed. Bills dated within the last 20 days
    // before today are left open, whatever their due date.
    const isDue = bill.status !== 'SETTLED' && bill.dueDate <= day() && bill.billDate < addDays(today, -20)
    if (bill.kind !== SIDES[kind].bills || !isDue || isLate(bill)) continue
    const key = `${bill.partnerId} ${bill.currency}`
    groups.set(key, [...(groups.get(key) ?? []), bill])
  }
  for (const due of groups.values()) {
    const { partnerId, currency } = due[0]!
    const items = due.map((bill) => {
      const open = openFc(bill)
      // An id divisible by 5 with more than 1000 open is let off what exceeds a full ten: 1234.56
      // is settled by 1230 and a discount of 4.56.
      const discount = bill.id % 5 === 0 && open > 1000 ? round2(open % 10) : 0
      return { billId: bill.id, amount: round2(open - discount), discount }
    })
    const totalAmount = sumOf(items, ({ amount }) => amount)
    // Credit bills can outweigh the others. createSettlement would refuse a negative total, so
    // such a group waits for a later run.
    if (totalAmount <= 0) continue
    const money = { items, totalAmount, toAdvance: false, exchangeRate: rateOn(by.db, currency, day()) }
    const settlement = createSettlement(by, {
      kind,
      partnerId,
      settleDate: day(),
      remark: '',
      ...transfer(by),
      ...money,
    })
    // What is made today stays unfinished: a receipt lacks its voucher, and a payment may still be
    // in approval.
    if (day() === today) continue
    // Approval goes first, because makeSettlementVoucher refuses a settlement that is not in
    // effect.
    approveFully(by.db, settlement)
    makeSettlementVoucher(by, settlement)
  }
}

function foreignServices({ on }: Story): void {
  // Each pair gives the day of the event and the amount in USD.
  for (const [days, amount] of [
    [-200, 3600],
    [-110, 2450],
    [-18, 5200],
    [-6, 1800],
  ] as const) {
    on(days, 'sell', 'accountant', (by) => {
      const service = { sourceType: 'TICKET', remark: '海外现场调试服务费' } as const
      raiseBill(by, {
        ...service,
        shares: [{ account: 'OTHER_REVENUE' }],
        kind: 'AR',
        partnerId: FOREIGN_CUSTOMER,
        currency: 'USD',
        amount,
      })
    })
  }
}

function advancesAndOffsets({ on, after }: Story): void {
  // These advances are all in CNY, so they need no rate.
  const advance = (by: Actor, kind: Direction, partnerId: number, amount: number, remark: string) => {
    const money = { amount, currency: 'CNY', exchangeRate: null }
    return recordAdvance(by, { kind, partnerId, advanceDate: day(), remark, ...transfer(by), ...money })
  }
  const offset = (
    by: Actor,
    kind: 'AR' | 'AP',
    partnerId: number,
    item: string,
    amount: number,
    remark: string,
  ) => {
    const blank = { beginDate: null, endDate: null, ticketNo: null, accountId: null }
    return draftOffset(by, {
      ...blank,
      kind,
      partnerId,
      item,
      amount,
      remark,
      offsetDate: day(),
      handlerId: by.user.id,
    })
  }

  on(-45, 'settle', 'shixin', (first) => {
    const deposit = advance(first, 'RECEIPT', 1, 30_000, '年度框架订单定金')
    after(20, 'book', 'accountant', (by) => {
      // Settled bills and credit ones have nothing above 0 open, and the currency has to be that
      // of the deposit.
      const isOpen = (bill: StoredBill) => bill.kind === 'AR' && bill.currency === 'CNY' && openFc(bill) > 0
      const bill = by.db(bills).rows.find((each) => each.partnerId === 1 && isOpen(each))
      // Uses at most 12,000, and no more than the bill has open: a bill of 8,000 takes 8,000. At
      // least 18,000 of the deposit is left, or all of it when no bill is open.
      if (bill)
        applyAdvance(by, deposit, day(), [{ billId: bill.id, amount: Math.min(openFc(bill), 12_000) }])
    })
  })
  on(-12, 'settle', 'shixin', (by) => advance(by, 'PAYMENT', 2, 15_000, '模具预付款'))
  on(-8, 'settle', 'shixin', (by) => advance(by, 'RECEIPT', 4, 8000, '样机订金'))

  on(-90, 'book', 'accountant', (by) =>
    reviewOffset(by, offset(by, 'AR', 1, 'FREIGHT', 1260, '客户垫付运费')),
  )
  on(-9, 'book', 'accountant', (by) => reviewOffset(by, offset(by, 'AP', 1, 'WARRANTY', 860, '来料不良赔偿')))
  // This one is never passed to reviewOffset, so it stays a draft.
  on(-2, 'book', 'accountant', (by) => offset(by, 'AR', 4, 'REBATE', 2400, '季度销售返利'))
  on(-15, 'book', 'accountant', (by) => {
    const warranty = offset(by, 'AR', 2, 'WARRANTY', 3200, '质保期内维修赔偿')
    reviewOffset(by, warranty)
    // The review has to come first: createRefund accepts only a credit receivable with an open
    // amount, which is expected under billId by now. Of the 3200, 1200 is paid back.
    const refund = { billId: warranty.billId!, amount: 1200, settleDate: day(), exchangeRate: null }
    makeSettlementVoucher(
      by,
      createRefund(by, { ...refund, ...transfer(by), remark: '部分赔偿现汇退回', requestKey: '' }),
    )
  })
}

function supplierStatements({ on }: Story): void {
  const statuses = ['CONFIRMED', 'CONFIRMED', 'DISPUTED', 'SENT', 'DRAFT'] as const
  on(monthDay(-1, 5), 'book', 'accountant', (by) => {
    const [beginDate, endDate] = [monthDay(-3, 1), monthDay(-1, 31)]
    // The Set keeps each supplier once, however many unstated bills it has.
    const supplierIds = [
      ...new Set(unstatedBills(by.db, beginDate, endDate).map(({ partnerId }) => partnerId)),
    ]
    // Each supplier takes the status at its own index. The slice stops at five, the length of
    // statuses, so the lookup can't run past the end; with fewer suppliers the last statuses go
    // unused.
    for (const [index, supplierId] of supplierIds.slice(0, statuses.length).entries()) {
      const statement = drawUpStatement(by, { supplierId, beginDate, endDate, remark: null })
      statement.status = statuses[index]!
      if (statement.status === 'DISPUTED')
        statement.supplierRemark = '有一批货的单价与订单不符，请核对后重新发送'
      // Only a confirmed statement gets a confirm time and an invoice. The index keeps the invoice
      // numbers apart: the first two end in 8200 and 8201.
      if (statement.status !== 'CONFIRMED') continue
      const invoice = {
        invoiceNo: `2531200000004417${8200 + index}`,
        invoiceAmount: statement.amount,
        invoiceDate: day(),
      }
      Object.assign(statement, { confirmTime: now(), ...invoice })
    }
  })
}
