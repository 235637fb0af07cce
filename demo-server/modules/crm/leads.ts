/*
 * Manages leads from entry to their end as converted or invalid. NEW and FOLLOWING are the open
 * states, and expectOpen guards edits, invalidation and conversion alike. Converting creates the
 * customer, its contact and, if wanted, an opportunity, and then ties all of them to the lead
 * through markConverted.
 */
import type { Lead, LeadConversion } from '../../../src/api/crm/lead.ts'
import { userName, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { customers } from '../scm/partners.ts'
import { addCustomer } from './customers.ts'
import { isAbout, latestFollowup, onlyMine, removeFollowups } from './followups.ts'
import { salesGroup } from './menuGroups.ts'
import { openOpportunity } from './opportunityBook.ts'
import { campaigns, contacts, followups, leads, type StoredLead } from './tables.ts'

/** The lead's follow-ups become the customer's. */
export function markConverted(
  { db }: Actor,
  lead: StoredLead,
  customerId: number,
  opportunityId: number | null,
): void {
  // Works on the stored row itself. The follow-ups keep the lead as their target and gain a
  // customerId, so they count for the customer's latest follow-up as well.
  Object.assign(lead, { status: 'CONVERTED', customerId, opportunityId, convertTime: now() })
  for (const followup of db(followups).rows.filter(isAbout('LEAD', lead.id))) followup.customerId = customerId
}

/**
 * The lead is marked last. If the customer code is refused, addCustomer throws before anything is
 * written and the lead stays open for another try.
 */
function convertLead(by: Actor, lead: StoredLead, conversion: LeadConversion) {
  expectOpen(lead)
  const { company, contactName, title, phone, email, industry, source, region, campaignId, ownerId } = lead
  const { customerCode: code, createOpportunity, opportunityName, amount, expectedDate } = conversion
  const customer = {
    code,
    name: company,
    level: 'POTENTIAL',
    contact: contactName,
    phone,
    industry,
    source,
    region,
  }
  // The lead's owner keeps the customer; if there is none, it goes to whoever converts.
  const { customerId, contactId } = addCustomer(by, customer, ownerId ?? by.user.id)
  // addCustomer knows only the contact's name and phone, so title and email are added here. A lead
  // without a contact name has no contact to update.
  if (contactId) by.db(contacts).update(contactId, { title, email })

  // A name that is missing or only blanks falls back to the company.
  const name = opportunityName?.trim() || company
  const terms = { name, customerId, contactId, amount, expectedDate, source, campaignId, ownerId }
  const opportunityId = createOpportunity
    ? openOpportunity(by, { ...terms, remark: lead.requirement }).id
    : null
  markConverted(by, lead, customerId, opportunityId)
  return { customerId, opportunityId }
}

function expectOpen({ status, leadNo }: StoredLead): void {
  if (status === 'NEW' || status === 'FOLLOWING') return
  throw new Refusal(`线索 ${leadNo} 已转化或已无效`, `Lead ${leadNo} is converted or invalid`)
}

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      salesGroup({
        id: 9002,
        name: ['线索', 'Leads'],
        path: 'lead',
        component: 'crm/lead/index',
        icon: 'AimOutlined',
        perms: 'crm:lead:list',
        roles: ['sales', 'gm'],
        buttons: {
          'crm:lead:add': ['新增', 'Add'],
          'crm:lead:edit': ['修改', 'Edit'],
          'crm:lead:convert': ['转化', 'Convert'],
          'crm:lead:remove': ['删除', 'Delete'],
        },
      }),
    ],
  },
  codeRules: { crm_lead: codeRule(['销售线索', 'Leads'], 'LD') },
  routes({ db, post, resource }) {
    resource('/crm/lead', leads, {
      perms: 'crm:lead',
      labels: { company: ['公司名称', 'Company name'] },
      required: ['company'],
      search: ['leadNo', 'company', 'contactName', 'phone'],
      filters: { mine: onlyMine('ownerId') },
      show: (row): Lead => ({
        ...row,
        campaignName: db(campaigns).find(row.campaignId)?.name ?? null,
        ownerName: userName(db, row.ownerId) || null,
        customerName: db(customers).find(row.customerId)?.name ?? null,
        lastFollowTime: latestFollowup(db, isAbout('LEAD', row.id))?.followTime ?? null,
      }),
      check(values, old, { user }) {
        if (old) expectOpen(old)
        // Status and number come from the stored row, never from the request, so an edit can't
        // reopen or renumber a lead. nextNo runs only for a new one, so edits use up no numbers.
        values.status = old?.status ?? 'NEW'
        values.leadNo = old?.leadNo ?? nextNo(db, 'crm_lead')
        // An owner that was sent is kept; only a missing one becomes the user.
        values.ownerId ??= user.id
      },
      removing({ status }) {
        // The customer and perhaps an opportunity came from this lead. Open and invalid leads may
        // go, and their follow-ups go with them.
        if (status === 'CONVERTED')
          throw new Refusal('已转化的线索不能删除', 'A converted lead cannot be deleted')
      },
      removed: ({ id }) => removeFollowups(db, isAbout('LEAD', id)),
      actions: {
        invalid(lead, { body }) {
          // A lead that is already invalid is refused too, so its first reason can't be
          // overwritten.
          expectOpen(lead)
          Object.assign(lead, { status: 'INVALID', invalidReason: body.reason ?? null })
        },
      },
    })
    post<object, LeadConversion>(
      '/crm/lead/:id/convert',
      (call) => convertLead(call, seenBy(call)(leads).get(call.id), call.body),
      {
        perm: 'crm:lead:convert',
      },
    )
  },
})
