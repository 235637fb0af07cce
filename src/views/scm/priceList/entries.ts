/*
 * Converts a price list entry between its stored form and the form's fields, and words its
 * validity for display. An entry goes through entryFields into the form and through entryPayload
 * back out; a new one starts from emptyEntry instead.
 */
import type { PriceListEntry, PriceListEntryPayload } from '@/api/scm/priceList'
import { translate } from '@/utils/i18n'
import { numberOrNull } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

export interface EntryFields {
  id?: number
  materialId?: number | null
  materialLabel?: string
  customerId?: number | null
  customerName?: string | null
  customerLevel?: string | null
  minQty?: number | null
  price?: number | null
  taxRate: number | null
  validFrom?: string | null
  validTo?: string | null
  remark?: string | null
}

export const emptyEntry = (): EntryFields => ({ taxRate: 13, remark: '' })

/**
 * A stored minimum of 0 becomes null and so shows as an empty input; entryPayload turns the empty
 * input back into 0.
 */
export const entryFields = (entry: PriceListEntry): EntryFields => ({
  ...entry,
  materialLabel: materialText(entry),
  minQty: Number(entry.minQty) || null,
  price: numberOrNull(entry.price),
  taxRate: numberOrNull(entry.taxRate),
})

/**
 * A customer takes precedence over a level: with both filled in, customerLevel goes as null.
 * Material and price must be present by now, as they are only asserted.
 */
export const entryPayload = (form: EntryFields): PriceListEntryPayload => ({
  materialId: form.materialId!,
  customerId: form.customerId ?? null,
  customerLevel: (!form.customerId && form.customerLevel) || null,
  minQty: form.minQty ?? 0,
  price: form.price!,
  taxRate: form.taxRate ?? 0,
  validFrom: form.validFrom || null,
  validTo: form.validTo || null,
  remark: form.remark || null,
})

export function validityText({ validFrom, validTo }: PriceListEntry): string {
  if (!validFrom && !validTo) return translate('scm.priceList.longTerm')
  return [validFrom, validTo].map((date) => date || translate('scm.priceList.unlimited')).join(' ~ ')
}
