/*
 * Converts rebate agreements between stored form and editable form, and finds where a sales figure
 * stands among their tiers. Forms begin with emptyRebate or rebateFields and end in rebatePayload;
 * each tier row gets a key that exists only while editing.
 */
import type { RebateAgreement, RebateFigures, RebatePayload, RebateTier } from '@/api/scm/rebate'
import { generateRowKey } from '@/composables/useLineItems'
import { RebateSettleMode } from '@/enums'
import { isPastDay } from '@/utils/date'
import { numberOrNull, toNumber } from '@/utils/number'
import { formatAmount } from '@/utils/scm/lines'

export interface TierFields {
  key: string
  minAmount?: number | null
  rate?: number | null
}

export interface RebateFields {
  id?: number
  customerId?: number | null
  customerName?: string
  beginDate?: string | null
  endDate?: string | null
  settleMode: RebateSettleMode
  remark: string | null
  tiers: TierFields[]
}

export const emptyTier = (): TierFields => ({ key: generateRowKey() })

export const emptyRebate = (): RebateFields => ({
  settleMode: RebateSettleMode.CREDIT_NOTE,
  remark: '',
  tiers: [emptyTier()],
})

/**
 * Spreading emptyTier gives each stored tier a fresh row key, which rebatePayload drops again.
 */
export const rebateFields = (agreement: RebateAgreement): RebateFields => ({
  ...agreement,
  tiers: agreement.tiers.map(({ minAmount, rate }) => ({
    ...emptyTier(),
    minAmount: numberOrNull(minAmount),
    rate: numberOrNull(rate),
  })),
})

/**
 * A tier row left wholly empty is dropped, but one with a single value, even 0, is sent with the
 * other left undefined. Customer and dates are only asserted and must be filled in before.
 */
export const rebatePayload = (form: RebateFields): RebatePayload => ({
  customerId: form.customerId!,
  beginDate: form.beginDate!,
  endDate: form.endDate!,
  settleMode: form.settleMode,
  remark: form.remark || null,
  tiers: form.tiers
    .filter(({ minAmount, rate }) => minAmount != null || rate != null)
    .map(({ minAmount, rate }) => ({ minAmount: minAmount ?? undefined, rate: rate ?? undefined })),
})

/** The last day still belongs to the period. */
export const hasEnded = ({ endDate }: RebateAgreement): boolean => isPastDay(endDate)

/** The highest tier that the sales reach, and the lowest that they don't; among equal ones the first. */
export function tiersAround(
  tiers: readonly RebateTier[],
  sales: number,
): { current?: RebateTier; next?: RebateTier } {
  // Reaching the minimum exactly counts: with tiers at 100 and 500, sales of 100 have the first as
  // current and the second as next. Sorting is stable, so the earlier of equal tiers stays in
  // front, and it works on copies, so the given array keeps its order. With no tier on one side,
  // that result is undefined.
  const reached = tiers.filter(({ minAmount }) => minAmount <= sales)
  const ahead = tiers.filter(({ minAmount }) => minAmount > sales)
  return {
    current: reached.toSorted((a, b) => b.minAmount - a.minAmount)[0],
    next: ahead.toSorted((a, b) => a.minAmount - b.minAmount)[0],
  }
}

/** The values for the texts that tell how a rebate comes about. */
export const figureTexts = ({
  salesAmount,
  rate,
  rebateAmount,
}: Record<keyof RebateFigures, number | null>) => ({
  sales: formatAmount(salesAmount),
  rate: toNumber(rate),
  rebate: formatAmount(rebateAmount),
})
