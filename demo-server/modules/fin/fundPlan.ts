/*
 * Forecasts the money accounts week by week or month by month. Open bills, waiting notes, planned
 * items and approved claims are first brought into one list of dated entries. The plan then starts
 * from the booked balance, corrected for movements without a voucher, and carries a closing
 * balance from period to period. The entry list behind the figures comes from the same source, so
 * both views agree.
 */
import type { FundPlan, FundPlanEntry, FundPlanItem, FundPlanPeriod } from '../../../src/api/fin/fundPlan.ts'
import { bills, openAmount, partnerOf } from '../../books/bills.ts'
import { voucherOf } from '../../books/vouchers.ts'
import { addDays, day, monthDay } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { defineTable } from '../../state.ts'
import { cashMoves, receivedAndPaid } from './cashMoves.ts'
import { expenseClaims, loanOffsetOf } from './expenses/claimBook.ts'
import { isWaiting, notes } from './notes.ts'
import { balanceAfter, entriesOn, moneyAccountIds, treasuryMenu } from './treasury.ts'

const perms = { read: 'fin:fundPlan:list', write: 'fin:fundPlan:edit' }

/**
 * Starting rows with dates relative to today: wages on the 10th of the next three months, and two
 * single items.
 */
const planItems = defineTable<FundPlanItem>(() => [
  ...[1, 2, 3].map((month) => ({
    direction: 'OUT' as const,
    planDate: monthDay(month, 10),
    amount: 260_000,
    description: '发放工资',
  })),
  { direction: 'OUT', planDate: day(20), amount: 480_000, description: '新产线设备首付款' },
  { direction: 'IN', planDate: day(35), amount: 150_000, description: '技改补贴到账' },
])

export default defineModule({
  name: 'fin',
  menus: treasuryMenu({
    id: 7155,
    name: ['资金计划', 'Fund Plan'],
    path: 'fund-plan',
    icon: 'FundOutlined',
    perms: perms.read,
    roles: ['accountant', 'cashier', 'gm'],
    buttons: { [perms.write]: ['维护计划项', 'Keep plan items'] },
  }),
  routes({ get, resource }) {
    get('/fin/fund-plan', plan, { perm: perms.read })
    // Without a from date there is no lower bound, and without a to date the list ends today.
    get('/fin/fund-plan/entries', (call) => within(flows(call), call.query.from, call.query.to ?? day()), {
      perm: perms.read,
    })
    resource('/fin/fund-plan/items', planItems, {
      perms,
      required: ['direction', 'planDate', 'amount', 'description'],
      date: 'planDate',
      sort: (a, b) => a.planDate.localeCompare(b.planDate),
    })
  },
})

/**
 * Both ends are included. Dates are compared as text, which works because year, month and day
 * stand in that order with fixed widths.
 */
const within = (entries: FundPlanEntry[], start: string | null | undefined, end: string) =>
  entries.filter(({ dueDate }) => dueDate >= (start ?? '') && dueDate <= end)

function flows(call: Call): FundPlanEntry[] {
  const { db } = call
  const entries: FundPlanEntry[] = []
  // openAmount serves as the filter, so a bill with 0 left to settle drops out.
  for (const bill of db(bills).rows.filter(openAmount)) {
    const { kind, dueDate, billNo } = bill
    entries.push({
      dueDate,
      direction: kind === 'AR' ? 'IN' : 'OUT',
      source: kind,
      refNo: billNo,
      partnerName: partnerOf(db, bill).name,
      amount: openAmount(bill),
    })
  }
  for (const { status, dueDate, noteNo, partnerName, amount } of db(notes).rows.filter(isWaiting)) {
    // A held note will bring money in; the other waiting notes will cost money.
    const direction = status === 'HELD' ? 'IN' : 'OUT'
    entries.push({ dueDate, direction, source: `NOTE_${direction}`, refNo: noteNo, partnerName, amount })
  }
  for (const { planDate, direction, description, amount } of db(planItems).rows) {
    // A planned item lapses once its day has passed, whereas an unpaid bill stays in the list as
    // overdue.
    if (planDate >= day())
      entries.push({ dueDate: planDate, direction, source: 'PLAN', partnerName: description, amount })
  }
  for (const claim of db(expenseClaims).rows.filter(({ status }) => status === 'APPROVED')) {
    const { claimDate: dueDate, claimNo: refNo, userName: partnerName } = claim
    // Only what is still to be paid in money counts: a claim of 2490 offset in full against a loan
    // gives 0 and is left out.
    const amount = round2(claim.amount - loanOffsetOf(db, claim))
    if (amount) entries.push({ dueDate, direction: 'OUT', source: 'CLAIM', refNo, partnerName, amount })
  }
  return entries.toSorted((a, b) => a.dueDate.localeCompare(b.dueDate))
}

/** The first period also takes what is overdue. */
function plan(call: Call): FundPlan {
  const { db, query } = call
  const [all, accountIds] = [flows(call), moneyAccountIds(db)]
  // What has been paid is settled, though its voucher may still be missing.
  const unbooked = receivedAndPaid(cashMoves(db).filter((move) => !voucherOf(db, move).voucherId))
  const booked = balanceAfter(db, accountIds, entriesOn(db, accountIds))
  // With 1000 booked, 200 received and 50 paid without a voucher, the plan opens at 1150.
  const opening = round2(booked + unbooked.receipt - unbooked.payment)
  // getUTCDay counts from Sunday as 0, so adding 6 modulo 7 gives the days since Monday: 0 on
  // Monday, 2 on Wednesday, 6 on Sunday.
  const monday = day(-((new Date(day()).getUTCDay() + 6) % 7))
  // Carried from one period into the next, which relies on Array.from calling back in index order.
  let closing = opening
  // A missing, zero or unreadable count gives 12 periods, and 52 is the most.
  const periods = Array.from(
    { length: Math.min(Number(query.periods) || 12, 52) },
    (_, index): FundPlanPeriod => {
      const byMonth = query.unit === 'MONTH'
      const first = byMonth ? monthDay(index, 1) : addDays(monday, index * 7)
      // The first period has no start, which is why the label below is made from first instead.
      const [start, end] = [index ? first : null, byMonth ? monthDay(index, 31) : addDays(first, 6)]
      const sums: Record<'IN' | 'OUT', FundPlanPeriod['inflow']> = { IN: {}, OUT: {} }
      for (const { direction, source, amount } of within(all, start, end))
        sums[direction][source] = round2((sums[direction][source] ?? 0) + amount)
      const [totalIn, totalOut] = [
        sumOf(Object.values(sums.IN), Number),
        sumOf(Object.values(sums.OUT), Number),
      ]
      // Opening at 1150 with 300 coming in and 500 going out, the period closes at 950, where the
      // next one begins.
      closing = round2(closing + totalIn - totalOut)
      const label = byMonth ? first.slice(0, 7) : `${first.slice(5)} ~ ${end.slice(5)}`
      return {
        label,
        start,
        end,
        inflow: sums.IN,
        outflow: sums.OUT,
        totalIn,
        totalOut,
        closing,
        shortage: closing < 0,
      }
    },
  )
  return { opening, periods }
}
