import type { Voucher, VoucherPayload } from '../../../src/api/fin/voucher.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import {
  createVoucher,
  removeVoucher,
  reverseVoucher,
  showVoucher,
  stepVoucher,
  vouchers,
  type VoucherStep,
} from '../../books/vouchers.ts'
import { defineModule } from '../../module.ts'
import { logChanges } from '../../records.ts'
import { projects } from '../pm/projects.ts'
import { approver, flow, role } from '../workflow/design.ts'
import { startApproval } from '../workflow/start.ts'

const STEP_PERMS: Record<VoucherStep, string> = {
  audit: 'fin:voucher:audit',
  unaudit: 'fin:voucher:audit',
  post: 'fin:voucher:post',
  unpost: 'fin:voucher:post',
}

/** Their vouchers go only when the document itself is taken back. */
const BOUND_SOURCES = new Set(['ADVANCE', 'BAD_DEBT', 'CLAIM', 'LOAN', 'NOTE', 'TRANSFER'])

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      {
        id: 7002,
        name: ['记账凭证', 'Vouchers'],
        path: 'voucher',
        component: 'fin/voucher/index',
        awaited: true,
        icon: 'AccountBookOutlined',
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
      },
    ],
  },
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

  routes({ db, get, post, del }) {
    get<Voucher>('/fin/voucher/:id', ({ id }) => showVoucher(db, db(vouchers).get(id)), {
      perm: 'fin:voucher:list',
    })
    post<number, VoucherPayload>('/fin/voucher', (call) => enter(call, call.body), {
      perm: 'fin:voucher:add',
    })
    del('/fin/voucher/:ids', (call) => call.ids.forEach((id) => remove(call, id)), {
      perm: 'fin:voucher:remove',
    })
    post('/fin/voucher/submit/:ids', (call) => call.ids.forEach((id) => submit(call, id)), {
      perm: 'fin:voucher:add',
    })
    for (const [step, perm] of Object.entries(STEP_PERMS)) {
      post(
        `/fin/voucher/${step}/:ids`,
        (call) => call.ids.forEach((id) => take(call, id, step as VoucherStep)),
        { perm },
      )
    }
    post<number>('/fin/voucher/:id/reverse', (call) => reverseVoucher(call, call.id, call.query.date).id, {
      perm: 'fin:voucher:reverse',
    })
  },
})

function enter(by: Actor, { voucherDate, attachmentCount, entries = [] }: VoucherPayload): number {
  return createVoucher(by, {
    sourceType: 'MANUAL',
    voucherDate,
    attachmentCount,
    entries: entries.map((entry) => ({
      ...entry,
      account: entry.accountId,
      projectName: entry.projectId ? by.db(projects).get(entry.projectId).name : null,
    })),
  }).id
}

function remove(by: Actor, id: number): void {
  const { voucherNo, sourceType } = by.db(vouchers).get(id)
  if (BOUND_SOURCES.has(sourceType)) {
    throw new Refusal(
      `凭证 ${voucherNo} 只能随来源单据撤销`,
      `Voucher ${voucherNo} goes only with its source document`,
    )
  }
  removeVoucher(by, id)
}

function take(by: Actor, id: number, step: VoucherStep): void {
  const voucher = by.db(vouchers).get(id)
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
    userId: by.user.id,
    ended(end, last) {
      by.db(vouchers).update(id, { status: 'DRAFT' })
      if (end.status === 'APPROVED') take(last, id, 'audit')
    },
  })
  if (!isAsked) take(by, id, 'audit')
}
