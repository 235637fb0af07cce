/*
 * Calls for service tickets: the ticket itself, its log, the parts issued for it, the service
 * charge and a warranty lookup by serial number. Create and update send TicketPayload, which holds
 * no status; assigning, processing, resolving, closing and reopening go through runTicketAction
 * instead. Parts and charges are posted under a ticket's id, so the ticket has to exist before
 * either.
 */
import { apiClient, idPath, type PageQuery, type PageResult } from '@/api/client'
import type { TicketStatus } from '@/enums'

export interface TicketPayload {
  title: string
  customerId: number
  contactId: number | null
  /** Dictionary crm_ticket_type */
  type: string
  /** Dictionary crm_ticket_priority */
  priority: string
  /** Dictionary crm_ticket_channel */
  channel: string | null
  description: string | null
  materialId: number | null
  serialNo: string | null
  /**
   * Can be sent here on create or update, and also with the 'assign' action.
   */
  assigneeId: number | null
}

export interface ServiceTicket extends TicketPayload {
  id: number
  ticketNo: string
  customerName: string
  contactName?: string | null
  contactPhone?: string | null
  materialCode?: string | null
  materialName?: string | null
  assigneeName?: string | null
  status: TicketStatus
  dueTime?: string | null
  /**
   * Comes with the ticket, so the client needn't compare dueTime with its own clock.
   */
  overdue: boolean
  resolvedTime?: string | null
  solution?: string | null
  /** One to five stars. */
  satisfaction?: number | null
  /** The receivable of the service charge. */
  feeBillId?: number | null
  feeAmount?: number | null
  createBy?: number | null
  createByName?: string | null
  createTime: string
}

export interface TicketQuery extends PageQuery {
  keyword?: string
  type?: string
  priority?: string
  status?: TicketStatus
  mine?: boolean
  overdue?: boolean
  customerId?: number | null
}

export interface TicketLogEntry {
  id: number
  /** CREATE, or an action in capitals. */
  action: string
  content?: string | null
  userName?: string | null
  createTime: string
}

export interface WarrantyInfo {
  /**
   * False still means that a delivery was found; with none, checkTicketWarranty answers null
   * instead of this object.
   */
  inWarranty: boolean
  materialId: number
  materialCode: string
  materialName: string
  customerId: number
  customerName: string
  salesDate: string
  docNo: string
  warrantyEnd?: string | null
}

/**
 * Each value is also the last part of the request path, so renaming one changes the address
 * called: 'close' on ticket 12 posts to /crm/ticket/12/close.
 */
export type TicketAction = 'assign' | 'process' | 'resolve' | 'close' | 'reopen'

export interface TicketActionPayload {
  /**
   * Required whatever the action, even when the body also has an assigneeId or a satisfaction.
   */
  content: string
  /** Only for assigning. */
  assigneeId?: number | null
  /** Only for closing. */
  satisfaction?: number
}

export interface TicketPartsDoc {
  id: number
  docNo: string
  warehouseName: string
  bizDate: string
  totalQty: number
  createByName?: string | null
  remark?: string | null
}

export interface TicketPartsIssue {
  warehouseId: number
  bizDate: string
  remark: string | null
  /**
   * The location and the batch may be null, but their keys can't be left out.
   */
  items: { materialId: number; locationId: number | null; batchNo: string | null; qty: number }[]
}

export interface TicketCharge {
  /** Tax included. */
  amount: number
  taxRate: number
  billDate: string
  remark: string | null
}

export const listTickets = (query: TicketQuery) =>
  apiClient.get<PageResult<ServiceTicket>>('/crm/ticket', { params: query })

export const getTicket = (id: number) => apiClient.get<ServiceTicket>(`/crm/ticket/${id}`)

export const listTicketLogs = (id: number) => apiClient.get<TicketLogEntry[]>(`/crm/ticket/${id}/logs`)

/** Null when no delivery holds the serial number. */
export const checkTicketWarranty = (serialNo: string) =>
  apiClient.get<WarrantyInfo | null>('/crm/ticket/warranty', { params: { serialNo } })

export const createTicket = (body: TicketPayload) => apiClient.post('/crm/ticket', body)

export const updateTicket = (id: number, body: TicketPayload) => apiClient.put(`/crm/ticket/${id}`, body)

export const runTicketAction = (id: number, action: TicketAction, body: TicketActionPayload) =>
  apiClient.post(`/crm/ticket/${id}/${action}`, body)

export const listTicketParts = (id: number) => apiClient.get<TicketPartsDoc[]>(`/crm/ticket/${id}/parts`)

/**
 * Posts to the path that listTicketParts reads, so load that list again afterwards to show the new
 * document.
 */
export const issueTicketParts = (id: number, body: TicketPartsIssue) =>
  apiClient.post(`/crm/ticket/${id}/parts`, body)

export const chargeTicket = (id: number, body: TicketCharge) =>
  apiClient.post(`/crm/ticket/${id}/charge`, body)

export const deleteTickets = (ids: number | number[]) => apiClient.delete(`/crm/ticket/${idPath(ids)}`)
