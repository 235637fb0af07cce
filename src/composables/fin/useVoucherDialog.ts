import { shallowReactive } from 'vue'
import type { VoucherLink } from '@/api/fin/voucher'
import { useUserStore } from '@/stores/user'

export type ShowVoucher = (document: Pick<VoucherLink, 'voucherId'>) => void

interface VoucherDialog {
  open: boolean
  /** The one that was opened, whatever becomes of the document's row meanwhile. */
  voucherId?: number | null
  /** Only for those who may see vouchers: to others a voucher's number is no link. */
  show?: ShowVoucher
}

/** The voucher of a document, for `<voucher-detail>`. */
export function useVoucherDialog(): VoucherDialog {
  const dialog = shallowReactive<VoucherDialog>({ open: false })
  if (useUserStore().hasPerm('fin:voucher:list'))
    dialog.show = ({ voucherId }) => Object.assign(dialog, { open: true, voucherId })
  return dialog
}
