// What can be analysed, and the pivot over it.
import type { FactSet } from '../../../src/api/bi/etl.ts'
import type { DimValue, OlapCube, PivotEntry, PivotQuery, PivotResult } from '../../../src/api/bi/olap.ts'
import type { CubeDateFilter, MeasureFormat } from '../../../src/enums.ts'
import type { Actor } from '../../access.ts'
import { Refusal, type Text } from '../../answers.ts'
import { day, isDate, monthDay, periodOf } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { round4 } from '../../money.ts'
import { groupRows } from '../fin/stockAge.ts'
import { factsSeenBy, latestSnapshot, total, type Fact } from './facts.ts'
import { percentOf } from './tradeLines.ts'

/**
 * The optional third item names the dictionary that translates the values, for dimensions that
 * hold codes.
 */
type Dimension = [zh: string, en: string, dictType?: string]
/** Without a formula it is the sum of the facts' field of its key. Ratios are worked out anew for every group. */
type Measure = [zh: string, en: string, format: MeasureFormat, formula?: (facts: Fact[]) => number | null]

/**
 * The keys of dims and measures do real work: a dimension's key is looked up in a fact's dims, and
 * a measure's key without a formula is the field to sum. The date filter decides how pivot treats
 * time: PERIOD widens the begin to a whole month, SNAPSHOT avoids adding up several days, and DATE
 * uses the dates as they are.
 */
interface Cube {
  label: Text
  facts: FactSet
  dateFilter: CubeDateFilter
  dims: Record<string, Dimension>
  measures: Record<string, Measure>
}

/**
 * These aren't stored in the facts: valueOf derives them from the date. Another one needs its own
 * branch there, or it would come out as null. Totals by them are sorted by time, not by size.
 */
const TIME: Record<string, Dimension> = {
  period: ['月份', 'Month'],
  quarter: ['季度', 'Quarter'],
  year: ['年度', 'Year'],
}
/**
 * Shared by the cubes whose facts concern materials.
 */
const GOODS: Record<string, Dimension> = {
  material: ['物料', 'Material'],
  category: ['物料分类', 'Category', 'wms_material_category'],
  brand: ['品牌', 'Brand', 'wms_material_brand'],
}
const WAREHOUSE: Dimension = ['仓库', 'Warehouse']
const DEPARTMENT: Dimension = ['部门', 'Department']

/**
 * Builds a formula that divides the sum of one field by the sum of one or more others. For the
 * scrap rate, the scrap is named in the whole as well: 5 scrapped and 95 finished give 5 over 100,
 * not 5 over 95.
 */
const rate =
  (part: string, ...whole: string[]) =>
  (facts: Fact[]) =>
    percentOf(
      total(facts, part),
      whole.reduce((sum, field) => sum + total(facts, field), 0),
    )
/**
 * Weighted by quantity: 10 pieces for 50 and 30 for 270 give 320 / 40 = 8, while the mean of the
 * prices 5 and 9 would be 7. A group whose quantities add up to 0 has no price, hence null.
 */
const AVERAGE_PRICE: Measure = [
  '均价',
  'Avg. price',
  'PRICE',
  (facts) => (total(facts, 'qty') ? round4(total(facts, 'amount') / total(facts, 'qty')) : null),
]
/**
 * A document with three lines counts once. Grouped by material it counts once under each, so such
 * rows can add up to more than the total.
 */
const DOCUMENTS: Measure = [
  '单据数',
  'Documents',
  'COUNT',
  (facts) => new Set(facts.map(({ dims }) => dims.document)).size,
]

/**
 * The keys are stored in saved reports, so renaming one makes cubeOf refuse those reports. The
 * order of measures matters too: the first wanted one with the MONEY format ranks the totals.
 * Headcount has a formula because people don't add up over months: 50 in January and 52 in
 * February are 52, not 102. A formula may also read fields that aren't measures, such as late in
 * the production cube.
 */
