/*
 * Converts a supplier's price agreement, with its quantity tiers, between stored form and editable
 * form, and words the tiers in one text. toAgreementFields and toAgreementPayload mirror each
 * other: the default flag is 1 or 0 when stored and a boolean in the form.
 */
import type { SupplierPrice, SupplierPricePayload, SupplierPriceTier } from '@/api/scm/partner'
import { generateRowKey } from '@/composables/useLineItems'
import { translate } from '@/utils/i18n'
import { formatPrice, numberOrNull } from '@/utils/number'
import { formatQty, materialText } from '@/utils/wms/helpers'

export const MAX_TIERS = 10

/**
 * Called without a tier it gives an empty row; either way the key is new.
 */
export const tierRow = (tier?: SupplierPriceTier) => ({
  key: generateRowKey(),
  minQty: numberOrNull(tier?.minQty),
  price: numberOrNull(tier?.price),
})

/**
 * The casts widen the initial values, because AgreementFields is derived from this result and must
 * also admit what is entered later.
 */
export const emptyAgreement = () => ({
  materialId: null as number | null,
  materialLabel: '',
  price: null as number | null,
  taxRate: 13 as number | null,
  leadDays: 7 as number | null,
  minQty: null as number | null,
  validFrom: null as string | null,
  validTo: null as string | null,
  tiers: [] as ReturnType<typeof tierRow>[],
  isDefault: false,
  remark: '',
})

export type AgreementFields = ReturnType<typeof emptyAgreement>

export const toAgreementFields = (row: SupplierPrice, tiers: SupplierPriceTier[]): AgreementFields => ({
  ...row,
  materialLabel: materialText(row),
  price: numberOrNull(row.price),
  taxRate: numberOrNull(row.taxRate),
  minQty: numberOrNull(row.minQty),
  isDefault: row.isDefault === 1,
  remark: row.remark ?? '',
  tiers: tiers.map(tierRow),
})

/**
 * Tiers with neither quantity nor price are dropped, while half-filled ones are passed on. Cleared
 * lead days go as 0, but a cleared tax rate stays null.
 */
export const toAgreementPayload = (supplierId: number, form: AgreementFields): SupplierPricePayload => ({
  supplierId,
  materialId: form.materialId!,
  price: form.price!,
  taxRate: form.taxRate,
  leadDays: form.leadDays ?? 0,
  minQty: form.minQty ?? null,
  isDefault: form.isDefault ? 1 : 0,
  remark: form.remark || null,
  validFrom: form.validFrom || null,
  validTo: form.validTo || null,
  tiers: form.tiers.flatMap(({ minQty, price }) =>
    minQty == null && price == null ? [] : { minQty, price },
  ),
})

export const tiersText = (tiers: SupplierPriceTier[]): string =>
  tiers
    .map(({ minQty, price }) => `≥ ${formatQty(minQty)}：¥${formatPrice(price)}`)
    .join(translate('scm.supplierPrice.sep'))
