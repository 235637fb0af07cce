/*
 * Compares the lines of the bank statement with the entries booked on the same money account. A
 * match is stored on the bank line alone, as the entryId of the entry; sidesOf reads both sides of
 * an account and derives from it which records are open. Manual and automatic matching, the
 * month-end check and the reconciliation all start from that result. Amounts are signed on both
 * sides, positive for money coming in, so equal amounts also mean the same direction.
 */
import type {
  BankBookEntry,
  BankReconciliation,
  BankStatementLine,
  BankTransaction,
} from '../../../src/api/fin/bank.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, isDate } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { defineTable, type Database } from '../../state.ts'
import { check, lastDayOf, monthChecked } from './monthEnd.ts'
import { balanceAfter, entriesOn, moneyAccount, moneyAccountIds, treasuryMenu } from './treasury.ts'

const [read, write] = [{ perm: 'fin:bank:list' }, { perm: 'fin:bank:edit' }]

/** The bank books a payment up to so many days before or after the company. */
const DAYS_APART = 7

export const bankLines = defineTable<BankStatementLine & { accountId: number }>()

export default defineModule({
  name: 'fin',
  menus: treasuryMenu({
    id: 7152,
    name: ['银行对账', 'Bank Reconciliation'],
    path: 'bank',
    icon: 'ReconciliationOutlined',
    perms: read.perm,
    buttons: { [write.perm]: ['导入与勾对', 'Import and match'] },
  }),

  history: ({ db, on }) =>
    on(0, 'close', 'shixin', () => {
      // Bank lines are made from the entries up to two days ago. Those older than 12 days start
      // out matched and later ones open, which leaves work for matching.
      for (const accountId of moneyAccountIds(db, '1002')) {
        for (const { entryId, voucherDate, amount, summary = null } of sidesOf(db, accountId, '', day(-2))
          .entries) {
          const refNo = `B${voucherDate.replaceAll('-', '')}${entryId}`
          db(bankLines).insert({
            accountId,
            txnDate: voucherDate,
            amount,
            summary,
            refNo,
            entryId: voucherDate < day(-12) ? entryId : null,
          })
        }
        // This charge has no entry in the books and no refNo, so it stays on the bank's side of
        // the reconciliation.
        db(bankLines).insert({ accountId, txnDate: day(), amount: -30, summary: '账户管理费', refNo: null })
      }
    }),

  listeners: [
    monthChecked.listen(({ db }, { period, checks }) => {
      // Only accounts that have bank lines are looked at; one without an imported statement raises
      // no finding.
      const accountIds = new Set(db(bankLines).rows.map(({ accountId }) => accountId))
      const open = [...accountIds]
        .flatMap((accountId) => sidesOf(db, accountId, '', lastDayOf(period)).lines)
        .filter(({ entryId }) => !entryId)
      const finding = [
        `${open.length} 笔银行流水尚未与凭证勾对`,
        `Bank lines not matched with an entry: ${open.length}`,
      ] as const
      checks.push(check('WARN', ['银行对账', 'Bank reconciliation'], open.length > 0 && [...finding]))
    }),
  ],

  routes({ db, get, post, del }) {
    const asked = ({ query }: Call) => sidesOf(db, Number(query.accountId), query.begin, query.end)
    get('/fin/bank/statement', (call) => asked(call).lines, read)
    get('/fin/bank/entries', (call) => asked(call).entries, read)
    get('/fin/bank/reconcile', reconcile, read)
    del('/fin/bank/statement/:ids', ({ ids }) => void db(bankLines).remove(ids), write)
    post(
      '/fin/bank/statement/:id/unmatch',
      ({ id }) => void db(bankLines).update(id, { entryId: null }),
      write,
    )
    post(
      '/fin/bank/statement/:id/match/:entryId',
      ({ id, params }) => {
        // No period is given, so the entry may have any date. The line is there for certain, as
        // the account was read from it.
        const { lines, entries } = sidesOf(db, db(bankLines).get(id).accountId)
        const line = lines.find((each) => each.id === id)!
        const entry = entries.find(({ entryId }) => entryId === Number(params.entryId))
        // The tests use the derived values, so a line whose old voucher is gone can be matched
        // again, while an entry held by another line is refused.
        if (line.entryId || !entry || entry.matched || entry.amount !== line.amount) {
          throw new Refusal(
            '只能勾对金额相同且未勾对的记录',
            'Only open records of the same amount can be matched',
          )
        }
        db(bankLines).update(id, { entryId: entry.entryId })
      },
      write,
    )
    post<number>(
      '/fin/bank/auto-match',
      (call) => {
        const { lines, entries } = asked(call)
        let count = 0
        for (const { id, amount, txnDate } of lines.filter(({ entryId }) => !entryId)) {
          // Dates compare correctly as text. With 7 days, a line of the 10th takes the first open
          // entry of equal amount dated from the 3rd to the 17th.
          const [first, last] = [addDays(txnDate, -DAYS_APART), addDays(txnDate, DAYS_APART)]
          const entry = entries.find(
            (each) =>
              !each.matched &&
              each.amount === amount &&
              each.voucherDate >= first &&
              each.voucherDate <= last,
          )
          if (!entry) continue
          // The entries were read once before the loop. Without this mark, a second line of the
          // same amount would take the same entry.
          entry.matched = true
          db(bankLines).update(id, { entryId: entry.entryId })
          count += 1
        }
        return count
      },
      write,
    )
    post<number, { accountId: number; rows: BankTransaction[] }>(
      '/fin/bank/statement/import',
      ({ body }) => {
        const accountId = moneyAccount(db, body.accountId).id
        // The summary stands in for a missing refNo, so importing overlapping statements skips the
        // lines already stored. Rows are compared with stored lines and not with each other: two
        // equal rows in one import both go in.
        const keyOf = ({ txnDate, amount, refNo, summary }: BankTransaction) =>
          `${txnDate} ${amount} ${refNo ?? summary}`
        const known = new Set(sidesOf(db, accountId).lines.map(keyOf))
        const fresh = body.rows.filter((row) => !known.has(keyOf(row)))
        for (const row of fresh) {
          if (!isDate(row.txnDate) || !row.amount)
            throw new Refusal('日期或金额无效', 'A date or amount is not valid')
          db(bankLines).insert({ ...row, accountId })
        }
        return fresh.length
      },
      write,
    )
  },
})

