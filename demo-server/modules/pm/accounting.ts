// What projects earn: revenue by their progress, bills by their plan, and the month close that posts both sides.
import type {
  MonthlyCostRow,
  ProjectAccounting,
  RevenueRecognitionRow,
} from '../../../src/api/pm/accounting.ts'
import type { BillingItem, BillingItemPayload } from '../../../src/api/pm/billing.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { bills, cancelBill, raiseBill, type StoredBill } from '../../books/bills.ts'
import { createVoucher, credit, debit, expectUnbooked, voucherOf } from '../../books/vouchers.ts'
import { addDays, addMonths, day, firstDayOf, isDate, period, periodOf } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { tradeLines } from '../bi/tradeLines.ts'
import { expenseClaims } from '../fin/expenses/claimBook.ts'
import { check, lastDayOf, monthChecked } from '../fin/monthEnd.ts'
import { isUnderWay, orders } from '../scm/orderBook.ts'
import { billsOfOrder } from '../scm/orderTrace.ts'
import { tradeDocs, TRADES } from '../scm/tradeBook.ts'
import {
  approvedEntries,
  contractChanging,
  countedCosts,
  expectStatus,
  ofProject,
  OPEN,
  projects,
  projectTasks,
  showProject,
  type StoredCost,
  type StoredProject,
} from './projectBook.ts'
import { reading } from './projects.ts'

/**
 * An item is planned while `billId` is empty and billed once it is set; billing sets it and taking
 * the bill back clears it.
 */
export const billingItems = defineTable<Row & BillingItemPayload & { billId?: number | null }>()

/**
 * What one close posted for one project. The voucher decides whether it still counts, so read
 * closes through `closesOf` or `isPosted` and not straight from the table.
 */
type Close = Row & RevenueRecognitionRow & { projectId: number; voucherId: number }
const closes = defineTable<Close>()

/** A close whose voucher has been deleted has not happened. */
const stands = (db: Database, close?: Close) => Boolean(close && voucherOf(db, close).voucherId)
export const closesOf = (db: Database, projectId: number) =>
  ofProject(db(closes), projectId).filter((close) => stands(db, close))
/**
 * Time entries and costs keep their `closeId` when the voucher is deleted. They count as unposted
 * again all the same, and the next close takes them up and overwrites it.
 */
export const isPosted = (db: Database, { closeId }: { closeId?: number }) =>
  stands(db, db(closes).find(closeId))

/**
 * Takes the tax out of a gross amount: 1060 at 6 % gives 1000. Without a rate the amount stays as
 * it is.
 */
const netOf = (amount: number, { taxRate }: StoredProject) => round2(amount / (1 + (taxRate ?? 0) / 100))
/**
 * Gross, as billed; compare it with contract amounts and not with revenue, which is net.
 */
const charged = (raised: StoredBill[]) => sumOf(raised, ({ amount }) => amount)

/**
 * The deliveries of the project's order charge its customer by themselves, and have earned what they charge. The rest of the
 * contract is the work that is billed by plan, and earns as it proceeds.
 */
export function chargesOf(db: Database, project: StoredProject) {
  const order = db(orders.sales).find(project.salesOrderId)
  const ofOrder = order ? billsOfOrder(db, { kind: 'sales', order }) : []
  // Planned items have no bill and drop out through the empty array.
  const ofPlan = ofProject(db(billingItems), project.id).flatMap(({ billId }) => db(bills).find(billId) ?? [])
  const delivered = sumOf(ofOrder, ({ amount, taxAmount }) => amount - taxAmount)
  const { totalAmount = 0, taxAmount = 0, exchangeRate = 1 } = order ?? {}
  const ordered = round2(totalAmount * exchangeRate)
  // Work is the contract less the order, but at least what the plan has billed already. With a
  // contract of 10600, an order of 4240 and 6 % tax, 6360 is left, or 6000 net.
  const work = netOf(Math.max((project.contractAmount ?? 0) - ordered, charged(ofPlan)), project)
  // An order under way counts in full, net and converted by its exchange rate. Otherwise only what
  // was really delivered counts, so the contract's net value falls when an order ends short.
  const goods = order && isUnderWay(order) ? (totalAmount - taxAmount) * exchangeRate : delivered
  return { order, ordered, ofOrder, ofPlan, delivered, work, contractNet: round2(goods + work) }
}

