// Purchases, sales and stock, summed from the documents as they stand.
import type {
  JxcAssetsResult,
  JxcBusinessResult,
  JxcDetailExport,
  JxcDetailLine,
  JxcGoodsRow,
  JxcReport,
  JxcReportResult,
  JxcRfmResult,
} from '../../../src/api/bi/jxc.ts'
import type { PageResult } from '../../../src/api/client.ts'
import type { Text } from '../../answers.ts'
import { addMonths, day, periodOf } from '../../clock.ts'
import { seesAllData } from '../../dataScope.ts'
import { defineModule, type Call, type DashboardFigure, type PageMenu } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { toPage } from '../../resource.ts'
import { cashMoves, receivedAndPaid } from '../fin/cashMoves.ts'
import { goods, rfm } from './goods.ts'
import { assetsOn } from './position.ts'
import { figuresOf } from './tradeLines.ts'
import { askedLines, groupLines, rangeOf, visibleLines } from './tradeQueries.ts'

/**
 * Caps on what one answer carries: groups in a report, and lines in an export. A result that was
 * cut says so in its truncated flag.
 */
const MOST_GROUPS = 2000
const MOST_EXPORTED = 20_000

/**
 * Sums up the sales the user asked for by month, salesman and customer, and sets the cash that
 * moved in the same period beside them. The month list is built first so that a month without
 * sales or cash still appears in the trend.
 */
function business(call: Call): JxcBusinessResult {
  const [begin, end] = rangeOf(call)
  const lines = askedLines(call, 'sales')
  const months: number[] = []
  // Steps from the first of the month, whatever day the period begins on. From 15 January to 10
  // March this gives three months; stepping from the 15th would pass the end before reaching
  // March. The limit of 240 keeps a very long range to twenty years of months.
  for (
    let first = `${begin.slice(0, 7)}-01`;
    first <= end && months.length < 240;
    first = addMonths(first, 1)
  )
    months.push(periodOf(first))

  const customers = groupLines(lines, 'CUSTOMER')
  const leading = customers.slice(0, 10)
  // Sales to customers beyond the first ten are gathered into one row with a null key, so the
  // customer rows still cover the same lines as the total.
  const others = lines.filter(({ partnerId }) => !leading.some(({ groupKey }) => groupKey === partnerId))
  // The cash moves are read from the whole database, not narrowed to what the user may see. That
  // is why the result holds null for cash unless seesAllData allows it.
  const moves = cashMoves(call.db).filter(({ date }) => date >= begin && date <= end)
  const cashIn = (period: number) => {
    const { receipt, payment } = receivedAndPaid(moves.filter(({ date }) => periodOf(date) === period))
    return { period, receipt, payment, net: round2(receipt - payment) }
  }
  return {
    total: figuresOf(lines),
    trend: months.map((groupKey) => ({
      groupKey,
      ...figuresOf(lines.filter(({ bizDate }) => periodOf(bizDate) === groupKey)),
    })),
    cash: seesAllData(call) ? months.map(cashIn) : null,
    salesmen: groupLines(lines, 'SALESMAN'),
    customers: others.length ? [...leading, { groupKey: null, ...figuresOf(others) }] : leading,
    customerCount: customers.length,
  }
}

/** This month's and those of the last one up to the same day, with tax, as the report shows them to the same user. */
function turnover(call: Call, key: JxcReport, label: string): DashboardFigure[] {
  // An empty list rather than a zero figure: the dashboard spreads the result, so a user without
  // the permission gets no tile.
  if (!call.can(`bi:jxc:${key}`)) return []
  const lines = visibleLines(call, key)
  // Takes the lines from the start of end's month up to end itself. On the 15th of May, value
  // covers 1 to 15 May and previous covers 1 to 15 April, which keeps the two comparable.
  const sumUpTo = (end: string) =>
    sumOf(
      lines.filter(({ bizDate }) => periodOf(bizDate) === periodOf(end) && bizDate <= end),
      ({ taxedAmount }) => taxedAmount,
    )
  const [value, previous] = [sumUpTo(day()), sumUpTo(addMonths(day(), -1))]
  return [{ key, label, value, previous, kind: 'MONEY', link: `/jxc/${key}` }]
}

