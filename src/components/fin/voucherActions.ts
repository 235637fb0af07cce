/*
 * Keeps the voucher buttons as data, each with its label, the right it needs and a condition on
 * the voucher. `voucherButtons` returns the entries whose condition and right both hold; carrying
 * out the action is left to the caller.
 */
import type { VoucherAction, VoucherHead } from '@/api/fin/voucher'
import { VoucherSourceType, VoucherStatus } from '@/enums'
import { isDeletableDraft, isReversible } from '@/utils/fin/voucher'

export interface VoucherButton {
  action: VoucherAction | 'remove' | 'edit' | 'reverse'
  labelKey: string
  perm: string
  look?: 'primary' | 'danger'
  /**
   * Looks at the voucher alone; rights are checked separately through `perm`.
   */
  when: (voucher: VoucherHead) => boolean
}

const isDraft = ({ status }: VoucherHead) => status === VoucherStatus.DRAFT
const isAudited = ({ status }: VoucherHead) => status === VoucherStatus.AUDITED

/**
 * The order here is the order of the result. Undoing needs the same right as doing: `unaudit` goes
 * with `audit`, `unpost` with `post`.
 */
export const VOUCHER_BUTTONS: readonly VoucherButton[] = [
  {
    action: 'remove',
    labelKey: 'common.action.delete',
    perm: 'fin:voucher:remove',
    look: 'danger',
    when: isDeletableDraft,
  },
  {
    action: 'edit',
    labelKey: 'common.action.edit',
    perm: 'fin:voucher:edit',
    // A draft from another source can't be edited, even where it can be removed, as with
    // `RECEIPT`.
    when: (voucher) => isDraft(voucher) && voucher.sourceType === VoucherSourceType.MANUAL,
  },
  { action: 'submit', labelKey: 'fin.voucherDetail.submit', perm: 'fin:voucher:add', when: isDraft },
  {
    action: 'audit',
    labelKey: 'common.action.audit',
    perm: 'fin:voucher:audit',
    look: 'primary',
    when: isDraft,
  },
  { action: 'unaudit', labelKey: 'common.action.unaudit', perm: 'fin:voucher:audit', when: isAudited },
  {
    action: 'post',
    labelKey: 'fin.voucherDetail.post',
    perm: 'fin:voucher:post',
    look: 'primary',
    when: isAudited,
  },
  {
    action: 'unpost',
    labelKey: 'fin.voucherDetail.unpost',
    perm: 'fin:voucher:post',
    // A posted `CLOSE` voucher doesn't offer this.
    when: ({ status, sourceType }) =>
      status === VoucherStatus.POSTED && sourceType !== VoucherSourceType.CLOSE,
  },
  {
    action: 'reverse',
    labelKey: 'fin.voucherDetail.reverse',
    perm: 'fin:voucher:reverse',
    look: 'danger',
    when: isReversible,
  },
]

/** What the voucher's state and the user's rights allow. */
export function voucherButtons(voucher: VoucherHead, can: (perm: string) => boolean): VoucherButton[] {
  // `can` is asked only for buttons that fit the voucher's state.
  return VOUCHER_BUTTONS.filter(({ when, perm }) => when(voucher) && can(perm))
}