/** The budget is for the work; what was delivered costs, too. */
const goodsCost = (db: Database, { salesOrderId }: StoredProject): number => {
  // An order id does not say which kind of order it belongs to, hence the check of `orderKind`.
  // Projects without an order give an empty set.
  const docNos = new Set(
    db(tradeDocs).rows.flatMap(({ orderId, kind, docNo }) =>
      salesOrderId && orderId === salesOrderId && TRADES[kind].orderKind === 'sales' ? docNo : [],
    ),
  )
  return docNos.size ? sumOf(tradeLines(db, 'sales'), ({ docNo, cost }) => (docNos.has(docNo) ? cost : 0)) : 0
}

/**
 * Null means that there is no figure, which differs from a ratio of 0.
 */
const ratio = (part: number, whole: number) => (whole ? round2(part / whole) : null)

function plannedRate({ planStart, planEnd }: StoredProject): number {
  // The end is moved on by a day because the last day is still to be worked. From the 1st to the
  // 10th, the 6th gives 5 of 10 days, or 50, and the 10th itself gives 90. It also keeps a plan of
  // one day from dividing by zero.
  const [start, end, today] = [planStart!, addDays(planEnd!, 1), day()].map(Date.parse) as [
    number,
    number,
    number,
  ]
  return Math.round(Math.min(Math.max((today - start) / (end - start), 0), 1) * 100)
}

/**
 * Computes every figure afresh from the project, its costs and its bills; nothing here is stored.
 * The list, the detail route and `dueOf` share it, so a change to `revenue` also changes what the
 * next close posts.
 */
function accountsOf(db: Database, stored: StoredProject): ProjectAccounting {
  const { id, code, name, customerName, status, progress, contractAmount, ...project } = showProject(
    db,
    stored,
  )
  const [laborCost, expenseCost, budget] = [project.laborCost!, project.expenseCost!, project.budgetAmount!]
  const { ofPlan, ofOrder, delivered, work, contractNet } = chargesOf(db, stored)
  const raised = [...ofPlan, ...ofOrder]
  // Deliveries have earned their full net amount and work earns by progress: 4000 delivered and
  // 6000 of work at 50 % make 7000.
  const revenue = round2(delivered + (work * progress) / 100)
  const actualCost = round2(laborCost + expenseCost)
  // The cost of delivered goods lowers the profit but stays out of `actualCost`, because the
  // budget that `cpi` and `eac` measure against covers only the work.
  const grossProfit = round2(revenue - actualCost - goodsCost(db, stored))
  // Planned and earned value are the budget at the planned and at the real progress. With a budget
  // of 1000, progress of 50 and costs of 600, `ev` is 500, `cpi` 0.83 and `eac` 1200. Without
  // progress `ev` is 0 and `eac` null.
  const [pv, ev] = [plannedRate(stored), progress].map((rate) => round2((budget * rate) / 100)) as [
    number,
    number,
  ]
  return {
    projectId: id,
    code,
    name,
    customerName,
    status,
    progress,
    plannedRate: plannedRate(stored),
    contractAmount,
    contractNet,
    revenue,
    laborCost,
    expenseCost,
    actualCost,
    budget,
    pv,
    ev,
    grossProfit,
    grossMargin: ratio(grossProfit * 100, revenue),
    billed: charged(raised),
    received: sumOf(raised, ({ settledAmount }) => settledAmount),
    spi: ratio(ev, pv),
    cpi: budget ? ratio(ev, actualCost) : null,
    eac: ratio(budget * actualCost, ev),
  }
}

function monthlyCosts(db: Database, projectId: number): MonthlyCostRow[] {
  // Goes by the day of the work or the expense. A close takes claims by the day they were paid, so
  // a claim can show in an earlier month here than the one that posts it.
  const parts = [
    ...approvedEntries(db, projectId).map(({ workDate, cost }) => ({
      date: workDate,
      labor: cost ?? 0,
      expense: 0,
    })),
    ...countedCosts(db, projectId).map(({ costDate, amount }) => ({
      date: costDate,
      labor: 0,
      expense: amount,
    })),
  ]
  // Only months with some cost get a row. The sort compares as text, which is right while all
  // periods have the same number of digits.
  return [...new Set(parts.map(({ date }) => periodOf(date)))].toSorted().map((month) => {
    const own = parts.filter(({ date }) => periodOf(date) === month)
    return {
      period: month,
      labor: sumOf(own, ({ labor }) => labor),
      expense: sumOf(own, ({ expense }) => expense),
    }
  })
}

