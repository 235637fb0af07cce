import type { Advance, AdvanceDetail, AdvancePayload } from '../../../src/api/fin/advance.ts'
import type { BillAllocation } from '../../../src/api/fin/bill.ts'
import { Refusal } from '../../answers.ts'
import { accounts } from '../../books/accounts.ts'
import { voucherOf, voucherUndone } from '../../books/vouchers.ts'
import { defineModule } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import {
  advances,
  applications,
  applyAdvance,
  recordAdvance,
  removeAdvance,
  takeBackAdvance,
} from './advanceBook.ts'

export default defineModule({
  name: 'fin',
  codeRules: {
    fin_advance_receipt: codeRule(['预收款', 'Advance receipt'], 'YS'),
    fin_advance_payment: codeRule(['预付款', 'Prepayment'], 'YF'),
  },
  listeners: [voucherUndone.listen(takeBackAdvance)],
  routes({ db, resource, post, del }) {
    const changing = { perm: 'fin:advance:add' }

    resource('/fin/advance', advances, {
      perms: 'fin:advance',
      only: ['list', 'get'],
      show: (row): Advance => ({
        ...row,
        ...voucherOf(db, row),
        accountName: db(accounts).get(row.accountId).name,
      }),
      search: ['advanceNo', 'remark'],
      filters: { onlyOpen: ({ amountFc, usedFc }, value) => value !== 'true' || amountFc !== usedFc },
      detail: ({ id }): Pick<AdvanceDetail, 'applies'> => ({
        applies: db(applications).rows.flatMap((row) =>
          row.advanceId === id ? { ...row, ...voucherOf(db, row) } : [],
        ),
      }),
    })
    post<number, AdvancePayload>('/fin/advance', (call) => recordAdvance(call, call.body).id, changing)
    post<void, { date: string; items: BillAllocation[] }>(
      '/fin/advance/:id/apply',
      (call) => applyAdvance(call, db(advances).get(call.id), call.body.date, call.body.items),
      changing,
    )
    del(
      '/fin/advance/:id',
      (call) => {
        const advance = db(advances).get(call.id)
        const { settleNo } = advance
        if (settleNo)
          throw new Refusal(
            `该款项由 ${settleNo} 转入，请删除该单据`,
            `It came from ${settleNo}: delete that instead`,
          )
        removeAdvance(call, advance)
      },
      changing,
    )
  },
})
