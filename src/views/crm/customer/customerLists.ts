/*
 * Describes the lists of records that belong to one customer as plain data: how to fetch a page,
 * which columns to show, which permission goes with it and where a record opens. Small helpers
 * build the columns, so an entry is mostly field names. Every fetch takes the same query with a
 * customerId, and the entries adapt it to what the API behind them expects. Adding a list means
 * extending ListKind and the record together.
 */
import type { PageQuery, PageResult } from '@/api/client'
import { listSalesContracts } from '@/api/crm/contract'
import { listOpportunities } from '@/api/crm/opportunity'
import { listTickets } from '@/api/crm/ticket'
import { listBills } from '@/api/fin/bill'
import { listSettlements } from '@/api/fin/settlement'
import { listProjects } from '@/api/pm/project'
import { listOrders } from '@/api/scm/order'
import { listShipments } from '@/api/scm/shipment'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { moneyText } from '@/utils/number'

/**
 * Names just the fields that code here reads or that identify a record. The other columns reach
 * their values through dataIndex, a plain string, so the compiler does not notice a misspelt
 * field.
 */
interface Row {
  id: number
  currency?: string | null
  oppNo?: string
  ticketNo?: string
}

/**
 * Everything optional has a meaning when absent: no perm names no required permission, no page
 * means there is nowhere to open the record, as with bills, and no isUnpaged means pages.
 */
export interface CustomerList {
  perm?: string
  /** Where the first column leads: the page that opens a record by its id. */
  page?: string
  /** Shows the first hundred, without a pager. */
  isUnpaged?: boolean
  /**
   * The one signature that all lists share, whatever the API calls its customer parameter.
   */
  fetch: (query: PageQuery & { customerId: number }) => Promise<PageResult<Row>>
  columns: TableColumn<Row>[]
}

/**
 * The record below is keyed by this union, so a kind without an entry, or an entry without a kind,
 * fails to compile.
 */
export type ListKind =
  'opp' | 'ticket' | 'contracts' | 'orders' | 'shipments' | 'bills' | 'receipts' | 'projects'

/**
 * The base of the other column helpers, which spread it and then add or replace settings. Titles
 * are translation keys, resolved once when the module is evaluated.
 */
const field = (title: string, dataIndex: string, width = 150): TableColumn<Row> => ({
  title: translate(title),
  dataIndex,
  width,
})
/**
 * The dictionary named here turns the stored code into its label.
 */
const tag = (title: string, dataIndex: string, dict: string) => ({ ...field(title, dataIndex, 120), dict })
const status = (dict: string) => tag('common.field.status', 'status', dict)

/** Bills and receipts name a currency too, but their amounts are in the base one. */
const money = (title: string, dataIndex: string, { inOwnCurrency = false } = {}): TableColumn<Row> => ({
  ...field(title, dataIndex, 140),
  align: 'right',
  // The currency is read from the row, so one list can mix several. By default null is passed even
  // if the row names one; contracts and orders opt in with inOwnCurrency.
  render: (amount: number | null, { currency }) => moneyText(amount, inOwnCurrency ? currency : null),
})

