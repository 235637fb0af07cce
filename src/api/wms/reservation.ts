import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { ReservationSourceType } from '@/enums'

/** Stock of a warehouse that is kept for a document, whatever its location and batch. */
export interface ReservationRow {
  id: number
  sourceType: ReservationSourceType
  sourceId: number
  sourceNo: string
  warehouseName: string
  materialCode: string
  materialName: string
  spec: string
  qty: number
  unit: string
  remark: string | null
  createByName: string
  createTime: string
}

export interface ReservationQuery extends PageQuery {
  warehouseId?: number
  /** Material code or name. */
  keyword?: string
  sourceNo?: string
}

export const listReservations = (query: ReservationQuery) =>
  apiClient.get<PageResult<ReservationRow>>('/wms/reservation', { params: query })

export const releaseReservation = (id: number) => apiClient.delete(`/wms/reservation/${id}`)

/** What is not yet reserved, by material id; a material without an entry has nothing free. */
export const getFreeQtys = (warehouseId: number, materialIds: number | number[]) =>
  apiClient.get<Record<number, number>>('/wms/reservation/free', {
    params: { warehouseId, materialIds: [materialIds].flat().join() },
  })
