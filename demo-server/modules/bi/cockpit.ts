/*
 * Gathers the figures of the management overview into one answer. Sales, purchases and trends are
 * summed from the warehouse facts that the sync left behind, while balances, orders, projects,
 * staff and tickets are read from the live tables. A single route returns it all, along with the
 * time of the last sync, so that a reader can tell how old the first group is. The code only
 * reads, and the month filter and the key figures are exported for use elsewhere.
 */
import type { CockpitData, NamedAmount } from '../../../src/api/bi/cockpit.ts'
import { bills, isOverdue, openAmount } from '../../books/bills.ts'
import { addMonths, day, monthDay, period, periodOf } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { isOpen } from '../crm/opportunityBook.ts'
import { opportunities } from '../crm/tables.ts'
import { isOverdue as isLateTicket, isUnresolved, tickets } from '../crm/ticketBook.ts'
import { groupRows } from '../fin/stockAge.ts'
import { activeEmployees } from '../hr/staff.ts'
import { isInProgress, isLate, workOrders } from '../mes/workOrderBook.ts'
import { projects, showProject } from '../pm/projectBook.ts'
import { isUnderWay, orders } from '../scm/orderBook.ts'
import { lastSync, latestSnapshot, total, warehouse, type Fact } from './facts.ts'
import { percentOf } from './tradeLines.ts'

/**
 * Both ends are included, and the end is today unless given. Dates compare as text, which works
 * because they are year-first.
 */
const between = (facts: readonly Fact[], begin: string, end = day()) =>
  facts.filter(({ date }) => date >= begin && date <= end)
const yearStart = () => `${day().slice(0, 4)}-01-01`

/**
 * The month must be in the numeric form that periodOf returns, as period() gives it for the trend.
 */
export const inMonth = (facts: readonly Fact[], month: number) =>
  facts.filter(({ date }) => periodOf(date) === month)

/** Changes compare with the same days of the earlier month or year, when the company sold throughout them. */
function salesFigures(db: Database) {
  const { sales, purchase } = db(warehouse)
  // Both run up to today, so they are figures to date and not those of a full month or year.
  const [month, year] = [between(sales, monthDay(0, 1)), between(sales, yearStart())]
  // Moves both ends back by the same number of months. On 2024-05-10, the month is compared with
  // 2024-04-01 to 2024-04-10, or with the same days of May 2023 when monthsBack is 12.
  function change(facts: Fact[], begin: string, monthsBack: number) {
    const beginBefore = addMonths(begin, -monthsBack)
    // There must be a sale before the earlier span begins; otherwise the company may have started
    // partway through it and growth would look too large. Null means no comparison, which differs
    // from a change of 0.
    if (!sales.some(({ date }) => date < beginBefore)) return null
    const before = total(between(sales, beginBefore, addMonths(day(), -monthsBack)), 'amount')
    // The base is made positive so that the sign still tells the direction when returns made the
    // earlier total negative: from -50 to 50 is 100 over 50, a rise.
    return percentOf(total(facts, 'amount') - before, Math.abs(before))
  }
  // Divides the sums instead of averaging single margins. Profits of 10 on 100 and 270 on 900 make
  // 280 on 1000, or 28%, where the mean of 10% and 30% would give 20%.
  const margin = (facts: Fact[]) => percentOf(total(facts, 'profit'), total(facts, 'amount'))
  return {
    monthSales: total(month, 'amount'),
    monthSalesMom: change(month, monthDay(0, 1), 1),
    monthSalesYoy: change(month, monthDay(0, 1), 12),
    monthProfit: total(month, 'profit'),
    monthMargin: margin(month),
    yearSales: total(year, 'amount'),
    yearSalesYoy: change(year, yearStart(), 12),
    yearMargin: margin(year),
    monthPurchase: total(between(purchase, monthDay(0, 1)), 'amount'),
  }
}

