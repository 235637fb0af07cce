// The way from a campaign to a won sale. The customers themselves are the partners of the sales side.
import type { CampaignPayload } from '../../../src/api/crm/campaign.ts'
import type { CrmContact } from '../../../src/api/crm/contact.ts'
import type { CrmCustomer, CrmCustomerSummary } from '../../../src/api/crm/customer.ts'
import type { Followup } from '../../../src/api/crm/followup.ts'
import type { Lead } from '../../../src/api/crm/lead.ts'
import type {
  OpportunityItemPayload,
  OpportunityRow,
  OpportunityStageChange,
} from '../../../src/api/crm/opportunity.ts'
import { day } from '../../clock.ts'
import { ownedBy, partOf } from '../../dataScope.ts'
import { defineSignal } from '../../signals.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { customers } from '../scm/partners.ts'

export interface StoredCampaign extends CampaignPayload, Row {}

/**
 * Start and end are offsets in days from today, so the sample keeps fitting its statuses: the
 * ACTIVE campaign began 60 days ago and ends in 30, whenever the data is made.
 */
export const campaigns = defineTable<StoredCampaign>(() =>
  (
    [
      ['上海国际暖通展', 'EXHIBITION', 'FINISHED', -330, -326, 80_000, 76_500, 10],
      ['楼宇节能改造研讨会', 'SEMINAR', 'FINISHED', -170, -169, 30_000, 32_400, 8],
      ['智能温控器线上推广', 'ONLINE', 'ACTIVE', -60, 30, 45_000, 21_800, 15],
      ['老客户换新季', 'PROMOTION', 'PLANNED', 20, 80, 25_000, null, 20],
    ] as const
  ).map(([name, type, status, start, end, budget, actualCost, targetLeads]) => ({
    name,
    type,
    status,
    startDate: day(start),
    endDate: day(end),
    budget,
    actualCost,
    targetLeads,
    ownerId: 4,
    description: null,
  })),
)

/**
 * The omitted fields are absent from storage, so whatever shows a lead has to supply them.
 */
export interface StoredLead extends Omit<
  Lead,
  'campaignName' | 'ownerName' | 'customerName' | 'lastFollowTime'
> {
  opportunityId?: number | null
  convertTime?: string | null
}

export const leads = defineTable<StoredLead>()

// Tells the data scope whose lead it is, which also decides who sees the follow-ups written about
// it.
ownedBy(leads, ({ ownerId }) => [ownerId])

/**
 * Names that are looked up from ids when an opportunity is shown. Storing them would leave old
 * names behind after a rename.
 */
type Names = 'customerName' | 'contactName' | 'campaignName' | 'ownerName'

/**
 * The row as kept, with its lines and history inside it, so both go when the opportunity is
 * removed.
 */
export interface StoredOpportunity extends Omit<OpportunityRow, Names> {
  items: OpportunityItemPayload[]
  /** Oldest first. */
  stages: OpportunityStageChange[]
}

export const opportunities = defineTable<StoredOpportunity>()

// The lookups through seenBy in opportunities.ts depend on this rule.
ownedBy(opportunities, ({ ownerId }) => [ownerId])

/** Modules whose documents name the opportunity refuse. */
export const opportunityRemoving = defineSignal<StoredOpportunity>()

export interface StoredFollowup extends Omit<Followup, 'targetName' | 'customerName'> {
  /** Null for a lead until it is converted. */
  customerId: number | null
}

/**
 * A follow-up has no owner rule of its own: it is seen when its target is found among what the
 * user sees. A target type other than CUSTOMER or LEAD is looked up among the opportunities.
 */
export const followups = defineTable<StoredFollowup>()

// All customers are everybody's, and so is what is written about them.
partOf(followups, ({ targetType, targetId }, seen) =>
  (targetType === 'CUSTOMER'
    ? seen(customers)
    : targetType === 'LEAD'
      ? seen(leads)
      : seen(opportunities)
  ).find(targetId),
)

/**
 * Starts with one primary contact for each customer, built from the customer's own contact data.
 * The title rotates with the id: id 4 gives 4 % 3 = 1, the second title.
 */
export const contacts = defineTable<CrmContact>((db) =>
  db(customers).rows.map(({ id, code, contact, phone }) => ({
    customerId: id,
    name: contact ?? '',
    title: ['采购经理', '技术总监', '总经理'][id % 3],
    phone,
    email: `${code.toLowerCase()}@example.com`,
    isPrimary: 1,
  })),
)

export type Profile = Pick<CrmCustomer, 'stage' | 'industry' | 'source' | 'website'>

/**
 * Sample values dealt out by position and repeated. The ninth customer has index 8, so it gets 8 %
 * 7 = 1, ELECTRONICS, and from the next list 8 % 5 = 3, PHONE.
 */
const INDUSTRIES = ['MANUFACTURING', 'ELECTRONICS', 'IT', 'ENERGY', 'ENERGY', 'MANUFACTURING', 'RETAIL']
const SOURCES = ['EXHIBITION', 'REFERRAL', 'WEBSITE', 'PHONE', 'REFERRAL']

/** What the sales side doesn't know of a customer, under the customer's id. */
export const profiles = defineTable<Profile & Row>((db) =>
  db(customers).rows.map(({ id, code, level, status }, index) => ({
    id,
    stage: status === 0 ? 'LOST' : level === 'POTENTIAL' ? 'INTENT' : 'DEAL',
    industry: INDUSTRIES[index % INDUSTRIES.length]!,
    source: SOURCES[index % SOURCES.length]!,
    website: `${code.toLowerCase()}.example.com`,
  })),
)

/**
 * Customers need no profile row: without one the stage is POTENTIAL and the rest null. The result
 * is a new object, so changing it does not change the table.
 */
export function profileOf(db: Database, customerId: number): Profile {
  const {
    stage = 'POTENTIAL',
    industry = null,
    source = null,
    website = null,
  } = db(profiles).find(customerId) ?? {}
  return { stage, industry, source, website }
}

/**
 * Merges the given values over the current profile, then updates or creates the row. For a
 * customer without a row, setting only the stage to DEAL stores DEAL with null for the other
 * three.
 */
export function setProfile(db: Database, id: number, values: Partial<Profile>): void {
  const profile = { ...profileOf(db, id), ...values }
  if (db(profiles).find(id)) db(profiles).update(id, profile)
  else db(profiles).insert({ id, ...profile })
}

/** The service desk adds the open tickets. */
export const customerSummaryAsked = defineSignal<{ customerId: number; summary: CrmCustomerSummary }>()