/** A line whose voucher has been deleted is open again. */
function sidesOf(db: Database, accountId: number, begin = '', end = '9999') {
  // Holds the account's entries of all dates, so a line inside the period still finds an entry
  // outside it.
  const booked = new Map(entriesOn(db, [accountId]).map((entry) => [entry.id, entry]))
  const own = db(bankLines).rows.filter((line) => line.accountId === accountId)
  // Taken from all lines before the period is applied; otherwise an entry matched with a line
  // outside the period would look open.
  const matched = new Set(own.map(({ entryId }) => entryId))
  const lines: BankStatementLine[] = own
    .filter(({ txnDate }) => txnDate >= begin && txnDate <= end)
    .toSorted((a, b) => a.txnDate.localeCompare(b.txnDate))
    .map((line) => {
      // The stored entryId counts only if its entry still exists. Otherwise the line goes out with
      // null, though the stored record keeps the old id.
      const entry = booked.get(line.entryId ?? 0)
      return {
        ...line,
        entryId: entry?.id ?? null,
        voucherNo: entry?.voucher.voucherNo,
        voucherDate: entry?.date,
      }
    })
  // Debit less credit gives the bank's sign: a credit of 250 becomes -250.
  const entries: BankBookEntry[] = [...booked.values()]
    .filter(({ date }) => date >= begin && date <= end)
    .map(({ id, voucher, date, summary, debit, credit }) => ({
      entryId: id,
      voucherId: voucher.id,
      voucherNo: voucher.voucherNo,
      voucherDate: date,
      summary,
      amount: round2(debit - credit),
      matched: matched.has(id),
    }))
  return { lines, entries }
}

function reconcile({ db, query }: Call): BankReconciliation {
  const [accountId, asOf] = [Number(query.accountId), query.asOf ?? day()]
  const { lines, entries } = sidesOf(db, accountId, '', asOf)
  const net = (rows: { amount: number }[]) => sumOf(rows, ({ amount }) => amount)
  // Adds up one direction as a positive figure: for 50 and -30, sign 1 gives 50 and sign -1 gives
  // 30.
  const side = (rows: { amount: number }[], sign: number) =>
    sumOf(rows, ({ amount }) => Math.max(amount * sign, 0))
  // A pair counts only once both of its halves have happened.
  const cleared = new Set(lines.map(({ entryId }) => entryId))
  // The matched flag ignores dates and can't be used here. A line matched with a voucher dated
  // after asOf is still bank-only, and an entry whose line comes after asOf is still book-only.
  const bankOnly = lines.filter(({ voucherDate }) => !voucherDate || voucherDate > asOf)
  const bookOnly = entries.filter(({ entryId }) => !cleared.has(entryId))
  const opening = balanceAfter(db, [accountId], [])
  const bookBalance = round2(opening + net(entries))
  // Without a balance from the statement, the bank's side is worked out from its own lines.
  const bankBalance = round2(Number(query.bankBalance ?? opening + net(lines)))
  // Each side takes on what only the other has. With a book balance of 1000, a bank balance of
  // 770, a bank-only charge of -30 and a book-only receipt of 200, both come to 970.
  const [adjustedBook, adjustedBank] = [
    round2(bookBalance + net(bankOnly)),
    round2(bankBalance + net(bookOnly)),
  ]
  return {
    asOf,
    bookBalance,
    bankBalance,
    bankOnly,
    bookOnly,
    bankIn: side(bankOnly, 1),
    bankOut: side(bankOnly, -1),
    bookIn: side(bookOnly, 1),
    bookOut: side(bookOnly, -1),
    adjustedBook,
    adjustedBank,
    balanced: adjustedBook === adjustedBank,
  }
}
