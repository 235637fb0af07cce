// Service tickets are received, worked, supplied with parts and charged here and nowhere else.
import type {
  ServiceTicket,
  TicketAction,
  TicketActionPayload,
  TicketCharge,
  TicketLogEntry,
  TicketPartsIssue,
  TicketPayload,
  WarrantyInfo,
} from '../../../src/api/crm/ticket.ts'
import type { TicketStatus } from '../../../src/enums.ts'
import { expectPage, madeBy, userName, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { raiseBill } from '../../books/bills.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { moveStock, serialsAt } from '../../books/stock.ts'
import { movements } from '../../books/stockTables.ts'
import { addDays, addMonths, day, now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { includedTax } from '../scm/orderLines.ts'
import { customers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { checkHead, checkLine, stockDocs } from '../wms/docBook.ts'
import { contacts } from './tables.ts'

/**
 * Whether a ticket is overdue depends on the current time, so it is worked out on showing and not
 * stored. The due time is stored and is required here.
 */
export interface StoredTicket extends Omit<ServiceTicket, 'customerName' | 'overdue' | 'dueTime'> {
  dueTime: string
  /** Oldest first. */
  logs: TicketLogEntry[]
}

export const tickets = defineTable<StoredTicket>()

const WARRANTY_MONTHS = 12
/**
 * Hours allowed from the start time by priority; dueTimeOf uses 48 for a priority not listed.
 */
const HOURS_TO_RESOLVE: Record<string, number> = { URGENT: 4, HIGH: 24, MEDIUM: 48, LOW: 72 }
const UNRESOLVED: TicketStatus[] = ['OPEN', 'PROCESSING']

/**
 * The statuses each action may start from and the one it leads to. Assigning has no target and
 * leaves the status as it is. RESOLVED can be closed or reopened, CLOSED only reopened.
 */
export const TICKET_STEPS: Record<TicketAction, { from: TicketStatus[]; to?: TicketStatus }> = {
  assign: { from: UNRESOLVED },
  process: { from: UNRESOLVED, to: 'PROCESSING' },
  resolve: { from: UNRESOLVED, to: 'RESOLVED' },
  close: { from: ['RESOLVED'], to: 'CLOSED' },
  reopen: { from: ['RESOLVED', 'CLOSED'], to: 'PROCESSING' },
}

export const isUnresolved = ({ status }: StoredTicket): boolean => UNRESOLVED.includes(status)

/**
 * Compares times as text, which works because dueTimeOf writes them with the year first and fixed
 * widths.
 */
export const isOverdue = (ticket: StoredTicket): boolean => isUnresolved(ticket) && ticket.dueTime < now()

/** Of a date and time of the API, for the time between two of them. */
export const minutesOf = (time: string): number => Date.parse(`${time.replace(' ', 'T')}Z`) / 60_000

export type TicketInput = Partial<TicketPayload> & Pick<TicketPayload, 'title' | 'customerId'>

/**
 * Serves as the address in a message and as the key by which settleMessages finds it again, so
 * both uses must build it here.
 */
const linkTo = ({ id }: StoredTicket) => `/crm/ticket?id=${id}`

/**
 * Input is checked before a number is drawn. The log then opens with CREATE, followed by ASSIGN if
 * an assignee was given.
 */
export function receiveTicket(by: Actor, input: TicketInput): StoredTicket {
  const fields = fieldsOf(by.db, input)
  const ticket = by.db(tickets).insert({
    ...fields,
    ticketNo: nextNo(by.db, 'crm_ticket'),
    status: 'OPEN',
    dueTime: dueTimeOf(now(), fields.priority),
    logs: [],
    ...madeBy(by),
  })
  log(by, ticket, 'CREATE')
  assignTo(by, ticket, input.assigneeId)
  return ticket
}

/**
 * Only unresolved tickets can be edited. The fields are replaced as a whole, so an omitted one
 * returns to its default.
 */
export function editTicket(by: Actor, ticket: StoredTicket, input: TicketInput): void {
  expectTicketStatus(ticket, UNRESOLVED)
  const fields = fieldsOf(by.db, input)
  // The bill was raised on the old customer and would no longer match the ticket.
  if (ticket.feeBillId && fields.customerId !== ticket.customerId) {
    throw new Refusal('已收费的工单不能更换客户', 'A charged ticket keeps its customer')
  }
  // Counts from creation, not from the edit: a ticket made at 09:00 and raised to URGENT is due at
  // 13:00, even if that has passed.
  if (fields.priority !== ticket.priority) ticket.dueTime = dueTimeOf(ticket.createTime, fields.priority)
  // Keeps the old assignee, because Object.assign overwrites it before the comparison. Clearing
  // the assignee writes no log entry, as assignTo returns at once.
  const { assigneeId } = ticket
  Object.assign(ticket, fields)
  if (fields.assigneeId !== assigneeId) assignTo(by, ticket, fields.assigneeId)
}

/**
 * Runs one action from TICKET_STEPS. The status is checked first, then what the action requires,
 * and only then is the ticket changed.
 */
export function workTicket(by: Actor, ticket: StoredTicket, action: TicketAction, body: TicketActionPayload) {
  const { from, to = ticket.status } = TICKET_STEPS[action]
  const { content, assigneeId, satisfaction } = body
  expectTicketStatus(ticket, from)
  // Assigning ends here, since assignTo writes its own log entry and the status stays.
  if (action === 'assign') {
    if (!assigneeId) throw new Refusal('请选择处理人', 'Please select an assignee')
    return assignTo(by, ticket, assigneeId, content)
  }
  // Closing needs a score from 1 to 5 and its text is optional; processing, resolving and
  // reopening need a text that is not blank.
  if (action === 'close') {
    if (![1, 2, 3, 4, 5].includes(satisfaction!)) throw new Refusal('请评价满意度', 'Rate the satisfaction')
    ticket.satisfaction = satisfaction
  } else if (!content?.trim()) throw new Refusal('请填写处理内容', 'Please enter the text')

  if (action === 'resolve') Object.assign(ticket, { solution: content, resolvedTime: now() })
  // The ticket gets a fresh deadline from now. The old solution and score are cleared, so it has
  // to be resolved and rated again.
  if (action === 'reopen') {
    const dueTime = dueTimeOf(now(), ticket.priority)
    Object.assign(ticket, { solution: null, resolvedTime: null, satisfaction: null, dueTime })
  }
  ticket.status = to
  // Must follow the new status, which isUnresolved reads. Resolving or closing thereby settles the
  // pending messages about the ticket.
  if (!isUnresolved(ticket)) settleMessages(by.db, linkTo(ticket))
  // A ticket nobody holds goes to whoever works on it first.
  ticket.assigneeId ??= by.user.id
  log(by, ticket, action.toUpperCase(), content)
}

/**
 * Takes spare parts out of stock for a ticket. A resolved ticket still accepts them, a closed one
 * does not.
 */
export function issueParts(by: Actor, ticket: StoredTicket, issue: TicketPartsIssue): void {
  const { db } = by
  const { warehouseId, bizDate, items } = issue
  expectTicketStatus(ticket, [...UNRESOLVED, 'RESOLVED'])
  checkHead(db, bizDate, warehouseId)
  checkPeriodOpen(db, bizDate)
  if (!items?.length) throw new Refusal('请选择备件', 'Select the spare parts')
  // Stock leaving is a negative quantity: 2 pieces become -2, with the first two serials found at
  // that place.
  const lines = items.map(({ materialId, locationId, batchNo, qty }) => {
    checkLine(db, { materialId, qty })
    const slot = { warehouseId, materialId, locationId, batchNo }
    return { ...slot, qty: -qty, serials: serialsAt(db, slot).slice(0, qty) }
  })
  const { id: partnerId, name: partnerName } = db(customers).get(ticket.customerId)
  // The ticket number as source is what ties the stock document to the ticket, and partsDocsOf
  // searches by it.
  const head = { docNo: nextNo(db, 'wms_out'), sourceNo: ticket.ticketNo, bizDate, partnerId, partnerName }
  moveStock(by, { ...head, bizType: 'OUT', docBizType: 'SERVICE' }, lines)
  // Works only after moveStock, when the document just made is the last one of this ticket.
  partsDocsOf(db, ticket).at(-1)!.remark = issue.remark
}

export const partsDocsOf = (db: Database, { ticketNo }: StoredTicket) =>
  db(stockDocs).rows.filter(({ sourceNo }) => sourceNo === ticketNo)

export function chargeTicket(by: Actor, ticket: StoredTicket, charge: TicketCharge): void {
  const { amount, taxRate, billDate, remark } = charge
  // A ticket is charged once; the bill id stored at the end blocks another charge.
  if (ticket.feeBillId) throw new Refusal('该工单已收费', 'The ticket has been charged already')
  // Written as a negated whole so that a missing or non-numeric amount or rate is refused as well.
  if (!(amount > 0 && taxRate >= 0 && taxRate <= 100)) {
    throw new Refusal('收费金额或税率无效', 'The amount or the tax rate is not valid')
  }
  // The amount already includes the tax, whose share is worked out from the rate.
  const bill = raiseBill(by, {
    kind: 'AR',
    partnerId: ticket.customerId,
    sourceType: 'TICKET',
    sourceId: ticket.id,
    sourceNo: ticket.ticketNo,
    amount,
    taxAmount: includedTax(amount, taxRate),
    billDate,
    remark,
    shares: [{ account: 'OTHER_REVENUE' }],
  })
  checkPeriodOpen(by.db, bill.billDate)
  Object.assign(ticket, { feeBillId: bill.id, feeAmount: bill.amount })
}

/** Null unless the piece last left as a sale. */
export function warrantyOf(db: Database, serialNo: string): WarrantyInfo | null {
  // Both sides are put in upper case, so the case in which a serial is typed does not matter.
  const typed = serialNo.toUpperCase()
  // Takes the latest movement of any kind, not the latest sale. A piece that came back or moved
  // otherwise after its sale therefore gives null.
  const sale = db(movements).rows.findLast(({ serials }) =>
    serials.some((own) => own.toUpperCase() === typed),
  )
  if (sale?.docBizType !== 'SALES' || !sale.partnerId) return null
  const { materialId, partnerId: customerId, bizDate: salesDate } = sale
  const { code, name } = db(materials).get(materialId)
  // The last covered day is the one before the anniversary: sold on 10 March, covered through 9
  // March of the next year.
  const warrantyEnd = addDays(addMonths(salesDate, WARRANTY_MONTHS), -1)
  return {
    inWarranty: day() <= warrantyEnd,
    materialId,
    materialCode: code,
    materialName: name,
    customerId,
    customerName: db(customers).get(customerId).name,
    salesDate,
    docNo: sale.sourceNo ?? sale.docNo,
    warrantyEnd,
  }
}

/**
 * Leaves out the log and adds the names from the current tables. A contact that is gone is shown
 * as null, id included, while the stored ticket keeps its id.
 */
export function showTicket(db: Database, ticket: StoredTicket): ServiceTicket {
  const { logs: _logs, ...fields } = ticket
  const [contact, material] = [db(contacts).find(ticket.contactId), db(materials).find(ticket.materialId)]
  return {
    ...fields,
    contactId: contact?.id ?? null,
    customerName: db(customers).get(ticket.customerId).name,
    contactName: contact?.name ?? null,
    contactPhone: contact?.phone ?? null,
    materialCode: material?.code ?? null,
    materialName: material?.name ?? null,
    assigneeName: userName(db, ticket.assigneeId) || null,
    overdue: isOverdue(ticket),
  }
}

export function expectTicketStatus({ status, ticketNo: no }: StoredTicket, allowed: TicketStatus[]): void {
  if (allowed.includes(status)) return
  throw new Refusal(`工单 ${no} 的当前状态不允许此操作`, `The status of ticket ${no} does not allow this`)
}

/**
 * The text is read as UTC and written back as UTC, so the server's time zone does not shift it.
 * URGENT from 22:30:00 gives 02:30:00 on the next day.
 */
function dueTimeOf(start: string, priority: string): string {
  const minutes = minutesOf(start) + 60 * (HOURS_TO_RESOLVE[priority] ?? 48)
  return new Date(Math.round(minutes * 60_000)).toISOString().slice(0, 19).replace('T', ' ')
}

/**
 * Ids follow the length of the log, which keeps them unique as long as entries are only appended.
 */
function log({ user }: Actor, { logs }: StoredTicket, action: string, content?: string): void {
  logs.push({
    id: logs.length + 1,
    action,
    content: content || null,
    userName: user.nickname,
    createTime: now(),
  })
}

/**
 * Without an assignee nothing happens. Both checks on the person come before the ticket is
 * touched.
 */
function assignTo(by: Actor, ticket: StoredTicket, assigneeId?: number | null, note?: string): void {
  if (!assigneeId) return
  const name = userName(by.db, assigneeId)
  if (!name) throw new Refusal('处理人不存在', 'There is no such assignee')
  expectPage(by.db, assigneeId, '/crm/ticket')
  // Settles earlier messages before the new one is sent. Both carry the same link, so the other
  // way round would settle the new one too.
  settleMessages(by.db, linkTo(ticket))
  ticket.assigneeId = assigneeId
  // The log holds the name as it is now, with the note on a second line if there is one.
  log(by, ticket, 'ASSIGN', [name, note].filter(Boolean).join('\n'))
  // Nobody is notified of a ticket they took themselves.
  if (assigneeId === by.user.id) return
  const title = `服务工单 ${ticket.ticketNo} 已指派给你`
  notify(by.db, [assigneeId], {
    title,
    content: ticket.title,
    category: 'REMIND',
    link: linkTo(ticket),
  })
}

/**
 * Checks and completes the input for both receiving and editing. The defaults replace only absent
 * values, and the assignee is passed on unchecked because assignTo tests it.
 */
function fieldsOf(db: Database, input: TicketInput): TicketPayload {
  const { title, type = 'REPAIR', priority = 'MEDIUM', contactId = null, materialId = null } = input
  const customerId = db(customers).get(input.customerId).id
  if (!title?.trim()) throw new Refusal('请输入标题', 'Please enter the title')
  if (contactId && db(contacts).get(contactId).customerId !== customerId) {
    throw new Refusal('联系人不属于该客户', 'The contact belongs to another customer')
  }
  // A blank serial number is stored as null, and the material is looked up only if one is given.
  return {
    title,
    customerId,
    contactId,
    type,
    priority,
    materialId: materialId && db(materials).get(materialId).id,
    channel: input.channel ?? null,
    description: input.description ?? null,
    serialNo: input.serialNo?.trim() || null,
    assigneeId: input.assigneeId ?? null,
  }
}
