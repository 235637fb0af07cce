import { h, type VNodeChild } from 'vue'
import type { LedgerRow } from '@/api/fin/report'
import TextButton from '@/components/common/TextButton'

/** For rows that have no key but their position. */
export const numbered = <Row extends object>(rows: readonly Row[]) => rows.map((row, id) => ({ ...row, id }))

export const markNegative = (value: number | null | undefined, text: string): VNodeChild =>
  h('span', { class: { 'qty-negative': Number(value) < 0 } }, text)

export const ledgerRowClass = ({ type }: LedgerRow) => type !== 'ENTRY' && 'total-row'

export const voucherLink = ({ voucherId, voucherNo }: LedgerRow, show: (id: number) => void): VNodeChild =>
  voucherId ? h(TextButton, { onClick: () => show(voucherId) }, () => voucherNo) : ''

export const accountLink = ({ code, name }: { code: string; name: string }, onClick: () => void) => [
  h(TextButton, { onClick }, () => code),
  ` ${name}`,
]

export const joinWords = (...words: (string | null | undefined)[]) => words.filter(Boolean).join(' ')