function otherFigures(db: Database) {
  // Returns bills of one kind, settled ones included; openAmount decides what each still adds to a
  // balance.
  const owed = (wanted: string) => db(bills).rows.filter(({ kind }) => kind === wanted)
  const running = db(workOrders).rows.filter(isInProgress)
  const active = db(projects).rows.filter(({ status }) => status === 'ACTIVE')
  // Counts what is still to be delivered, line by line, converted at the order's own exchange
  // rate. A line of 1000 with 400 done at a rate of 7 adds 4200. Rounding waits until all orders
  // are summed, so small remainders don't pile up.
  const unshipped = sumOf(db(orders.sales).rows.filter(isUnderWay), ({ items, exchangeRate }) =>
    sumOf(items, (line) => (line.amount - line.doneAmount) * exchangeRate),
  )
  // Late work orders are counted among those in progress, so that number can't exceed
  // openWorkOrders. Project progress is a plain average in which a project without progress counts
  // as 0; with no active project it is null, which avoids dividing by zero.
  return {
    arBalance: sumOf(owed('AR'), openAmount),
    arOverdue: sumOf(
      owed('AR').filter((bill) => isOverdue(bill)),
      openAmount,
    ),
    apBalance: sumOf(owed('AP'), openAmount),
    openSalesAmount: round2(unshipped),
    openWorkOrders: running.length,
    lateWorkOrders: running.filter(isLate).length,
    activeProjects: active.length,
    projectProgress: active.length
      ? round2(sumOf(active, (project) => showProject(db, project).progress ?? 0) / active.length)
      : null,
    headcount: activeEmployees(db).length,
    pipeline: sumOf(db(opportunities).rows.filter(isOpen), ({ amount }) => amount ?? 0),
    openTickets: db(tickets).rows.filter(isUnresolved).length,
    overdueTickets: db(tickets).rows.filter(isLateTicket).length,
  }
}

/** What is sold and bought is as old as the last sync, like the trends; the rest is live. */
export const keyFigures = (db: Database) => ({ ...salesFigures(db), ...otherFigures(db) })

/**
 * Groups by the id in dims and takes the name from the first fact of each group, so two customers
 * with the same name stay apart. The facts must carry names for this dimension.
 */
const topFive = (facts: Fact[], dim: string): NamedAmount[] =>
  [...groupRows(facts, ({ dims }) => dims[dim]).values()]
    .map((own) => ({ name: own[0]!.names![dim]!, amount: total(own, 'amount') }))
    .toSorted((a, b) => b.amount - a.amount)
    .slice(0, 5)

function cockpit(db: Database): CockpitData {
  const { sales, purchase, finance, inventory } = db(warehouse)
  // The two top-five lists cover the year to date, whereas the trend below goes back over twelve
  // months.
  const year = between(sales, yearStart())
  // The trend's offsets run from -11 to 0, so the present month comes last. Stock is taken from
  // the latest snapshot alone, since adding up several would count the same goods repeatedly. Each
  // category shows the date of its first fact, which is the same for all facts of one snapshot.
  return {
    lastSync: lastSync(db),
    kpi: keyFigures(db),
    trend: Array.from({ length: 12 }, (_, index) => period(index - 11)).map((month) => {
      // Picks the month's facts anew for each field, so every figure of a trend point covers the
      // same month.
      const sum = (facts: readonly Fact[], field: string) => total(inMonth(facts, month), field)
      return {
        period: month,
        sales: sum(sales, 'amount'),
        profit: sum(sales, 'profit'),
        purchase: sum(purchase, 'amount'),
        revenue: sum(finance, 'revenue'),
        expense: sum(finance, 'expense'),
        netProfit: sum(finance, 'netProfit'),
      }
    }),
    topCustomers: topFive(year, 'partner'),
    topMaterials: topFive(year, 'material'),
    inventory: [...groupRows(latestSnapshot(inventory), ({ dims }) => dims.category as string | null)].map(
      ([category, own]) => ({
        category,
        amount: total(own, 'amount'),
        snapDate: own[0]!.date,
      }),
    ),
  }
}

/**
 * Uses the same module name and menu path as the self-service analysis, and adds its page under
 * that path with an id of its own.
 */
export default defineModule({
  name: 'bi',
  menus: {
    '/bi': [
      {
        id: 11001,
        name: ['经营概览', 'Business Overview'],
        path: 'cockpit',
        component: 'bi/cockpit/index',
        icon: 'DashboardOutlined',
        perms: 'bi:cockpit:list',
        roles: ['gm'],
      },
    ],
  },
  routes({ db, get }) {
    get<CockpitData>('/bi/cockpit', () => cockpit(db), { perm: 'bi:cockpit:list' })
  },
})
