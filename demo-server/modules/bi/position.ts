// What the company had and owed on a day, and the money that moved.
import type { JxcAssetsResult, PartnerBalance } from '../../../src/api/bi/jxc.ts'
import { Refusal } from '../../answers.ts'
import { accounts } from '../../books/accounts.ts'
import { bills, isOverdue, partnerOf, writeOffs } from '../../books/bills.ts'
import { voucherOf } from '../../books/vouchers.ts'
import { day, isDate } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { advances, applications } from '../fin/advanceBook.ts'
import { cashMoves, receivedAndPaid } from '../fin/cashMoves.ts'
import { notes } from '../fin/notes.ts'
import type { Direction } from '../fin/partnerMoney.ts'
import { groupRows } from '../fin/stockAge.ts'
import { balanceAfter, entriesOn, moneyAccountIds } from '../fin/treasury.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { stockOn } from './stockOn.ts'

const amountOf = (rows: { amount: number }[]) => sumOf(rows, ({ amount }) => amount)

/**
 * Works out the position at the close of asOf from dated documents instead of stored balances:
 * bills, advances, notes, account entries and stock are each taken back to that day and then added
 * up.
 */
export function assetsOn({ db, query: { asOf = day() }, say }: Call): JxcAssetsResult {
  // Dates are compared as text, which is why the format is checked first. A day still to come is
  // refused; today is allowed and is the default.
  if (!isDate(asOf) || asOf > day()) throw new Refusal('截至日期无效', 'The date is not valid')

  // What was settled after the day was still open on it.
  const later = groupRows(
    db(writeOffs).rows.filter(({ date }) => date > asOf),
    ({ billId }) => billId,
  )
  // A bill stores what has been settled up to now, so later write-offs are added back. Of a bill
  // of 100 with 70 settled, 30 of it after the day, 60 was open: 100 - 70 + 30. Discounts count as
  // settlement too.
  const openBills = (wanted: string) =>
    db(bills)
      .rows.filter(({ kind, billDate }) => kind === wanted && billDate <= asOf)
      .map((bill) => ({
        bill,
        amount:
          bill.amount -
          bill.settledAmount +
          sumOf(later.get(bill.id) ?? [], ({ amount, discount }) => amount + discount),
      }))
  const [receivables, payables] = [openBills('AR'), openBills('AP')]
  // Bills are summed per partner before the filter, so a partner whose bills net to zero or less
  // takes no place among the ten.
  const topTen = (rows: typeof receivables): PartnerBalance[] =>
    [...groupRows(rows, ({ bill }) => bill.partnerId)]
      .map(([partnerId, own]) => ({
        partnerId,
        partnerName: partnerOf(db, own[0]!.bill).name,
        amount: amountOf(own),
      }))
      .filter(({ amount }) => amount > 0)
      .toSorted((a, b) => b.amount - a.amount)
      .slice(0, 10)

  // What was left of the advances on the day. An advance of 1000 with 400 applied by then and 100
  // applied later still counts for 600.
  const unusedAdvances = (wanted: Direction) =>
    sumOf(
      db(advances).rows.filter(({ kind, advanceDate }) => kind === wanted && advanceDate <= asOf),
      ({ id, amount }) =>
        amount -
        amountOf(
          db(applications).rows.filter(({ advanceId, applyDate }) => advanceId === id && applyDate <= asOf),
        ),
    )
  // A note's state is its last log entry dated by the day, so one received before it and passed on
  // after it is still held. This relies on the logs being in date order. A note with no entry by
  // then drops out.
  const notesAfter = (action: string) =>
    amountOf(
      db(notes).rows.filter(
        ({ logs }) => logs.findLast(({ actionDate }) => actionDate <= asOf)?.action === action,
      ),
    )

  const funds = moneyAccountIds(db).map((accountId) => {
    const { code, name } = db(accounts).get(accountId)
    return {
      accountId,
      code,
      name,
      balance: balanceAfter(
        db,
        [accountId],
        entriesOn(db, [accountId]).filter(({ date }) => date <= asOf),
      ),
    }
  })
  const money = sumOf(funds, ({ balance }) => balance)
  // Accounts whose code starts with 1001 are cash and the remaining funds are shown as bank: of
  // 500 in total with 80 in cash, 420 is bank.
  const cashBalance = sumOf(
    funds.filter(({ code }) => code.startsWith('1001')),
    ({ balance }) => balance,
  )

  const positions = stockOn(db, asOf)
  const inventoryAmount = amountOf(positions)
  const balances = {
    arBalance: amountOf(receivables),
    arOverdue: amountOf(receivables.filter(({ bill, amount }) => isOverdue(bill, asOf, amount))),
    notesReceivable: notesAfter('RECEIVE'),
    advancePaid: unusedAdvances('PAYMENT'),
    apBalance: amountOf(payables),
    notesPayable: notesAfter('ISSUE'),
    advanceReceived: unusedAdvances('RECEIPT'),
  }
  // Advances paid are a claim on suppliers and belong here, while advances received are still owed
  // to customers and come off in netAssets with the payables and notes issued.
  const owned = money + inventoryAmount + balances.arBalance + balances.notesReceivable + balances.advancePaid
  const unbooked = cashMoves(db).filter((move) => move.date <= asOf && !voucherOf(db, move).voucherId)

  // Stock whose warehouse can't be found is shown as in transit, and materials without a category
  // share a null key, so both breakdowns cover the full inventory amount.
  return {
    asOf,
    live: asOf === day(),
    inventoryEstimated: false,
    unvouchered: { count: unbooked.length, ...receivedAndPaid(unbooked) },
    cashBalance,
    bankBalance: round2(money - cashBalance),
    inventoryAmount,
    netAssets: round2(owned - balances.apBalance - balances.notesPayable - balances.advanceReceived),
    balances,
    funds,
    inventoryByWarehouse: [...groupRows(positions, ({ warehouseId }) => warehouseId)].map(([id, own]) => ({
      name: db(warehouses).find(id)?.name ?? say('调拨在途', 'In transit'),
      amount: amountOf(own),
    })),
    inventoryByCategory: [
      ...groupRows(positions, ({ materialId }) => db(materials).get(materialId).category ?? null),
    ].map(([key, own]) => ({ key, amount: amountOf(own) })),
    topReceivables: topTen(receivables),
    topPayables: topTen(payables),
  }
}
