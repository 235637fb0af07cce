/*
 * Keeps the sales side of a customer: creating, editing and showing it, moving it between owners
 * and the pool, and summing up its trade. The master fields go to the customers table shared with
 * scm, while stage, industry, source and website go to a profile under the same id, so the two
 * writes belong together. Create and edit run through checked before they write. The list, the
 * detail and the dashboard count read through showCustomer, which works out follow-up and
 * opportunity figures afresh. A customer without an ownerId is in the pool.
 */
import type { CrmCustomer, CrmCustomerPayload, CrmCustomerSummary } from '../../../src/api/crm/customer.ts'
import { userName, users, type Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { day, now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { announce } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { workHandedOver } from '../hr/staff.ts'
import { customerCredit } from '../scm/customers.ts'
import { orders } from '../scm/orderBook.ts'
import { blankCustomer, customerRemoving, customers, type StoredCustomer } from '../scm/partners.ts'
import { latestFollowup, removeFollowups } from './followups.ts'
import { salesGroup } from './menuGroups.ts'
import { isOpen } from './opportunityBook.ts'
import { salesOfYear } from './rfm.ts'
import {
  contacts,
  customerSummaryAsked,
  leads,
  opportunities,
  profileOf,
  profiles,
  setProfile,
} from './tables.ts'

/**
 * Only code and name must be given, so a lead, which has no address or website, can become a
 * customer through the same path.
 */
type CustomerInput = Partial<CrmCustomerPayload> & Pick<CrmCustomerPayload, 'code' | 'name'>

/** Answers the customer's id and that of its primary contact, if it has one. */
export function addCustomer({ db }: Actor, input: CustomerInput, ownerId: number | null) {
  // Checking comes first because it throws: a refused code or name leaves no customer, profile or
  // contact behind.
  const { partner, profile } = checked(db, input)
  const { id: customerId } = db(customers).insert({
    ...blankCustomer(),
    ...partner,
    taxNo: null,
    ownerId,
    createTime: now(),
  })
  setProfile(db, customerId, profile)
  const { contact: name, phone } = partner
  // Without a contact name no contact row is made; a phone given alone stays on the customer, and
  // contactId is answered as null.
  const contact = name ? db(contacts).insert({ customerId, name, phone, isPrimary: 1 }) : undefined
  return { customerId, contactId: contact?.id ?? null }
}

/** The owner may; everybody else needs the right. */
export function expectOwner(
  { db, user, can }: Pick<Call, 'db' | 'user' | 'can'>,
  id: number,
  perm: string,
): void {
  // A customer in the pool has no owner to match, so touching it takes the right whoever asks.
  if (db(customers).get(id).ownerId !== user.id && !can(perm)) throw new Forbidden()
}

/**
 * Splits the input into the customers row and the profile. Optional fields that are left out
 * become null, so an edit replaces the whole set: omitting region clears it. The id is passed for
 * an edit and stays undefined for a new customer.
 */
function checked(db: Database, input: CustomerInput, id?: number) {
  const { code, name, level = null, contact = null, phone = null, address = null, region = null } = input
  const { stage, industry = null, source = null, website = null } = input
  // A regular expression tests undefined as the text "undefined", which would match, so a missing
  // code is tested as empty text instead.
  if (!/^[\w-]{1,32}$/.test(code ?? '')) throw new Refusal('客户编码无效', 'The customer code is not valid')
  if (!name?.trim()) throw new Refusal('请输入客户名称', 'Please enter the customer name')
  // With no id every row counts as another one, so an equal code is always refused. On an edit the
  // customer's own row is skipped, or it could not keep its code.
  if (db(customers).rows.some((other) => other.code === code && other.id !== id)) {
    throw new Refusal(`客户编码 ${code} 已存在`, `Customer code ${code} already exists`)
  }
  return {
    partner: { code, name, level, contact, phone, address, region },
    profile: { stage: stage ?? 'POTENTIAL', industry, source, website },
  }
}

const opportunitiesOf = (db: Database, id: number) =>
  db(opportunities).rows.filter(({ customerId }) => customerId === id)

/**
 * Follow-up times come from the newest follow-up alone. One written without a next time therefore
 * ends an earlier reminder, even if that was still ahead.
 */
function showCustomer(db: Database, id: number): CrmCustomer {
  const { code, name, level, contact, phone, address, region, ownerId, creditLimit } = db(customers).get(id)
  const open = opportunitiesOf(db, id).filter(isOpen)
  const latest = latestFollowup(db, ({ customerId }) => customerId === id)
  return {
    customerId: id,
    code,
    name,
    level,
    contact,
    phone,
    address,
    region,
    ownerId,
    creditLimit,
    ...profileOf(db, id),
    ownerName: userName(db, ownerId) || null,
    openOppCount: open.length,
    openOppAmount: sumOf(open, ({ amount }) => amount ?? 0),
    lastFollowTime: latest?.followTime ?? null,
    nextFollowTime: latest?.nextTime ?? null,
  }
}

/**
 * Dates compare as text here. A customer with no next time gets '9', which sorts after a year
 * beginning with 2 and so is not due; a time later today is cut to its date and is due already.
 */
const isDue = ({ nextFollowTime }: CrmCustomer) => (nextFollowTime?.slice(0, 10) ?? '9') <= day()

/** Whoever may open a customer is told all that belongs to it, also by colleagues. */
function summaryOf(call: Call): CrmCustomerSummary {
  const { db, id } = call
  const placed = db(orders.sales).rows.filter(({ partnerId }) => partnerId === id)
  const won = opportunitiesOf(db, id).filter(({ stage }) => stage === 'WON')
  // Only salesAmount is limited by salesOfYear; the counts and the won amount cover all orders and
  // won opportunities. With no orders, at(-1) leaves lastOrderDate undefined.
  const summary = {
    salesAmount: sumOf(salesOfYear(db), ({ partnerId, amount }) => (partnerId === id ? amount : 0)),
    orderCount: placed.length,
    lastOrderDate: placed
      .map(({ orderDate }) => orderDate)
      .toSorted()
      .at(-1),
    arBalance: customerCredit(db, id).receivable ?? 0,
    wonCount: won.length,
    wonAmount: sumOf(won, ({ amount }) => amount ?? 0),
    openTickets: 0,
  }
  // Listeners receive the very object that is returned below, so what they write into it while the
  // signal is announced, openTickets for instance, reaches the answer.
  announce(call, customerSummaryAsked, { customerId: id, summary })
  return summary
}

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      salesGroup({
        id: 9001,
        name: ['客户', 'Customers'],
        path: 'customer',
        component: 'crm/customer/index',
        icon: 'TeamOutlined',
        perms: 'crm:customer:list',
        roles: ['sales', 'gm'],
        buttons: {
          'crm:customer:add': ['新增', 'Add'],
          'crm:customer:edit': ['修改他人的客户', 'Edit any'],
          'crm:customer:claim': ['领取', 'Claim'],
          'crm:customer:assign': ['分配', 'Assign'],
        },
      }),
    ],
  },
  records: { crm_customer: ['/crm/customer', 'crm:customer:edit'] },
  listeners: [
    customerRemoving.listen(({ db }, { id, name }) => {
      // Works on opportunities, leads, follow-ups and contacts alike, since their rows all carry
      // customerId. The refusal has to come before the first removal, or a customer that stays
      // would lose its follow-ups.
      const isOwn = ({ customerId }: { customerId?: number | null }) => customerId === id
      if (db(opportunities).rows.some(isOwn) || db(leads).rows.some(isOwn)) {
        throw new Refusal(
          `「${name}」已有线索或商机，只能停用`,
          `"${name}" has leads or opportunities; disable it instead`,
        )
      }
      removeFollowups(db, isOwn)
      db(contacts).remove(db(contacts).rows.flatMap((row) => (isOwn(row) ? row.id : [])))
      db(profiles).remove([id])
    }),
    workHandedOver.listen(({ db }, { fromUserId, toUserId }) => {
      // Converted and invalid leads and closed opportunities keep their old owner. The rows are
      // changed in place.
      const openLeads = db(leads).rows.filter(({ status }) => status === 'NEW' || status === 'FOLLOWING')
      for (const record of [...openLeads, ...db(opportunities).rows.filter(isOpen)]) {
        if (record.ownerId === fromUserId) record.ownerId = toUserId
      }
    }),
  ],
  dashboard(call) {
    const { db, user, can, say } = call
    if (!can('crm:customer:list')) return {}
    // Narrowing to own customers first matters, because showCustomer searches all opportunities
    // and follow-ups for each one.
    const own = db(customers).rows.filter(({ ownerId }) => ownerId === user.id)
    return {
      todos: [
        {
          module: say('客户跟进与服务', 'CRM'),
          title: say('今日待跟进的客户', 'Customers to follow up today'),
          count: own.filter(({ id }) => isDue(showCustomer(db, id))).length,
          level: 'warning',
          link: '/crm/customer?scope=mine&dueToday=1',
        },
      ],
    }
  },
  routes({ db, get, post, put, resource }) {
    const [path, table] = ['/crm/customer', db(customers)]
    const needs = (action: string) => ({ perm: `crm:customer:${action}` })

    resource<StoredCustomer, CrmCustomer>(path, customers, {
      only: ['list', 'get'],
      perms: { read: ['crm:customer:list', 'crm:contract:list'], write: 'crm:customer:edit' },
      search: ['code', 'name', 'contact', 'phone'],
      filters: {
        // Three cases: 'mine' compares the owner, 'pool' keeps customers without one, and another
        // value keeps those that have one, as false then has to equal !ownerId.
        scope: ({ ownerId }, scope, { user }) =>
          scope === 'mine' ? ownerId === user.id : (scope === 'pool') === !ownerId,
        dueToday: (row, value) => value !== 'true' || isDue(row),
      },
      sort: (a, b) => b.customerId - a.customerId,
      show: ({ id }) => showCustomer(db, id),
    })
    get(`${path}/:id/summary`, summaryOf, needs('list'))
    post<number, CustomerInput>(
      path,
      (call) => addCustomer(call, call.body, call.user.id).customerId,
      needs('add'),
    )
    put<void, CustomerInput>(`${path}/:id`, (call) => {
      expectOwner(call, call.id, 'crm:customer:edit')
      const { partner, profile } = checked(db, call.body, call.id)
      // Only the checked fields are written, so owner and credit limit survive an edit.
      table.update(call.id, partner)
      setProfile(db, call.id, profile)
    })
    post<number, number[]>(
      `${path}/claim`,
      ({ body, user }) => {
        // The Set keeps an id sent twice from being counted twice. Customers that already have an
        // owner are skipped without an error, and the caller learns from the number how many were
        // won: [18, 20] with 18 taken answers 1.
        const free = [...new Set(body)].filter((id) => !table.get(id).ownerId)
        for (const id of free) table.update(id, { ownerId: user.id })
        return free.length
      },
      needs('claim'),
    )
    post<void, { customerIds: number[]; ownerId: number | null }>(
      `${path}/assign`,
      ({ body }) => {
        // An ownerId of null or 0 puts the customers back into the pool. Unlike claiming, this
        // also replaces an existing owner.
        const ownerId = body.ownerId ? db(users).get(body.ownerId).id : null
        for (const id of body.customerIds) table.update(id, { ownerId })
      },
      needs('assign'),
    )
    post<void, number[]>(`${path}/release`, (call) => {
      for (const id of call.body) {
        // Owners may release their own customers; for those of others the right to assign is
        // needed, not the one to edit.
        expectOwner(call, id, 'crm:customer:assign')
        table.update(id, { ownerId: null })
      }
    })
  },
})
