/*
 * Scores suppliers period by period and works out their delivery, return and quality figures. An
 * evaluation is stored once per supplier and period, and its grade is written to the supplier as
 * well. The figures are not stored: each request derives them from approved orders, trade
 * documents and the latest evaluation. Quality counts come from listeners that fill an object sent
 * along with a signal, so the signal has to go out before the pass rate is worked out. The seeded
 * history takes the same path as the route, with the same checks.
 */
import type { PageResult } from '../../../../src/api/client.ts'
import type {
  Supplier,
  SupplierEval,
  SupplierEvalPayload,
  SupplierKpi,
} from '../../../../src/api/scm/partner.ts'
import { CRITERIA, gradeOf, totalScore } from '../../../../src/utils/scm/evaluation.ts'
import { madeBy, type Actor } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { day } from '../../../clock.ts'
import { defineModule, type Call } from '../../../module.ts'
import { sumOf } from '../../../money.ts'
import { toPage } from '../../../resource.ts'
import { isFound } from '../../../search.ts'
import { announce, defineSignal } from '../../../signals.ts'
import { defineTable } from '../../../state.ts'
import { isApproved, orderedValue, orders } from '../orderBook.ts'
import { suppliers } from '../partners.ts'
import { tradeDocs } from '../tradeBook.ts'
import { purchasingMenu } from './documents.ts'

/**
 * Code and name of the supplier are not stored but looked up when a row is shown, so a renamed
 * supplier appears under its present name.
 */
export const evaluations = defineTable<Omit<SupplierEval, 'supplierCode' | 'supplierName'>>()

type QualityFigures = Pick<SupplierKpi, 'iqcBatches' | 'iqcPassBatches' | 'claimCount' | 'claimAmount'>

/** The quality module adds to `figures` what it knows of these days. */
export const supplierQualityAsked = defineSignal<{
  supplierId: number
  from: string
  to: string
  /**
   * Listeners change this object in place; what none of them touches stays 0.
   */
  figures: QualityFigures
}>()

/** The grade becomes the supplier's level. */
function evaluate(by: Actor, input: SupplierEvalPayload): number {
  const { supplierId, qualityScore, deliveryScore, priceScore, serviceScore } = input
  const period = input.period?.trim()
  // A missing score fails both comparisons and is refused like one out of range; 0 and 100
  // themselves pass.
  if (!period || CRITERIA.some(({ field }) => !(input[field] >= 0 && input[field] <= 100))) {
    throw new Refusal('请填写评估期间和 0 到 100 的评分', 'Enter the period and scores from 0 to 100')
  }
  const table = by.db(evaluations)
  // Compares the trimmed period, so added spaces don't make a second evaluation possible.
  // Otherwise the period is free text and has to match exactly.
  if (table.rows.some((row) => row.supplierId === supplierId && row.period === period)) {
    throw new Refusal('该供应商在此期间已有评估', 'The supplier has been evaluated for this period')
  }
  const scores = { qualityScore, deliveryScore, priceScore, serviceScore }
  // Total and grade are worked out here from the four scores, and nothing the client might send
  // for them is used.
  const result = { totalScore: totalScore(scores), grade: gradeOf(totalScore(scores)) }
  // Comes after the refusals, so a rejected evaluation leaves the level as it was.
  by.db(suppliers).update(supplierId, { level: result.grade })
  const remark = input.remark || null
  return table.insert({ supplierId, period, remark, ...scores, ...result, ...madeBy(by) }).id
}

/**
 * A percentage with one decimal: 2 of 3 gives 666.7, rounded to 667, so 66.7. With nothing to
 * measure the answer is null, which differs from a rate of 0.
 */
const percent = (part: number, whole: number) => (whole ? Math.round((part / whole) * 1000) / 10 : null)

