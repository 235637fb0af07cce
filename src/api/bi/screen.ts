/*
 * Types the data of five screens of live figures and fetches it by two routes. A signed-in user
 * asks for a screen by its key, with `auth` set. The holder of a share link first calls
 * `getScreenShare`, which gives the keys, their order and the interval, and then
 * `fetchSharedScreenData` with the same token and one of those keys. Nearly everything in a record
 * may be missing or null, and so may the record itself, so whoever draws a screen needs a fallback
 * for each part.
 */
import type { QueryFields } from '@/api/client'
import type { BoardJob, BoardKpi, BoardLine, BoardOp, BoardOrder } from '@/api/mes/board'
import { screenGet } from '@/api/screenClient'
import type { ScreenKey } from '@/enums'

/** Any part of a screen's record may be left out. */
type Sparse<T> = { [Field in keyof T]?: T[Field] | null }
/**
 * `Figures<'skus'>` comes to `{ skus?: number | null }`. `Sparse` reaches one level deep only:
 * that is why each `kpi` is wrapped again, while the fields of list entries stay required unless
 * marked otherwise.
 */
type Figures<Name extends string> = Sparse<Record<Name, number>>

/** `label` is the server's, for values that the client has no text for. */
interface Labelled {
  value: string
  label: string
}

interface Output {
  good: number
  scrap: number
}

/**
 * Has the same shape as the type of this name in `cockpit.ts` but is declared separately, so a
 * change to one doesn't reach the other.
 */
export interface NamedAmount {
  name: string
  amount: number
}

export interface FactoryWorkOrder {
  woNo: string
  product: string
  /** Empty when no operation is left. */
  currentOp: string | null
  qty: number
  doneQty: number
  planEnd: string | null
}

export type FactoryScreenData = Sparse<{
  /** The name of the one that the figures are limited to. */
  workCenter: string
  kpi: Figures<
    | 'todayGood'
    | 'todayScrap'
    | 'todayYield'
    | 'monthYield'
    | 'monthGood'
    | 'todayFinishedIn'
    | 'todayHours'
    | 'activeOrders'
    | 'completedOrders'
    | 'overdueOrders'
    | 'runningRate'
    | 'runningEquipments'
    | 'equipments'
  >
  trend: (Output & { day: string })[]
  workOrders: FactoryWorkOrder[]
  equipments: { code: string; name: string; status: string; statusLabel: string; good: number }[]
  workCenters: (Output & { name: string; hours: number; capacity: number })[]
  /**
   * Only the quantities and the time are certain; the four texts can each be missing or null.
   */
  reports: (Output & { time: string } & Sparse<Record<'woNo' | 'op' | 'operator' | 'equipment', string>>)[]
  stopReasons: (Labelled & { hours: number })[]
}>

/**
 * `ops` is omitted before it is declared anew, because a plain intersection would keep its
 * original type in force beside the shorter one. The same goes for `jobs` below.
 */
export type ProgressOrder = Omit<BoardOrder, 'ops'> & { ops?: Pick<BoardOp, 'id' | 'state' | 'todayGood'>[] }
export type ProgressLine = Omit<BoardLine, 'jobs'> & {
  jobs?: Pick<BoardJob, 'running' | 'woNo' | 'opName'>[]
}

export type ProgressScreenData = Sparse<{
  workCenter: string
  kpi: Sparse<BoardKpi>
  orders: ProgressOrder[]
  lines: ProgressLine[]
  /**
   * An hour may come without `good` or `scrap`, but `hour` is there to place it on the axis.
   */
  hourly: (Partial<Output> & { hour: number })[]
}>

export type QualityScreenData = Sparse<{
  kpi: Figures<
    | 'inspections'
    | 'passRate'
    | 'iqcRate'
    | 'processRate'
    | 'productionYield'
    | 'scrapQty'
    | 'openNcr'
    | 'monthNcr'
    | 'doneNcr'
  >
  /**
   * A null `rate` is not a rate of 0: drawn as 0 it would look like a day on which everything
   * failed.
   */
  trend: { day: string; total: number; rate: number | null }[]
  byType: { type: string; label: string; rate: number | null; total: number }[]
  defects: (Labelled & { times: number })[]
  suppliers: { name: string; rate: number; total: number; fail: number }[]
  inspections: {
    date: string
    inspNo: string
    type: string
    /**
     * Optional, as are the other labels of this kind, so a display needs the code in `type` to
     * fall back on.
     */
    typeLabel?: string
    material: string
    defectQty: number
    result: string
    resultLabel?: string
  }[]
  ncrs: {
    ncrNo: string
    material: string
    defectType: string | null
    defectLabel?: string
    qty: number
    status: string
    statusLabel?: string
  }[]
}>

