/*
 * Serves the voucher pages: search, manual entry and correction, approval, posting, reversal and
 * deletion, along with the to-do counts and the approval process. The bookkeeping itself is done
 * by the functions of the books; the code here decides who may call them and when, and logs what
 * changed. Requests for several vouchers go through `each`, one id at a time. A draft is approved
 * either directly or by way of `submit` and the workflow, and both ways end in `take`, which also
 * handles posting and the undoing of either step.
 */
import type { Voucher, VoucherHead, VoucherPayload } from '../../../src/api/fin/voucher.ts'
import type { Actor } from '../../access.ts'
import { eachOf, Refusal } from '../../answers.ts'
import { accounts } from '../../books/accounts.ts'
import { bills } from '../../books/bills.ts'
import { checkPeriodOpen, firstOpenPeriod, monthText } from '../../books/periods.ts'
import {
  createVoucher,
  removeVoucher,
  reverseVoucher,
  showVoucher,
  stepVoucher,
  updateVoucher,
  vouchers,
  voucherUndone,
  type VoucherContent,
  type VoucherStep,
} from '../../books/vouchers.ts'
import { logChanges } from '../../changeLog.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { announce } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { projects } from '../pm/projectBook.ts'
import { approver, flow, role } from '../workflow/design.ts'
import { listed, startApproval } from '../workflow/start.ts'
import { ledgerGroup } from './menuGroups.ts'
import { settlements } from './settlementBook.ts'

/**
 * The keys double as the last part of the route, and undoing a step needs the same permission as
 * taking it.
 */
const STEP_PERMS: Record<VoucherStep, string> = {
  audit: 'fin:voucher:audit',
  unaudit: 'fin:voucher:audit',
  post: 'fin:voucher:post',
  unpost: 'fin:voucher:post',
}

/** Their vouchers go only when the document itself is taken back. */
const BOUND_SOURCES = new Set(['NOTE', 'TRANSFER'])

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      ledgerGroup({
        id: 7002,
        name: ['记账凭证', 'Vouchers'],
        path: 'voucher',
        component: 'fin/voucher/index',
        icon: 'FileTextOutlined',
        perms: 'fin:voucher:list',
        roles: ['accountant', 'gm'],
        buttons: {
          'fin:voucher:add': ['新增凭证', 'Add vouchers'],
          'fin:voucher:edit': ['编辑凭证', 'Edit vouchers'],
          'fin:voucher:remove': ['删除凭证', 'Delete vouchers'],
          'fin:voucher:audit': ['审核凭证', 'Approve vouchers'],
          'fin:voucher:post': ['记账', 'Post vouchers'],
          'fin:voucher:reverse': ['红字冲销', 'Reverse vouchers'],
        },
      }),
    ],
  },
  records: { fin_voucher: ['/fin/voucher', 'fin:voucher:edit'] },
  processes: [
    {
      key: 'fin_voucher',
      name: '记账凭证审批',
      category: 'FINANCE',
      icon: 'AccountBookOutlined',
      document: '记账凭证',
      perm: 'fin:voucher:audit',
      variables: [
        { field: 'voucherDate', label: '凭证日期', type: 'DATE' },
        { field: 'totalDebit', label: '金额', type: 'NUMBER' },
        { field: 'summary', label: '摘要', type: 'INPUT' },
      ],
      flow: flow(approver('财务审核', role('accountant'))),
    },
  ],

  dashboard({ db, can, say }) {
    const waiting = [
      ['DRAFT', 'fin:voucher:audit', say('待审核凭证', 'Vouchers to approve')],
      ['AUDITED', 'fin:voucher:post', say('待记账凭证', 'Vouchers to post')],
    ] as const
    const first = firstOpenPeriod(db)
    // Periods compare as text. Months before the first open one are left out, and so are months
    // without any voucher; a month that has vouchers but none waiting still gets its entry, with a
    // count of 0.
    const months = [...new Set(db(vouchers).rows.map((row) => row.period))].filter((month) => month >= first)
    return {
      todos: months.toSorted().flatMap((month) =>
        waiting
          .filter(([, perm]) => can(perm))
          .map(([status, , title]) => ({
            module: say('财务', 'Finance'),
            title: `${title} ${monthText(month)}`,
            count: db(vouchers).rows.filter((row) => row.status === status && row.period === month).length,
            level: 'normal',
            link: `/fin/voucher?status=${status}&period=${month}`,
          })),
      ),
    }
  },

  routes({ db, get, post, put, del }) {
    get('/fin/voucher', (call) => toPage(search(call), call.query), { perm: 'fin:voucher:list' })
    get<Voucher>('/fin/voucher/:id', ({ id }) => showVoucher(db, db(vouchers).get(id)), {
      perm: 'fin:voucher:list',
    })
    post<number, VoucherPayload>('/fin/voucher', (call) => enter(call, call.body), {
      perm: 'fin:voucher:add',
    })
    put<void, VoucherPayload>('/fin/voucher/:id', (call) => correct(call, call.id, call.body), {
      perm: 'fin:voucher:edit',
    })
    // Looks up all the ticked vouchers before the first one is handled, then runs the action for
    // each.
    const each = (call: Call, run: (id: number) => void) =>
      eachOf(
        call.ids.map((id) => db(vouchers).get(id)),
        ({ id }) => run(id),
      )
    del('/fin/voucher/:ids', (call) => each(call, (id) => remove(call, id)), {
      perm: 'fin:voucher:remove',
    })
    post('/fin/voucher/submit/:ids', (call) => each(call, (id) => submit(call, id)), {
      perm: 'fin:voucher:add',
    })
    // Registers one route per step, such as `/fin/voucher/audit/:ids` and
    // `/fin/voucher/unaudit/:ids`.
    for (const [step, perm] of Object.entries(STEP_PERMS)) {
      post(`/fin/voucher/${step}/:ids`, (call) => each(call, (id) => take(call, id, step as VoucherStep)), {
        perm,
      })
    }
    post<number>('/fin/voucher/:id/reverse', (call) => reverseVoucher(call, call.id, call.query.date).id, {
      perm: 'fin:voucher:reverse',
    })
  },
})

