import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { OrderStatus, PromotionType } from '@/enums'
import type { LineMaterial, LineTracking } from './recordTypes'

export interface PromotionPayload {
  name: string
  promoType: PromotionType
  beginDate: string
  endDate: string
  /** Null for all customers. */
  customerLevel: string | null
  /** One material, one category or, with neither, all materials. */
  materialId: number | null
  materialCategory: string | null
  /** DISCOUNT: from this quantity on a line costs `discountRate` percent of its price, so 90 is a tenth off. */
  minQty: number | null
  discountRate: number | null
  /** REDUCE: from this amount on, `reduceAmount` is taken off. */
  thresholdAmount: number | null
  reduceAmount: number | null
  /** GIFT: each `buyQty` brings `giftQty` of the gift. */
  buyQty: number | null
  giftMaterialId: number | null
  giftQty: number | null
  remark: string | null
}

export interface Promotion extends PromotionPayload {
  id: number
  status: number
  materialCode: string | null
  materialName: string | null
  giftMaterialCode: string | null
  giftMaterialName: string | null
  orderCount: number
  discountTotal: number
  giftTotal: number
}

export interface PromotionUsage {
  orderId: number
  orderNo: string
  customerName: string
  orderDate: string
  status: OrderStatus
  discountAmount: number
  giftQty: number
}

export interface PromotionQuery extends PageQuery {
  keyword?: string
  promoType?: PromotionType
  /** Only those that run on this day. */
  activeOn?: string
}

export interface PromotionPreviewRequest {
  customerId: number
  orderDate: string
  /** Orders only. */
  rebateAmount?: number | null
  items: { materialId: number; qty: number; price: number }[]
}

export interface PromotionGift extends LineMaterial, LineTracking {
  qty: number
  promotionName: string
}

export interface PromotionPreview {
  /** One for each item; a discounted one has its `origPrice`. */
  lines: { price: number; origPrice: number | null; promotionName?: string | null }[]
  gifts: PromotionGift[]
  discountAmount: number
  notes?: string[] | null
}

export const listPromotions = (query: PromotionQuery) =>
  apiClient.get<PageResult<Promotion>>('/scm/promotion', { params: query })

export const getPromotion = (id: number) => apiClient.get<Promotion>(`/scm/promotion/${id}`)

export const listPromotionUsages = (id: number) =>
  apiClient.get<PromotionUsage[]>(`/scm/promotion/${id}/usages`)

export const createPromotion = (body: PromotionPayload) => apiClient.post('/scm/promotion', body)

export const updatePromotion = (id: number, body: PromotionPayload) =>
  apiClient.put(`/scm/promotion/${id}`, body)

export const updatePromotionStatus = (id: number, status: number) =>
  apiClient.put(`/scm/promotion/${id}/status`, { status })

export const deletePromotion = (id: number) => apiClient.delete(`/scm/promotion/${id}`)

export const previewPromotions = (body: PromotionPreviewRequest) =>
  apiClient.post<PromotionPreview>('/scm/promotion/preview', body, { onlyReads: true })
