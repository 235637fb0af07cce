/*
 * Keeps the statements of payables that are sent to suppliers for confirmation. `drawUpStatement`
 * gathers a supplier's payables of a period that no statement holds yet and stores them as a
 * draft; `sendStatement` marks it sent and notifies the supplier. A statement can be sent or
 * removed while it is a draft or disputed, which `checkIsOurs` guards for both.
 */
import type {
  SupplierStatement,
  SupplierStatementDetail,
  SupplierStatementPayload,
} from '../../../src/api/fin/supplierStatement.ts'
import { madeBy, type Actor, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { bills } from '../../books/bills.ts'
import { notifyPartner } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { suppliers } from '../scm/partners.ts'

export type StoredStatement = SupplierStatementDetail & Made

/** The lines are copied: the supplier confirms what was sent. */
export const supplierStatements = defineTable<StoredStatement>()

export default defineModule({
  name: 'fin',
  codeRules: { fin_statement: codeRule(['供应商对账单', 'Supplier statement'], 'DZ') },
  records: { fin_statement: ['/fin/statement', 'fin:statement:edit'] },
  routes({ db, resource, post }) {
    resource('/fin/statement', supplierStatements, {
      perms: 'fin:statement',
      only: ['list', 'get', 'remove'],
      // The list leaves the lines out; the detail view adds them back.
      show: ({ lines: _lines, ...head }): SupplierStatement => head,
      detail: ({ lines }) => ({ lines }),
      search: ['statementNo', 'supplierName'],
      removing: checkIsOurs,
    })
    post<number, SupplierStatementPayload>('/fin/statement', (call) => drawUpStatement(call, call.body).id, {
      perm: 'fin:statement:add',
    })
    post('/fin/statement/:id/send', ({ id }) => sendStatement(db, db(supplierStatements).get(id)), {
      perm: 'fin:statement:edit',
    })
  },
})

function checkIsOurs({ status }: SupplierStatement): void {
  if (status !== 'DRAFT' && status !== 'DISPUTED') {
    throw new Refusal('对账单已发送给供应商', 'The statement has been sent to the supplier')
  }
}

export function sendStatement(db: Database, statement: StoredStatement): void {
  checkIsOurs(statement)
  // The old status is taken out before it is overwritten, because the title below must tell a
  // first sending from one after a dispute.
  const { id, statementNo, supplierId, beginDate, endDate, amount, status } = statement
  statement.status = 'SENT'
  notifyPartner(db, 'supplierId', supplierId, {
    title: `对账单 ${statementNo} ${status === 'DISPUTED' ? '已重新发送' : '已发送'}，请确认`,
    content: `${beginDate} 至 ${endDate}，金额 ${amount.toFixed(2)}`,
    category: 'REMIND',
    link: `/portal/statement?id=${id}`,
    matter: statementNo,
  })
}

/**
 * Payables of any supplier dated within the period, both end days included. A bill counts as
 * stated as soon as a statement of whatever status holds its id, so a bill never lands on two
 * statements, and removing a statement frees its bills for the next one.
 */
export function unstatedBills(db: Database, beginDate: string, endDate: string) {
  const stated = new Set(db(supplierStatements).rows.flatMap(({ lines }) => lines.map(({ id }) => id)))
  return db(bills).rows.filter(
    ({ id, kind, billDate }) =>
      kind === 'AP' && billDate >= beginDate && billDate <= endDate && !stated.has(id),
  )
}

export function drawUpStatement(by: Actor, input: SupplierStatementPayload): StoredStatement {
  const { db } = by
  const { supplierId, beginDate, endDate, remark } = input
  const { code, name } = db(suppliers).get(supplierId)
  const lines = unstatedBills(db, beginDate, endDate)
    .filter(({ partnerId }) => partnerId === supplierId)
    .map(({ id, billDate, billNo, sourceType, sourceNo, amount, taxAmount }) => {
      return { id, billDate, billNo, sourceType, sourceNo, amount, taxAmount }
    })
  // Refused before a number is drawn, so an empty period uses none up.
  if (!lines.length) throw new Refusal('期间内没有未对账的应付单', 'The period has no payables left to state')
  return db(supplierStatements).insert({
    statementNo: nextNo(db, 'fin_statement'),
    supplierId,
    supplierCode: code,
    supplierName: name,
    beginDate,
    endDate,
    remark,
    lines,
    amount: sumOf(lines, ({ amount }) => amount),
    billCount: lines.length,
    status: 'DRAFT',
    ...madeBy(by),
  })
}