/**
 * Filters combine, and one that is missing or empty lets everything through. An account also finds
 * the accounts below it, since their codes begin with its own: 1002 matches an entry on 100201.
 * One matching entry is enough. The newest date comes first, the higher id first within a day, and
 * the entries themselves are left out of the result.
 */
function search({ db, query }: Call): VoucherHead[] {
  const code = query.accountId && db(accounts).get(Number(query.accountId)).code
  const isBelow = ({ accountId }: { accountId: number }) =>
    db(accounts)
      .get(accountId)
      .code.startsWith(code ?? '')
  return db(vouchers)
    .rows.filter(
      (row) =>
        (['period', 'status', 'sourceType'] as const).every(
          (field) => !query[field] || String(row[field]) === query[field],
        ) &&
        isFound(query.keyword, row.voucherNo, row.summary, row.sourceNo) &&
        (!code || row.entries.some(isBelow)),
    )
    .toSorted((a, b) => b.voucherDate.localeCompare(a.voucherDate) || b.id - a.id)
    .map(({ entries: _entries, ...head }) => head)
}

function enter(by: Actor, input: VoucherPayload): number {
  return createVoucher(by, { sourceType: 'MANUAL', ...contentOf(by, input) }).id
}

/**
 * Vouchers drawn up from other documents are refused, as their content follows from the document.
 */
function correct(by: Actor, id: number, input: VoucherPayload): void {
  const voucher = by.db(vouchers).get(id)
  if (voucher.sourceType !== 'MANUAL')
    throw new Refusal('只能修改手工录入的凭证', 'Only manual vouchers can be edited')
  // A function, not a value, because it is read twice: the first call keeps the old values, the
  // second, after the update, picks up the new ones for the change log.
  const head = () => ({
    voucherDate: voucher.voucherDate,
    summary: voucher.summary,
    totalDebit: voucher.totalDebit,
  })
  const before = head()
  updateVoucher(by, id, contentOf(by, input))
  logChanges(by.db, { bizType: 'fin_voucher', bizId: id }, before, head(), by.user, {
    voucherDate: ['凭证日期', 'Voucher date'],
    summary: ['摘要', 'Description'],
    totalDebit: ['金额', 'Amount'],
  })
}

/**
 * Takes just the date, the attachment count and the entries from the request, so a source type
 * sent along has no effect. A project's name comes from the project table and replaces whatever
 * name the entry carried; without a project it is null.
 */
