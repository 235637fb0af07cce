/*
 * Loads a whole dashboard in one GET: key figures, a monthly trend, two rankings and stock amounts
 * by category. `apiClient` unwraps the envelope, so callers receive the `CockpitData` itself.
 */
import { apiClient } from '../client'

/**
 * A key figure can be absent as well as null in `kpi`, so readers have to handle both.
 */
type Kpi =
  | 'monthSales'
  | 'monthSalesMom'
  | 'monthSalesYoy'
  | 'monthProfit'
  | 'monthMargin'
  | 'yearSales'
  | 'yearSalesYoy'
  | 'yearMargin'
  | 'arBalance'
  | 'arOverdue'
  | 'apBalance'
  | 'monthPurchase'
  | 'openSalesAmount'
  | 'openWorkOrders'
  | 'lateWorkOrders'
  | 'activeProjects'
  | 'projectProgress'
  | 'headcount'
  | 'pipeline'
  | 'openTickets'
  | 'overdueTickets'

export type CockpitMonth = Record<
  'period' | 'sales' | 'profit' | 'revenue' | 'expense' | 'netProfit' | 'purchase',
  number
>

export interface NamedAmount {
  name: string
  amount: number
}

export interface CockpitData {
  lastSync?: string | null
  /** Rates and changes are in percent. */
  kpi: Partial<Record<Kpi, number | null>>
  trend: CockpitMonth[]
  topCustomers: NamedAmount[]
  topMaterials: NamedAmount[]
  inventory: { category: string | null; amount: number; snapDate: string }[]
}

export const getCockpit = () => apiClient.get<CockpitData>('/bi/cockpit')
