/*
 * Sends stored records through the function that fills a form and then the one that builds the
 * payload, and expects the record back. This guards against fields that get lost, renamed or
 * converted when a user opens a record and saves it untouched. Numbers and words in the fixtures
 * largely count up with the position of the field, so that two fields mixed up would show as well.
 * A new field of a form belongs in its fixture too, or the test can't notice its loss.
 */
import { expect, it } from 'vitest'
import type { Bom } from '@/api/mes/bom'
import type { PurchaseContract } from '@/api/scm/contract'
import type { SupplierPrice } from '@/api/scm/partner'
import type { PriceListEntry } from '@/api/scm/priceList'
import type { Promotion } from '@/api/scm/promotion'
import type { Quotation } from '@/api/scm/quotation'
import { toFields, toPayload } from './mes/bom/bomFields'
import { toContractForm, toContractPayload } from './scm/contract/contract'
import { entryFields, entryPayload } from './scm/priceList/entries'
import { promotionFields, promotionPayload } from './scm/promotion/promotionFields'
import { quotationFields, quotationPayload } from './scm/quotation/quotation'
import { toAgreementFields, toAgreementPayload } from './scm/supplier/agreement'

/**
 * The tiers are also handed to `toAgreementFields` as a separate argument, and the supplier's id
 * to `toAgreementPayload`, so the 1 in that call must match `supplierId` here.
 */
const agreement = {
  supplierId: 1,
  materialId: 2,
  price: 3.1,
  taxRate: 4,
  leadDays: 5,
  minQty: 6,
  isDefault: 1,
  remark: 'seven',
  validFrom: '2027-01-08',
  validTo: '2027-01-09',
  tiers: [
    { minQty: 10, price: 1.1 },
    { minQty: 12, price: 1.3 },
  ],
}
const quotation = {
  customerId: 1,
  opportunityId: 2,
  quoteDate: '2027-01-03',
  validTo: '2027-01-04',
  remark: 'five',
  wholeDiscount: 6,
  items: [{ materialId: 7, qty: 8, price: 9.1, taxRate: 10, remark: 'eleven' }],
}
/**
 * Unlike the items of the quotation, this one has an `id`, which must come back with its row.
 */
const contract = {
  name: 'one',
  supplierId: 2,
  contractType: 'ONCE',
  signDate: '2027-01-03',
  startDate: '2027-01-04',
  endDate: '2027-01-05',
  currency: 'USD',
  wholeDiscount: 6,
  terms: 'seven',
  amountLimit: 8,
  paymentDays: 9,
  paymentTerms: 'ten',
  remark: 'eleven',
  items: [
    {
      id: 12,
      materialId: 13,
      deliveryDate: '2027-01-14',
      price: 15.1,
      taxRate: 16,
      qtyLimit: 17,
      remark: 'eighteen',
    },
  ],
}
/**
 * The entry is for a customer level, so `customerId` is null and has to return as null; leaving it
 * out would fail. A second case below swaps the two.
 */
const priceListEntry = {
  materialId: 1,
  customerId: null,
  customerLevel: 'two',
  minQty: 3,
  price: 4.1,
  taxRate: 5,
  validFrom: '2027-01-06',
  validTo: '2027-01-07',
  remark: 'eight',
}
/**
 * A gift promotion that also holds a discount rate, a threshold and a reduction: values that
 * belong to other types must survive saving too.
 */
const promotion = {
  name: 'one',
  promoType: 'GIFT',
  beginDate: '2027-01-02',
  endDate: '2027-01-03',
  customerLevel: 'four',
  materialId: 5,
  materialCategory: null,
  minQty: 6,
  discountRate: 7,
  thresholdAmount: 8,
  reduceAmount: 9,
  buyQty: 10,
  giftMaterialId: 11,
  giftQty: 12,
  remark: 'thirteen',
}
/**
 * `firstArticle` is the number 1 here, the form in which the record is read.
 */
const bom = {
  materialId: 1,
  version: 'V2',
  leadDays: 3,
  isDefault: 1,
  remark: 'four',
  items: [{ materialId: 5, qty: 6, lossRate: 7, refDes: 'R8', remark: 'nine' }],
  ops: [{ seq: 10, name: 'eleven', workCenterId: 12, stdHours: 13, pieceRate: 14, firstArticle: 1 }],
}

/**
 * The expected payload differs from the record in one point: `firstArticle` comes back as a
 * boolean, and `toEqual` does not take 1 for true.
 */
const storedBom = { ...bom, ops: bom.ops.map((op) => ({ ...op, firstArticle: true })) }

// Each case has a name, the expected payload and a function that does the round trip. As the
// function runs inside the test, an error in one conversion fails that case alone.
it.each<[string, object, () => object]>([
  [
    'supplier price',
    agreement,
    () => toAgreementPayload(1, toAgreementFields(agreement as unknown as SupplierPrice, agreement.tiers)),
  ],
  ['quotation', quotation, () => quotationPayload(quotationFields(quotation as unknown as Quotation))],
  [
    'purchase contract',
    contract,
    () => toContractPayload(toContractForm(contract as unknown as PurchaseContract)),
  ],
  ['price list entry', priceListEntry, () => entryPayload(entryFields(priceListEntry as PriceListEntry))],
  [
    'price list entry of a customer',
    { ...priceListEntry, customerId: 9, customerLevel: null },
    () =>
      entryPayload(
        entryFields({ ...priceListEntry, customerId: 9, customerLevel: null } as unknown as PriceListEntry),
      ),
  ],
  ['promotion', promotion, () => promotionPayload(promotionFields(promotion as unknown as Promotion))],
  ['bill of materials', storedBom, () => toPayload(toFields(bom as unknown as Bom))],
])('a %s that is opened and saved unchanged stays as it was', (_, stored, openAndSave) => {
  // `toEqual` ignores keys that are undefined, so a payload may have extra ones; null is compared
  // like any other value.
  expect(openAndSave()).toEqual(stored)
})