/** Amounts are in the base currency. */
export type SalesScreenData = Sparse<{
  kpi: Figures<
    | 'todayOrderAmount'
    | 'todayShipped'
    | 'monthOrderAmount'
    | 'yearOrderAmount'
    | 'monthShipped'
    | 'yearShipped'
    | 'lastYearShipped'
    | 'monthReceipt'
    | 'yearReceipt'
    | 'receivable'
    | 'todayOrders'
    | 'overdueOrders'
    | 'newCustomers'
  >
  /**
   * `month` is certain, while each of the three amounts may be missing.
   */
  monthly: ({ month: number } & Figures<'orders' | 'shipped' | 'lastYear'>)[]
  topCustomers: NamedAmount[]
  topProducts: NamedAmount[]
  salesmen: (NamedAmount & { orders: number })[]
  orders: {
    orderDate: string
    orderNo: string
    customer: string
    amount: number
    status: string
    statusLabel?: string
  }[]
  orderStatus: { status: string; label: string; orders: number; amount?: number | null }[]
}>

export type WarehouseScreenData = Sparse<{
  kpi: Figures<
    | 'todayInQty'
    | 'todayInDocs'
    | 'todayOutQty'
    | 'todayOutDocs'
    | 'pendingPick'
    | 'pendingShip'
    | 'shippedToday'
    | 'transit'
    | 'skus'
    | 'stockQty'
    | 'lowStock'
    | 'expiring'
  >
  trend: { day: string; inQty: number; outQty: number }[]
  deliveries: {
    deliveryNo: string
    customer: string | null
    warehouse: string | null
    shipDate: string | null
    status: string
    statusLabel?: string
  }[]
  warehouses: { name: string; qty: number; skus: number }[]
  byType: (Labelled & { kind: string; qty: number })[]
  docs: {
    time: string
    docNo: string
    kind: string
    bizType: string | null
    typeLabel: string
    warehouse: string
    qty: number
  }[]
  /**
   * The list itself; `kpi.lowStock` of the same name is a single number. `expiring` is doubled in
   * the same way.
   */
  lowStock: { name: string; qty: number; safety: number }[]
  expiring: { name: string; batchNo: string | null; expiryDate: string; qty: number }[]
}>

/**
 * No field tells the members apart, and nearly all fields are optional. Decide by the key that was
 * requested, not by looking at the data.
 */
export type ScreenData =
  FactoryScreenData | ProgressScreenData | QualityScreenData | SalesScreenData | WarehouseScreenData

export interface SharedScreenSet {
  /** In the order of the rotation. */
  screens: { key: string; label?: string }[]
  /**
   * Timers count in milliseconds: an interval of 30 has to become 30,000.
   */
  intervalSeconds: number
  company: string
  workCenterName: string | null
}

/**
 * `Data` is the caller's word for what `key` delivers, and nothing checks that the two belong
 * together. The path takes the key in lower case.
 */
export const fetchScreenData = <Data = ScreenData>(key: ScreenKey, params?: QueryFields) =>
  screenGet<Data | null>(`/bi/screen/${key.toLowerCase()}`, { params, auth: true })

/**
 * Sends no `auth`: the token in the path stands for the link. Encoding keeps it one segment, so
 * `a/b` travels as `a%2Fb`.
 */
export const getScreenShare = (token: string) =>
  screenGet<SharedScreenSet>(`/screen-share/${encodeURIComponent(token)}`)

export const fetchSharedScreenData = (token: string, key: string) =>
  screenGet<ScreenData | null>(
    `/screen-share/${encodeURIComponent(token)}/${encodeURIComponent(key.toLowerCase())}`,
  )