const CUBES: Record<string, Cube> = {
  SALES: {
    label: ['销售分析', 'Sales'],
    facts: 'sales',
    dateFilter: 'DATE',
    dims: {
      ...TIME,
      partner: ['客户', 'Customer'],
      region: ['区域', 'Region', 'scm_region'],
      salesman: ['业务员', 'Salesperson'],
      ...GOODS,
      warehouse: WAREHOUSE,
    },
    measures: {
      amount: ['销售额', 'Sales', 'MONEY'],
      cost: ['成本', 'Cost', 'MONEY'],
      profit: ['毛利', 'Gross profit', 'MONEY'],
      margin: ['毛利率', 'Margin', 'PERCENT', rate('profit', 'amount')],
      qty: ['数量', 'Quantity', 'QTY'],
      documents: DOCUMENTS,
    },
  },
  PURCHASE: {
    label: ['采购分析', 'Purchasing'],
    facts: 'purchase',
    dateFilter: 'DATE',
    dims: { ...TIME, partner: ['供应商', 'Supplier'], ...GOODS, warehouse: WAREHOUSE },
    measures: {
      amount: ['采购额', 'Purchases', 'MONEY'],
      qty: ['数量', 'Quantity', 'QTY'],
      avgPrice: AVERAGE_PRICE,
      documents: DOCUMENTS,
    },
  },
  INVENTORY: {
    label: ['库存分析', 'Stock'],
    facts: 'inventory',
    dateFilter: 'SNAPSHOT',
    dims: { warehouse: WAREHOUSE, ...GOODS, snapDate: ['快照日期', 'Snapshot date'] },
    measures: { amount: ['库存金额', 'Stock value', 'MONEY'], qty: ['数量', 'Quantity', 'QTY'] },
  },
  PRODUCTION: {
    label: ['生产分析', 'Production'],
    facts: 'production',
    dateFilter: 'DATE',
    dims: { ...TIME, ...GOODS },
    measures: {
      finishedQty: ['完工数量', 'Completed', 'QTY'],
      planQty: ['计划数量', 'Planned', 'QTY'],
      scrapQty: ['报废数量', 'Scrap', 'QTY'],
      scrapRate: ['报废率', 'Scrap rate', 'PERCENT', rate('scrapQty', 'scrapQty', 'finishedQty')],
      hours: ['工时', 'Hours', 'QTY'],
      orders: ['工单数', 'Work orders', 'COUNT'],
      lateRate: ['延期率', 'Late rate', 'PERCENT', rate('late', 'orders')],
    },
  },
  FINANCE: {
    label: ['财务分析', 'Finance'],
    facts: 'finance',
    dateFilter: 'PERIOD',
    dims: { ...TIME, account: ['科目', 'Account'], dept: DEPARTMENT },
    measures: {
      revenue: ['收入', 'Revenue', 'MONEY'],
      expense: ['成本费用', 'Expenses', 'MONEY'],
      netProfit: ['净利润', 'Net profit', 'MONEY'],
      debit: ['借方发生额', 'Debit', 'MONEY'],
      credit: ['贷方发生额', 'Credit', 'MONEY'],
    },
  },
  HR: {
    label: ['人力分析', 'People'],
    facts: 'hr',
    dateFilter: 'PERIOD',
    dims: { ...TIME, dept: DEPARTMENT, positionType: ['岗位类别', 'Position type', 'hr_position_category'] },
    measures: {
      headcount: ['期末人数', 'Headcount', 'COUNT', (facts) => total(latestSnapshot(facts), 'headcount')],
      hires: ['入职', 'Hires', 'COUNT'],
      leavers: ['离职', 'Leavers', 'COUNT'],
      payroll: ['应发工资', 'Payroll', 'MONEY'],
      laborCost: ['人工成本', 'Labor cost', 'MONEY'],
    },
  },
  CRM: {
    label: ['客户经营分析', 'Customer development'],
    facts: 'crm',
    dateFilter: 'PERIOD',
    dims: { ...TIME, owner: ['负责人', 'Owner'] },
    measures: {
      leads: ['新增线索', 'New leads', 'COUNT'],
      followups: ['跟进', 'Follow-ups', 'COUNT'],
      opportunities: ['新增商机', 'New opportunities', 'COUNT'],
      won: ['赢单', 'Won', 'COUNT'],
      lost: ['输单', 'Lost', 'COUNT'],
      winRate: ['赢单率', 'Win rate', 'PERCENT', rate('won', 'won', 'lost')],
      wonAmount: ['赢单金额', 'Amount won', 'MONEY'],
    },
  },
  PROJECT: {
    label: ['项目分析', 'Projects'],
    facts: 'project',
    dateFilter: 'PERIOD',
    dims: { ...TIME, project: ['项目', 'Project'] },
    measures: {
      revenue: ['确认收入', 'Revenue', 'MONEY'],
      cost: ['结转成本', 'Cost of sales', 'MONEY'],
      hours: ['工时', 'Hours', 'QTY'],
      laborCost: ['人工成本', 'Labor cost', 'MONEY'],
      expense: ['费用', 'Expenses', 'MONEY'],
    },
  },
}

