/*
 * Checks which buttons a voucher offers by its status and source, in the order of
 * `VOUCHER_BUTTONS`. A row's third value is the only right the user has; without it, each right is
 * granted.
 */
import { expect, test } from 'vitest'
import type { VoucherHead } from '@/api/fin/voucher'
import { voucherButtons } from './voucherActions'

test.each<[Partial<VoucherHead>, string, string?]>([
  [{ status: 'DRAFT' }, 'remove edit submit audit'],
  [{ status: 'DRAFT', sourceType: 'RECEIPT' }, 'remove submit audit'],
  [{ status: 'DRAFT', sourceType: 'LOAN' }, 'submit audit'],
  [{ status: 'APPROVING' }, ''],
  [{ status: 'AUDITED' }, 'unaudit post'],
  [{ status: 'AUDITED' }, 'post', 'fin:voucher:post'],
  [{ status: 'POSTED' }, 'unpost reverse'],
  [{ status: 'POSTED', reversed: 1 }, 'unpost'],
  [{ status: 'POSTED', sourceType: 'REVERSAL', reversalOf: 4 }, 'unpost'],
  [{ status: 'POSTED', sourceType: 'CLOSE' }, ''],
])('a voucher %o offers "%s"', (state, actions, onlyRight) => {
  // `state` comes last, so a row's own source replaces `MANUAL`.
  const voucher = { sourceType: 'MANUAL', ...state } as VoucherHead
  const buttons = voucherButtons(voucher, (perm) => !onlyRight || perm === onlyRight)
  expect(buttons.map(({ action }) => action).join(' ')).toBe(actions)
})