/** A claim costs once it is paid. */
const spentOn = (db: Database, { claimId, costDate }: StoredCost) =>
  claimId ? (db(expenseClaims).get(claimId).payDate ?? '9') : costDate

/**
 * What a month's close would post, if anything. Issued materials reach the ledger with the stock's own voucher, and claims
 * with theirs.
 */
function dueOf(db: Database, project: StoredProject, month: number) {
  // Takes earlier months too, so time approved late is posted by the next close instead of being
  // lost.
  const entries = approvedEntries(db, project.id).filter(
    (entry) => periodOf(entry.workDate) <= month && !isPosted(db, entry),
  )
  // Dates compare as text. An unpaid claim has '9' for its date, which sorts after any day of this
  // millennium and so keeps it out of the close.
  const costs = countedCosts(db, project.id).filter(
    (cost) => spentOn(db, cost) <= lastDayOf(month) && !isPosted(db, cost),
  )
  const laborCost = sumOf(entries, ({ cost }) => cost ?? 0)
  // Materials are kept apart since only their transfer to the cost of sales is left to post;
  // `expenseCost` is everything else.
  const materials = sumOf(costs, ({ source, amount }) => (source === 'ISSUE' ? amount : 0))
  const expenseCost = round2(sumOf(costs, ({ amount }) => amount) - materials)
  // Revenue and progress are read as they stand now, also when an earlier month is closed.
  const { revenue: earned, contractAmount, progress } = accountsOf(db, project)
  // Deliveries post their own revenue, so they count as booked. With 7000 earned, 4000 delivered
  // and 1000 from earlier closes, 2000 is left to post; when progress has been set back the figure
  // turns negative and takes revenue back.
  const booked = chargesOf(db, project).delivered + sumOf(closesOf(db, project.id), (close) => close.revenue)
  // Works as a factor: with a contract the costs move on to the cost of sales, and without one
  // they stay on the project's accounts. Labour of 300, expenses of 200 and materials of 100 give
  // a cost of 600 or 0.
  const carried = contractAmount ? 1 : 0
  const figures = {
    laborCost,
    expenseCost,
    revenue: round2(earned - booked),
    cost: round2((laborCost + expenseCost + materials) * carried),
    completionRate: carried ? progress : null,
  }
  // Checks the amounts and not the rows. Materials of a project without a contract do not make a
  // close due by themselves, and they stay unposted until something else does.
  const isDue = laborCost || expenseCost || figures.revenue || figures.cost
  return isDue ? { figures, materials, carried, entries, costs } : undefined
}

/** Answers whether there was anything new to post. */
function closeProject(by: Actor, project: StoredProject, month: number, voucherDate: string): boolean {
  const { db } = by
  const due = dueOf(db, project, month)
  if (!due) return false
  const { figures, materials, carried, entries, costs } = due
  const { laborCost, expenseCost, revenue, cost } = figures
  // The claim's own voucher has already charged an account and a department. Crediting those moves
  // the expense to the project, and only the rest is owed through PROJECT_PAYABLE: of 500 with 200
  // claimed, 300.
  const claimed = costs.filter(({ claimId }) => claimId)
  const of = { projectId: project.id, projectName: project.name }
  // Each pair of sides must balance. The last three credits add up to `cost`, since all of them
  // carry the same factor.
  const { id: voucherId, voucherNo } = createVoucher(by, {
    sourceType: 'PROJECT',
    sourceNo: project.code,
    voucherDate,
    summary: `项目月结 ${project.code} ${project.name}`,
    entries: [
      debit('PROJECT_LABOR', laborCost, of),
      credit('SALARY_EXPENSE', laborCost),
      debit('PROJECT_EXPENSE', expenseCost, of),
      credit('PROJECT_PAYABLE', expenseCost - sumOf(claimed, ({ amount }) => amount)),
      ...claimed.map(({ accountId, deptId, amount }) => credit(accountId!, amount, { deptId })),
      debit('CONTRACT_LIABILITY', revenue),
      credit('PROJECT_REVENUE', revenue),
      debit('SALES_COST', cost),
      credit('PROJECT_LABOR', laborCost * carried, of),
      credit('PROJECT_EXPENSE', expenseCost * carried, of),
      credit('PROJECT_MATERIAL', materials * carried),
    ],
  })
  // The voucher comes first because the close needs its id, and the rows below need the close's
  // id.
  const { id } = db(closes).insert({ ...figures, projectId: project.id, period: month, voucherId, voucherNo })
  // Without this mark the next close would post the same time and costs again.
  for (const posted of [...entries, ...costs]) posted.closeId = id
  return true
}