function kpiOf(call: Call, { id: supplierId, code, name, level }: Supplier): SupplierKpi {
  const { db, query } = call
  // An open end becomes a date that sorts before or after the real ones, so the text comparison
  // below needs no special case. Both ends are included.
  const [from, to] = [query.beginDate || '0001-01-01', query.endDate || '9999-12-31']
  const counts = (partnerId: number, date: string) => partnerId === supplierId && from <= date && date <= to
  // Orders count by order date, receipts and returns by their business date. A receipt in the
  // range may thus belong to an order placed before it, and the figures needn't add up to each
  // other.
  const placed = db(orders.purchase).rows.filter(
    (row) => isApproved(row) && counts(row.partnerId, row.orderDate),
  )
  const docs = db(tradeDocs).rows.filter(({ partnerId, bizDate }) => counts(partnerId, bizDate))
  const receipts = docs.filter(({ kind }) => kind === 'purchaseIn')
  const inQty = sumOf(receipts, ({ totalQty }) => totalQty)
  const returnQty = sumOf(docs, ({ kind, totalQty }) => (kind === 'purchaseReturn' ? totalQty : 0))
  // One true or false for each line of a receipt, so an order line delivered in two parts counts
  // twice. The date of the order line goes before that of the order; arriving on the due day is on
  // time, and so is a line without any due date.
  const punctual = receipts.flatMap(({ orderId, bizDate, items }) => {
    const order = db(orders.purchase).get(orderId)
    return items.map(({ orderItemId }) => {
      const due = order.items.find(({ id }) => id === orderItemId)?.deliveryDate ?? order.deliveryDate
      return !due || bizDate <= due
    })
  })
  const onTimeLines = punctual.filter(Boolean).length
  // The signal below fills these in, and the returned object spreads them and derives the pass
  // rate from them. With no batches the rate is null.
  const figures = { iqcBatches: 0, iqcPassBatches: 0, claimCount: 0, claimAmount: 0 }
  announce(call, supplierQualityAsked, { supplierId, from, to, figures })
  // The evaluation entered last, whatever its period; the date range of the query doesn't limit
  // it.
  const last = db(evaluations).rows.findLast((row) => row.supplierId === supplierId)
  return {
    ...figures,
    supplierId,
    supplierCode: code,
    supplierName: name,
    level,
    orderCount: placed.length,
    purchaseAmount: orderedValue(placed),
    onTimeRate: percent(onTimeLines, punctual.length),
    onTimeLines,
    inLines: punctual.length,
    iqcPassRate: percent(figures.iqcPassBatches, figures.iqcBatches),
    returnRate: percent(returnQty, inQty),
    returnQty,
    inQty,
    lastScore: last?.totalScore ?? null,
    lastGrade: last?.grade ?? null,
    lastPeriod: last?.period ?? null,
  }
}

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5056,
    name: ['供应商评估', 'Supplier Evaluation'],
    path: 'supplier-eval',
    component: 'scm/supplierEval/index',
    icon: 'SafetyCertificateOutlined',
    perms: 'scm:eval:list',
    buttons: { 'scm:eval:add': ['评估', 'Evaluate'], 'scm:eval:remove': ['删除', 'Delete'] },
  }),

  history({ on }) {
    // Supplier id, then the quality, delivery, price and service scores, then the remark.
    const scored = [
      [1, 97, 92, 86, 90, '质量稳定，配合度高'],
      [2, 88, 80, 85, 80, null],
      [3, 95, 90, 88, 92, null],
      [5, 72, 65, 80, 70, '交期波动大，已要求整改'],
    ] as const
    on(-95, 'buy', 'xuwei', (by) => {
      // The quarter comes from the month: August is 8, 8 / 3 rounds up to 3, so Q3.
      const period = `${day().slice(0, 4)}-Q${Math.ceil(Number(day().slice(5, 7)) / 3)}`
      for (const [supplierId, qualityScore, deliveryScore, priceScore, serviceScore, remark] of scored) {
        evaluate(by, { supplierId, period, qualityScore, deliveryScore, priceScore, serviceScore, remark })
      }
    })
  },

  routes({ db, get, post, resource }) {
    get<PageResult<SupplierKpi>>(
      '/scm/supplier/kpi',
      (call) => {
        const found = db(suppliers).rows.filter(({ code, name }) => isFound(call.query.keyword, code, name))
        // Paging comes before kpiOf, which goes through whole tables for each supplier, so only
        // the suppliers on the page cost that work.
        const { records, total } = toPage(found, call.query)
        return { records: records.map((supplier) => kpiOf(call, supplier)), total }
      },
      { perm: 'scm:eval:list' },
    )
    // Adding is left out here and has its own route below, so that it passes through evaluate;
    // changing an evaluation isn't offered.
    resource('/scm/supplier-eval', evaluations, {
      only: ['list', 'remove'],
      perms: 'scm:eval',
      search: ['period'],
      show(row): SupplierEval {
        const { code, name } = db(suppliers).get(row.supplierId)
        return { ...row, supplierCode: code, supplierName: name }
      },
    })
    post<number, SupplierEvalPayload>('/scm/supplier-eval', (call) => evaluate(call, call.body), {
      perm: 'scm:eval:add',
    })
  },
})
