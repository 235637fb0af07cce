/*
 * Registers receivable and payable notes against bills, then carries them through bank steps or an
 * endorsement to a supplier. Each operation checks its input and the note's status, books a
 * settlement or a voucher, and lets record append a log to the note. Those logs are shared state:
 * removal and undo find what to reverse through the ids kept in them. The simulated history goes
 * through the same functions as the routes, so a rule changed here affects both.
 */
import type { BillAllocation } from '../../../src/api/fin/bill.ts'
import type {
  Note,
  NoteBankAction,
  NoteEndorsement,
  NoteLog,
  NotePayload,
} from '../../../src/api/fin/note.ts'
import type { NoteKind, NoteStatus } from '../../../src/enums.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { accountByCode, accountFor } from '../../books/accounts.ts'
import { bills, cancelBill, openAmount, partnerOf, raiseBill } from '../../books/bills.ts'
import {
  attachVoucher,
  credit,
  debit,
  detachVoucher,
  voucherOf,
  type EntryInput,
} from '../../books/vouchers.ts'
import { day, isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { defineTable } from '../../state.ts'
import { check, lastDayOf, monthChecked } from './monthEnd.ts'
import { removeSettlement, settleByNote } from './settlementBook.ts'
import { moneyAccount, treasuryMenu } from './treasury.ts'

/**
 * The extra ids lead back to what a log entry booked: settlementId for registering and endorsing,
 * billId for the bill raised on a dishonor. Without them removal and undo could not reverse the
 * booking.
 */
type StoredLog = NoteLog & { settlementId?: number; billId?: number }
type StoredNote = Note & { logs: StoredLog[] }

const perms = { read: 'fin:note:list', write: 'fin:note:edit' }

/**
 * Drives three things at once: the key in lower case becomes the route, "from" is both the status
 * a step requires and the one undo restores, and "to" is the status it leaves. A new entry
 * therefore gets a route and an undo at once, but take must still book it correctly.
 */
const STEPS = {
  DISCOUNT: { from: 'HELD', to: 'DISCOUNTED', summary: '票据贴现' },
  COLLECT: { from: 'HELD', to: 'COLLECTED', summary: '票据到期托收' },
  DISHONOR: { from: 'HELD', to: 'DISHONORED', summary: '票据拒付' },
  PAY: { from: 'ISSUED', to: 'PAID', summary: '票据到期兑付' },
} as const
type Step = keyof typeof STEPS

export const notes = defineTable<StoredNote>()

/** For its day, on which money comes in or goes out. */
export const isWaiting = ({ status }: Note): boolean => status === 'HELD' || status === 'ISSUED'

/**
 * There is no lower bound, so a waiting note whose day has already passed counts as well. Dates
 * are compared as text.
 */
const isDueWithin = (note: Note, days: number): boolean => isWaiting(note) && note.dueDate <= day(days)

export default defineModule({
  name: 'fin',
  menus: treasuryMenu({
    id: 7154,
    name: ['票据管理', 'Notes'],
    path: 'note',
    icon: 'CreditCardOutlined',
    perms: perms.read,
    buttons: { [perms.write]: ['登记与处理票据', 'Register and process notes'] },
  }),

  // The turn decides the note's life: remainder 2 issues one to a supplier and pays it after 90
  // days, remainder 1 discounts a received one after 30, and remainder 0 collects it after 90.
  history: ({ db, every, after }) =>
    every(20, 'settle', 'shixin', (by, turn) => {
      const isOurs = turn % 3 === 2
      const bill = db(bills).rows.findLast(
        (each) =>
          each.kind === (isOurs ? 'AP' : 'AR') &&
          each.currency === 'CNY' &&
          each.status === 'UNSETTLED' &&
          each.amount > 2000 &&
          each.billDate < day(-10),
      )
      if (!bill) return
      // Half of the open amount, rounded down to a full thousand: 7,500 open gives floor(3.75) *
      // 1000 = 3,000.
      const amount = Math.floor(openAmount(bill) / 2000) * 1000
      const note = register(by, isOurs ? 'PAYABLE' : 'RECEIVABLE', {
        noteNo: `5102${day().replaceAll('-', '')}${1000 + turn}`,
        noteType: 'BANK',
        electronic: true,
        partnerId: bill.partnerId,
        amount,
        actionDate: day(),
        issueDate: day(),
        dueDate: day(90),
        acceptor: '中国工商银行',
        items: [{ billId: bill.id, amount }],
      })
      // The discount costs half a percent of the face amount, so 15 on a note of 3,000.
      const [days, step, interest]: [number, Step, number] = isOurs
        ? [90, 'PAY', 0]
        : turn % 3
          ? [30, 'DISCOUNT', amount / 200]
          : [90, 'COLLECT', 0]
      // The date is read inside the callback, so the step carries the day it runs on and not the
      // day of registration.
      after(days, 'settle', 'shixin', (later) =>
        take(later, note, step, { actionDate: day(), accountId: accountByCode(db, '100201').id, interest }),
      )
    }),

  dashboard({ db, can, say }) {
    const due = (kind: NoteKind, title: string) => ({
      module: say('财务', 'Finance'),
      title,
      count: can(perms.write)
        ? db(notes).rows.filter((note) => note.kind === kind && isDueWithin(note, 30)).length
        : 0,
      level: 'warning' as const,
      link: `/fin/note?kind=${kind}&dueSoon=1`,
    })
    return {
      todos: [
        due('RECEIVABLE', say('30 天内到期的应收票据', 'Receivable notes due within 30 days')),
        due('PAYABLE', say('30 天内到期的应付票据', 'Payable notes due within 30 days')),
      ],
    }
  },

  listeners: [
    monthChecked.listen(({ db }, { period, checks }) => {
      // Counts against the last day of the period being checked, not against today, so the result
      // fits the month that is being closed.
      const { length } = db(notes).rows.filter((note) => isWaiting(note) && note.dueDate <= lastDayOf(period))
      checks.push(
        check(
          'WARN',
          ['到期票据', 'Notes that are due'],
          length > 0 && [`${length} 张票据已到期，尚未处理`, `Notes past their day: ${length}`],
        ),
      )
    }),
  ],

  routes({ db, post, resource }) {
    resource('/fin/note', notes, {
      only: ['list', 'get', 'remove'],
      perms,
      search: ['noteNo', 'partnerName', 'acceptor'],
      filters: {
        dueWithin: (note, days) => isDueWithin(note, Number(days)),
      },
      // Voucher details are looked up for each log when a single note is read and are not stored
      // with the note.
      detail: ({ logs }) => ({ logs: logs.map((log) => ({ ...log, ...voucherOf(db, log) })) }),
      removing(note, call) {
        // A note can go only while it is in its first status. Undoing a bank step brings it back
        // there and drops that step's log, after which removal works again.
        checkStatus(note, note.kind === 'RECEIVABLE' ? 'HELD' : 'ISSUED')
        // The first log is the one register wrote, and it holds the settlement that has to be
        // taken back.
        removeSettlement(call, note.logs[0]!.settlementId!)
      },
      actions: {
        endorse: (note, call) => endorse(call, note, call.body as unknown as NoteEndorsement),
        undo: (note, call) => undo(call, note),
      },
    })
    const write = { perm: perms.write }
    post<number, NotePayload>(
      '/fin/note/receive',
      (call) => register(call, 'RECEIVABLE', call.body).id,
      write,
    )
    post<number, NotePayload>('/fin/note/issue', (call) => register(call, 'PAYABLE', call.body).id, write)
    for (const step of Object.keys(STEPS) as Step[]) {
      post<void, NoteBankAction>(
        `/fin/note/:id/${step.toLowerCase()}`,
        (call) => take(call, db(notes).get(call.id), step, call.body),
        write,
      )
    }
  },
})

/**
 * The action date and the write-off items are split off from the other values because they belong
 * to the settlement and the first log, not to the note row.
 */
function register(by: Actor, kind: NoteKind, { items, actionDate, ...values }: NotePayload): StoredNote {
  const { noteNo, partnerId, issueDate, dueDate } = values
  const isHeld = kind === 'RECEIVABLE'
  // A due date equal to the issue date is accepted.
  if (!isDate(dueDate) || dueDate < issueDate)
    throw new Refusal('到期日不能早于出票日期', 'The note cannot be due before it is issued')
  // The number must be unique across both kinds, so an issued note cannot share one with a
  // received note.
  if (by.db(notes).rows.some((note) => note.noteNo === noteNo))
    throw new Refusal(`票据 ${noteNo} 已登记`, `Note ${noteNo} is registered already`)
  const partnerName = partnerOf(by.db, { kind: isHeld ? 'AR' : 'AP', partnerId }).name
  const note = by
    .db(notes)
    .insert({ ...values, kind, partnerName, status: isHeld ? 'HELD' : 'ISSUED', logs: [] })
  // The settlement's id and number are spread into the first log, where removal looks for them.
  const settled = settle(by, note, isHeld ? 'RECEIPT' : 'PAYMENT', partnerId, actionDate, items)
  record(by, note, { action: isHeld ? 'RECEIVE' : 'ISSUE', actionDate, partnerName, ...settled })
  return note
}

/**
 * Uses a received note to pay a supplier's bills. The settlement is a PAYMENT, yet the note keeps
 * its RECEIVABLE kind, so settle takes the account for receivable notes. ENDORSE is not in STEPS,
 * so undo refuses it.
 */
function endorse(
  by: Actor,
  note: StoredNote,
  { supplierId, actionDate, remark, items }: NoteEndorsement,
): void {
  checkStatus(note, 'HELD')
  const partnerName = partnerOf(by.db, { kind: 'AP', partnerId: supplierId }).name
  record(by, note, {
    action: 'ENDORSE',
    actionDate,
    partnerName,
    remark,
    ...settle(by, note, 'PAYMENT', supplierId, actionDate, items),
  })
  note.status = 'ENDORSED'
}

/**
 * Here "side" is the note's own kind and picks the note account, while "kind" is the direction of
 * the settlement. They differ in meaning when a received note pays a supplier.
 */
function settle(
  by: Actor,
  { kind: side, noteNo, amount }: Note,
  kind: 'RECEIPT' | 'PAYMENT',
  partnerId: number,
  date: string,
  items: BillAllocation[],
) {
  // A note is used up in full: items of 2,000 and 1,000 cover a note of 3,000, but 2,000 and 900
  // are refused.
  if (sumOf(items, (item) => item.amount) !== amount)
    throw new Refusal('核销合计须等于票面金额', 'The write-offs must equal the face amount')
  const accountId = accountFor(by.db, `NOTE_${side}`).id
  const { id, settleNo } = settleByNote(by, { kind, partnerId, date, noteNo, items, amount, accountId })
  return { settlementId: id, settleNo }
}

function take(by: Actor, note: StoredNote, step: Step, values: NoteBankAction): void {
  const { noteNo, partnerId, amount } = note
  const { actionDate, remark } = values
  // Interest sent with a step other than DISCOUNT is ignored and counts as 0.
  const interest = step === 'DISCOUNT' ? (values.interest ?? 0) : 0
  checkStatus(note, STEPS[step].from)
  // Keeping the interest below the face amount leaves a positive sum for the bank. A note of 3,000
  // discounted at 15 debits the bank with 2,985 and interest with 15, against a credit of 3,000.
  if (interest < 0 || interest >= amount)
    throw new Refusal('贴现息须小于票面金额', 'The interest must be less than the face amount')
  const log: Omit<StoredLog, 'id' | 'amount'> = { action: step, actionDate, interest, remark }
  // The voucher is attached to the log being built. record stores a copy of that log, so booking
  // has to come before it.
  const book = (...entries: EntryInput[]) =>
    attachVoucher(by, log, {
      sourceType: 'NOTE',
      sourceNo: noteNo,
      voucherDate: actionDate,
      summary: `${STEPS[step].summary} ${noteNo}`,
      entries,
    })

  if (step === 'DISHONOR') {
    // The customer owes the money again: a new receivable bill for the full face amount, due on
    // the day of the dishonor, replaces the note.
    const bill = raiseBill(by, {
      kind: 'AR',
      partnerId,
      sourceType: 'NOTE',
      sourceNo: noteNo,
      amount,
      billDate: actionDate,
      dueDate: actionDate,
      shares: [{ account: 'NOTE_RECEIVABLE' }],
    })
    // One voucher serves the note and the bill.
    bill.voucherId = book(
      debit('AR', amount, { customerId: partnerId }),
      credit('NOTE_RECEIVABLE', amount),
    ).id
    Object.assign(log, { billId: bill.id, billNo: bill.billNo, partnerName: note.partnerName })
  } else {
    // Only steps that move money need an account, so a dishonor is accepted without one.
    const account = moneyAccount(by.db, values.accountId)
    log.accountName = account.name
    if (step === 'PAY') book(debit('NOTE_PAYABLE', amount), credit(account.id, amount))
    else
      book(
        debit(account.id, amount - interest),
        debit('INTEREST', interest),
        credit('NOTE_RECEIVABLE', amount),
      )
  }
  record(by, note, log)
  note.status = STEPS[step].to
}

/**
 * Takes back the latest bank step only, and can be repeated until the log that registered the note
 * is the last. A dishonor also has its bill cancelled.
 */
function undo(by: Actor, note: StoredNote): void {
  // A copy, so that detaching the voucher works on this object and not on the stored log.
  const log = { ...note.logs.at(-1)! }
  if (!(log.action in STEPS)) throw new Refusal('没有可以撤销的操作', 'There is nothing to undo')
  if (log.billId) cancelBill(by, log.billId)
  detachVoucher(by, log)
  Object.assign(note, { status: STEPS[log.action as Step].from, logs: note.logs.slice(0, -1) })
}

function record({ user }: Actor, note: StoredNote, log: Omit<StoredLog, 'id' | 'amount'>): void {
  // Ids are positions counted from 1. They stay unique because undo removes nothing but the last
  // log.
  note.logs = [
    ...note.logs,
    { ...log, id: note.logs.length + 1, amount: note.amount, createByName: user.nickname },
  ]
}

function checkStatus({ status, noteNo }: Note, wanted: NoteStatus): void {
  if (status !== wanted)
    throw new Refusal(
      `票据 ${noteNo} 当前状态不能执行此操作`,
      `Not possible in the present state of note ${noteNo}`,
    )
}