/**
 * Answers how many projects had something to post. The filter is run for its effect, one voucher
 * for each such project, and closing again with nothing new answers 0.
 */
export function closeMonth(by: Actor, month: number): number {
  if (!isDate(firstDayOf(month)) || month > period())
    throw new Refusal('月结期间无效', 'The period is not valid')
  // The current month is posted today, since its last day may lie ahead. An earlier one gets its
  // last day: for May, 1 June less one day.
  const voucherDate = month === period() ? day() : addDays(addMonths(firstDayOf(month), 1), -1)
  return by.db(projects).rows.filter((project) => closeProject(by, project, month, voucherDate)).length
}

/**
 * Guards editing, deleting and billing alike: once a bill exists, the item must keep the amount
 * that was billed.
 */
function unbilled(db: Database, id: number) {
  const item = db(billingItems).get(id)
  if (item.billId) throw new Refusal('款项已开票', 'The item has been billed')
  return item
}

/** What is still to be delivered of the project's order will be charged, too. */
function expectWithinContract(db: Database, project: StoredProject, amount: number): void {
  const { order, ordered, ofOrder, ofPlan } = chargesOf(db, project)
  const toDeliver = order && isUnderWay(order) ? ordered : 0
  // The order takes the larger of what it has charged and, while under way, its whole amount. With
  // a contract of 10000, 2000 billed by plan and an order of 4000 with 1500 charged, 4000 is left;
  // once the order is no longer under way, 6500.
  const left = round2(project.contractAmount! - charged(ofPlan) - Math.max(charged(ofOrder), toDeliver))
  // A project without a contract amount has no limit, and `left` means nothing for it.
  if (!project.contractAmount || amount <= left) return
  const [zh, en] = order
    ? [`，订单 ${order.orderNo} 随出库计费`, `, beside the deliveries of ${order.orderNo}`]
    : ['', '']
  throw new Refusal(
    `超出合同金额，还可开票 ${left.toFixed(2)} 元${zh}`,
    `The contract leaves CNY ${left.toFixed(2)} to bill${en}`,
  )
}

/**
 * Billing earns nothing yet: the net amount goes to CONTRACT_LIABILITY, which the month close
 * draws down as progress earns it. All checks come before the bill is raised, and `billId` then
 * shuts the item against changes.
 */
export function billItem(by: Actor, id: number, billDate: string): void {
  const item = unbilled(by.db, id)
  const project = by.db(projects).get(item.projectId)
  if (!project.customerId) throw new Refusal('项目没有客户，不能开票', 'The project has no customer')
  expectWithinContract(by.db, project, item.amount)
  item.billId = raiseBill(by, {
    kind: 'AR',
    partnerId: project.customerId,
    sourceType: 'PROJECT',
    sourceId: project.id,
    sourceNo: project.code,
    billDate,
    amount: item.amount,
    taxAmount: round2(item.amount - netOf(item.amount, project)),
    remark: item.name,
    shares: [{ account: 'CONTRACT_LIABILITY' }],
  }).id
}

/**
 * Returns only the named fields, so a request body cannot set `billId`. The test `!(amount > 0)`
 * also refuses a missing amount or NaN, which `amount <= 0` would let through.
 */
function soundItem(db: Database, { projectId, name, taskId, planDate, amount, remark }: BillingItemPayload) {
  expectStatus(db(projects).get(projectId), ...OPEN, 'FINISHED')
  if (!name?.trim() || !isDate(planDate) || !(amount > 0)) {
    throw new Refusal('请填写款项名称、日期和金额', 'Enter the name, the date and the amount')
  }
  return { projectId, name, taskId, planDate, amount, remark }
}

