// What the company owes a supplier, and what it claims of it.
import type { PageResult } from '../../../src/api/client.ts'
import type {
  PortalClaim,
  PortalStatement,
  PortalStatementConfirmation,
  PortalStatementInvoice,
} from '../../../src/api/portal/portal.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { defineModule, type Call } from '../../module.ts'
import { suppliers } from '../../people.ts'
import { toPage } from '../../resource.ts'
import {
  drawUpStatement,
  sendStatement,
  supplierStatements,
  unstatedBills,
  type StoredStatement,
} from '../fin/supplierStatements.ts'
import type { Database } from '../../state.ts'
import { claimsOf, confirmClaim, draftClaim } from '../qms/claims.ts'
import { standIn } from '../workflow/approvers.ts'
import { oneOf, pick, supplierOf } from './partner.ts'

/**
 * The menu button, the record access and both writing routes share this permission, so they have
 * to change together.
 */
const ANSWERING = 'portal:statement:confirm'

/**
 * Drafts are left out here, so neither the list nor a lookup by id reaches a statement before it
 * has been sent.
 */
function statementsOf(call: Pick<Call, 'db' | 'user' | 'hasRole'>) {
  const own = supplierOf(call)
  return call
    .db(supplierStatements)
    .rows.filter(({ supplierId, status }) => supplierId === own && status !== 'DRAFT')
}

/**
 * Takes the named fields only, which leaves the lines out of the list; the detail route adds them
 * back.
 */
const showHead = (statement: PortalStatement): Omit<PortalStatement, 'lines'> => ({
  ...pick(statement, ['id', 'statementNo', 'supplierId', 'supplierCode', 'supplierName', 'status']),
  ...pick(statement, ['beginDate', 'endDate', 'amount', 'billCount', 'supplierRemark', 'confirmTime']),
  ...pick(statement, ['invoiceNo', 'invoiceAmount', 'invoiceDate']),
})

/** Whoever drew it up has to settle the dispute, or to book the invoice. */
function tell(db: Database, statement: StoredStatement, answer: string, content: string): void {
  const { id, statementNo, supplierName, createBy } = statement
  notify(db, [standIn(db, createBy)?.id ?? createBy], {
    title: `对账单 ${statementNo} ${answer}`,
    content: `${supplierName} ${content}`.trimEnd(),
    category: 'REMIND',
    link: `/fin/statement?id=${id}`,
  })
}

/**
 * Takes the supplier's single answer to a sent statement. Agreeing moves it to CONFIRMED and
 * disputing to DISPUTED, so a second answer meets the status check and is refused. A dispute needs
 * a remark, an agreement does not. Invoice details that come with a dispute are ignored.
 */
function answer(
  db: Database,
  statement: StoredStatement,
  { agree, remark, ...invoice }: PortalStatementConfirmation,
): void {
  if (statement.status !== 'SENT') throw new Refusal('对账单不在待确认状态', 'The statement awaits no answer')
  if (!agree && !remark?.trim()) throw new Refusal('请说明异议', 'Describe the dispute')
  statement.status = agree ? 'CONFIRMED' : 'DISPUTED'
  statement.supplierRemark = remark?.trim() || null
  // Only an agreement has a confirmation time; a dispute leaves it null.
  statement.confirmTime = agree ? now() : null
  // Settling comes before tell, whose message has the same statement number in its title.
  settleMessages(db, statement.statementNo)
  tell(db, statement, agree ? '已由供应商确认' : '被供应商提出异议', statement.supplierRemark ?? '')
  // This must follow the status change above, because noteInvoice accepts nothing but a CONFIRMED
  // statement. An agreement with an invoice number thus sends two messages, one for the agreement
  // and one for the invoice.
  if (agree && invoice.invoiceNo) noteInvoice(db, statement, invoice)
}

/**
 * Reached both from answer, when the invoice comes along with the agreement, and from its own
 * route afterwards. The status stays CONFIRMED, so entering an invoice again replaces the former
 * one.
 */
