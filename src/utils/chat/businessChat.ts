/*
 * Turns a business record into what a chat about it needs: a key for the group, a title, a link
 * back and the people involved. buildBusinessChatContext takes the id first and gives up without
 * one, then picks number, name and page, and leaves the people to collectRecordPeople. Field names
 * are looked up in fixed tables, so one routine serves records of different shapes. Everything is
 * computed from the arguments, the tables and the current language.
 */
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'

export interface RecordPerson {
  id: string
  name: string
  role: string
}

/** A business record as colleagues talk about it. */
export interface BusinessChatContext {
  kind: string
  id: string
  /** Names the record's discussion group. */
  key: string
  title: string
  /** Page path and query that open the record. */
  link: string
  people: RecordPerson[]
  [option: string]: unknown
}

export interface ChatContextOptions {
  title?: string
  link?: string
  path?: string
  people?: { id?: string | number | null; name?: string | null; role?: string }[]
  [option: string]: unknown
}

type BusinessRecord = Record<string, unknown>

/** The people a record may name: id field, name field and role. */
const RECORD_PEOPLE_FIELDS = [
  ['startUserId', 'startUserName', 'initiator'],
  ['salesmanId', 'salesmanName', 'salesman'],
  ['managerId', 'managerName', 'manager'],
  ['ownerId', 'ownerName', 'owner'],
  ['assigneeId', 'assigneeName', 'assignee'],
  ['userId', 'userName', 'applicant'],
  ['reviewerId', 'reviewerName', 'reviewer'],
  ['reviewBy', 'reviewByName', 'reviewer'],
  ['employeeUserId', 'employeeName', 'applicant'],
  ['approveBy', 'approveByName', 'approver'],
  ['confirmBy', 'confirmByName', 'handler'],
  ['receiveBy', 'receiveByName', 'handler'],
  ['createBy', 'createByName', 'creator'],
] as const

/**
 * A kind that is missing here links to the page the user is on, unless the caller gives a path.
 */
export const CHAT_KIND_PAGES: Readonly<Record<string, string>> = {
  workflow: '/workflow/mine',
  purchaseOrder: '/scm/purchase',
  salesOrder: '/scm/sales',
  purchaseContract: '/scm/contract',
  salesContract: '/scm/sales-contract',
  requisition: '/scm/requisition',
  crmCustomer: '/crm/customer',
  opportunity: '/crm/opportunity',
  ticket: '/crm/ticket',
  project: '/pm/project',
  workOrder: '/mes/wo',
  inspection: '/qms/inspection',
  supplement: '/mes/supplement',
  engineeringChange: '/mes/ecn',
  ncr: '/qms/ncr',
  capa: '/qms/capa',
  employee: '/hr/employee',
  performance: '/hr/perf',
  expenseClaim: '/fin/claim',
  loan: '/fin/loan',
  stockCheck: '/wms/check',
  delivery: '/scm/delivery',
  attendanceCorrection: '/hr/self',
}

/** Their pages have no detail of one record, and search for its number. */
const SEARCHED_KINDS = ['bill', 'lead', 'leave']

/**
 * The order is the priority: a record with both orderNo and code is titled by its orderNo.
 */
const NUMBER_FIELDS =
  'orderNo contractNo reqNo docNo woNo inspNo suppNo ecnNo ncrNo capaNo ticketNo leadNo claimNo loanNo settleNo billNo statementNo leaveNo correctionNo code empNo'.split(
    ' ',
  )

const roleText = (role: string) => translate(`chat.business.roles.${role}`)
/**
 * Only null and undefined become empty; 0 becomes "0", which is why ids are also compared with
 * '0'.
 */
const textOf = (value: unknown) => (value == null ? '' : String(value))

const firstOf = (record: BusinessRecord, fields: string[]) =>
  fields.map((field) => textOf(record[field])).find(Boolean) ?? ''

export function collectRecordPeople(
  record: BusinessRecord,
  extra: NonNullable<ChatContextOptions['people']> = [],
): RecordPerson[] {
  // Approval steps are read only when `records` is a list; other records simply have none.
  const approvals = Array.isArray(record.records) ? (record.records as BusinessRecord[]) : []
  const named = [
    ...RECORD_PEOPLE_FIELDS.map(([id, name, role]) => ({
      id: record[id],
      name: record[name],
      role: roleText(role),
    })),
    ...approvals.map(({ userId, userName, action }) => ({
      id: userId,
      name: userName,
      role: roleText(action === 'PENDING' ? 'approver' : 'handler'),
    })),
    ...extra,
  ]
  // Keyed by the id as text, so that 7 and "7" are one person.
  const people = new Map<string, RecordPerson & { roles: Set<string> }>()
  for (const person of named) {
    const id = textOf(person.id)
    if (!id || id === '0') continue
    // Roles gather in one set across all entries of a person, so a repeated role is listed once.
    const roles = people.get(id)?.roles ?? new Set<string>()
    if (person.role) roles.add(person.role)
    // A later entry replaces the name but keeps the place of the first, as a Map does when a key
    // is set again. Creator 7 who also has a pending step ends up as "制单人 / 审批人" under the name
    // from that step.
    people.set(id, { ...person, id, name: textOf(person.name), role: [...roles].join(' / '), roles })
  }
  // The set was only needed for collecting; callers get the joined text.
  return [...people.values()].map(({ roles: _roles, ...person }) => person)
}

/** Nothing for a record that isn't saved yet. */
export function buildBusinessChatContext(
  kind: string,
  record: BusinessRecord,
  route: { path: string },
  options: ChatContextOptions = {},
): BusinessChatContext | null {
  // A customer's record may carry an id of its own, so the chat is tied to customerId instead.
  const id = textOf(kind === 'crmCustomer' ? record.customerId : record.id)
  if (!id || id === '0') return null
  const number = firstOf(record, NUMBER_FIELDS)
  const name = firstOf(record, ['name', 'title', 'company'])
  // The caller's path comes first, then the page of the kind, then the current page.
  const page = options.path ?? CHAT_KIND_PAGES[kind] ?? route.path
  // For leave "QJ 7" this gives chatKeyword=QJ+7; a purchase order with id 42 gives
  // chatKind=purchaseOrder&chatId=42.
  const query: Record<string, string> = SEARCHED_KINDS.includes(kind)
    ? { chatKeyword: number }
    : { chatKind: kind, chatId: id }
  // The options are spread first, so extra ones pass through but can't replace the kind, id or
  // key. A title or link among them is used unless it is empty.
  return {
    ...options,
    kind,
    id,
    key: `${kind}:${id}`,
    title: options.title || joinWords(number, name) || translate('chat.business.currentDocument'),
    link: options.link || `${page}?${new URLSearchParams(query)}`,
    people: collectRecordPeople(record, options.people),
  }
}