/**
 * Hands out only what a client needs to build a query. Formulas and fact sets stay behind, and
 * each label is given in the caller's language.
 */
export const showCubes = (say: Call['say']): OlapCube[] =>
  Object.entries(CUBES).map(([key, { label, dateFilter, dims, measures }]) => ({
    key,
    label: say(...label),
    dateFilter,
    dims: Object.entries(dims).map(([name, [zh, en, dictType]]) => ({
      key: name,
      label: say(zh, en),
      dictType,
    })),
    measures: Object.entries(measures).map(([name, [zh, en, format]]) => ({
      key: name,
      label: say(zh, en),
      format,
    })),
  }))

/** Refuses a query that names what its cube hasn't. */
export function cubeOf(query: PivotQuery | undefined): Cube {
  // Only the table's own keys count. A plain lookup would also find inherited names such as
  // "constructor".
  const cube = query && Object.hasOwn(CUBES, query.cube) ? CUBES[query.cube] : undefined
  if (!query || !cube) throw new Refusal('数据集不存在', 'There is no such dataset')
  // Row, column and filters are all checked against the cube. Measures aren't: pivot picks from
  // the cube's own list, so an unknown one is simply passed over.
  const dims = [query.row, ...(query.col ? [query.col] : []), ...Object.keys(query.filters ?? {})]
  if (!dims.every((dim) => Object.hasOwn(cube.dims, dim)))
    throw new Refusal('数据集没有这个维度', 'The dataset has no such dimension')
  // A missing or empty date is allowed and means that this end is open.
  if ([query.begin, query.end].some((date) => date && !isDate(date)))
    throw new Refusal('日期无效', 'The date is not valid')
  return cube
}

function valueOf({ date, dims }: Fact, dim: string): DimValue {
  if (dim === 'period') return String(periodOf(date))
  // Month 08 gives 8 / 3 = 2.67, rounded up to Q3; month 09 gives exactly 3 and stays in Q3.
  if (dim === 'quarter') return `${date.slice(0, 4)}-Q${Math.ceil(Number(date.slice(5, 7)) / 3)}`
  // A fact that lacks the dimension yields null, so such facts form a group of their own instead
  // of being lost.
  return dim === 'year' ? date.slice(0, 4) : (dims[dim] ?? null)
}

/**
 * Returns the first and last date to include, with null for an open end. A named range wins over
 * begin and end, which count only when there is none.
 */
function datesOf({ range, begin = null, end = null, row, col }: PivotQuery): [string | null, string | null] {
  if (!range) return [begin, end]
  // Counts from 0, so it is also the number of months back to January. In May it is 4, and eleven
  // months back is June. When grouped by quarter, (4 + 1) % 3 = 2 more months lead to 1 April, so
  // that the oldest quarter isn't cut short.
  const month = Number(day().slice(5, 7)) - 1
  // Their first quarter is shown whole.
  const lastYear = 11 + (row === 'quarter' || col === 'quarter' ? (month + 1) % 3 : 0)
  // Each value is the number of months to go back from this one. For the quarter in May, 4 % 3 = 1
  // leads to April.
  const back = {
    THIS_MONTH: 0,
    THIS_QUARTER: month % 3,
    THIS_YEAR: month,
    LAST_12M: lastYear,
    ALL: undefined,
  }[range]
  // Must test for undefined and not for a falsy value, because THIS_MONTH is 0. Named ranges end
  // today.
  return back === undefined ? [null, null] : [monthDay(-back, 1), day()]
}

/**
 * The steps build on one another: check the query, limit the facts by date, reduce stock to one
 * snapshot, apply the filters, then group. Checking comes first because the later steps look up
 * dimensions without asking whether the cube has them.
 */
