/*
 * Lists a customer's contacts and creates, updates or deletes single ones; reading goes by
 * customer id, changing by contact id.
 */
import { apiClient } from '@/api/client'

export interface CrmContactPayload {
  /**
   * Required on update too, although the path already names the contact.
   */
  customerId: number
  name: string
  title?: string | null
  phone?: string | null
  email?: string | null
  wechat?: string | null
  birthday?: string | null
  /**
   * A number, not a boolean, so convert a checkbox value before sending.
   */
  isPrimary: number
  remark?: string | null
}

export interface CrmContact extends CrmContactPayload {
  id: number
  createTime?: string | null
  updateTime?: string | null
}

export const listCrmContacts = (customerId: number) =>
  apiClient.get<CrmContact[]>('/crm/contact', { params: { customerId } })

export const createCrmContact = (body: CrmContactPayload) => apiClient.post('/crm/contact', body)

export const updateCrmContact = (id: number, body: CrmContactPayload) =>
  apiClient.put(`/crm/contact/${id}`, body)

export const deleteCrmContact = (id: number) => apiClient.delete(`/crm/contact/${id}`)
