import { expect, it } from 'vitest'
import type { CockpitData } from '../../../src/api/bi/cockpit.ts'
import type {
  JxcAssetsResult,
  JxcBusinessResult,
  JxcDetailExport,
  JxcReportResult,
} from '../../../src/api/bi/jxc.ts'
import type { PivotResult } from '../../../src/api/bi/olap.ts'
import type { SalesScreenData } from '../../../src/api/bi/screen.ts'
import type { PageResult } from '../../../src/api/client.ts'
import type { CrmOverview, CrmTrendRow } from '../../../src/api/crm/analysis.ts'
import type { OrderRow } from '../../../src/api/scm/order.ts'
import { roles } from '../../access.ts'
import { stockValues } from '../../books/stockTables.ts'
import { day, monthDay } from '../../clock.ts'
import type { DashboardTodo } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { startServer } from '../../testing.ts'
import { isApproved } from '../scm/orderBook.ts'
import { tradeDocs } from '../scm/tradeBook.ts'

it('agrees with the documents and with itself, to the cent', async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  const range = `begin=${monthDay(-11, 1)}&end=${day()}`
  const signs: Record<string, number> = { salesOut: 1, salesReturn: -1 }
  const net = sumOf(
    server.db(tradeDocs).rows.filter(({ bizDate }) => bizDate >= monthDay(-11, 1)),
    ({ kind, totalAmount, taxAmount }) => (signs[kind] ?? 0) * (totalAmount - taxAmount),
  )

  for (const dim of ['BRAND', 'SALESMAN', 'MONTH']) {
    const { rows, total } = (await call<JxcReportResult>(`GET /bi/jxc/sales?${range}&groupBy=${dim}`)).data
    expect([total.netAmount, sumOf(rows, ({ netAmount }) => netAmount)]).toEqual([net, net])
    const { groupKey, netAmount, profit } = rows.at(-1)!
    const lines = (
      await call<JxcDetailExport>(
        `GET /bi/jxc/sales/export?${range}&dim=${dim}${groupKey ? `&key=${groupKey}` : ''}`,
      )
    ).data.rows
    expect([sumOf(lines, ({ amount }) => amount), sumOf(lines, (line) => line.profit!)]).toEqual([
      netAmount,
      profit,
    ])
  }

  await call('POST /bi/etl/run')
  const { total, rowTotals, cells } = (
    await call<PivotResult>('POST /bi/olap/pivot', {
      cube: 'SALES',
      row: 'partner',
      col: 'quarter',
      range: 'LAST_12M',
    })
  ).data
  expect([
    total!.amount,
    sumOf(rowTotals, ({ amount }) => Number(amount)),
    sumOf(cells!, ({ amount }) => Number(amount)),
  ]).toEqual([net, net, net])
  expect(total!.margin).toBeCloseTo((100 * Number(total!.profit)) / net, 1)

  const { kpi, inventory } = (await call<CockpitData>('GET /bi/cockpit')).data
  const assets = (await call<JxcAssetsResult>(`GET /bi/jxc/assets?asOf=${day()}`)).data
  const worth = sumOf(server.db(stockValues).rows, ({ amount }) => amount)
  expect(assets.inventoryAmount).toBeCloseTo(worth, 2)
  expect(sumOf(inventory, ({ amount }) => amount)).toBeCloseTo(worth, 2)
  expect(assets.balances).toMatchObject({ arBalance: kpi.arBalance, apBalance: kpi.apBalance })

  await signIn('sales')
  const scoped = (await call<JxcBusinessResult>(`GET /bi/jxc/business?${range}`)).data
  expect(scoped.cash).toBeNull()
  expect(scoped.total.netAmount).toBeGreaterThan(0)
  expect(scoped.total.netAmount).toBeLessThan(net)
})

