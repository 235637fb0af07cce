/*
 * Submits documents of many kinds and checks that the newest approval belongs to the expected
 * process and shows its approvers the expected text. `SUBMISSIONS` maps a process key to a
 * function that prepares a seeded row, submits it and returns that text; `shown` reads the other
 * side of the comparison from the database. The cases run in the order of the table on one shared
 * database and change it as they go. An employee change and a voucher then go through the server's
 * routes, and the voucher is rejected and submitted again.
 */
import { expect, it } from 'vitest'
import { actor, users, type Actor } from '../../access.ts'
import { accountByCode } from '../../books/accounts.ts'
import { raiseBill } from '../../books/bills.ts'
import { createVoucher, credit, debit } from '../../books/vouchers.ts'
import { materialText, stock } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { startServer } from '../../testing.ts'
import { salesContracts, submitSalesContract } from '../crm/contractBook.ts'
import { accountName } from '../fin/names.ts'
import { expenseClaims, submitClaim } from '../fin/expenses/claimBook.ts'
import { loans } from '../fin/expenses/loanBook.ts'
import { createSettlement } from '../fin/settlementBook.ts'
import { confirmPayroll, payrolls } from '../hr/payrollBook.ts'
import { requestSupplement } from '../mes/supplements.ts'
import { workOrders } from '../mes/workOrderBook.ts'
import { projects } from '../pm/projectBook.ts'
import { reviewNcr } from '../qms/ncrBook.ts'
import { ncrs } from '../qms/tables.ts'
import { purchaseContracts, submitContract } from '../scm/contracts.ts'
import { isUnderWay, orders, submitOrder } from '../scm/orderBook.ts'
import { changeOrder } from '../scm/orderChanges.ts'
import { quotations, submitQuotation } from '../scm/quotationBook.ts'
import { requisitions, submitRequisition } from '../scm/sourcing/requisitions.ts'
import { confirmCheck, draftCheck } from '../wms/checkBook.ts'
import { confirmStockDoc, stockDocs } from '../wms/docBook.ts'
import { warehouseName } from '../wms/stockNames.ts'
import { instances, reject, openTasks } from './engine.ts'
import { processes } from './models.ts'

/** The first row as if it had not been submitted yet. */
function draft<Row extends object>({ rows }: { rows: Row[] }, status = 'DRAFT'): Row {
  // Changes the stored row itself rather than a copy, so the table needs at least one row, and
  // later cases see the change.
  return Object.assign(rows[0]!, { status, flowInstanceId: null })
}

/** Submits one of each kind, and answers what its approvers have to read; a second one of a kind has a word behind it. */
const SUBMISSIONS: Record<string, (by: Actor) => string | string[]> = {
  scm_purchase: (by) => order(by, 'purchase'),
  scm_sales: (by) => order(by, 'sales'),
  scm_quotation(by) {
    // The discount of 35, and a price of 80 against a list price of 100, give the approvers the
    // two figures expected below.
    const row = Object.assign(draft(by.db(quotations)), { wholeDiscount: 35 })
    Object.assign(row.items[0]!, { price: 80, listPrice: 100 })
    submitQuotation(by, row)
    return [materialText(by.db, row.items[0]!.materialId), '整单优惠 35', '价目价 100']
  },
  scm_contract(by) {
    const row = draft(by.db(purchaseContracts))
    submitContract(by, row)
    return materialText(by.db, row.items[0]!.materialId)
  },
  crm_contract(by) {
    const row = draft(by.db(salesContracts))
    submitSalesContract(by, row)
    return materialText(by.db, row.items[0]!.materialId)
  },
  scm_order_change(by) {
    const row = by.db(orders.sales).rows.find(isUnderWay)!
    const [line] = row.items
    const lines = [{ ...line!, action: 'MODIFY' as const, orderItemId: line!.id, qty: line!.qty + 5 }]
    changeOrder(by, 'sales', row, { reason: '追加', wholeDiscount: null, lines })
    // `line.qty` is read after the call, so this also relies on the order line keeping its old
    // quantity when the change is merely submitted.
    return `数量 ${line!.qty} → ${line!.qty + 5}`
  },
  scm_requisition(by) {
    const row = draft(by.db(requisitions))
    submitRequisition(by, row)
    return materialText(by.db, row.items[0]!.materialId).split(' ')[1]!
  },
  wms_doc(by) {
    const row = Object.assign(draft(by.db(stockDocs)), { kind: 'out', bizType: 'SCRAP' })
    confirmStockDoc(by, row)
    // `shown` prints stored values, so the business type is expected as its code and not as a
    // label.
    return [materialText(by.db, row.items[0]!.materialId), '业务类型 SCRAP']
  },
  'wms_doc transfer'(by) {
    const transfer = by.db(stockDocs).rows.find(({ kind }) => kind === 'transfer')!
    confirmStockDoc(by, Object.assign(transfer, { status: 'DRAFT' }))
    return `调入仓库 ${warehouseName(by.db, transfer.toWarehouseId)}`
  },
  wms_check(by) {
    const { materialId, warehouseId, locationId, batchNo, qty } = by.db(stock).rows[0]!
    // One more than the book quantity, so that the count has a difference to approve.
    const item = { materialId, locationId, batchNo, actualQty: qty + 1 }
    confirmCheck(by, draftCheck(by, { warehouseId, bizDate: day(), items: [item] } as never))
    return `账面 ${qty}，实盘 ${qty + 1}`
  },
  qms_ncr(by) {
    const row = draft(by.db(ncrs), 'OPEN')
    reviewNcr(by, row, { disposition: 'SORT', responsibility: 'SUPPLIER' } as never)
    return materialText(by.db, row.materialId)
  },
  mes_supplement(by) {
    const { id: woId, materials } = by.db(workOrders).rows.find(({ status }) => status === 'STARTED')!
    const { materialId } = materials[0]!
    requestSupplement(by, { woId, reason: 'LOSS', items: [{ materialId, qty: 1 }] } as never)
    return materialText(by.db, materialId)
  },
  fin_payment(by) {
    const { id: billId, billNo } = raiseBill(by, { ...supplier, kind: 'AP', amount: 70_000 })
    // Pays 75,000 against a bill of 70,000; with `toAdvance` the remaining 5,000 becomes the
    // prepayment expected below.
    createSettlement(by, {
      ...supplier,
      kind: 'PAYMENT',
      settleDate: day(),
      accountId: accountByCode(by.db, '100201').id,
      method: 'BANK',
      items: [{ billId, amount: 70_000 }],
      totalAmount: 75_000,
      toAdvance: true,
      exchangeRate: null,
      remark: '',
    })
    return [billNo, '转为预付款 CNY 5000.00']
  },
  fin_claim(by) {
    const loan = by.db(loans).rows.find(({ status }) => status === 'PAID')!
    const [project] = by.db(projects).rows
    const row = Object.assign(draft(by.db(expenseClaims)), { loanId: loan.id, loanNo: loan.loanNo })
    // The seeded item gets a project here, so that there is a project name to look for.
    row.items[0]!.projectId = project!.id
    submitClaim(by, row)
    return [accountName(by.db, row.items[0]!.accountId), project!.name, `冲抵借款 ${loan.loanNo}`]
  },
  hr_payroll(by) {
    const run = draft(by.db(payrolls))
    confirmPayroll(by, run)
    return '装配车间 '
  },
}

