/*
 * Reads and saves the balances that the books start from: account balances, stock by material, and
 * bills brought in by import. The row types extend the types that are saved, so what is read
 * carries the codes and names for display while a save needs just the base fields. The stock calls
 * work with a start period, which goes into the query for reading and importing but into the body
 * for saving. The summary answers for accounts, stock and bills together.
 */
import { apiClient } from '@/api/client'
import type { ArApKind, BalanceDirection } from '@/enums'
import type { Period } from '@/utils/fin/period'
import type { Importer, ImportResult } from '@/utils/importRows'

export interface OpeningBalance {
  accountId: number
  debit: number | null
  credit: number | null
}

export interface OpeningAccountRow extends OpeningBalance {
  code: string
  name: string
  /** Dictionary fin_account_category */
  category: string
  direction: BalanceDirection
}

export interface OpeningStockItem {
  materialId: number
  qty: number
  amount: number
}

export interface OpeningStockRow extends OpeningStockItem {
  materialCode: string
  materialName: string
  spec?: string | null
  unit?: string | null
  /** What the movements before the start period leave on hand. */
  bookQty: number | null
}

export interface OpeningStockCheck {
  accountCode: string
  accountName: string
  stockAmount: number
  ledgerAmount: number
}

export interface OpeningStock {
  startPeriod?: Period | null
  /** Costing has run on it, so nothing may change. */
  locked: boolean
  checks: OpeningStockCheck[]
  rows: OpeningStockRow[]
}

export interface OpeningStockDoc {
  id: number
  docNo: string
  warehouseName: string
  totalQty: number
  reversed: boolean
}

export interface OpeningBills {
  count: number
  amount: number
  accountCode: string
  /** That account's opening balance. */
  ledger: number
}

export interface OpeningSummary {
  accounts: { count: number; debit: number; credit: number }
  stockDocs: OpeningStockDoc[]
  stock: { saved: boolean; openingPeriod?: Period | null }
  /**
   * One entry for each ArApKind; leaving a kind out is a type error.
   */
  bills: Record<ArApKind, OpeningBills>
}

export const getOpeningAccounts = () => apiClient.get<OpeningAccountRow[]>('/fin/opening/accounts')

/** Replaces all opening balances: an account that is left out has none. */
export const saveOpeningAccounts = (items: OpeningBalance[]) =>
  apiClient.put('/fin/opening/accounts', { items })

/**
 * The period may be left out, whereas saveOpeningStock requires one; the answer's own startPeriod
 * can be empty too, so settle on a period before saving.
 */
export const getOpeningStock = (startPeriod?: Period | null) =>
  apiClient.get<OpeningStock>('/fin/opening/stock', { params: { startPeriod } })

export const saveOpeningStock = (body: { startPeriod: Period; items: OpeningStockItem[] }) =>
  apiClient.put('/fin/opening/stock', body)

export const getOpeningSummary = () => apiClient.get<OpeningSummary>('/fin/opening/summary')

/**
 * Once startPeriod is bound, the remaining arguments are exactly those of an Importer. The
 * settings are spread before params, so any params inside them are replaced, not merged.
 */
export const importOpeningStockIn = (
  startPeriod: Period | null | undefined,
  ...[body, settings]: Parameters<Importer>
) =>
  apiClient.post<ImportResult>('/fin/opening/stock-in/import', body, { ...settings, params: { startPeriod } })

export const importOpeningBills = (kind: ArApKind, ...[body, settings]: Parameters<Importer>) =>
  apiClient.post<ImportResult>(`/fin/opening/bills/${kind}/import`, body, settings)
