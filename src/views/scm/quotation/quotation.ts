/*
 * Holds the editable form of a quotation and its conversions from and to the API. Stored
 * quotations enter through quotationFields and new ones through emptyQuotation and emptyLine; both
 * leave through quotationPayload. Besides the values, the lines carry marks of which were filled
 * in automatically, and these decide what a later price look-up may replace.
 */
import type { Quotation, QuotationPayload, QuotationRow } from '@/api/scm/quotation'
import { getItemRowKey } from '@/composables/useLineItems'
import { QuotationStatus, type PriceSource } from '@/enums'
import { getTodayDate, isPastDay } from '@/utils/date'
import { filledIn } from '@/utils/fillIn'
import { numberOrNull } from '@/utils/number'
import { calcLineAmount, USUAL_TAX_RATE } from '@/utils/scm/lines'
import { materialText } from '@/utils/wms/helpers'

export interface LineFields {
  key: string
  materialId?: number | null
  materialLabel?: string
  unit?: string
  serialEnabled?: number
  qty?: number | null
  price?: number | null
  taxRate: number | null
  listPrice?: number | null
  /** Of a price that was looked up. */
  priceSource?: PriceSource | null
  remark?: string | null
}

export interface QuotationFields {
  id?: number
  customerId?: number | null
  customerName?: string
  opportunityId?: number | null
  quoteDate: string | null
  validTo?: string | null
  remark: string | null
  wholeDiscount?: number | null
  items: LineFields[]
}

export const emptyQuotation = (): QuotationFields => ({ quoteDate: getTodayDate(), remark: '', items: [] })

/**
 * filledIn marks the usual tax rate as not typed, so a look-up may still replace it. The caller
 * adds the key, which must identify the row.
 */
export const emptyLine = (): Omit<LineFields, 'key'> => filledIn({ taxRate: USUAL_TAX_RATE })

export const lineAmount = ({ qty, price }: LineFields): number => calcLineAmount(qty, price)

/** Stored prices count as typed. */
export const quotationFields = (quotation: Quotation): QuotationFields => ({
  ...quotation,
  wholeDiscount: Number(quotation.wholeDiscount) || undefined,
  items: quotation.items.map((line) => ({
    ...line,
    key: getItemRowKey(line),
    materialLabel: materialText(line),
    qty: numberOrNull(line.qty),
    price: numberOrNull(line.price),
    listPrice: numberOrNull(line.listPrice),
    taxRate: numberOrNull(line.taxRate) ?? USUAL_TAX_RATE,
  })),
})

/**
 * Labels, units, list prices and price sources stay behind. A cleared tax rate goes as 0 and a
 * whole discount of 0 as null. Customer, date, materials, quantities and prices are only asserted,
 * so they must be checked beforehand.
 */
export const quotationPayload = (form: QuotationFields): QuotationPayload => ({
  customerId: form.customerId!,
  opportunityId: form.opportunityId ?? null,
  quoteDate: form.quoteDate!,
  validTo: form.validTo || null,
  remark: form.remark || null,
  wholeDiscount: form.wholeDiscount || null,
  items: form.items.map(({ materialId, qty, price, taxRate, remark }) => ({
    materialId: materialId!,
    qty: qty!,
    price: price!,
    taxRate: taxRate ?? 0,
    remark: remark || null,
  })),
})

/**
 * Once ordered or lost, a quotation is settled and its end date no longer matters.
 */
export function isQuotationExpired({ validTo, status }: Pick<QuotationRow, 'validTo' | 'status'>): boolean {
  const isDecided = status === QuotationStatus.ORDERED || status === QuotationStatus.LOST
  return isPastDay(validTo) && !isDecided
}
