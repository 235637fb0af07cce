import type {
  GrossMargin,
  GrossMarginGroupRow,
  GrossMarginLine,
  GrossMarginReport,
  InventoryAnalysis,
  StockAgeAnalysis,
} from '../../../src/api/fin/analysis.ts'
import { accountFor } from '../../books/accounts.ts'
import { changesValue, isOwned, movements } from '../../books/stockTables.ts'
import { balanceOf } from '../../books/vouchers.ts'
import { periodOf } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { isFound } from '../../search.ts'
import { byCode, type Database } from '../../state.ts'
import { tradeLines } from '../bi/tradeLines.ts'
import { materials } from '../wms/catalogue.ts'
import { reportsGroup } from './menuGroups.ts'
import { readPeriod } from './reports.ts'
import { groupRows, stockAge } from './stockAge.ts'

const MOST_LINES = 2000

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      reportsGroup({
        id: 7013,
        name: ['财务分析', 'Finance Analysis'],
        path: 'analysis',
        component: 'fin/analysis/index',
        icon: 'LineChartOutlined',
        perms: 'fin:analysis:list',
        roles: ['accountant', 'gm'],
      }),
    ],
  },

  routes({ db, get }) {
    const reading = { perm: 'fin:analysis:list' }

    get<GrossMarginReport<GrossMarginGroupRow>>(
      '/fin/analysis/gross-margin',
      ({ query }) => {
        const lines = soldLines(db, query)
        return { rows: grouped(lines, query.groupBy), total: totalOf(lines), truncated: false }
      },
      reading,
    )
    get<GrossMarginReport<GrossMarginLine>>(
      '/fin/analysis/gross-margin/detail',
      ({ query }) => {
        const lines = soldLines(db, query).filter(({ docNo, materialCode, materialName }) =>
          isFound(query.keyword, docNo, materialCode, materialName),
        )
        const rows = lines.toReversed().slice(0, MOST_LINES)
        return { rows, total: totalOf(lines), truncated: rows.length < lines.length }
      },
      reading,
    )
    get<InventoryAnalysis>(
      '/fin/analysis/inventory',
      ({ query }) => inventory(db, readPeriod(query.period)),
      reading,
    )
    get<StockAgeAnalysis>('/fin/analysis/stock-age', stockAge, reading)
  },
})

type SoldLine = GrossMarginLine & { materialId: number; customerId: number }

function marginOf(revenue: number, cost: number): GrossMargin {
  const profit = round2(revenue - cost)
  return { revenue, cost, profit, margin: revenue ? round2((profit / revenue) * 100) : null }
}

const totalOf = (lines: SoldLine[]) =>
  marginOf(
    sumOf(lines, ({ revenue }) => revenue),
    sumOf(lines, ({ cost }) => cost),
  )

/** As all sales figures count them; what came without a cost is valued at the reference cost. */
const soldLines = (db: Database, { begin = '', end = '9', customerId }: Call['query']): SoldLine[] =>
  tradeLines(db, 'sales')
    .filter(
      ({ bizDate, partnerId }) =>
        bizDate >= begin && bizDate <= end && (!customerId || partnerId === Number(customerId)),
    )
    .map(({ partnerId, partnerName, amount, cost, ...line }) => ({
      ...line,
      customerId: partnerId,
      customerName: partnerName,
      costed: Number(cost !== 0),
      ...marginOf(amount, cost || round2(line.qty * (db(materials).get(line.materialId).refCost ?? 0))),
    }))

function grouped(lines: SoldLine[], groupBy?: string): GrossMarginGroupRow[] {
  const groupOf = (line: SoldLine): [key: number, name: string] => {
    if (groupBy === 'MONTH') return [periodOf(line.bizDate), line.bizDate.slice(0, 7)]
    if (groupBy === 'CUSTOMER') return [line.customerId, line.customerName]
    return [line.materialId, `${line.materialCode} ${line.materialName}`]
  }
  return [...groupRows(lines, (line) => groupOf(line)[0])]
    .map(([groupKey, own]) => ({
      groupKey,
      groupName: groupOf(own[0]!)[1],
      qty: sumOf(own, ({ qty }) => qty),
      missingCost: own.filter(({ costed }) => !costed).length,
      ...totalOf(own),
    }))
    .toSorted((a, b) => (groupBy === 'MONTH' ? a.groupKey - b.groupKey : b.profit - a.profit))
}

function inventory(db: Database, period: number): InventoryAnalysis {
  const moved = db(movements).rows.filter(({ bizDate }) => periodOf(bizDate) <= period)
  const stocked = [...groupRows(moved, ({ materialId }) => materialId)].map(([materialId, own]) => {
    const { code, name, category } = db(materials).get(materialId)
    const valued = own.filter((movement) => changesValue(db, movement))
    // What has left one warehouse and not reached the other is still the company's.
    const inTransit = sumOf(own, ({ bizType, qty }) => (bizType === 'TRANSFER' ? -qty : 0))
    return {
      materialId,
      code,
      name,
      account: accountFor(db, 'INVENTORY', category),
      amount: sumOf(valued, ({ costAmount }) => costAmount),
      costQty: sumOf(valued, ({ qty }) => qty),
      stockQty: round4(
        inTransit + sumOf(own, ({ warehouseId, qty }) => (isOwned(db, warehouseId) ? qty : 0)),
      ),
    }
  })
  const kept = groupRows(stocked, ({ account }) => account)
  const accounts = [...new Set([...kept.keys(), accountFor(db, 'OUTSOURCE')])].map((account) => {
    const { code, name } = account
    const [glBalance, own] = [balanceOf(db, code, period), kept.get(account)]
    const costAmount = own ? sumOf(own, ({ amount }) => amount) : null
    return {
      code,
      name,
      glBalance,
      costAmount,
      diff: costAmount === null ? null : round2(glBalance - costAmount),
    }
  })
  return {
    period,
    accounts: accounts.toSorted(byCode),
    qtyDiffs: stocked
      .filter(({ costQty, stockQty }) => costQty !== stockQty)
      .map(({ account: _account, amount: _amount, ...row }) => row),
  }
}