function noteInvoice(db: Database, statement: StoredStatement, invoice: PortalStatementInvoice): void {
  if (statement.status !== 'CONFIRMED') throw new Refusal('请先确认对账', 'Confirm the statement first')
  // The amount is compared with null rather than tested for truth, so 0 counts as filled in.
  if (!invoice.invoiceNo?.trim() || invoice.invoiceAmount == null || !isDate(invoice.invoiceDate ?? '')) {
    throw new Refusal('请填写完整的发票信息', 'Complete the invoice information')
  }
  Object.assign(statement, pick(invoice, ['invoiceNo', 'invoiceAmount', 'invoiceDate']))
  // The amount is written with two decimals: 1200.5 appears as 1200.50.
  tell(db, statement, '已确认并开票', `发票 ${invoice.invoiceNo}，金额 ${invoice.invoiceAmount.toFixed(2)}`)
}

export default defineModule({
  name: 'portal',
  partners: true,
  menus: {
    '/portal': [
      {
        id: 15004,
        name: ['对账开票', 'Statements & Invoices'],
        path: 'statement',
        component: 'portal/statement/index',
        icon: 'AccountBookOutlined',
        perms: 'portal:statement:list',
        roles: ['supplier'],
        buttons: { [ANSWERING]: ['确认对账与开票', 'Answer statements and enter invoices'] },
      },
      {
        id: 15005,
        name: ['质量索赔', 'Quality Claims'],
        path: 'claim',
        component: 'portal/claim/index',
        icon: 'SafetyCertificateOutlined',
        perms: 'portal:claim:list',
        roles: ['supplier'],
      },
    ],
  },

  records: { fin_statement: ['/portal/statement', ANSWERING] },

  history({ db, on }) {
    on(-20, 'book', 'buyer', (by) => {
      // The claim is drafted and confirmed in one go, and it names no ncrId.
      const terms = { supplierId: suppliers[0]!.id, ncrId: null, claimDate: day(), amount: 680 }
      confirmClaim(by, draftClaim(by, { ...terms, reason: '来料编带方向错误，产线停线返工两小时' }))
    })
    on(-2, 'book', 'accountant', (by) => {
      const terms = { supplierId: suppliers[0]!.id, beginDate: day(-60), endDate: day(), remark: null }
      // Looks for unstated bills of this very supplier within the 60 days first, so no statement
      // is drawn up when there is nothing to put on it. Bills of other suppliers do not count.
      const hasBills = unstatedBills(db, terms.beginDate, terms.endDate).some(
        ({ partnerId }) => partnerId === terms.supplierId,
      )
      // Sending follows at once, since a statement left in DRAFT would not show in the portal.
      if (hasBills) sendStatement(db, drawUpStatement(by, terms))
    })
  },

  routes({ db, get, post, put }) {
    const [reading, answering] = [{ perm: 'portal:statement:list' }, { perm: ANSWERING }]

    get<PageResult<Omit<PortalStatement, 'lines'>>>(
      '/portal/statement',
      (call) => {
        // The status filter runs on top of statementsOf, so asking for DRAFT gives an empty list.
        const rows = statementsOf(call).filter(
          ({ status }) => !call.query.status || status === call.query.status,
        )
        return toPage(rows.map(showHead).toReversed(), call.query)
      },
      reading,
    )
    get<PortalStatement>(
      '/portal/statement/:id',
      (call) => {
        const statement = oneOf(statementsOf(call), call.id)
        return { ...showHead(statement), lines: statement.lines }
      },
      reading,
    )
    post<void, PortalStatementConfirmation>(
      '/portal/statement/:id/confirm',
      (call) => answer(db, oneOf(statementsOf(call), call.id), call.body),
      answering,
    )
    // Serves a supplier that agreed first and invoices later, or one that corrects an invoice.
    // Before the agreement noteInvoice refuses it.
    put<void, PortalStatementInvoice>(
      '/portal/statement/:id/invoice',
      (call) => noteInvoice(db, oneOf(statementsOf(call), call.id), call.body),
      answering,
    )

    // Passes on six named fields of each claim and keeps the order claimsOf gives, where the
    // statement list is reversed.
    get<PageResult<PortalClaim>>(
      '/portal/claim',
      (call) =>
        toPage(
          claimsOf(db, supplierOf(call)).map((claim) =>
            pick(claim, ['id', 'claimNo', 'claimDate', 'amount', 'reason', 'status']),
          ),
          call.query,
        ),
      { perm: 'portal:claim:list' },
    )
  },
})
