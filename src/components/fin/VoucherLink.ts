import { h, type FunctionalComponent } from 'vue'
import type { VoucherLink as Voucher } from '@/api/fin/voucher'
import TextButton from '@/components/common/TextButton'
import type { ShowVoucher } from '@/composables/fin/useVoucherDialog'

type Numbered = Pick<Voucher, 'voucherId' | 'voucherNo'>

/** The number of a document's voucher, which opens it where `useVoucherDialog` lets that be shown. */
export const voucherLink = ({ voucherId, voucherNo }: Numbered, show?: ShowVoucher) =>
  voucherId && show ? h(TextButton, { onClick: () => show({ voucherId }) }, () => voucherNo) : voucherNo

const VoucherLink: FunctionalComponent<{ record: Numbered; show?: ShowVoucher }> = ({ record, show }) =>
  voucherLink(record, show)

VoucherLink.props = ['record', 'show']

export default VoucherLink
