/*
 * Records what projects spend and holds it against their budgets. Costs arrive in three ways:
 * entered by hand and handed to an approval, issued from stock, or taken from expense claims by a
 * listener. Each way checks the budget before it inserts into the shared table `projectCosts`.
 * Labour is not entered there but summed from approved time entries. Accounting later posts these
 * costs, after which they can no longer be deleted.
 */
import type { MaterialIssueRequest, ProjectBudgetLine, ProjectCostPayload } from '../../../src/api/pm/cost.ts'
import type { ProjectCostType } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { moveStock } from '../../books/stock.ts'
import { isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { claimMoved, type StoredClaim } from '../fin/expenses/claimBook.ts'
import { accountName } from '../fin/names.ts'
import { checkHead, checkLine } from '../wms/docBook.ts'
import { serialList } from '../wms/stockNames.ts'
import { approver, flow, role } from '../workflow/design.ts'
import { instances, terminate } from '../workflow/engine.ts'
import { startApproval } from '../workflow/start.ts'
import { isPosted } from './accounting.ts'
import {
  approvedEntries,
  countedCosts,
  expectStatus,
  ofProject,
  OPEN,
  projectCosts,
  projects,
  type StoredCost,
  type StoredProject,
} from './projectBook.ts'

/**
 * Sets the order of the budget lines as well as the types that an expense may have.
 */
const COST_TYPES: ProjectCostType[] = ['LABOR', 'MATERIAL', 'TRAVEL', 'OUTSOURCE', 'EQUIPMENT', 'OTHER']

/**
 * Gives a line for each type, with 0 where no budget is set, so spending without a budget still
 * shows.
 */
const budgetLines = (db: Database, { id, budget }: StoredProject): ProjectBudgetLine[] =>
  COST_TYPES.map((costType) => ({
    costType,
    amount: budget?.[costType] ?? 0,
    actual:
      costType === 'LABOR'
        ? sumOf(approvedEntries(db, id), ({ cost }) => cost ?? 0)
        : sumOf(countedCosts(db, id), (cost) => (cost.costType === costType ? cost.amount : 0)),
  }))

/** By the cost's own type where that has a budget, else by the whole project's. */
function expectWithinBudget(
  db: Database,
  project: StoredProject,
  costType: ProjectCostType,
  amount: number,
): void {
  // With 1000 budgeted for travel, 600 spent and 300 awaiting approval, 100 is left for travel.
  // Had travel no budget of its own, all types would be added up, labour included.
  const all = budgetLines(db, project)
  const lines = project.budget?.[costType] ? all.filter((line) => line.costType === costType) : all
  const budget = sumOf(lines, (line) => line.amount)
  // Costs awaiting approval hold their share; otherwise several could each fit alone and exceed
  // the budget together.
  const waiting = ofProject(db(projectCosts), project.id).filter(
    ({ status, costType: type }) => status === 'APPROVING' && lines.some((line) => line.costType === type),
  )
  const left = round2(budget - sumOf(lines, ({ actual }) => actual) - sumOf(waiting, (cost) => cost.amount))
  // The limit applies only where `budgetControl` is 1 and there is a budget; a sum of 0 means no
  // limit. Using up exactly what is left is allowed.
  if (project.budgetControl !== 1 || !budget || amount <= left) return
  throw new Refusal(`超出成本预算，剩余 ${left.toFixed(2)} 元`, `Over budget: CNY ${left.toFixed(2)} is left`)
}

export function addExpense(
  by: Actor,
  { projectId, costType, costDate, amount, description }: ProjectCostPayload,
): void {
  const { db } = by
  const project = db(projects).get(projectId)
  expectStatus(project, ...OPEN)
  // Labour is refused because time entries already supply it and it would count twice.
  if (costType === 'LABOR' || !COST_TYPES.includes(costType) || !isDate(costDate) || !(amount > 0)) {
    throw new Refusal('请填写费用类型、日期和金额', 'Enter the type, the date and the amount')
  }
  // Comes before the insert, so that the new cost is not weighed against itself.
  expectWithinBudget(db, project, costType, amount)
  const values = { projectId, costType, costDate, amount, description }
  const cost = db(projectCosts).insert({ ...values, source: 'MANUAL', status: 'APPROVED', ...madeBy(by) })
  startApproval(db, {
    kind: 'pm_cost',
    record: cost,
    documentNo: project.code,
    link: `/pm/project?id=${project.id}`,
    userId: by.user.id,
    details: [
      { field: 'projectName', label: '项目', type: 'INPUT', value: project.name },
      { field: 'costDate', label: '费用日期', type: 'DATE', value: costDate },
    ],
    // Brings the approval's result back to the cost. Any ending other than approval or rejection,
    // such as a withdrawal, becomes CANCELED.
    ended: ({ status }) =>
      (cost.status = status === 'APPROVED' || status === 'REJECTED' ? status : 'CANCELED'),
  })
}

export function issueMaterial(by: Actor, project: StoredProject, request: MaterialIssueRequest): void {
  const { db } = by
  const { warehouseId, bizDate, remark, items } = request
  // Stricter than for expenses: materials go only to a project that is ACTIVE.
  expectStatus(project, 'ACTIVE')
  checkHead(db, bizDate, warehouseId)
  if (!items?.length) throw new Refusal('请至少添加一行明细', 'Add at least one line')
  // All lines are checked before a number is drawn and stock is moved.
  for (const item of items) checkLine(db, item)
  const docNo = nextNo(db, 'wms_out')
  // Quantities are entered as positive numbers and turned negative here, because the stock goes
  // out.
  const moved = moveStock(
    by,
    { bizType: 'OUT', docBizType: 'PROJECT', docNo, sourceNo: project.code, bizDate },
    items.map(({ serialNos, qty, ...slot }) => ({
      ...slot,
      warehouseId,
      qty: -qty,
      serials: serialList(serialNos),
    })),
  )
  const amount = sumOf(moved, ({ costAmount }) => Math.abs(costAmount))
  // The amount is known only from what moveStock answers, so this check cannot come earlier. It
  // still has to precede the insert, or the issue would count against itself.
  expectWithinBudget(db, project, 'MATERIAL', amount)
  const entry = { projectId: project.id, costDate: bizDate, amount, description: remark, sourceNo: docNo }
  db(projectCosts).insert({
    ...entry,
    costType: 'MATERIAL',
    source: 'ISSUE',
    status: 'APPROVED',
    ...madeBy(by),
  })
}

/** Claims are decided and paid on their own; what they hold for a project is kept within its budget and costs it. */
function followClaim(by: Actor, claim: StoredClaim): void {
  // Runs whenever a claim moves. The first move past DRAFT creates one cost for each item with a
  // project, a later move approves them, and a return to DRAFT removes them.
  const { db } = by
  const table = db(projectCosts)
  const own = table.rows.filter(({ claimId }) => claimId === claim.id)
  // Removed rather than changed, since a draft's items can be edited; submitting again builds the
  // costs anew.
  if (claim.status === 'DRAFT') return table.remove(own.map(({ id }) => id))
  // Approved here does not mean posted: the month close waits for the claim's payment date.
  if (own.length) return own.forEach((cost) => void (cost.status = 'APPROVED'))
  for (const { projectId, accountId, amount, expenseDate, remark } of claim.items) {
    if (!projectId) continue
    const project = db(projects).get(projectId)
    // Claims know accounts but no cost types, so an account with 差旅 (business travel) in its name
    // gives TRAVEL and others give OTHER.
    const costType = accountName(db, accountId).includes('差旅') ? 'TRAVEL' : 'OTHER'
    // Who travels to the acceptance claims after it.
    expectStatus(project, ...OPEN, 'FINISHED')
    // Checked item by item after the earlier ones were inserted, so they count together. With 100
    // left, a first item of 60 passes and a second of 60 is refused.
    expectWithinBudget(db, project, costType, amount)
    table.insert({
      projectId,
      costType,
      costDate: expenseDate ?? claim.claimDate,
      amount,
      description: remark ?? claim.remark ?? null,
      source: 'MANUAL',
      sourceNo: claim.claimNo,
      status: claim.status === 'APPROVING' ? 'APPROVING' : 'APPROVED',
      claimId: claim.id,
      accountId,
      deptId: claim.deptId,
      ...madeBy(by),
    })
  }
}

export default defineModule({
  name: 'pm',
  listeners: [claimMoved.listen(followClaim)],
  menus: {
    '/pm': [
      {
        id: 10005,
        name: ['项目成本', 'Project Costs'],
        path: 'cost',
        component: 'pm/cost/index',
        icon: 'AccountBookOutlined',
        perms: 'pm:cost:list',
        roles: ['pm', 'gm'],
        buttons: {
          'pm:cost:budget': ['编制预算', 'Edit budgets'],
          'pm:cost:add': ['录入费用', 'Add expenses'],
          'pm:cost:remove': ['删除费用', 'Delete expenses'],
          'pm:cost:issue': ['项目领料', 'Issue materials'],
          'pm:timesheet:list': ['查看工时', 'Read timesheets'],
          'pm:timesheet:approve': ['审批工时', 'Approve timesheets'],
        },
      },
    ],
  },
  processes: [
    {
      key: 'pm_cost',
      name: '项目费用审批',
      category: 'PROJECT',
      icon: 'AccountBookOutlined',
      document: '项目费用',
      perm: 'pm:cost:list',
      unpublished: true,
      variables: [
        { field: 'costType', label: '成本类型', type: 'SELECT', dictType: 'pm_cost_type' },
        { field: 'amount', label: '金额', type: 'NUMBER' },
        { field: 'description', label: '说明', type: 'TEXTAREA' },
      ],
      flow: flow(approver('财务审批', role('accountant'))),
    },
  ],

  routes({ db, get, post, put, resource }) {
    const seeing = ['pm:cost:list', 'pm:accounting:list']

    resource<StoredCost>('/pm/cost', projectCosts, {
      only: ['list', 'remove'],
      perms: { read: seeing, write: 'pm:cost:remove' },
      date: 'costDate',
      removing(cost, { user }) {
        expectStatus(db(projects).get(cost.projectId), ...OPEN, 'FINISHED')
        // Each of these has a counterpart elsewhere that deleting the cost would leave behind: a
        // stock movement, a claim or a voucher.
        if (cost.source === 'ISSUE' || cost.claimId || isPosted(db, cost)) {
          throw new Refusal(
            '领料、报销和已月结的费用不能删除',
            'Issues, claims and posted expenses cannot be deleted',
          )
        }
        // Ends the running approval, so that nobody is left with a task for a cost that is gone.
        if (cost.status === 'APPROVING')
          terminate(db, db(instances).get(cost.flowInstanceId!), user, '费用已删除')
      },
    })
    post<void, ProjectCostPayload>('/pm/cost', (call) => addExpense(call, call.body), { perm: 'pm:cost:add' })
    get<ProjectBudgetLine[]>('/pm/project/:id/budget', ({ id }) => budgetLines(db, db(projects).get(id)), {
      perm: seeing,
    })
    put<void, { items: Omit<ProjectBudgetLine, 'actual'>[] }>(
      '/pm/project/:id/budget',
      ({ id, body }) => {
        const project = db(projects).get(id)
        expectStatus(project, ...OPEN, 'FINISHED')
        // Replaces the whole budget, so a type missing from the request loses its amount. Negative
        // amounts become 0, and a type with 0 is held to the project's total instead.
        project.budget = Object.fromEntries(
          body.items.map(({ costType, amount }) => [costType, Math.max(amount, 0)]),
        )
      },
      { perm: 'pm:cost:budget' },
    )
    post<void, MaterialIssueRequest>(
      '/pm/project/:id/issue',
      (call) => issueMaterial(call, db(projects).get(call.id), call.body),
      { perm: 'pm:cost:issue' },
    )
  },
})
