// No request names the supplier: the server answers for that of the signed-in user.
import { apiClient, type PageQuery, type PageResult } from '@/api/client'
import type { SupplierStatementDetail } from '@/api/fin/supplierStatement'
import type { QualityClaim } from '@/api/qms/claim'
import type { Asn } from '@/api/scm/asn'
import type { OrderLine, OrderRow } from '@/api/scm/order'
import type { DocumentQuery, LineMaterial, LineTracking } from '@/api/scm/recordTypes'
import type { TenderLine, TenderRow } from '@/api/scm/tender'
import type { AsnStatus, StatementStatus } from '@/enums'

/**
 * Built by naming fields, so a field added to OrderLine doesn't reach the portal's type until it
 * is picked here as well.
 */
export type PortalOrderLine = LineMaterial &
  LineTracking &
  Pick<OrderLine, 'id' | 'qty' | 'doneQty' | 'returnQty' | 'price' | 'amount' | 'deliveryDate'>

export interface PortalOrder extends Pick<
  OrderRow,
  | 'id'
  | 'orderNo'
  | 'contractNo'
  | 'orderDate'
  | 'deliveryDate'
  | 'currency'
  | 'totalAmount'
  | 'totalQty'
  | 'doneQty'
  | 'supplierConfirm'
  | 'promisedDate'
  | 'confirmRemark'
  | 'status'
  | 'warehouseName'
  | 'createByName'
  | 'createTime'
  | 'approveTime'
  | 'remark'
> {
  /**
   * Present only when a single order is read; listPortalOrders takes it out of the row type.
   */
  items: PortalOrderLine[]
}

export interface PortalOrderConfirmation {
  accept: boolean
  /**
   * May be null, but must be given: the type forces the caller to say that there is no date
   * instead of leaving it out.
   */
  promisedDate: string | null
  remark: string
}

export interface PortalOpenLine {
  orderItemId: number
  /**
   * May come as text. Convert it before calculating, since '5' + 1 gives '51', and before copying
   * it into a PortalAsnRequest, whose qty must be a number.
   */
  openQty: number | string
}

export interface PortalOrderQuery extends PageQuery {
  /**
   * Either true or left out. There is no false, so a switch that is off has to become undefined.
   */
  pending?: true
  keyword?: string
}

export const listPortalOrders = (query: PortalOrderQuery) =>
  apiClient.get<PageResult<Omit<PortalOrder, 'items'>>>('/portal/order', { params: query })
export const getPortalOrder = (id: number) => apiClient.get<PortalOrder>(`/portal/order/${id}`)
export const confirmPortalOrder = (id: number, body: PortalOrderConfirmation) =>
  apiClient.post(`/portal/order/${id}/confirm`, body)
/**
 * The orderItemId of these lines is the key that PortalAsnRequest expects, which makes them the
 * natural start for a new shipping notice. The answer can be null, so give it a default before
 * looping.
 */
export const getPortalOrderOpenLines = (id: number) =>
  apiClient.get<PortalOpenLine[] | null>(`/portal/order/${id}/open-lines`)

export type PortalAsn = Asn

/**
 * One notice belongs to one order: orderId stands in the head, and the items name lines by
 * orderItemId, not by material.
 */
export interface PortalAsnRequest {
  orderId: number
  shipDate: string
  expectedDate: string | null
  carrier: string | null
  trackingNo: string | null
  remark: string | null
  items: { orderItemId: number; qty: number; batchNo: string | null }[]
}

/**
 * Rows come without their items; read the single notice with getPortalAsn to get them.
 */
export const listPortalAsns = (query: DocumentQuery<AsnStatus>) =>
  apiClient.get<PageResult<Omit<PortalAsn, 'items'>>>('/portal/asn', { params: query })
export const getPortalAsn = (id: number) => apiClient.get<PortalAsn>(`/portal/asn/${id}`)
export const createPortalAsn = (body: PortalAsnRequest) => apiClient.post('/portal/asn', body)
export const cancelPortalAsn = (id: number) => apiClient.post(`/portal/asn/${id}/cancel`)

/**
 * Leaving out remark affects the type alone. It stops the portal's code from reading the field but
 * removes nothing from a response.
 */
export type PortalStatement = Omit<SupplierStatementDetail, 'remark'>

export interface PortalStatementInvoice {
  invoiceNo: string | null
  invoiceAmount: number | null
  invoiceDate: string | null
}

/**
 * Takes in the invoice fields, so the supplier can answer a statement and give the invoice in one
 * call. savePortalStatementInvoice sends the same three fields without an answer. Each of them may
 * be null but none may be left out.
 */
export interface PortalStatementConfirmation extends PortalStatementInvoice {
  agree: boolean
  remark: string
}

/**
 * The status filter is added to plain paging, and the rows lack lines, which getPortalStatement
 * supplies.
 */
export const listPortalStatements = (query: PageQuery & { status?: StatementStatus }) =>
  apiClient.get<PageResult<Omit<PortalStatement, 'lines'>>>('/portal/statement', { params: query })
export const getPortalStatement = (id: number) => apiClient.get<PortalStatement>(`/portal/statement/${id}`)
export const confirmPortalStatement = (id: number, body: PortalStatementConfirmation) =>
  apiClient.post(`/portal/statement/${id}/confirm`, body)
export const savePortalStatementInvoice = (id: number, body: PortalStatementInvoice) =>
  apiClient.put(`/portal/statement/${id}/invoice`, body)

export interface PortalBidLine {
  /**
   * The id of the tender's line, which ties a price to what was asked for.
   */
  tenderItemId: number
  price: number
  taxRate: number | null
}

export interface PortalBidRequest {
  deliveryDays: number | null
  remark: string | null
  /** Every line of the tender. */
  items: PortalBidLine[]
}

/**
 * The bid as read back: what was sent plus the time of submission, so an earlier bid can fill the
 * form again without mapping its fields.
 */
export interface PortalBid extends PortalBidRequest {
  submitTime: string
}

export interface PortalTenderRow extends Pick<
  TenderRow,
  'id' | 'tenderNo' | 'title' | 'deadline' | 'status' | 'remark' | 'bidCount' | 'openTime'
> {
  /** Only the winner gets it. */
  awardSupplierId: number | null
}

/**
 * Adds the lines and the bids to the list row. Since bids can be null, a check for an earlier bid
 * has to be written as bids?.length and not bids.length.
 */
export interface PortalTender extends PortalTenderRow {
  items: TenderLine[]
  /** The supplier's own, if any. */
  bids: PortalBid[] | null
}

export const listPortalTenders = (query: PageQuery) =>
  apiClient.get<PageResult<PortalTenderRow>>('/portal/tender', { params: query })
export const getPortalTender = (id: number) => apiClient.get<PortalTender>(`/portal/tender/${id}`)
export const submitPortalBid = (id: number, body: PortalBidRequest) =>
  apiClient.post(`/portal/tender/${id}/bid`, body)

export type PortalClaim = Pick<QualityClaim, 'id' | 'claimNo' | 'claimDate' | 'amount' | 'reason' | 'status'>

export const listPortalClaims = (query: PageQuery) =>
  apiClient.get<PageResult<PortalClaim>>('/portal/claim', { params: query })
