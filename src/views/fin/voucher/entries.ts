/*
 * Holds the editing rules for the entry rows of a voucher. toRow and toEntry convert between saved
 * entries and editable rows, in which an empty amount is null instead of 0. In between, the
 * setters change the given row in place: an amount on one side clears the other, and a new account
 * drops the auxiliary items that neither it nor the user asked for.
 */
import type { AuxIds, AuxNames, VoucherEntry, VoucherEntryPayload } from '@/api/fin/voucher'
import { generateRowKey } from '@/composables/useLineItems'
import { AuxItemType } from '@/enums'
import { AUX_ITEMS, type AuxItem } from '@/utils/fin/auxItems'
import { round2, sumBy, toNumber } from '@/utils/number'

export type Side = 'debit' | 'credit'

export interface EntryRow extends AuxIds, AuxNames, Record<Side, number | null> {
  key: string
  summary: string
  accountId: number | null
  /** Names a saved account that the picker no longer offers. */
  accountLabel?: string
  /** Added by hand, although the account doesn't require them. */
  extraAux: AuxItemType[]
}

const OTHER_SIDE = { debit: 'credit', credit: 'debit' } as const

export const emptyRow = (): EntryRow => ({
  key: generateRowKey(),
  summary: '',
  accountId: null,
  extraAux: [],
  debit: null,
  credit: null,
})

/**
 * The order of the spreads matters: the saved entry covers the empty row, then the ids and amounts
 * are replaced by tidied ones. A saved 0 becomes null, so the unused side is empty.
 */
export const toRow = (entry: VoucherEntry): EntryRow => ({
  ...emptyRow(),
  ...entry,
  ...auxIdsOf(entry),
  accountLabel: `${entry.accountCode} ${entry.accountName}`,
  debit: toNumber(entry.debit) || null,
  credit: toNumber(entry.credit) || null,
})

/**
 * Expects a row whose account has been chosen. The row's key, label and auxiliary names stay
 * behind.
 */
export const toEntry = (row: EntryRow): VoucherEntryPayload => ({
  summary: row.summary,
  accountId: row.accountId!,
  ...auxIdsOf(row),
  debit: row.debit ?? 0,
  credit: row.credit ?? 0,
})

/**
 * Positive when the debits are ahead, negative when the credits are. Rounding keeps floating-point
 * remainders from looking like a difference.
 */
export const differenceOf = (rows: readonly EntryRow[]): number =>
  round2(sumBy(rows, 'debit') - sumBy(rows, 'credit'))

export function setAmount(row: EntryRow, side: Side, amount: number | null): void {
  row[side] = amount
  // An entry has its amount on one side only. Emptying a side, or setting it to 0, leaves the
  // other alone.
  if (amount) row[OTHER_SIDE[side]] = null
}

/** The row's own amounts don't count: both are about to be replaced. */
export function fillDifference(rows: readonly EntryRow[], row: EntryRow, side: Side): void {
  // Rows are told apart by key, so a copy of the row is left out as well.
  const difference = differenceOf(rows.filter(({ key }) => key !== row.key))
  // If the other rows are 100 ahead in debit, the credit side gets 100, while the debit side would
  // need -100 and nothing changes.
  const amount = side === 'debit' ? -difference : difference
  if (amount > 0) setAmount(row, side, amount)
}

/** The department is always there; the other items come and go with the account or by hand. */
export const isRemovable = ({ value }: AuxItem, required: readonly AuxItemType[]): boolean =>
  value !== AuxItemType.DEPT && !required.includes(value)

/**
 * An item that already has an id stays visible even if the account doesn't require it.
 */
export const shownAux = (row: EntryRow, required: readonly AuxItemType[]): AuxItem[] =>
  AUX_ITEMS.filter(
    (item) => !isRemovable(item, required) || row.extraAux.includes(item.value) || row[item.idField],
  )

/**
 * The id and the mark in extraAux go together, since either one left behind would keep the item
 * shown.
 */
export function removeAux(row: EntryRow, { value, idField, nameField }: AuxItem): void {
  row[idField] = null
  row[nameField] = null
  row.extraAux = row.extraAux.filter((extra) => extra !== value)
}

/**
 * The required items are those of the new account. The label is cleared because it names the
 * former one.
 */
export function setAccount(row: EntryRow, accountId: number | null, required: readonly AuxItemType[]): void {
  Object.assign(row, { accountId, accountLabel: undefined })
  for (const item of AUX_ITEMS) {
    if (isRemovable(item, required) && !row.extraAux.includes(item.value)) removeAux(row, item)
  }
}

function auxIdsOf(entry: AuxIds): AuxIds {
  // Picks out the auxiliary ids alone and turns a missing or 0 id into null, so that each id field
  // is present.
  return Object.fromEntries(AUX_ITEMS.map(({ idField }) => [idField, entry[idField] || null]))
}
