/*
 * Keeps offsets that reduce what a partner owes or is owed, first as drafts and then, once
 * reviewed, as a negative bill with a voucher. Input for new and edited drafts goes through sound,
 * and asDraft guards editing, removal and review, so a reviewed offset stays fixed until its
 * review is cancelled. The billId links the two stages: reviewOffset sets it, cancelling the
 * review uses and clears it, and show reads bill and voucher details through it.
 */
import type { Offset, OffsetPayload } from '../../../src/api/fin/offset.ts'
import { madeBy, userName, type Actor, type Made } from '../../access.ts'
import { expectDate, Refusal } from '../../answers.ts'
import { accounts } from '../../books/accounts.ts'
import { bills, cancelBill, partnerItem, partnerOf, raiseBill } from '../../books/bills.ts'
import { attachVoucher, voucherOf } from '../../books/vouchers.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2 } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { entriesOf } from './partnerMoney.ts'

/**
 * The billId is null for a draft and holds the bill raised by the review afterwards. It changes
 * together with status.
 */
type StoredOffset = OffsetPayload &
  Made &
  Pick<Offset, 'id' | 'offsetNo' | 'status' | 'reviewByName' | 'reviewTime'> & { billId: number | null }

export const offsets = defineTable<StoredOffset>()

export default defineModule({
  name: 'fin',
  codeRules: { fin_offset: codeRule(['冲账单', 'Offset'], 'CZ') },
  routes({ db, resource, post, put }) {
    const reviewing = { perm: 'fin:offset:review' }

    resource('/fin/offset', offsets, {
      perms: 'fin:offset',
      only: ['list', 'get', 'remove'],
      show: (row) => show(db, row),
      search: ['offsetNo', 'ticketNo'],
      // asDraft is called for its refusal alone, so its result is dropped.
      removing: (row) => void asDraft(row),
    })
    post<number, OffsetPayload>('/fin/offset', (call) => draftOffset(call, call.body).id, {
      perm: 'fin:offset:add',
    })
    put<void, OffsetPayload>(
      '/fin/offset/:id',
      ({ id, body }) => void Object.assign(asDraft(db(offsets).get(id)), sound(db, body)),
      { perm: 'fin:offset:edit' },
    )
    post('/fin/offset/:id/review', (call) => reviewOffset(call, db(offsets).get(call.id)), reviewing)
    post(
      '/fin/offset/:id/cancel-review',
      (call) => {
        const offset = db(offsets).get(call.id)
        if (!offset.billId) throw new Refusal('冲账单尚未复核', 'The offset has not been reviewed')
        // The bill is cancelled while its id is still at hand, and only then does the offset
        // return to an editable draft.
        cancelBill(call, offset.billId)
        Object.assign(offset, { status: 'DRAFT', billId: null, reviewByName: null, reviewTime: null })
      },
      reviewing,
    )
  },
  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('财务', 'Finance'),
        title: say('待复核的冲账单', 'Offsets to review'),
        count: can('fin:offset:review') ? db(offsets).rows.filter(({ billId }) => !billId).length : 0,
        level: 'normal',
        link: '/fin/offset?status=DRAFT',
      },
    ],
  }),
})

/**
 * The voucher hangs on the bill and not on the offset, so a draft is looked up with an empty
 * object and has no bill fields.
 */
function show(db: Database, offset: StoredOffset): Offset {
  const { name, code } = partnerOf(db, offset)
  const bill = db(bills).find(offset.billId)
  return {
    ...offset,
    ...voucherOf(db, bill ?? {}),
    partnerName: name,
    partnerCode: code,
    handlerName: userName(db, offset.handlerId),
    accountName: db(accounts).find(offset.accountId)?.name,
    billNo: bill?.billNo,
    billSettledAmount: bill?.settledAmount,
  }
}

/**
 * Copies named fields only, so an id, status or billId in the request body never reaches the
 * stored row.
 */
function sound(db: Database, input: OffsetPayload): OffsetPayload {
  const { kind, offsetDate, handlerId, item, beginDate, endDate, ticketNo, accountId, remark } = input
  // Rounding comes before the check, so 0.004 becomes 0 and is refused. The negated comparison
  // also catches an amount that is not a number.
  const amount = round2(input.amount)
  expectDate(offsetDate)
  if (!item || !(amount > 0)) throw new Refusal('请填写冲账项目和金额', 'Enter the item and the amount')
  const partnerId = partnerOf(db, input).id
  return {
    kind,
    partnerId,
    offsetDate,
    handlerId,
    item,
    amount,
    beginDate,
    endDate,
    ticketNo,
    accountId,
    remark,
  }
}

function asDraft(offset: StoredOffset): StoredOffset {
  if (offset.status !== 'DRAFT') throw new Refusal('冲账单已复核', 'The offset has been reviewed')
  return offset
}

/**
 * The input is checked before a number is drawn, so a refused draft does not reach the number
 * sequence.
 */
export const draftOffset = (by: Actor, input: OffsetPayload): StoredOffset =>
  by.db(offsets).insert({
    ...sound(by.db, input),
    offsetNo: nextNo(by.db, 'fin_offset', input.offsetDate),
    status: 'DRAFT',
    billId: null,
    ...madeBy(by),
  })

export function reviewOffset(by: Actor, offset: StoredOffset): void {
  const { id, kind, partnerId, amount, offsetNo, offsetDate, remark } = asDraft(offset)
  // An account chosen on the offset wins; otherwise the key is AR_OFFSET or AP_OFFSET, after the
  // kind.
  const account = offset.accountId ?? (`${kind}_OFFSET` as const)
  const extras = { deptId: by.user.deptId }
  // The amount is entered as positive and booked as negative: an offset of 200 becomes a bill of
  // -200, which lowers the partner's total.
  const bill = raiseBill(by, {
    kind,
    partnerId,
    sourceType: 'OFFSET',
    sourceId: id,
    sourceNo: offsetNo,
    amount: -amount,
    billDate: offsetDate,
    dueDate: offsetDate,
    remark,
    shares: [{ account, extras }],
  })
  // The voucher names the bill's number as its source, with the offset's number only in the
  // summary. For an AR offset of 200 the entries are 200 on the chosen account and -200 on AR.
  attachVoucher(by, bill, {
    sourceType: kind,
    sourceNo: bill.billNo,
    voucherDate: offsetDate,
    summary: `冲账 ${partnerOf(by.db, bill).name} ${offsetNo}`,
    entries: entriesOf(kind === 'AR' ? 'RECEIPT' : 'PAYMENT', [
      [account, amount, extras],
      [kind, -amount, partnerItem(bill)],
    ]),
  })
  // The status changes last, once the bill exists and its voucher is attached.
  Object.assign(offset, {
    status: 'REVIEWED',
    billId: bill.id,
    reviewByName: by.user.nickname,
    reviewTime: now(),
  })
}
