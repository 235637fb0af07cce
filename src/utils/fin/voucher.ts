import { VoucherSourceType, VoucherStatus } from '@/enums'

interface VoucherState {
  status: VoucherStatus
  sourceType: VoucherSourceType
  reversed?: number | null
  reversalOf?: number | null
}

/** Their vouchers go only when the document itself is taken back. */
const BOUND_SOURCES: readonly VoucherSourceType[] = [
  'ADVANCE',
  'BAD_DEBT',
  'CLAIM',
  'LOAN',
  'NOTE',
  'TRANSFER',
]

/** The carry-forward of a period close is undone by reopening the period instead. */
export function isReversible({ status, sourceType, reversed, reversalOf }: VoucherState): boolean {
  return (
    status === VoucherStatus.POSTED && reversed !== 1 && !reversalOf && sourceType !== VoucherSourceType.CLOSE
  )
}

export function isDeletableDraft({ status, sourceType }: VoucherState): boolean {
  return status === VoucherStatus.DRAFT && !BOUND_SOURCES.includes(sourceType)
}
