/*
 * Keeps sales rebate agreements and turns a customer's deliveries in a period into a rebate by
 * tiers. An agreement starts ACTIVE, is settled once its period is over, and can be unsettled
 * again. Settling either raises a negative receivable bill or adds to a balance that later orders
 * may use, depending on the settle mode. That balance is not stored anywhere: it is recomputed
 * from the settled agreements and the sales orders. A listener checks it whenever an order is
 * saved, and unsettling checks that it has not fallen below zero.
 */
import type { RebateAgreement, RebateFigures, RebatePayload } from '../../../src/api/scm/rebate.ts'
import { actor, madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { billsOf, cancelBill, raiseBill } from '../../books/bills.ts'
import { expectUnbooked } from '../../books/vouchers.ts'
import { day, isDate, moment } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { dealerCustomerId } from '../../people.ts'
import { defineTable, type Database } from '../../state.ts'
import { pricingGroup } from './menuGroups.ts'
import { orders, orderSaved, takenBy, type StoredOrder } from './orderBook.ts'
import { includedTax } from './orderLines.ts'
import { customers } from './partners.ts'
import { tradeDocs } from './tradeBook.ts'

/**
 * The customer's name is not stored; the `show` of the routes looks it up.
 */
export type StoredRebate = Omit<RebateAgreement, 'customerName'>

/**
 * The table starts with two settled agreements, so both customers have a balance from the
 * beginning. Their period ends on day -430, before the first agreement of the history, so they do
 * not overlap with it.
 */
export const rebates = defineTable<StoredRebate>((db) =>
  [dealerCustomerId, 1].map((customerId, index) => {
    // Sales of 268,000 and 325,000 both reach the 250,000 tier, so 1.5 percent gives rebates of
    // 4,020 and 4,875.
    const salesAmount = 268_000 + index * 57_000
    return {
      rebateNo: `RB${day(-500).replaceAll('-', '')}000${index + 1}`,
      customerId,
      beginDate: day(-500),
      endDate: day(-430),
      settleMode: 'NEXT_ORDER',
      remark: null,
      tiers: [
        { id: index * 2 + 1, minAmount: 100_000, rate: 1 },
        { id: index * 2 + 2, minAmount: 250_000, rate: 1.5 },
      ],
      status: 'SETTLED',
      salesAmount,
      rate: 1.5,
      rebateAmount: round2(salesAmount * 0.015),
      settleDate: day(-425),
      billNo: null,
      ...madeBy(actor(db, 'zhouming')),
      createTime: moment(-500),
    }
  }),
)

/** In CNY: what was settled against later orders, less what orders have set off. */
export function rebateBalance(db: Database, customerId: number, excludeOrderId?: number): number {
  // Rebates settled by credit note are not counted, because the customer already got them as a
  // bill.
  const earned = db(rebates).rows.filter(
    (row) => row.customerId === customerId && row.status === 'SETTLED' && row.settleMode === 'NEXT_ORDER',
  )
  // The order being saved can be left out, so that its own rebate is not held against it.
  const placed = db(orders.sales).rows.filter(
    ({ id, partnerId }) => partnerId === customerId && id !== excludeOrderId,
  )
  return round2(sumOf(earned, ({ rebateAmount }) => rebateAmount ?? 0) - sumOf(placed, usedRebate))
}

/** As much of it as the lines have got. */
function usedRebate(order: StoredOrder): number {
  // The rebate counts in proportion to the discount the lines have kept. With 100 given, 60 kept
  // and a rebate of 50, the order has used 30, and the other 20 are back in the balance. With no
  // discount given the result is 0, which also avoids dividing by zero.
  const given = sumOf(order.items, ({ discountShare }) => discountShare)
  const kept = sumOf(order.items, (line) => takenBy(order, line).share)
  return given ? round2(((order.rebateAmount ?? 0) * kept) / given) : 0
}

/** The period's deliveries less its returns, all at the rate of the highest tier that they reach. */
export function rebateFigures(
  db: Database,
  { customerId, beginDate, endDate, tiers }: StoredRebate,
): RebateFigures {
  // Both the first and the last day of the period count.
  const docs = db(tradeDocs).rows.filter(
    ({ partnerId, bizDate }) => partnerId === customerId && beginDate <= bizDate && bizDate <= endDate,
  )
  const totalOf = (wanted: string) =>
    sumOf(docs, ({ kind, totalAmount }) => (kind === wanted ? totalAmount : 0))
  const salesAmount = round2(totalOf('salesOut') - totalOf('salesReturn'))
  // `findLast` finds the highest tier reached only because `termsOf` stores the tiers in rising
  // order. Below the lowest tier the rate is 0.
  const rate = tiers.findLast(({ minAmount }) => minAmount <= salesAmount)?.rate ?? 0
  // The rate applies to all sales, not just to the part above the tier. With tiers at 10,000,
  // 150,000 and 400,000 for 1, 1.5 and 2 percent, sales of 200,000 earn 3,000.
  return { salesAmount, rate, rebateAmount: round2((salesAmount * rate) / 100) }
}

/**
 * Used for new agreements and again by `unsettle`, so a field that `settle` fills in has to be
 * listed here or it would survive the undoing.
 */
const UNSETTLED = {
  status: 'ACTIVE',
  salesAmount: null,
  rate: null,
  rebateAmount: null,
  settleDate: null,
  billNo: null,
} as const

/**
 * The terms are checked first, so a refused agreement takes no number.
 */
function agree(by: Actor, input: RebatePayload): StoredRebate {
  const terms = termsOf(by.db, input)
  return by
    .db(rebates)
    .insert({ ...terms, ...UNSETTLED, rebateNo: nextNo(by.db, 'scm_rebate'), ...madeBy(by) })
}

/** The tiers are kept in rising order. */
function termsOf(db: Database, input: RebatePayload, own?: StoredRebate) {
  const { customerId, beginDate, endDate, settleMode, remark } = input
  const { name } = db(customers).get(customerId)
  if (!isDate(beginDate) || !isDate(endDate) || endDate < beginDate) {
    throw new Refusal('结束日期不能早于开始日期', 'The period cannot end before it begins')
  }
  // Two periods overlap when each begins no later than the other ends, so sharing a single day is
  // enough. Settled agreements count too, which keeps a delivery from earning two rebates. `own`
  // is the agreement being edited, which must not clash with itself.
  const other = db(rebates).rows.find(
    (row) =>
      row !== own && row.customerId === customerId && row.beginDate <= endDate && beginDate <= row.endDate,
  )
  if (other) {
    throw new Refusal(
      `「${name}」在此期间已有返利协议 ${other.rebateNo}`,
      `"${name}" has agreement ${other.rebateNo} in this period`,
    )
  }
  // A missing sales figure becomes -1 and a missing rate 0, and both fail the check below. Ids
  // follow the order of entry, as they are given before the sorting.
  const tiers = input.tiers
    .map(({ minAmount = -1, rate = 0 }, index) => ({ id: index + 1, minAmount, rate }))
    .toSorted((a, b) => a.minAmount - b.minAmount)
  if (!tiers.length || !tiers.every(({ minAmount, rate }) => minAmount >= 0 && rate > 0 && rate <= 100)) {
    throw new Refusal('请填写每个阶梯的销售额和返利率', 'Enter the sales and the rate of every tier')
  }
  // With equal minimums it would depend only on the order of entry which rate applies.
  if (new Set(tiers.map(({ minAmount }) => minAmount)).size < tiers.length) {
    throw new Refusal('阶梯的销售额不能重复', 'Two tiers cannot have the same sales')
  }
  return { customerId, beginDate, endDate, settleMode, remark, tiers }
}

/**
 * The last day itself is not due yet, which matches the test in `settle`.
 */
const isDue = ({ status, endDate }: Pick<StoredRebate, 'status' | 'endDate'>) =>
  status === 'ACTIVE' && endDate < day()

function expectActive({ status }: StoredRebate): void {
  if (status !== 'ACTIVE') throw new Refusal('协议已结算，请先撤销结算', 'The agreement has been settled')
}

/**
 * The figures are worked out once and stored, so later changes to the period's documents do not
 * alter a settled agreement.
 */
function settle(by: Actor, agreement: StoredRebate, settleDate = day()): RebateFigures {
  expectActive(agreement)
  if (agreement.endDate >= day()) throw new Refusal('期间结束后才能结算', 'The period has not ended yet')
  const figures = rebateFigures(by.db, agreement)
  Object.assign(agreement, figures, { status: 'SETTLED', settleDate })
  // In the other mode there is no bill, and the SETTLED status alone puts the amount into the
  // balance. A rebate of 0 needs no bill either.
  if (agreement.settleMode === 'CREDIT_NOTE' && figures.rebateAmount) {
    // The amounts are negative, so the bill lowers what the customer owes. Its source number is
    // the agreement's number, by which `unsettle` finds it again.
    agreement.billNo = raiseBill(by, {
      kind: 'AR',
      partnerId: agreement.customerId,
      sourceType: 'REBATE',
      sourceId: agreement.id,
      sourceNo: agreement.rebateNo,
      billDate: settleDate,
      amount: -figures.rebateAmount,
      taxAmount: -includedTax(figures.rebateAmount, 13),
    }).billNo
  }
  return figures
}

function unsettle(by: Actor, agreement: StoredRebate): void {
  if (agreement.status !== 'SETTLED') throw new Refusal('协议尚未结算', 'The agreement has not been settled')
  // Each bill must pass the voucher check before it is cancelled.
  for (const bill of billsOf(by.db, agreement.rebateNo)) {
    expectUnbooked(by.db, bill)
    cancelBill(by, bill.id)
  }
  // This has to come before the balance check: only when the agreement is no longer SETTLED does
  // the balance leave it out. If 4,020 was earned here and orders used 1,000, the balance is now
  // -1,000 and the undoing is refused.
  Object.assign(agreement, UNSETTLED)
  if (rebateBalance(by.db, agreement.customerId) < 0) {
    throw new Refusal('返利余额已被订单抵扣，不能撤销', 'Orders have used the rebate already')
  }
}

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      pricingGroup({
        id: 5205,
        name: ['销售返利', 'Rebates'],
        path: 'rebate',
        component: 'scm/rebate/index',
        icon: 'PercentageOutlined',
        perms: 'scm:rebate:list',
        roles: ['sales', 'gm'],
        buttons: {
          'scm:rebate:add': ['维护协议', 'Edit agreements'],
          'scm:rebate:settle': ['结算', 'Settle'],
        },
      }),
    ],
  },
  codeRules: { scm_rebate: codeRule(['返利协议', 'Rebate agreements'], 'RB') },
  listeners: [
    orderSaved.listen(({ db }, { order }) => {
      if (!order.rebateAmount) return
      // Leaves this order out, so saving it again does not count its rebate twice. With 4,020
      // earned and 1,000 used by other orders, this one may use up to 3,020.
      const balance = rebateBalance(db, order.partnerId, order.id)
      if (!(order.rebateAmount <= balance)) {
        throw new Refusal(`可用返利余额只有 ¥${balance}`, `The rebate balance is only ¥${balance}`)
      }
    }),
  ],

  history({ on, after }) {
    const halfYear = (by: Actor, customerId: number) =>
      agree(by, {
        customerId,
        beginDate: day(),
        endDate: day(180),
        settleMode: customerId === dealerCustomerId ? 'NEXT_ORDER' : 'CREDIT_NOTE',
        remark: '半年度返利',
        tiers: [
          { minAmount: 10_000, rate: 1 },
          { minAmount: 150_000, rate: 1.5 },
          { minAmount: 400_000, rate: 2 },
        ],
      })
    // Settling after 185 days works because the period ends after 180. It ends on day -150, so
    // customer 1 can have a new agreement on day -140 without an overlap.
    on(-330, 'sell', 'zhouming', (by) => {
      const agreement = halfYear(by, 1)
      after(185, 'settle', 'zhouming', (then) => settle(then, agreement))
    })
    // Ends on day -10 and is not settled here, so it shows up as due. The agreements made on day
    // -140 run to day 40.
    on(-190, 'sell', 'zhouming', (by) => halfYear(by, 3))
    on(-140, 'sell', 'zhouming', (by) => [1, 2, dealerCustomerId].forEach((id) => halfYear(by, id)))
  },

  routes({ db, get, post, put, resource }) {
    const [path, table] = ['/scm/rebate', db(rebates)]
    const [editing, settling] = [{ perm: 'scm:rebate:add' }, { perm: 'scm:rebate:settle' }]

    // Removing passes through `expectActive`, so a settled agreement has to be unsettled first.
    resource<StoredRebate, RebateAgreement>(path, rebates, {
      only: ['list', 'get', 'remove'],
      perms: { read: 'scm:rebate:list', write: editing.perm },
      search: ['rebateNo', 'customerName'],
      filters: { due: (row, value) => value !== 'true' || isDue(row) },
      show: (row) => ({ ...row, customerName: db(customers).get(row.customerId).name }),
      removing: expectActive,
    })
    post<number, RebatePayload>(path, (call) => agree(call, call.body).id, editing)
    put<void, RebatePayload>(
      `${path}/:id`,
      ({ id, body }) => {
        const agreement = table.get(id)
        expectActive(agreement)
        // The agreement is passed as `own`, and its number and status are not among the terms, so
        // they stay.
        Object.assign(agreement, termsOf(db, body, agreement))
      },
      editing,
    )
    // Only calculates and stores nothing, so it can show the figures before the period has ended.
    get<RebateFigures>(`${path}/:id/calc`, ({ id }) => rebateFigures(db, table.get(id)), {
      perm: 'scm:rebate:list',
    })
    post<RebateFigures, { settleDate?: string } | undefined>(
      `${path}/:id/settle`,
      (call) => settle(call, table.get(call.id), call.body?.settleDate),
      settling,
    )
    post(`${path}/:id/unsettle`, (call) => unsettle(call, table.get(call.id)), settling)
    // Without an order to exclude the number is NaN, which differs from every id, so all orders
    // count.
    get<number>(
      `${path}/balance`,
      ({ query }) => rebateBalance(db, Number(query.customerId), Number(query.excludeOrderId)),
      { perm: ['scm:sales:add', 'scm:sales:edit', 'scm:rebate:list'] },
    )
  },

  dashboard({ db, can, say }) {
    if (!can('scm:rebate:settle')) return {}
    return {
      todos: [
        {
          module: say('采购与销售', 'Purchasing & Sales'),
          title: say('待结算的返利协议', 'Rebates to settle'),
          count: db(rebates).rows.filter(isDue).length,
          level: 'normal',
          link: '/scm/rebate?due=1',
        },
      ],
    }
  },
})