/** What the detail lists of a customer, in the order of its tabs. */
export const customerLists: Record<ListKind, CustomerList> = {
  opp: {
    page: '/crm/opportunity',
    isUnpaged: true,
    // The size comes after the spread so that it wins over the size in the query. Raising it alone
    // would contradict the hundred promised by isUnpaged.
    fetch: (query) => listOpportunities({ ...query, size: 100 }),
    columns: [
      { ...field('crm.common.f.opportunity', 'name', 260), below: ({ oppNo }) => oppNo },
      tag('crm.common.f.stage', 'stage', 'crm_opp_stage'),
      money('common.field.amount', 'amount'),
      field('crm.common.f.expectedDate', 'expectedDate'),
      field('crm.common.f.owner', 'ownerName'),
    ],
  },
  ticket: {
    page: '/crm/ticket',
    isUnpaged: true,
    // Same cap as for opportunities, and for the same reason placed last.
    fetch: (query) => listTickets({ ...query, size: 100 }),
    columns: [
      { ...field('crm.common.f.ticket', 'title', 260), below: ({ ticketNo }) => ticketNo },
      tag('common.field.type', 'type', 'crm_ticket_type'),
      status('crm_ticket_status'),
      field('crm.common.f.assignee', 'assigneeName'),
      field('crm.common.f.acceptTime', 'createTime', 170),
    ],
  },
  contracts: {
    page: '/crm/contract',
    perm: 'crm:contract:list',
    fetch: listSalesContracts,
    columns: [
      field('crm.common.f.contractNo', 'contractNo'),
      field('crm.common.f.contractName', 'name', 220),
      field('crm.common.f.signDate', 'signDate', 110),
      money('crm.common.f.contractAmount', 'amount', { inOwnCurrency: true }),
      money('crm.common.f.received', 'receivedAmount', { inOwnCurrency: true }),
      field('crm.common.f.salesOrder', 'orderNo'),
      status('crm_contract_status'),
    ],
  },
  orders: {
    page: '/scm/sales',
    perm: 'scm:sales:list',
    // The trade and finance APIs know the customer as partnerId. The id is taken out of the query
    // and passed under that name, so customerId itself is not sent; the paging fields go through
    // unchanged.
    fetch: ({ customerId, ...page }) => listOrders('sales', { ...page, partnerId: customerId }),
    columns: [
      field('crm.customerTrade.orderNo', 'orderNo'),
      field('crm.customerTrade.orderDate', 'orderDate'),
      field('crm.customerTrade.deliveryDate', 'deliveryDate'),
      money('crm.customerTrade.totalAmount', 'totalAmount', { inOwnCurrency: true }),
      status('scm_order_status'),
    ],
  },
  shipments: {
    page: '/scm/shipment',
    perm: 'scm:shipment:list',
    fetch: listShipments,
    columns: [
      field('crm.customerTrade.shipNo', 'shipNo'),
      field('crm.customerTrade.outboundNo', 'tradeDocNo'),
      tag('crm.customerTrade.carrier', 'carrier', 'scm_carrier'),
      field('crm.customerTrade.trackingNo', 'trackingNo'),
      field('crm.customerTrade.shipDate', 'shipDate'),
      status('scm_shipment_status'),
    ],
  },
  bills: {
    perm: 'fin:ar:list',
    // Renames the id as for orders; the first argument selects the receivable side.
    fetch: ({ customerId, ...page }) => listBills('ar', { ...page, partnerId: customerId }),
    columns: [
      field('crm.customerTrade.billNo', 'billNo'),
      field('crm.customerTrade.sourceNo', 'sourceNo'),
      field('crm.customerTrade.billDate', 'billDate', 110),
      field('crm.customerTrade.dueDate', 'dueDate', 110),
      money('common.field.amount', 'amount'),
      money('crm.customerTrade.settled', 'settledAmount'),
      status('fin_bill_status'),
    ],
  },
  receipts: {
    page: '/fin/receipt',
    perm: 'fin:receipt:list',
    // Renames the id as for orders, and asks for receipts among the settlements.
    fetch: ({ customerId, ...page }) => listSettlements('receipt', { ...page, partnerId: customerId }),
    columns: [
      field('crm.customerTrade.receiptNo', 'settleNo'),
      field('crm.customerTrade.receiptDate', 'settleDate'),
      money('common.field.amount', 'amount'),
      field('crm.customerTrade.account', 'accountName', 200),
      tag('crm.customerTrade.method', 'method', 'fin_settle_method'),
    ],
  },
  projects: {
    page: '/pm/project',
    perm: 'pm:project:list',
    fetch: listProjects,
    columns: [
      field('crm.customerTrade.projectCode', 'code'),
      field('crm.customerTrade.projectName', 'name', 240),
      field('crm.customerTrade.manager', 'managerName'),
      money('crm.common.f.contractAmount', 'contractAmount'),
      status('pm_project_status'),
    ],
  },
}