function contentOf(
  by: Actor,
  { voucherDate, attachmentCount, entries = [] }: VoucherPayload,
): VoucherContent {
  return {
    voucherDate,
    attachmentCount,
    entries: entries.map((entry) => ({
      ...entry,
      account: entry.accountId,
      projectName: entry.projectId ? by.db(projects).get(entry.projectId).name : null,
    })),
  }
}

function remove(by: Actor, id: number): void {
  const voucher = by.db(vouchers).get(id)
  const { voucherNo, sourceType, reversalOf } = voucher
  if (BOUND_SOURCES.has(sourceType)) {
    throw new Refusal(
      `凭证 ${voucherNo} 只能随来源单据撤销`,
      `Voucher ${voucherNo} goes only with its source document`,
    )
  }
  // Deleting a reversal puts the reversed voucher back in force, which is right only if its
  // business still stands. That holds for a manual voucher, and for another one if a bill or
  // settlement still carries its id; otherwise the books would show business that has been taken
  // back.
  if (reversalOf && !standsAgain(by.db, reversalOf)) {
    throw new Refusal(
      `${voucherNo} 冲销的业务已撤销或需重新办理，该红字凭证不能删除`,
      `What ${voucherNo} reversed has been taken back or is to be done anew, so it stays`,
    )
  }
  removeVoucher(by, id)
  // Announced after the removal, with the row fetched before it, so that listeners still learn
  // which voucher has gone.
  announce(by, voucherUndone, voucher)
}

/** Without its reversal: bills, receipts and payments wait for another voucher, all else has been taken back. */
const standsAgain = (db: Database, id: number): boolean =>
  db(vouchers).get(id).sourceType === 'MANUAL' ||
  [db(bills), db(settlements)].some(({ rows }) => rows.some(({ voucherId }) => voucherId === id))

/**
 * Takes one step and logs the change of signatures. `submit` calls it too, so an approval through
 * the workflow leaves the same trace as a direct one.
 */
function take(by: Actor, id: number, step: VoucherStep): void {
  const voucher = by.db(vouchers).get(id)
  // Taking back the closing voucher alone would leave the month closed without its carry-forward.
  if (step === 'unpost' && voucher.sourceType === 'CLOSE') {
    throw new Refusal('结转损益凭证请通过重新打开账期撤销', 'Reopen the period to undo its carry-forward')
  }
  const signatures = () => ({ auditByName: voucher.auditByName, postByName: voucher.postByName })
  const before = signatures()
  stepVoucher(by, id, step)
  logChanges(by.db, { bizType: 'fin_voucher', bizId: id }, before, signatures(), by.user, {
    auditByName: ['审核人', 'Approved by'],
    postByName: ['记账人', 'Posted by'],
  })
}

/**
 * Asks the workflow for approval of a draft. A closed period or another status is refused first,
 * so no approval starts for a voucher that could not be entered or was already decided.
 */
function submit(by: Actor, id: number): void {
  const voucher = by.db(vouchers).get(id)
  const { voucherNo, voucherDate, status } = voucher
  checkPeriodOpen(by.db, voucherDate)
  if (status !== 'DRAFT') {
    throw new Refusal(`凭证 ${voucherNo} 不是未审核状态`, `Voucher ${voucherNo} is not a draft`)
  }
  const isAsked = startApproval(by.db, {
    kind: 'fin_voucher',
    record: voucher,
    documentNo: voucherNo,
    link: `/fin/voucher?id=${id}`,
    userId: by.user.id,
    details: [
      listed(
        voucher.entries.map(({ accountId, ...entry }) => {
          const { code, name } = by.db(accounts).get(accountId)
          // Tests for a debit other than 0, not above 0, so a reversal's debit of -80 is still
          // listed on the debit side, as -80.00.
          return `${entry.debit ? '借' : '贷'} ${code} ${name} ${(entry.debit || entry.credit).toFixed(2)}`
        }),
      ),
    ],
    ended(end, last) {
      // The voucher becomes a draft again whatever the outcome: a rejected one can then be
      // corrected or submitted anew, and an approved one takes the audit step from the same status
      // as in a direct approval. The signature is that of the actor passed in as `last`, not of
      // the one who submitted.
      by.db(vouchers).update(id, { status: 'DRAFT' })
      if (end.status === 'APPROVED') take(last, id, 'audit')
    },
  })
  // When no approval was started, the voucher is audited at once in the name of whoever submitted
  // it.
  if (!isAsked) take(by, id, 'audit')
}
