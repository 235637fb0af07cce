import { apiClient, type PageQuery, type PageResult } from '@/api/client'

export interface CrmCustomerPayload {
  code: string
  name: string
  /** Dictionary scm_customer_level */
  level: string | null
  contact: string | null
  phone: string | null
  address: string | null
  /** Dictionary crm_industry */
  industry: string | null
  /** Dictionary crm_source */
  source: string | null
  /** Dictionary crm_customer_stage */
  stage: string | null
  /** Dictionary scm_region */
  region: string | null
  website: string | null
}

export interface CrmCustomer extends CrmCustomerPayload {
  /** The id that orders and bills know as `partnerId`. */
  customerId: number
  /** Empty while the customer lies in the public pool. */
  ownerId?: number | null
  ownerName?: string | null
  openOppCount: number
  openOppAmount: number
  lastFollowTime?: string | null
  nextFollowTime?: string | null
  /** Null = unlimited. */
  creditLimit: number | null
}

export interface CrmCustomerSummary {
  /** Of the last twelve months. */
  salesAmount: number
  orderCount: number
  lastOrderDate?: string | null
  arBalance: number
  wonCount: number
  wonAmount: number
  openTickets: number
}

export interface CrmCustomerQuery extends PageQuery {
  scope?: 'mine' | 'team' | 'pool'
  keyword?: string
  stage?: string
  industry?: string
  dueToday?: boolean
}

export const listCrmCustomers = (query: CrmCustomerQuery) =>
  apiClient.get<PageResult<CrmCustomer>>('/crm/customer', { params: query })

export const getCrmCustomer = (customerId: number) =>
  apiClient.get<CrmCustomer>(`/crm/customer/${customerId}`)

export const getCrmCustomerSummary = (customerId: number) =>
  apiClient.get<CrmCustomerSummary>(`/crm/customer/${customerId}/summary`)

export const createCrmCustomer = (body: CrmCustomerPayload) => apiClient.post('/crm/customer', body)

export const updateCrmCustomer = (customerId: number, body: CrmCustomerPayload) =>
  apiClient.put(`/crm/customer/${customerId}`, body)

/** An owner of null returns them to the public pool. */
export const assignCrmCustomers = (customerIds: number[], ownerId: number | null) =>
  apiClient.post('/crm/customer/assign', { customerIds, ownerId })

/** Answers how many of them the user has got. */
export const claimCrmCustomers = (customerIds: number[]) =>
  apiClient.post<number>('/crm/customer/claim', customerIds)

export const releaseCrmCustomers = (customerIds: number[]) =>
  apiClient.post('/crm/customer/release', customerIds)