/**
 * Declared below `SUBMISSIONS`, which works because the functions there read it only when the test
 * calls them.
 */
const supplier = { partnerId: 1, sourceType: 'PURCHASE_IN' } as const

function order(by: Actor, kind: 'purchase' | 'sales'): string {
  const row = draft(by.db(orders[kind]))
  submitOrder(by, kind, row)
  return materialText(by.db, row.items[0]!.materialId)
}

it('shows approvers what they decide about, and after a rejection why it came back', async () => {
  const { server, call, signIn } = await startServer()
  const { db } = server
  const by = actor(db, 'admin')
  // Puts every process in force before anything is submitted. With a disabled or unpublished one,
  // `startApproval` returns false and creates no instance, and `shown` would read an older one. A
  // process without a published design gets its current flow and an empty form.
  for (const process of db(processes).rows) {
    Object.assign(process, { status: 1, published: process.published ?? { form: [], flow: process.flow } })
  }
  // Relies on new instances being added at the end of the table. The business fields become one
  // text with a line of label and value for each, so a single search covers them all.
  const shown = () => {
    const { processKey, business } = db(instances).rows.at(-1)!
    return [processKey, business.map(({ label, value }) => `${label} ${String(value)}`).join('\n')]
  }
  for (const [kind, submit] of Object.entries(SUBMISSIONS)) {
    // A case may return one text or several; wrapping and flattening makes a list of both. The
    // submission itself runs once, before the first comparison.
    for (const text of [submit(by)].flat()) {
      // Only the part before the space is the process key: 'wms_doc transfer' is expected as
      // `wms_doc`. The full key goes along as the message of a failure.
      expect(shown(), kind).toEqual([kind.split(' ')[0], expect.stringContaining(text)])
    }
  }

  // The cases above call the functions directly with an actor; the calls from here on pass through
  // routes and need a session.
  await signIn('admin')
  await call('POST /hr/employee/24/change', { type: 'LEAVE', changeDate: day(), handoverUserId: 23 })
  expect(shown()).toEqual(['hr_employee_change', expect.stringContaining('工作交接给 郭辰')])

  // Equal amounts on both sides keep the voucher balanced.
  const entries = [debit('BANK_FEE', 5), credit('CASH', 5)]
  const { id } = createVoucher(by, { sourceType: 'MANUAL', entries })
  await call(`POST /fin/voucher/submit/${id}`)
  expect(shown()).toEqual(['fin_voucher', expect.stringMatching(/借 6603\d* .* 5\.00/)])
  const [task] = openTasks(db, db(instances).rows.at(-1)!)
  // Rejects as the user who holds the task, not as the admin who submitted the voucher.
  reject(db, task!, db(users).get(task!.userId), '科目有误')
  await call(`POST /fin/voucher/submit/${id}`)
  // The second submission is a new instance, and its approvers find the comment from the rejected
  // one among the business fields.
  expect(shown()[1]).toContain('科目有误')
})
