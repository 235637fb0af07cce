import { apiClient, type PageResult } from '@/api/client'
import type { WaveStatus } from '@/enums'
import type { DeliveryRow } from './delivery'
import type { Created, DocumentQuery, LineMaterial } from './recordTypes'

export type WaveDelivery = Pick<
  DeliveryRow,
  'id' | 'deliveryNo' | 'orderNo' | 'customerName' | 'totalQty' | 'status'
>

/** Delivery notices of one warehouse that are picked in one walk. */
export interface WaveRow extends Created {
  id: number
  waveNo: string
  warehouseName: string
  status: WaveStatus
  deliveryCount: number
  totalQty: number
  pickByName: string | null
  pickTime: string | null
  remark: string | null
}

export interface Wave extends WaveRow {
  deliveries: WaveDelivery[]
}

/** The picks of one location, material and batch. */
export interface WavePickLine extends Omit<LineMaterial, 'materialId'> {
  locationCode: string | null
  zone: string | null
  batchNo: string | null
  expiryDate: string | null
  qty: number
  /** How much of it goes to each notice. */
  sorts: { deliveryNo: string; qty: number }[]
}

export interface WaveShortage {
  deliveryNo: string
  materialCode: string
  qty: number
  /** The part of it that was found in stock. */
  suggested: number
  unit: string
}

export interface WavePickList {
  lines: WavePickLine[]
  shortages: WaveShortage[]
}

export interface WaveCompletion {
  /** How many notices were picked. */
  picked: number
  /** The numbers of those that were skipped for want of stock, or of serial numbers. */
  shortage: string[]
  serial: string[]
}

export interface WaveQuery extends DocumentQuery<WaveStatus> {
  warehouseId?: number
}

export const listWaves = (query: WaveQuery) =>
  apiClient.get<PageResult<WaveRow>>('/scm/wave', { params: query })

export const getWave = (id: number) => apiClient.get<Wave>(`/scm/wave/${id}`)

export const getWavePickList = (id: number) => apiClient.get<WavePickList>(`/scm/wave/${id}/pick-list`)

export const createWave = (body: { deliveryIds: number[] }) => apiClient.post<number>('/scm/wave', body)

export const removeWaveDelivery = (id: number, deliveryId: number) =>
  apiClient.delete(`/scm/wave/${id}/deliveries/${deliveryId}`)

export const resuggestWave = (id: number) => apiClient.post(`/scm/wave/${id}/resuggest`)

export const cancelWave = (id: number) => apiClient.post(`/scm/wave/${id}/cancel`)

export const completeWave = (id: number) => apiClient.post<WaveCompletion>(`/scm/wave/${id}/complete`)
