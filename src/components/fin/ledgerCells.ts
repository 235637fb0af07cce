/*
 * Gives ledger rows an `id` from their position, a class to those that are no entries, and a
 * button to an account's code.
 */
import { h } from 'vue'
import type { LedgerRow } from '@/api/fin/report'
import TextButton from '@/components/common/TextButton'

/** For rows that have no key but their position. */
export const numbered = <Row extends object>(rows: readonly Row[]) => rows.map((row, id) => ({ ...row, id }))

export const ledgerRowClass = ({ type }: LedgerRow) => type !== 'ENTRY' && 'total-row'

export const accountLink = ({ code, name }: { code: string; name: string }, onClick: () => void) => [
  h(TextButton, { onClick }, () => code),
  ` ${name}`,
]
