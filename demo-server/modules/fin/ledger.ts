// Sums over the posted vouchers, from which all books and statements are made.
import type { AuxLedgerRow, LedgerRow, PeriodRange, TrialBalance } from '../../../src/api/fin/report.ts'
import type { AuxItemType } from '../../../src/enums.ts'
import { accounts, type StoredAccount } from '../../books/accounts.ts'
import { openingEntries } from '../../books/partnerBalances.ts'
import { openingBalances, vouchers, type StoredVoucher } from '../../books/vouchers.ts'
import type { Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { byCode, type Database } from '../../state.ts'
import { customers, suppliers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'

/**
 * Debits and credits are summed side by side, so an account that took 100 on both sides still
 * shows movement although its net is nil.
 */
export interface Turnover {
  debit: number
  credit: number
}

/**
 * Shared as the starting value of sums. Code here reads it or spreads it into a new object, and
 * must not write to it, or each later sum would start from the wrong figure.
 */
const NOTHING: Turnover = { debit: 0, credit: 0 }

/**
 * Debit counts as positive: a debit of 100 and a credit of 130 give -30. The default lets callers
 * pass what a Map returns for an account without entries, which gives 0.
 */
export const net = ({ debit, credit }: Turnover = NOTHING): number => round2(debit - credit)

/**
 * Periods are numbers such as 202607: taking off the 7 and adding 1 gives 202601.
 */
export const januaryOf = (period: number): number => period - (period % 100) + 1

/**
 * Both ends are included, and a begin of 0 takes in all that came before.
 */
export const postedVouchers = (db: Database, begin: number, end: number): StoredVoucher[] =>
  db(vouchers).rows.filter(({ status, period }) => status === 'POSTED' && period >= begin && period <= end)

/** By the id of the account that took the entries. */
export function turnovers(entries: readonly (Turnover & { accountId: number })[]): Map<number, Turnover> {
  const sums = new Map<number, Turnover>()
  for (const { accountId, debit, credit } of entries) {
    const sum = sums.get(accountId) ?? NOTHING
    // A new object replaces the old sum, which keeps NOTHING at zero. The sums are not rounded
    // here; whoever reads them rounds.
    sums.set(accountId, { debit: sum.debit + debit, credit: sum.credit + credit })
  }
  return sums
}

/** The opening balances and all that is posted up to the end of a period. */
export const turnoversUntil = (db: Database, period: number) =>
  turnovers([
    ...db(openingBalances).rows.map((row) => ({ ...row, accountId: row.id })),
    ...postedVouchers(db, 0, period).flatMap(({ entries }) => entries),
  ])

/**
 * toSorted makes a new array, so the table keeps its own order.
 */
export const chartInOrder = (db: Database): StoredAccount[] => db(accounts).rows.toSorted(byCode)

/** The account's id and those of the accounts below it. */
function familyOf(db: Database, accountId: number): Set<number> {
  // The code's beginning decides, not parentId: 1002 takes in itself and 100201.
  const { code } = db(accounts).get(accountId)
  return new Set(db(accounts).rows.flatMap((account) => (account.code.startsWith(code) ? account.id : [])))
}

/**
 * Adds each account's own sum to itself and to each account above it, following parentId up to the
 * top. 50 debited to 100201 thus counts in 100201 and again in 1002, so only lines of the top
 * level may be added up afterwards.
 */
function withParents(db: Database, own: Map<number, Turnover>): Map<number, Turnover> {
  const lineage = (id: number | null): number[] => (id ? [id, ...lineage(db(accounts).get(id).parentId)] : [])
  return turnovers([...own].flatMap(([id, sum]) => lineage(id).map((accountId) => ({ ...sum, accountId }))))
}

/** Positive on the account's own side. */
const inDirection = ({ direction }: StoredAccount, amount: number) =>
  round2(direction === 'DEBIT' ? amount : -amount)

export function trialBalance(db: Database, { begin, end }: PeriodRange, showZero = false): TrialBalance {
  // For a January, begin - 1 is a number like 202700. It is no month, but it still lies after
  // 202612 and before 202701, so the comparison takes in the whole year before.
  const before = withParents(db, turnoversUntil(db, begin - 1))
  const during = withParents(db, turnovers(postedVouchers(db, begin, end).flatMap(({ entries }) => entries)))
  const lines = chartInOrder(db).map((account) => {
    const { debit, credit } = during.get(account.id) ?? NOTHING
    const open = net(before.get(account.id))
    return {
      account,
      open,
      debit: round2(debit),
      credit: round2(credit),
      close: round2(open + debit - credit),
    }
  })
  // The accounts below are already contained in these, and adding them too would count their
  // entries twice.
  const top = lines.filter(({ account }) => !account.parentId)
  // A net balance falls on one side only: an open of -30 adds 0 to openDebit and 30 to openCredit.
  const totals = {
    openDebit: sumOf(top, ({ open }) => Math.max(open, 0)),
    openCredit: sumOf(top, ({ open }) => Math.max(-open, 0)),
    debit: sumOf(top, ({ debit }) => debit),
    credit: sumOf(top, ({ credit }) => credit),
    closeDebit: sumOf(top, ({ close }) => Math.max(close, 0)),
    closeCredit: sumOf(top, ({ close }) => Math.max(-close, 0)),
  }
  // The totals come from all top accounts, whether or not their rows are shown. A row is dropped
  // only if opening, debit and credit are all zero, so an account whose entries cancel out
  // remains. The level follows from the code's length: 4 digits give 1, 6 digits give 2.
  return {
    ...totals,
    balanced: totals.debit === totals.credit && totals.closeDebit === totals.closeCredit,
    rows: lines
      .filter(({ open, debit, credit }) => showZero || open || debit || credit)
      .map(({ account, open, debit, credit, close }) => ({
        accountId: account.id,
        code: account.code,
        name: account.name,
        level: account.code.length / 2 - 1,
        direction: account.direction,
        openBalance: inDirection(account, open),
        debit,
        credit,
        closeBalance: inDirection(account, close),
      })),
  }
}

/** The entries of an account and those below it, between its opening balance and their total. */
export function ledgerRows(
  db: Database,
  accountId: number,
  begin: number,
  end: number,
  say: Call['say'] = (zh) => zh,
): LedgerRow[] {
  const [account, family, before] = [
    db(accounts).get(accountId),
    familyOf(db, accountId),
    turnoversUntil(db, begin - 1),
  ]
  // The sums of turnoversUntil hold each account's own entries without those below, so the whole
  // family can be added up here. From now on the balance is carried from entry to entry.
  let balance = sumOf([...family], (id) => net(before.get(id)))
  // Reads the balance at the moment of the call. The side follows the sign with debit positive,
  // while the amount is turned to the account's own direction: -30 on a credit account reads as
  // credit, 30.
  const standing = () => ({
    side: balance > 0 ? say('借', 'Dr') : balance < 0 ? say('贷', 'Cr') : say('平', 'Nil'),
    balance: inDirection(account, balance),
  })
  // Has to be made before the entries below move the balance.
  const opening: LedgerRow = { type: 'OPEN', summary: say('期初余额', 'Opening balance'), ...standing() }
  // Sorting is stable, so vouchers of one day keep the order of the table. The order matters, as
  // each row shows the balance after its own entry.
  const rows = postedVouchers(db, begin, end)
    .toSorted((a, b) => a.voucherDate.localeCompare(b.voucherDate))
    .flatMap(({ id: voucherId, voucherNo, voucherDate: entryDate, entries }) =>
      entries
        .filter((entry) => family.has(entry.accountId))
        .map((entry) => {
          // The entry may sit on an account below the one asked for, so its own code and name are
          // shown.
          const { code: accountCode, name: accountName } = db(accounts).get(entry.accountId)
          const { summary, debit, credit } = entry
          balance = round2(balance + debit - credit)
          const row = { entryDate, voucherId, voucherNo, summary, accountCode, accountName, debit, credit }
          return { type: 'ENTRY' as const, ...row, ...standing() }
        }),
    )
  const total = { debit: sumOf(rows, ({ debit }) => debit), credit: sumOf(rows, ({ credit }) => credit) }
  // By now the balance has taken in all entries, so the total row shows the closing balance beside
  // the sums of the range.
  return [opening, ...rows, { type: 'TOTAL', summary: say('本期合计', 'Total'), ...total, ...standing() }]
}

/**
 * Departments and projects have no table here, and codeOf answers null for them.
 */
const CODED = { CUSTOMER: customers, SUPPLIER: suppliers, MATERIAL: materials }

export function auxLedger(
  db: Database,
  dimension: AuxItemType,
  { begin, end }: PeriodRange,
  accountId?: number,
): AuxLedgerRow[] {
  // The dimension also names the fields of an entry: CUSTOMER leads to customerId and
  // customerName.
  const item = dimension.toLowerCase() as Lowercase<AuxItemType>
  const codeOf = (id: number) =>
    dimension === 'DEPT' || dimension === 'PROJECT' ? null : db<Coded>(CODED[dimension]).find(id)?.code
  const rows = new Map<string, AuxLedgerRow>()
  // Period 0 lies before any begin, so the opening entries count in the balance but not in debit
  // or credit.
  const opening = { period: 0, entries: openingEntries(db) }
  for (const { period, entries } of [opening, ...postedVouchers(db, 0, end)]) {
    for (const entry of entries) {
      const auxId = entry[`${item}Id`]
      // Entries without this kind of partner or item are left out. The account must match exactly;
      // unlike in ledgerRows, accounts below it are not included.
      if (!auxId || (accountId && entry.accountId !== accountId)) continue
      const { code: accountCode, name: accountName } = db(accounts).get(entry.accountId)
      // The padding makes the text sort like numbers: 2 comes before 10. Within one item the
      // account codes give the order.
      const key = `${String(auxId).padStart(9)} ${accountCode}`
      const { debit, credit, balance } = rows.get(key) ?? { ...NOTHING, balance: 0 }
      // What was posted before the range moves only the balance: with begin 202602, a debit of 100
      // in 202601 adds 100 to the balance and 0 to the debit.
      const counted = period >= begin ? entry : NOTHING
      // The name is taken from the entry read last.
      rows.set(key, {
        auxCode: codeOf(auxId),
        auxName: entry[`${item}Name`] ?? '',
        accountCode,
        accountName,
        debit: round2(debit + counted.debit),
        credit: round2(credit + counted.credit),
        balance: round2(balance + net(entry)),
      })
    }
  }
  return [...rows.keys()]
    .toSorted()
    .map((key) => rows.get(key)!)
    .filter(({ debit, credit, balance }) => debit || credit || balance)
}

/**
 * The little that codeOf needs from the tables in CODED, so that one lookup serves rows of
 * different types.
 */
interface Coded {
  find: (id: number) => { code: string } | undefined
}
