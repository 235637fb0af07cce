/*
 * Keeps a project's billing plan and turns its items into receivables. An item is created and
 * edited as a BillingItemPayload; billBillingItem then bills it on a given date, and
 * unbillBillingItem takes that back. The requests that change an item declare no answer type, so
 * the list is read again to see the new status and bill.
 */
import { apiClient } from '@/api/client'
import type { BillingStatus } from '@/enums'

export interface BillingItemPayload {
  projectId: number
  name: string
  /** The milestone that it waits for. */
  taskId: number | null
  planDate: string
  /** Tax included. */
  amount: number
  remark: string | null
}

export interface BillingItem extends BillingItemPayload {
  id: number
  taskName?: string | null
  status: BillingStatus
  /** Of the receivable, once billed. */
  billNo?: string | null
  billDate?: string | null
  settledAmount?: number | null
}

export const listBillingItems = (projectId: number) =>
  apiClient.get<BillingItem[]>('/pm/billing', { params: { projectId } })

export const createBillingItem = (body: BillingItemPayload) => apiClient.post('/pm/billing', body)

/**
 * Takes the whole payload, so unchanged fields must be sent along with the changed ones.
 */
export const updateBillingItem = (id: number, body: BillingItemPayload) =>
  apiClient.put(`/pm/billing/${id}`, body)

export const deleteBillingItem = (id: number) => apiClient.delete(`/pm/billing/${id}`)

/** Raises the customer's receivable. */
export const billBillingItem = (id: number, billDate: string) =>
  apiClient.post(`/pm/billing/${id}/bill`, { billDate })

/** Deletes the receivable again. */
export const unbillBillingItem = (id: number) => apiClient.post(`/pm/billing/${id}/unbill`)
