/*
 * Moves a promotion between its stored form and an editable form. A new form starts from
 * emptyPromotion, an existing one from promotionFields, and both leave through promotionPayload,
 * which turns empty optional values into null.
 */
import type { Promotion, PromotionPayload } from '@/api/scm/promotion'
import { PromotionType } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { numberOrNull } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

/**
 * Partial lets the form stay unfinished while it is edited; promotionPayload asserts the required
 * fields, so they must be filled in before it is called.
 */
export interface PromotionFields extends Partial<PromotionPayload> {
  id?: number
  materialLabel?: string
  giftLabel?: string
}

/**
 * The end date has no default and has to be entered. A discountRate of 90 means paying 90 percent,
 * so 10 percent off.
 */
export const emptyPromotion = (): PromotionFields => ({
  name: '',
  promoType: PromotionType.DISCOUNT,
  beginDate: getTodayDate(),
  discountRate: 90,
  giftQty: 1,
  remark: '',
})

export const promotionFields = (promotion: Promotion): PromotionFields => ({
  ...promotion,
  materialLabel: materialText(promotion),
  giftLabel: materialText({
    materialCode: promotion.giftMaterialCode,
    materialName: promotion.giftMaterialName,
  }),
})

/** The fields of every type go along, whichever is chosen. */
export const promotionPayload = (form: PromotionFields): PromotionPayload => ({
  name: form.name!,
  promoType: form.promoType!,
  beginDate: form.beginDate!,
  endDate: form.endDate!,
  customerLevel: form.customerLevel || null,
  materialId: form.materialId ?? null,
  materialCategory: (!form.materialId && form.materialCategory) || null,
  minQty: numberOrNull(form.minQty),
  discountRate: numberOrNull(form.discountRate),
  thresholdAmount: numberOrNull(form.thresholdAmount),
  reduceAmount: numberOrNull(form.reduceAmount),
  buyQty: numberOrNull(form.buyQty),
  giftMaterialId: form.giftMaterialId ?? null,
  giftQty: numberOrNull(form.giftQty),
  remark: form.remark || null,
})
