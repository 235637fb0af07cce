/*
 * Opening copies the row's voucherId, so changing the row to 2 leaves 1 in the dialog; the
 * permission is read when a dialog is made, hence the second one.
 */
import { expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { useUserStore } from '@/stores/user'
import { useVoucherDialog } from './useVoucherDialog'

test('keeps the voucher that was opened, and opens none for those who may not see vouchers', () => {
  const may = vi.spyOn(useUserStore(), 'hasPerm').mockReturnValue(true)
  const [dialog, row] = [useVoucherDialog(), reactive({ voucherId: 1 })]
  dialog.show!(row)
  row.voucherId = 2
  expect(dialog).toMatchObject({ open: true, voucherId: 1 })
  may.mockReturnValue(false)
  expect(useVoucherDialog().show).toBeUndefined()
})
