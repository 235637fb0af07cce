/*
 * Shows the movements on the money accounts, read only: totals per account for a period, a journal
 * with a running balance, and the approved settlements that still lack a voucher. The totals and
 * the journal both rest on movement, so their opening and closing balances agree for the same
 * accounts and filters.
 */
import type {
  CashierDaily,
  CashierJournalRow,
  CashierTotals,
  CashierUnvouchered,
} from '../../../src/api/fin/cashier.ts'
import { accounts } from '../../books/accounts.ts'
import { voucherOf } from '../../books/vouchers.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { settlements } from './settlementBook.ts'
import { balanceAfter, entriesOn, moneyAccountIds, netOf, treasuryMenu } from './treasury.ts'

const read = { perm: 'fin:cashier:list' }

export default defineModule({
  name: 'fin',
  menus: treasuryMenu({
    id: 7151,
    name: ['出纳管理', 'Cashier'],
    path: 'cashier',
    icon: 'BookOutlined',
    perms: read.perm,
  }),
  routes({ db, get }) {
    get<CashierDaily>(
      '/fin/cashier/daily',
      (call) => ({
        rows: moneyAccountIds(db).map((accountId) => {
          const { code, name } = db(accounts).get(accountId)
          return { accountId, code, name, ...movement(call, [accountId]).totals }
        }),
        total: movement(call, moneyAccountIds(db)).totals,
      }),
      read,
    )
    get('/fin/cashier/journal', journal, read)
    get<CashierUnvouchered>(
      '/fin/cashier/unvouchered',
      () => {
        // Whether a voucher is there is asked of voucherOf and not read from the row's own
        // voucherId.
        const waiting = db(settlements).rows.filter(
          (row) => row.status === 'APPROVED' && !voucherOf(db, row).voucherId,
        )
        const count = (kind: string) => {
          const own = waiting.filter((row) => row.kind === kind)
          return { count: own.length, amount: sumOf(own, ({ amount }) => amount) }
        }
        return { RECEIPT: count('RECEIPT'), PAYMENT: count('PAYMENT') }
      },
      read,
    )
  },
})

const sides = (rows: { debit: number; credit: number }[]) => ({
  debit: sumOf(rows, ({ debit }) => debit),
  credit: sumOf(rows, ({ credit }) => credit),
})

function movement({ db, query: { begin = '', end = '', posted } }: Call, accountIds: number[]) {
  // The posted filter comes before the split by date, so the opening balance and the period count
  // the same vouchers.
  const counted = entriesOn(db, accountIds).filter(
    ({ voucher }) => posted !== 'true' || voucher.status === 'POSTED',
  )
  const entries = counted.filter(({ date }) => date >= begin && date <= end)
  // The opening balance is the one reached after everything dated before begin. Opening at 500,
  // with 200 in and 50 out, the period closes at 650.
  const open = balanceAfter(
    db,
    accountIds,
    counted.filter(({ date }) => date < begin),
  )
  const totals: CashierTotals = {
    ...sides(entries),
    open,
    inCount: entries.filter(({ debit }) => debit).length,
    outCount: entries.filter(({ credit }) => credit).length,
    close: round2(open + netOf(entries)),
  }
  return { entries, totals }
}

function journal(call: Call): CashierJournalRow[] {
  const { db, query, say } = call
  // If no account is found for the query, the code is undefined and the journal covers the same
  // money accounts as the daily total.
  const { entries, totals } = movement(
    call,
    moneyAccountIds(db, db(accounts).find(Number(query.accountId))?.code),
  )
  let balance = totals.open
  const rows: CashierJournalRow[] = [
    { type: 'OPEN', entryDate: query.begin, summary: say('期初余额', 'Opening balance'), balance },
  ]
  entries.forEach(({ date, voucher, accountId, summary, debit, credit }, index) => {
    const { code, name } = db(accounts).get(accountId)
    // The other accounts of the same voucher tell where the money came from or went; the Set below
    // names each of them once.
    const others = voucher.entries
      .filter((entry) => entry.accountId !== accountId)
      .map((entry) => db(accounts).get(entry.accountId).name)
    balance = round2(balance + debit - credit)
    rows.push({
      type: 'ENTRY',
      entryDate: date,
      ...voucherOf(db, { voucherId: voucher.id }),
      summary,
      accountCode: code,
      accountName: name,
      counterAccounts: [...new Set(others)].join('、'),
      debit,
      credit,
      balance,
    })
    // The day total follows the last entry of a date, so the entries must come in date order. For
    // entries on the 3rd, 3rd and 4th it comes after the second and the third.
    if (entries[index + 1]?.date === date) return
    rows.push({
      type: 'DAY',
      entryDate: date,
      summary: say('本日合计', 'Day total'),
      ...sides(entries.filter((entry) => entry.date === date)),
      balance,
    })
  })
  // By now the running balance has passed every entry and is the closing one; without entries it
  // is still the opening balance.
  return [...rows, { type: 'TOTAL', summary: say('合计', 'Total'), ...sides(entries), balance }]
}
