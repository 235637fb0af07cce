import { apiClient } from '@/api/client'
import type { BoardLineState, BoardOpState, BoardOrderState, ScheduleRisk } from '@/enums'

export interface BoardKpi {
  activeOrders: number
  runningOrders: number
  waitingOrders: number
  idleOrders: number
  toStockOrders: number
  atRiskOrders: number
  overdueOrders: number
  completedToday: number
  runningLines: number
  lines: number
  todayGood: number
  todayScrap: number
  /** Percent; empty without output. */
  todayYield: number | null
  todayHours: number
  allDoneDate: string | null
  remainingHours: number
}

export interface BoardJob {
  woNo: string
  seq: number
  opName: string
  running: boolean
  todayGood: number
  eta: string | null
}

/** A work centre. */
export interface BoardLine {
  id: number
  name: string
  state: BoardLineState
  todayGood: number
  todayHours: number
  capacity: number
  /** Percent; empty when the line has no capacity today. */
  utilization: number | null
  queueOrders: number
  remainingHours: number
  /** When the queue is worked off. */
  clearDate: string | null
  jobs: BoardJob[]
}

export interface BoardOp {
  id: number
  seq: number
  name: string
  workCenterName: string | null
  state: BoardOpState
  goodQty: number
  scrapQty: number
  todayGood: number
  remainingHours: number
  eta: string | null
}

export interface BoardOrder {
  id: number
  woNo: string
  product: string
  spec: string | null
  materialCode: string
  qty: number
  unit: string | null
  finishedQty: number
  /** Percent. */
  progress: number
  customerName: string | null
  salesOrderNo: string | null
  /** Of the sales order. */
  dueDate: string | null
  planEnd: string | null
  eta: string | null
  risk: ScheduleRisk
  state: BoardOrderState
  ops: BoardOp[]
  currentOp: string | null
  currentWorkCenter: string | null
  doneOps: number
  totalOps: number
  remainingHours: number
}

export interface Board {
  kpi?: Partial<BoardKpi> | null
  lines?: BoardLine[] | null
  orders?: BoardOrder[] | null
}

export const getBoard = (query: { workCenterId?: number }) =>
  apiClient.get<Board>('/mes/board', { params: query })