export default defineModule({
  name: 'pm',
  menus: {
    '/pm': [
      {
        id: 10006,
        name: ['项目核算', 'Project Accounting'],
        path: 'accounting',
        component: 'pm/accounting/index',
        icon: 'CalculatorOutlined',
        perms: 'pm:accounting:list',
        roles: ['accountant', 'gm'],
        buttons: {
          'pm:accounting:close': ['项目月结', 'Close months'],
          'pm:billing:edit': ['维护开票计划', 'Edit billing plans'],
          'pm:billing:bill': ['开票', 'Bill'],
        },
      },
    ],
  },

  listeners: [
    contractChanging.listen(({ db }, { project, contractAmount }) => {
      // Counts bills from the plan and from deliveries, both gross like the contract amount.
      // Lowering the contract to exactly what is billed is allowed.
      const { ofPlan, ofOrder } = chargesOf(db, project)
      const billed = charged([...ofPlan, ...ofOrder])
      if (contractAmount >= billed) return
      throw new Refusal(
        `合同金额不能低于已开票的 ${billed.toFixed(2)} 元`,
        `The contract amount cannot be below the CNY ${billed.toFixed(2)} billed`,
      )
    }),
    monthChecked.listen(({ db }, { period: month, checks }) => {
      // What progress has earned since belongs to a later month.
      const { length } = db(projects).rows.filter((project) => {
        const due = dueOf(db, project, month)
        // After a close of this month or a later one, new revenue alone raises no warning. A time
        // entry approved late or a claim now found paid within the month still does.
        const isClosed = closesOf(db, project.id).some((close) => close.period >= month)
        return due && (!isClosed || due.entries.length || due.costs.length)
      })
      checks.push(
        check(
          'WARN',
          ['项目月结', 'Monthly close of projects'],
          length > 0 && [`${length} 个项目尚未月结`, `Projects not yet closed: ${length}`],
        ),
      )
    }),
  ],

  routes({ db, get, post, put, del, resource }) {
    const [planning, billing] = [{ perm: 'pm:billing:edit' }, { perm: 'pm:billing:bill' }]

    resource<StoredProject, ProjectAccounting>('/pm/accounting', projects, {
      only: ['list'],
      perms: 'pm:accounting',
      search: ['code', 'name'],
      // Sorts by `projectId` because the rows shown are accounts, which have no `id`.
      sort: (a, b) => b.projectId - a.projectId,
      show: (project) => accountsOf(db, project),
    })
    get<ProjectAccounting>('/pm/accounting/:id', ({ id }) => accountsOf(db, db(projects).get(id)), reading)
    get<MonthlyCostRow[]>('/pm/accounting/:id/monthly', ({ id }) => monthlyCosts(db, id), reading)
    get<RevenueRecognitionRow[]>('/pm/accounting/:id/revenue', ({ id }) => closesOf(db, id), {
      perm: 'pm:accounting:list',
    })
    post<number, { period: number }>('/pm/accounting/close', (call) => closeMonth(call, call.body.period), {
      perm: 'pm:accounting:close',
    })

    get<BillingItem[]>(
      '/pm/billing',
      ({ query }) =>
        ofProject(db(billingItems), Number(query.projectId)).map((item) => {
          // The status is derived from the bill and not stored, so it cannot disagree with
          // `billId`. Without a bill the three fields are undefined.
          const { billNo, billDate, settledAmount } = db(bills).find(item.billId) ?? {}
          const taskName = db(projectTasks).find(item.taskId)?.name
          return { ...item, taskName, status: billNo ? 'BILLED' : 'PLANNED', billNo, billDate, settledAmount }
        }),
      reading,
    )
    post<number, BillingItemPayload>(
      '/pm/billing',
      ({ body }) => db(billingItems).insert(soundItem(db, body)).id,
      planning,
    )
    // Both arguments are checked before Object.assign runs, so a refusal leaves the item
    // unchanged.
    put<void, BillingItemPayload>(
      '/pm/billing/:id',
      ({ id, body }) => void Object.assign(unbilled(db, id), soundItem(db, body)),
      planning,
    )
    del('/pm/billing/:id', ({ id }) => db(billingItems).remove([unbilled(db, id).id]), planning)
    post<void, { billDate: string }>(
      '/pm/billing/:id/bill',
      (call) => billItem(call, call.id, call.body.billDate),
      billing,
    )
    post(
      '/pm/billing/:id/unbill',
      (call) => {
        // `billId` is cleared last: if the bill is booked or cannot be cancelled, the item stays
        // billed. Cleared, it can be edited, deleted or billed again.
        const item = db(billingItems).get(call.id)
        expectUnbooked(db, db(bills).get(item.billId ?? 0))
        cancelBill(call, item.billId!)
        item.billId = null
      },
      billing,
    )
  },
})
