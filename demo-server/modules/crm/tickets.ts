import type {
  ServiceTicket,
  TicketAction,
  TicketActionPayload,
  TicketCharge,
  TicketLogEntry,
  TicketPartsDoc,
  TicketPartsIssue,
  TicketPayload,
  WarrantyInfo,
} from '../../../src/api/crm/ticket.ts'
import type { TicketStatus } from '../../../src/enums.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type DashboardTodo } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { workHandedOver } from '../hr/staff.ts'
import { customerRemoving } from '../scm/partners.ts'
import { warehouses } from '../wms/places.ts'
import { serviceGroup } from './menuGroups.ts'
import { customerSummaryAsked } from './tables.ts'
import {
  chargeTicket,
  editTicket,
  expectTicketStatus,
  isOverdue,
  issueParts,
  isUnresolved,
  partsDocsOf,
  receiveTicket,
  showTicket,
  TICKET_STEPS,
  tickets,
  warrantyOf,
  workTicket,
  type StoredTicket,
} from './ticketBook.ts'
import { ticketHistory } from './ticketHistory.ts'

const needs = (action: string) => ({ perm: `crm:ticket:${action}` })

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      serviceGroup({
        id: 9020,
        name: ['服务工单', 'Service Tickets'],
        path: 'ticket',
        component: 'crm/ticket/index',
        icon: 'ToolOutlined',
        perms: 'crm:ticket:list',
        roles: ['sales', 'gm'],
        buttons: {
          'crm:ticket:add': ['新增', 'Add'],
          'crm:ticket:handle': ['处理', 'Handle'],
          'crm:ticket:remove': ['删除', 'Delete'],
        },
      }),
    ],
  },
  codeRules: { crm_ticket: codeRule(['服务工单', 'Service ticket'], 'TK') },
  listeners: [
    customerSummaryAsked.listen(({ db }, { customerId, summary }) => {
      summary.openTickets = db(tickets).rows.filter(
        (row) => row.customerId === customerId && isUnresolved(row),
      ).length
    }),
    customerRemoving.listen(({ db }, { id, name }) => {
      if (!db(tickets).rows.some(({ customerId }) => customerId === id)) return
      throw new Refusal(
        `「${name}」已有服务工单，只能停用`,
        `"${name}" has service tickets and can only be disabled`,
      )
    }),
    workHandedOver.listen(({ db }, { fromUserId, toUserId }) => {
      for (const ticket of db(tickets).rows.filter(isUnresolved)) {
        if (ticket.assigneeId === fromUserId) ticket.assigneeId = toUserId
      }
    }),
  ],
  history: ticketHistory,

  dashboard({ db, user, can, say }) {
    if (!can('crm:ticket:list')) return {}
    const todo = (status: TicketStatus, title: string): DashboardTodo => {
      const mine = db(tickets).rows.filter((row) => row.assigneeId === user.id && row.status === status)
      const level = mine.some(isOverdue) ? 'danger' : 'normal'
      const link = `/crm/ticket?mine=1&status=${status}`
      return { module: say('客户', 'CRM'), title, count: mine.length, level, link }
    }
    return {
      todos: [
        todo('OPEN', say('指派给我的新服务工单', 'New service tickets for me')),
        todo('PROCESSING', say('我处理中的服务工单', 'Service tickets I am working on')),
      ],
    }
  },

  routes({ db, get, post, put, resource }) {
    const table = db(tickets)
    resource<StoredTicket, ServiceTicket>('/crm/ticket', tickets, {
      only: ['list', 'get', 'remove'],
      perms: { read: ['crm:ticket:list', 'crm:customer:list'], write: 'crm:ticket:remove' },
      search: ['ticketNo', 'title', 'customerName', 'serialNo'],
      filters: { mine: ({ assigneeId }, value, { user }) => value !== 'true' || assigneeId === user.id },
      show: (ticket) => showTicket(db, ticket),
      removing(ticket) {
        expectTicketStatus(ticket, ['OPEN'])
        if (!ticket.feeBillId && !partsDocsOf(db, ticket).length) return
        throw new Refusal(
          '已领用备件或已收费的工单不能删除',
          'A ticket with parts or a charge cannot be deleted',
        )
      },
    })
    get<WarrantyInfo | null>(
      '/crm/ticket/warranty',
      ({ query }) => warrantyOf(db, query.serialNo ?? ''),
      needs('list'),
    )
    get<TicketLogEntry[]>('/crm/ticket/:id/logs', ({ id }) => table.get(id).logs, needs('list'))
    get<TicketPartsDoc[]>(
      '/crm/ticket/:id/parts',
      (call) =>
        partsDocsOf(db, table.get(call.id)).map(
          ({ id, docNo, warehouseId, bizDate, totalQty, createByName, remark }) => ({
            id,
            docNo,
            warehouseName: db(warehouses).get(warehouseId).name,
            bizDate,
            totalQty,
            createByName,
            remark,
          }),
        ),
      needs('list'),
    )
    post<number, TicketPayload>('/crm/ticket', (call) => receiveTicket(call, call.body).id, needs('add'))
    put<void, TicketPayload>(
      '/crm/ticket/:id',
      (call) => editTicket(call, table.get(call.id), call.body),
      needs('handle'),
    )
    for (const action of Object.keys(TICKET_STEPS) as TicketAction[]) {
      post<void, TicketActionPayload>(
        `/crm/ticket/:id/${action}`,
        (call) => workTicket(call, table.get(call.id), action, call.body),
        needs('handle'),
      )
    }
    post<void, TicketPartsIssue>(
      '/crm/ticket/:id/parts',
      (call) => issueParts(call, table.get(call.id), call.body),
      needs('handle'),
    )
    post<void, TicketCharge>(
      '/crm/ticket/:id/charge',
      (call) => chargeTicket(call, table.get(call.id), call.body),
      needs('handle'),
    )
  },
})