export function pivot(by: Actor, query: PivotQuery): PivotResult {
  const cube = cubeOf(query)
  const { row, col } = query
  const filters = Object.entries(query.filters ?? {})
  const [begin, end] = datesOf(query)
  // In these cubes a month counts as a whole, so a begin of 2024-03-15 becomes 2024-03-01;
  // otherwise facts dated earlier in March would be missed. The end isn't moved, and the answer
  // still reports the begin as asked.
  const first = begin && cube.dateFilter === 'PERIOD' ? `${begin.slice(0, 7)}-01` : begin
  let facts = factsSeenBy(by, cube.facts).filter(
    ({ date }) => (!first || date >= first) && (!end || date <= end),
  )
  // The stock of several days doesn't add up.
  const isStock = cube.dateFilter === 'SNAPSHOT'
  // If the query doesn't use the snapshot date anywhere, only the latest snapshot is kept. If it
  // does, all within the dates stay, so that they can be compared.
  if (isStock && ![row, col, ...filters.map(([dim]) => dim)].includes('snapDate'))
    facts = latestSnapshot(facts)
  // A fact must satisfy every filtered dimension, and any one of the values listed for it will do.
  // Values are compared as text, so facts without a value are matched by "null". An empty list
  // lets nothing through.
  facts = facts.filter((fact) =>
    filters.every(([dim, values]) => values.includes(String(valueOf(fact, dim)))),
  )

  // Without a choice of measures, all are worked out. The order is the cube's, not the query's.
  const wanted = Object.entries(cube.measures).filter(
    ([key]) => !query.measures?.length || query.measures.includes(key),
  )
  // Used for cells, totals and the grand total alike, so each is computed from its own facts and
  // never from other results.
  const measured = (group: Fact[]): PivotEntry => {
    // A stock group can still span several snapshots, for instance one warehouse with two dates in
    // the filter. It then shows the later one instead of their sum.
    const counted = isStock ? latestSnapshot(group) : group
    return Object.fromEntries(
      wanted.map(([key, [, , , formula]]) => [key, formula ? formula(counted) : total(counted, key)]),
    )
  }
  // Turns the grouped facts into pairs of a value and its facts. Going through valueOf lets the
  // time dimensions group like stored ones.
  const groups = (rows: Fact[], dim: string) => [...groupRows(rows, (fact) => valueOf(fact, dim))]

  // The field is r or c, the same keys that the cells use, so a client can match a total to its
  // cells.
  function totalsBy(dim: string, field: 'r' | 'c'): PivotEntry[] {
    const entries = groups(facts, dim).map(([value, group]): PivotEntry => ({
      [field]: value,
      ...measured(group),
    }))
    // Dates and accounts read best in their own order. As text they sort ascending: 2024-Q1 comes
    // before 2024-Q2.
    if (dim in TIME || dim === 'snapDate' || dim === 'account')
      return entries.toSorted((a, b) => String(a[field]).localeCompare(String(b[field])))
    // Everything else goes largest first by the first wanted measure in money, or by the first
    // wanted one if there is none. With margin and profit chosen in the sales cube, profit ranks.
    // A null counts as 0.
    const [rank = ''] = wanted.find(([, [, , format]]) => format === 'MONEY') ?? wanted[0] ?? []
    return entries.toSorted((a, b) => Number(b[rank]) - Number(a[rank]))
  }
  // Maps the stored ids to names for display. Dimensions whose facts carry no names, such as the
  // time ones, give an empty map.
  const labelsOf = (dim: string) =>
    Object.fromEntries(facts.flatMap(({ dims, names }) => (names?.[dim] ? [[dims[dim], names[dim]]] : [])))

  // Cells exist only for pairs that have facts, so a client must be ready for gaps. The grand
  // total is measured from all facts, because ratios and document counts can't be added up from
  // the rows. Without a column dimension, the cells and column totals stay empty.
  return {
    rowTotals: totalsBy(row, 'r'),
    colTotals: col ? totalsBy(col, 'c') : [],
    cells: col
      ? groups(facts, row).flatMap(([r, own]) =>
          groups(own, col).map(([c, group]) => ({ r, c, ...measured(group) })),
        )
      : [],
    total: measured(facts),
    labels: { rows: labelsOf(row), cols: col ? labelsOf(col) : {} },
    begin,
    end,
  }
}
