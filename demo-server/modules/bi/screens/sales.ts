/*
 * Builds the data of the sales screen by turning three sources into lists of dated amounts:
 * approved orders, shipped document lines and approved receipts. The same helpers then cut those
 * lists by day, month or year and sum or rank them, so a figure's period depends on the date
 * prefix handed to them. Order lists, overdue orders and open statuses are taken from the sales
 * orders directly, because they need more than a date and an amount.
 */
import type { NamedAmount, SalesScreenData } from '../../../../src/api/bi/screen.ts'
import { userName } from '../../../access.ts'
import { bills } from '../../../books/bills.ts'
import { addMonths, day } from '../../../clock.ts'
import { round2, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { settlements } from '../../fin/settlementBook.ts'
import { isApproved, isUnderWay, orderedValue, orders, type StoredOrder } from '../../scm/orderBook.ts'
import { customers } from '../../scm/partners.ts'
import { tradeDocs, TRADES } from '../../scm/tradeBook.ts'
import { groups, isThisMonth, labelOf, LATEST } from './sums.ts'

/** In CNY, with tax. */
interface Entry extends NamedAmount {
  /**
   * Must be text that begins with year, month and day in that order, because periods are matched
   * as prefixes and compared as strings.
   */
  date: string
}

/**
 * The screen shows these statuses in this order, including those that have no orders.
 */
const OPEN_STATUSES = ['DRAFT', 'APPROVING', 'APPROVED', 'PARTIAL']

/**
 * Wraps a single order in a list, so that its value follows the same rule as a sum over several.
 */
const worthOf = (order: StoredOrder) => orderedValue([order])

/** A year, a month or a day, as dates begin. */
const within = <Item extends Entry>(entries: Item[], span: string) =>
  entries.filter(({ date }) => date.startsWith(span))

/**
 * The amounts are added first and the sum is rounded once.
 */
const total = (entries: Entry[], span = '') => round2(sumOf(within(entries, span), ({ amount }) => amount))

/**
 * Groups by name, so two entries with the same name share a place in the ranking. The sort comes
 * before the cut, otherwise the ten first seen would be kept instead of the ten largest.
 */
const topTen = (entries: Entry[]) =>
  groups(entries, ({ name }) => name)
    .map(([name, own]) => ({ name, amount: total(own), orders: own.length }))
    .sort((a, b) => b.amount - a.amount)
    .slice(0, 10)

/** A line for each product; returns count against. */
const shippedLines = (db: Database) =>
  db(tradeDocs)
    .rows.filter(({ kind }) => TRADES[kind].orderKind === 'sales')
    .flatMap(({ kind, bizDate, partnerName, items }) =>
      items.map(({ materialName, amount }) => ({
        date: bizDate,
        name: materialName,
        customer: partnerName,
        amount: TRADES[kind].returns ? -amount : amount,
      })),
    )

export function salesScreen(db: Database): SalesScreenData {
  // The day one year back marks how far last year's shipments may count in the comparison.
  const [today, yearAgo] = [day(), addMonths(day(), -12)]
  // On 2024-05-17 these are 2024-05, 2024 and 2023.
  const [month, year, lastYear] = [today.slice(0, 7), today.slice(0, 4), yearAgo.slice(0, 4)]
  const all = db(orders.sales).rows
  // The entry's name is the salesman here, which lets topTen rank salesmen without a grouping of
  // its own.
  const ordered = all
    .filter(isApproved)
    .map((order) => ({ date: order.orderDate, name: userName(db, order.salesmanId), amount: worthOf(order) }))
  // These lines also decide whether last year can be compared: 2022-12-30 sorts before 2023 but
  // 2023-01-05 does not, so at least one line from an earlier year is needed.
  const shipped = shippedLines(db)
  // A part of last year, the company's first, is nothing to compare this one with.
  const shippedBefore = shipped.some(({ date }) => date < lastYear) ? within(shipped, lastYear) : []
  // Receipts enter under the date they were settled, and those not yet approved are left out.
  const received = db(settlements)
    .rows.filter(({ kind, status }) => kind === 'RECEIPT' && status === 'APPROVED')
    .map(({ settleDate, partnerName, amount }) => ({ date: settleDate, name: partnerName, amount }))
  // Null marks a month without entries, as months still to come usually are; a month whose
  // shipments and returns cancel out gives 0.
  const monthTotal = (entries: Entry[], span: string) =>
    within(entries, span).length ? total(entries, span) : null
  // Last year's shipped amount stops at the same day a year ago, so that it covers as much of the
  // year as this year's figure. An order due today is not overdue yet. For the customer ranking
  // the line's name is replaced by its customer, since topTen groups by name.
  return {
    kpi: {
      todayOrders: within(ordered, today).length,
      todayOrderAmount: total(ordered, today),
      monthOrderAmount: total(ordered, month),
      yearOrderAmount: total(ordered, year),
      todayShipped: total(shipped, today),
      monthShipped: total(shipped, month),
      yearShipped: total(shipped, year),
      lastYearShipped: total(shippedBefore.filter(({ date }) => date <= yearAgo)),
      monthReceipt: total(received, month),
      yearReceipt: total(received, year),
      receivable: sumOf(db(bills).rows, (bill) =>
        bill.kind === 'AR' ? bill.amount - bill.settledAmount : 0,
      ),
      overdueOrders: all.filter(
        (order) => isUnderWay(order) && order.deliveryDate && order.deliveryDate < today,
      ).length,
      newCustomers: db(customers).rows.filter(({ createTime }) => isThisMonth(createTime)).length,
    },
    monthly: Array.from({ length: 12 }, (_, index) => {
      // The padding keeps months apart: 2024-1 would match October to December and miss January,
      // which is written 2024-01.
      const digits = String(index + 1).padStart(2, '0')
      return {
        month: index + 1,
        orders: monthTotal(ordered, `${year}-${digits}`),
        shipped: monthTotal(shipped, `${year}-${digits}`),
        lastYear: monthTotal(shippedBefore, `${lastYear}-${digits}`),
      }
    }),
    topCustomers: topTen(within(shipped, year).map((line) => ({ ...line, name: line.customer }))),
    topProducts: topTen(within(shipped, year)),
    salesmen: topTen(within(ordered, month).filter(({ name }) => name)),
    orders: all
      .slice(-LATEST)
      .reverse()
      .map((order) => ({
        orderDate: order.orderDate,
        orderNo: order.orderNo,
        customer: order.partnerName,
        amount: worthOf(order),
        status: order.status,
        statusLabel: labelOf(db, 'scm_order_status', order.status),
      })),
    orderStatus: OPEN_STATUSES.map((status) => {
      // Taken from all orders of any date, so a status without orders yields a count and an amount
      // of 0.
      const own = all.filter((order) => order.status === status)
      return {
        status,
        label: labelOf(db, 'scm_order_status', status),
        orders: own.length,
        amount: sumOf(own, worthOf),
      }
    }),
  }
}
