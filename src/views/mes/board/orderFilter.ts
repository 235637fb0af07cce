/*
 * Narrows the board's orders to those that pass a named filter and contain a keyword, and adds up
 * the orders at risk.
 */
import type { BoardKpi, BoardOrder } from '@/api/mes/board'
import { searchWord } from '@/utils/halfWidth'

export const isAtRisk = ({ risk }: BoardOrder): boolean => risk === 'AT_RISK' || risk === 'OVERDUE'

/**
 * A missing counter counts as 0, so 2 at risk and no overdue figure give 2.
 */
export const riskCount = ({ atRiskOrders, overdueOrders }: Partial<BoardKpi>): number =>
  (atRiskOrders ?? 0) + (overdueOrders ?? 0)

const FILTERS = {
  ALL: () => true,
  RUNNING: ({ state }: BoardOrder) => state === 'RUNNING',
  RISK: isAtRisk,
  TO_STOCK: ({ state }: BoardOrder) => state === 'TO_STOCK',
}

export type OrderFilter = keyof typeof FILTERS

export function filterOrders(orders: BoardOrder[], filter: OrderFilter, keyword: string): BoardOrder[] {
  // Only the order's texts are put in lower case below, so the word must already be. One matching
  // field is enough, and null fields are passed over.
  const wanted = searchWord(keyword)
  return orders
    .filter(FILTERS[filter])
    .filter(({ woNo, product, materialCode, customerName, salesOrderNo }) =>
      [woNo, product, materialCode, customerName, salesOrderNo].some((text) =>
        text?.toLowerCase().includes(wanted),
      ),
    )
}