/**
 * The path also yields the component and the permission, so it must match the permission its
 * routes ask for below. The gm role is given each page, with the named roles added.
 */
const page = (id: number, path: string, name: Text, icon: string, ...roles: string[]): PageMenu => ({
  id,
  name,
  path,
  icon,
  component: `jxc/${path}/index`,
  perms: `bi:jxc:${path}`,
  roles: ['gm', ...roles],
})

export default defineModule({
  name: 'jxc',
  menus: {
    '/jxc': [
      page(13001, 'business', ['经营状况', 'Trading Overview'], 'FundOutlined', 'sales'),
      page(13002, 'sales', ['销售报表', 'Sales Report'], 'RiseOutlined', 'sales'),
      page(13003, 'purchase', ['进货报表', 'Purchase Report'], 'ShoppingCartOutlined', 'purchaser'),
      page(13004, 'goods', ['商品分析', 'Product Analysis'], 'ProductOutlined', 'sales'),
      page(13005, 'rfm', ['客户购买分析', 'Customer Purchase Analysis'], 'TeamOutlined', 'sales'),
      page(13006, 'assets', ['资产状况', 'Asset Position'], 'BankOutlined', 'accountant'),
    ],
  },

  dashboard: (call) => ({
    figures: [
      ...turnover(call, 'sales', call.say('本月销售额（含税）', 'Sales this month (gross)')),
      ...turnover(call, 'purchase', call.say('本月采购额（含税）', 'Purchases this month (gross)')),
    ],
  }),

  routes({ get }) {
    for (const report of ['sales', 'purchase'] as const) {
      const reading = { perm: `bi:jxc:${report}` }
      // The document id settles ties within a day. Without it, documents of the same date would
      // keep whatever order the lines came in, and pages are cut from this order anew on each
      // request.
      const newestFirst = (call: Call) =>
        askedLines(call, report).toSorted((a, b) => b.bizDate.localeCompare(a.bizDate) || b.docId - a.docId)
      get<JxcReportResult>(
        `/bi/jxc/${report}`,
        (call) => {
          const lines = askedLines(call, report)
          const rows = groupLines(lines, call.query.groupBy)
          const truncated = rows.length > MOST_GROUPS
          // When there are too many groups, the ones with the largest net amounts are kept;
          // otherwise the order of groupLines stands. The total is taken from the lines and not
          // from the rows, so it stays complete even when rows are cut.
          return {
            rows: truncated ? rows.toSorted((a, b) => b.netAmount - a.netAmount).slice(0, MOST_GROUPS) : rows,
            total: figuresOf(lines),
            truncated,
          }
        },
        reading,
      )
      get<PageResult<JxcDetailLine>>(
        `/bi/jxc/${report}/detail`,
        (call) => toPage(newestFirst(call), call.query),
        reading,
      )
      get<JxcDetailExport>(
        `/bi/jxc/${report}/export`,
        (call) => {
          // Sorted before it is cut, so an export over the limit loses its oldest lines.
          const lines = newestFirst(call)
          return { rows: lines.slice(0, MOST_EXPORTED), truncated: lines.length > MOST_EXPORTED }
        },
        reading,
      )
    }
    for (const view of ['top', 'slow', 'overstock', 'shortage', 'turnover'] as const) {
      get<PageResult<JxcGoodsRow>>(`/bi/jxc/goods/${view}`, (call) => toPage(goods(call, view), call.query), {
        perm: 'bi:jxc:goods',
      })
    }
    get<JxcBusinessResult>('/bi/jxc/business', business, { perm: 'bi:jxc:business' })
    get<JxcAssetsResult>('/bi/jxc/assets', assetsOn, { perm: 'bi:jxc:assets' })
    get<JxcRfmResult>('/bi/jxc/rfm', rfm, { perm: 'bi:jxc:rfm' })
  },
})
