/*
 * Computes the CRM reports afresh from the stored rows on each request; nothing is cached or
 * written. Overview, trend, funnel, sources and ticket figures are plain functions of a database,
 * which the route first passes through seenBy. The owner and industry reports take the caller
 * instead, because they choose by user which people or customers to include. The small helpers at
 * the top fix how missing amounts, empty groups and rounding are treated, so that the reports
 * agree with each other.
 */
import type {
  CrmFunnelRow,
  CrmIndustryRow,
  CrmOverview,
  CrmOwnerRow,
  CrmSourceRow,
  CrmTicketStatsRow,
  CrmTrendRow,
} from '../../../src/api/crm/analysis.ts'
import { userName, type Actor } from '../../access.ts'
import { day, period, periodOf } from '../../clock.ts'
import { coversUser, seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { customers } from '../scm/partners.ts'
import { serviceGroup } from './menuGroups.ts'
import { isOpen } from './opportunityBook.ts'
import { customersFor, rfmOf, salesOfYear } from './rfm.ts'
import { followups, leads, opportunities, profileOf, type StoredOpportunity } from './tables.ts'
import { isOverdue, isUnresolved, minutesOf, tickets, type StoredTicket } from './ticketBook.ts'

/**
 * The order matters: funnel compares positions in this list. LOST is left out, as it can be
 * entered from any point on the way.
 */
const WAY_TO_WIN = ['INITIAL', 'NEEDS', 'PROPOSAL', 'NEGOTIATION', 'WON'] as const

/**
 * A missing time belongs to no month.
 */
const isIn = (month: number, time?: string | null) => Boolean(time) && periodOf(time!) === month
const isWon = ({ stage }: StoredOpportunity) => stage === 'WON'
const total = (rows: { amount?: number | null }[]) => sumOf(rows, ({ amount }) => amount ?? 0)
/**
 * Null, not 0, when there is nothing to divide by, so that "no data" differs from "none". 1 of 3
 * gives 33.33.
 */
const percent = (part: number, whole: number) => (whole ? round2((part * 100) / whole) : null)
const average = (values: number[]) => (values.length ? round2(sumOf(values, Number) / values.length) : null)
/**
 * Tickets without a rating are dropped rather than counted as 0, which would pull the average
 * down.
 */
const satisfactionOf = (rows: StoredTicket[]) =>
  average(rows.flatMap(({ satisfaction }) => satisfaction ?? []))
const distinct = <T>(values: T[]) => [...new Set(values)]

function overview(db: Database): CrmOverview {
  const [clients, deals, cases] = [db(customers).rows, db(opportunities).rows, db(tickets).rows]
  const [open, won] = [deals.filter(isOpen), deals.filter(isWon)]
  // Just the wins closed this month. `won` itself covers all time and feeds the win rate.
  const wonNow = won.filter(({ closeDate }) => isIn(period(), closeDate))
  // One stage per customer, with POTENTIAL for those whose profile has none, so the counts add up
  // to the number of customers.
  const stages = clients.map(({ id }) => profileOf(db, id).stage ?? 'POTENTIAL')
  // The win rate looks at closed deals alone: of 10 deals with 4 open and 3 won it is 3 / 6 = 50.
  // Lost is what remains, here 3. The weighted pipeline takes each open amount by its probability,
  // so 1000 at 30 adds 300.
  return {
    newCustomers: clients.filter(({ createTime }) => isIn(period(), createTime)).length,
    ownedCustomers: clients.filter(({ ownerId }) => ownerId).length,
    poolCustomers: clients.filter(({ ownerId }) => !ownerId).length,
    newLeads: db(leads).rows.filter(({ createTime }) => isIn(period(), createTime)).length,
    convertedLeads: db(leads).rows.filter(({ convertTime }) => isIn(period(), convertTime)).length,
    pipeline: total(open),
    openOpps: open.length,
    weightedPipeline: round2(
      sumOf(open, ({ amount, probability }) => ((amount ?? 0) * (probability ?? 0)) / 100),
    ),
    wonAmount: total(wonNow),
    wonCount: wonNow.length,
    winRate: percent(won.length, deals.length - open.length),
    wonTotal: won.length,
    lostTotal: deals.length - open.length - won.length,
    openTickets: cases.filter(isUnresolved).length,
    overdueTickets: cases.filter(isOverdue).length,
    satisfaction: satisfactionOf(cases),
    customerStages: distinct(stages).map((stage) => ({
      stage,
      count: stages.filter((each) => each === stage).length,
    })),
  }
}

function trend(db: Database): CrmTrendRow[] {
  const [sales, won] = [salesOfYear(db), db(opportunities).rows.filter(isWon)]
  // Index 0 is eleven months ago and index 11 the current month, so the rows run from old to new,
  // and months without sales stay in with 0.
  return Array.from({ length: 12 }, (_, index) => period(index - 11)).map((month) => ({
    period: month,
    sales: total(sales.filter(({ bizDate }) => isIn(month, bizDate))),
    wonAmount: total(won.filter(({ closeDate }) => isIn(month, closeDate))),
  }))
}

/** A stage that was skipped counts as reached. */
function funnel(db: Database): CrmFunnelRow[] {
  const deals = db(opportunities).rows
  // The furthest stage comes from the deal's history, not its present stage, so a lost deal still
  // counts for the way it went. A deal that moved from INITIAL to PROPOSAL and was then lost gets
  // 2; one without any of these stages in its history gets -1.
  const furthest = deals.map(({ stages }) =>
    WAY_TO_WIN.findLastIndex((stage) => stages.some(({ toStage }) => toStage === stage)),
  )
  // Reaching a position includes all those before it: the deal with 2 counts for INITIAL, NEEDS
  // and PROPOSAL.
  const reached = WAY_TO_WIN.map((_, index) => furthest.filter((each) => each >= index).length)
  // Conversion compares a stage with the next: 10 reached and then 4 gives 40. WON and LOST have
  // no next entry in `reached` and show null. LOST has no entry of its own either, so it falls
  // back to the deals that are there now.
  return [...WAY_TO_WIN, 'LOST' as const].map((stage, index) => {
    const here = deals.filter((deal) => deal.stage === stage)
    const next = reached[index + 1]
    return {
      stage,
      count: here.length,
      amount: total(here),
      reached: reached[index] ?? here.length,
      conversion: next === undefined ? null : percent(next, reached[index]!),
    }
  })
}

function sources(db: Database): CrmSourceRow[] {
  // Null and the empty string both fall under OTHER; `??` would keep the empty string as a group
  // of its own.
  const sourceOf = ({ source }: { source?: string | null }) => source || 'OTHER'
  // Built from leads and opportunities together, so a source that has deals but no leads still
  // gets a row.
  return distinct([...db(leads).rows, ...db(opportunities).rows].map(sourceOf))
    .map((source) => {
      const brought = db(leads).rows.filter((lead) => sourceOf(lead) === source)
      const deals = db(opportunities).rows.filter((deal) => sourceOf(deal) === source)
      return {
        source,
        leads: brought.length,
        converted: brought.filter(({ status }) => status === 'CONVERTED').length,
        opps: deals.length,
        wonAmount: total(deals.filter(isWon)),
      }
    })
    .toSorted((a, b) => b.leads - a.leads)
}

function owners(by: Actor): CrmOwnerRow[] {
  const { db } = by
  // Anybody who owns a customer or an opportunity appears once; flatMap drops rows without an
  // owner.
  return distinct([...db(customers).rows, ...db(opportunities).rows].flatMap(({ ownerId }) => ownerId ?? []))
    .filter((userId) => coversUser(by, userId))
    .map((userId) => {
      const deals = db(opportunities).rows.filter(({ ownerId }) => ownerId === userId)
      // Wins count for the current calendar year, by the first four characters of the date. The
      // pipeline has no time limit, and follow-ups cover the current month.
      const won = deals.filter((deal) => isWon(deal) && deal.closeDate?.startsWith(day().slice(0, 4)))
      // Chosen by who wrote them, whoever owns the customer.
      const written = db(followups).rows.filter(({ createBy }) => createBy === userId)
      return {
        userId,
        name: userName(db, userId),
        customers: db(customers).rows.filter(({ ownerId }) => ownerId === userId).length,
        openOpps: deals.filter(isOpen).length,
        pipeline: total(deals.filter(isOpen)),
        wonCount: won.length,
        wonAmount: total(won),
        followups: written.filter(({ followTime }) => isIn(period(), followTime)).length,
      }
    })
    .toSorted((a, b) => b.wonAmount - a.wonAmount || b.pipeline - a.pipeline)
}

function industries(by: Actor): CrmIndustryRow[] {
  const { db } = by
  const clients = customersFor(by)
  // The year's sales are cut down to the customers that this caller gets from customersFor, so the
  // totals may differ between users.
  const sales = salesOfYear(db)
    .filter(({ partnerId }) => clients.some(({ id }) => id === partnerId))
    .map((sale) => ({ ...sale, industry: profileOf(db, sale.partnerId).industry || 'UNKNOWN' }))
  return distinct(sales.map(({ industry }) => industry))
    .map((industry) => {
      // One customer may have several sales, hence the distinct partner ids for the customer
      // count.
      const own = sales.filter((sale) => sale.industry === industry)
      return {
        industry,
        sales: total(own),
        customers: distinct(own.map(({ partnerId }) => partnerId)).length,
      }
    })
    .toSorted((a, b) => b.sales - a.sales)
}

function ticketStats(db: Database): CrmTicketStatsRow[] {
  return distinct(db(tickets).rows.map(({ type }) => type)).map((type) => {
    const own = db(tickets).rows.filter((ticket) => ticket.type === type)
    const resolved = own.filter(({ resolvedTime }) => resolvedTime)
    // Average time and punctuality rest on resolved tickets alone, while `count` and
    // `satisfaction` cover the whole type. `onTime` is a number to be read against `resolved`, and
    // a ticket resolved exactly at its due time is on time.
    return {
      type,
      count: own.length,
      open: own.filter(isUnresolved).length,
      avgMinutes: average(
        resolved.map((ticket) => minutesOf(ticket.resolvedTime!) - minutesOf(ticket.createTime)),
      ),
      onTime: resolved.filter(({ resolvedTime, dueTime }) => resolvedTime! <= dueTime).length,
      resolved: resolved.length,
      satisfaction: satisfactionOf(own),
    }
  })
}

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [
      serviceGroup({
        id: 9022,
        name: ['客户转化与服务', 'Customer Conversion & Service'],
        path: 'analysis',
        component: 'crm/analysis/index',
        icon: 'PieChartOutlined',
        perms: 'crm:analysis:list',
        roles: ['sales', 'gm'],
      }),
    ],
  },
  routes({ get }) {
    const reading = { perm: 'crm:analysis:list' }
    // The keys become the last part of the path, so renaming one changes its address.
    const sums = { overview, trend, funnel, sources, tickets: ticketStats }
    for (const [name, report] of Object.entries(sums)) {
      // These reports never see the caller, so the scope has to be applied here, before they run.
      get(`/crm/analysis/${name}`, (call) => report(seenBy(call)), reading)
    }
    get('/crm/analysis/rfm', rfmOf, reading)
    get('/crm/analysis/owners', owners, reading)
    get('/crm/analysis/industries', industries, reading)
  },
})
