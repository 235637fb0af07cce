/*
 * Fetches in one request what followed from an order, grouped into sections by the type of record.
 * The address lies under `/bi/trace`, unlike the order's own requests, and takes the order's kind
 * before its id, so the id alone doesn't tell which order is meant.
 */
import { apiClient } from '@/api/client'
import type { ApprovalStatus, ShipmentStatus } from '@/enums'
import type { OrderKind } from '@/utils/scm/kinds'

interface Booked {
  voucherId: number | null
  voucherNo: string | null
}

/**
 * Adds `id` to the fields of each row, so the sections below needn't repeat it.
 */
type Section<Row> = (Row & { id: number })[]

/** Everything that has come of an order. Kinds, statuses and results are values of their dictionaries. */
export interface OrderTrace {
  /**
   * This section, like the others, may be absent altogether, which callers have to handle as well
   * as an empty list.
   */
  tradeDocs?: Section<{
    docNo: string
    kind: string
    bizDate: string
    totalAmount: number
    wmsDocNo: string | null
  }>
  bills?: Section<
    Booked & {
      billNo: string
      sourceNo: string | null
      billDate: string
      amount: number
      settledAmount: number
      status: string
    }
  >
  settlements?: Section<
    Booked & { settleNo: string; settleDate: string; amount: number; status: ApprovalStatus }
  >
  shipments?: Section<{
    shipNo: string
    tradeDocNo: string
    carrier: string
    trackingNo: string | null
    status: ShipmentStatus
  }>
  inspections?: Section<{
    inspNo: string
    sourceNo: string
    materialName: string
    inspectQty: number
    result: string | null
    inspectDate: string | null
  }>
  plans?: Section<{
    planNo: string
    materialName: string
    qty: number
    dueDate: string | null
    woCount: number
    finishedQty: number
    status: string
  }>
  projects?: Section<{ code: string; name: string; progress: number; status: string }>
}

export const getOrderTrace = (kind: OrderKind, id: number) =>
  apiClient.get<OrderTrace>(`/bi/trace/order/${kind}/${id}`)