it.each([
  ['2026-01-20', true],
  ['2026-03-20', false],
])('compares with last year only when the company sold throughout it (%s)', async (now, compares) => {
  const { call, signIn } = await startServer({ now })
  await signIn('admin')
  const { kpi, monthly } = (await call<SalesScreenData>('GET /bi/screen/sales')).data
  const { yearSalesYoy } = (await call<CockpitData>('GET /bi/cockpit')).data.kpi
  const shown = [kpi!.lastYearShipped, monthly!.find(({ lastYear }) => lastYear), yearSalesYoy]
  expect(shown.map(Boolean)).toEqual([compares, compares, compares])
})

it("lets nobody change another's report or read a private one", async () => {
  const { call, signIn } = await startServer()
  const report = { name: '我的', shared: 0, remark: null, config: { cube: 'SALES', row: 'year' } }
  await signIn('admin')
  const { data: id } = await call<number>('POST /bi/report', report)
  await signIn('accountant')
  const answers = [
    await call(`GET /bi/report/${id}`),
    await call('PUT /bi/report/1', report),
    await call('DELETE /bi/board/1'),
  ]
  expect(answers.map(({ code }) => code)).toEqual([404, 403, 403])
})

it("cubes hold what their user's lists do", async () => {
  const { server, call, signIn } = await startServer()
  await signIn('admin')
  for (const role of server.db(roles).rows) Object.assign(role, { dataScope: 2, deptIds: [3] })
  const read = async <T>(path: string) => (await call<T>(`GET ${path}`)).data
  const totalOf = async (cube: string, measure: string) => {
    const query = { cube, row: 'year', range: 'ALL' }
    return (await call<PivotResult>('POST /bi/olap/pivot', query)).data.total![measure]
  }
  const sales = `/bi/jxc/sales?begin=${monthDay(-36, 1)}&end=${day()}&groupBy=MONTH`
  expect(await totalOf('SALES', 'amount')).toBe((await read<JxcReportResult>(sales)).total.netAmount)
  for (const [cube, measure, list] of [
    ['CRM', 'leads', '/crm/lead'],
    ['CRM', 'opportunities', '/crm/opportunity'],
    ['CRM', 'followups', '/crm/followup'],
    ['HR', 'headcount', '/hr/employee'],
  ] as const)
    expect(await totalOf(cube, measure), list).toBe((await read<PageResult<object>>(list)).total)
})

it('tells a salesperson what their own lists hold, whoever counts it', async () => {
  const { call, request, signIn } = await startServer()
  await signIn('sales')
  const read = async <T>(path: string) => (await call<T>(`GET ${path}`)).data
  const { openOpps, wonTotal } = await read<CrmOverview>('/crm/analysis/overview')
  const todos = await read<DashboardTodo[]>('/dashboard/todos')
  const { data: chat } = await call<{ id: number }>('POST /ai/chat/conversations', {})
  const { body } = await request(`POST /ai/chat/conversations/${chat.id}/send`, { content: '销售' })
  const told = JSON.parse(/^event: data\ndata: (.*)$/m.exec(body)![1]!) as { data: { orderCount: number }[] }

  const figures: [figure: number, list: string][] = [
    [openOpps, '/crm/opportunity?status=OPEN'],
    [wonTotal, '/crm/opportunity?status=WON'],
    [todos.find(({ link }) => link.startsWith('/scm/sales?'))?.count ?? 0, '/scm/sales/order?status=DRAFT'],
  ]
  for (const [figure, list] of figures)
    expect(figure, list).toBe((await read<PageResult<object>>(list)).total)

  const recent = `/scm/sales/order?beginDate=${day(-29)}&endDate=${day()}&size=100`
  const placed = (await read<PageResult<OrderRow>>(recent)).records.filter(isApproved)
  expect(sumOf(told.data, ({ orderCount }) => orderCount)).toBe(placed.length)

  const trend = await read<CrmTrendRow[]>('/crm/analysis/trend')
  const report = await read<JxcReportResult>(
    `/bi/jxc/sales?begin=${monthDay(-11, 1)}&end=${day()}&groupBy=MONTH`,
  )
  expect(sumOf(trend, ({ sales }) => sales)).toBe(report.total.netAmount)
})
