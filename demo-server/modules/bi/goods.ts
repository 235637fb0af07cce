// Products from five angles, and customers by recency, frequency and value.
import type { GoodsView, JxcGoodsRow, JxcRfmResult, JxcRfmRow } from '../../../src/api/bi/jxc.ts'
import { RfmSegment } from '../../../src/enums.ts'
import { isOwned, stock } from '../../books/stockTables.ts'
import { addDays, day } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { isFound } from '../../search.ts'
import { customersFor } from '../crm/rfm.ts'
import { groupRows } from '../fin/stockAge.ts'
import { dueLines, isUnderWay, orders } from '../scm/orderBook.ts'
import { customers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { warehouses } from '../wms/places.ts'
import { stockOn } from './stockOn.ts'
import { daysBetween, figuresOf, tradeLines } from './tradeLines.ts'
import { agrees, rangeOf, visibleLines } from './tradeQueries.ts'

/**
 * Gathers stock, orders and sales once, grouped by material, and then builds a row for each
 * material that passes the category, brand and keyword filters. The lookups answer with an empty
 * list for a material they don't hold, so one that never moved still gets a row with zero
 * quantities; goods() decides whether it is shown.
 */
function goodsFigures(call: Call) {
  const { db, query } = call
  const [begin, end] = rangeOf(call)
  // One is added so that both end days count: the 1st to the 30th makes 30 days, and a range of a
  // single day makes 1, which keeps the day figures below meaningful.
  const days = daysBetween(begin, end) + 1
  const isHere = ({ warehouseId }: { warehouseId: number | null }) =>
    agrees(query, { warehouseId }, ['warehouseId'])
  function byMaterial<Row extends { materialId: number }>(rows: Row[]) {
    const groups = groupRows(rows, ({ materialId }) => materialId)
    return (id: number) => groups.get(id) ?? []
  }
  const qtyOf = (rows: { qty: number }[]) => sumOf(rows, ({ qty }) => qty)
  const stockAt = (date: string) => byMaterial(stockOn(db, date).filter(isHere))
  const ordered = (kind: 'sales' | 'purchase') =>
    byMaterial(
      db(orders[kind])
        .rows.filter((order) => isUnderWay(order) && isHere(order))
        .flatMap(dueLines)
        .map(({ line: { materialId }, qty }) => ({ materialId, qty })),
    )
  // The opening stock is read for the day before the period begins, so movements of the first day
  // fall inside the period and not into its opening.
  const [present, opening, closing, toShip, toReceive] = [
    stockAt(day()),
    stockAt(addDays(begin, -1)),
    stockAt(end),
    ordered('sales'),
    ordered('purchase'),
  ]
  const sold = byMaterial(visibleLines(call, 'sales').filter(isHere))
  // Narrower than present: stock in warehouses that aren't owned, or that hold defects, can't fill
  // an order, so it counts towards stockQty but not towards availableQty.
  const usable = byMaterial(
    db(stock).rows.filter(
      (row) =>
        isHere(row) && isOwned(db, row.warehouseId) && db(warehouses).get(row.warehouseId).type !== 'DEFECT',
    ),
  )

  return db(materials)
    .rows.filter(
      (material) =>
        agrees(query, material, ['category', 'brand']) &&
        isFound(query.keyword, material.code, material.name),
    )
    .map(({ id, code, name, spec, unit, category, brand, safetyStock }) => {
      // The period is applied here and not to sold itself, because lastSaleDate below reads the
      // lines of sold without this bound.
      const { netQty, netAmount, cost, profit, margin } = figuresOf(
        sold(id).filter(({ bizDate }) => bizDate >= begin && bizDate <= end),
      )
      const [stockQty, first, last] = [qtyOf(present(id)), qtyOf(opening(id)), qtyOf(closing(id))]
      // Net quantity over the average of opening and closing stock. With 60 sold, 20 at the start
      // and 40 at the end it is 120 / 60 = 2, which over 30 days gives 15 turnover days. With no
      // stock at either end there is nothing to divide by, so it stays null.
      const turnover = first + last > 0 ? (2 * netQty) / (first + last) : null
      const availableQty = sumOf(usable(id), ({ qty, frozenQty }) => qty - frozenQty)
      const soOpen = qtyOf(toShip(id))
      // Cover is how long the present stock lasts at the period's pace: 50 in stock and 20 sold in
      // 30 days give 75 days, or null if net sales aren't above zero. The gap is safety stock plus
      // open sales less what is available, so 10 + 25 - 20 = 15; a surplus makes it negative.
      return {
        materialId: id,
        code,
        name,
        spec,
        unit,
        category,
        brand,
        salesQty: netQty,
        salesAmount: netAmount,
        cost,
        profit,
        margin,
        stockQty,
        stockAmount: sumOf(present(id), ({ amount }) => amount),
        lastSaleDate:
          sold(id)
            .filter(({ isReturn }) => !isReturn)
            .map(({ bizDate }) => bizDate)
            .toSorted()
            .at(-1) ?? null,
        coverDays: netQty > 0 ? Math.round((stockQty * days) / netQty) : null,
        availableQty,
        safetyStock: safetyStock ?? 0,
        soOpen,
        poOpen: qtyOf(toReceive(id)),
        gapQty: round4((safetyStock ?? 0) + soOpen - availableQty),
        openQty: first,
        closeQty: last,
        turnover: turnover === null ? null : round2(turnover),
        turnoverDays: turnover && turnover > 0 ? Math.round(days / turnover) : null,
      }
    })
}

type Figures = ReturnType<typeof goodsFigures>[number]

export function goods(call: Call, view: GoodsView): JxcGoodsRow[] {
  const { rankBy, slowQty = 0, overstockDays = 90 } = call.query
  const ranked = rankBy === 'QTY' ? 'salesQty' : rankBy === 'PROFIT' ? 'profit' : 'salesAmount'
  // Each view pairs a test with a weight, and the largest weight comes first. Turnover is negated
  // to put the slowest products on top. A shortage is measured against the larger of safety stock
  // and open orders, so 20 available against 10 and 25 qualifies.
  const views: Record<GoodsView, [belongs: (row: Figures) => boolean, weight: (row: Figures) => number]> = {
    top: [({ salesQty }) => salesQty > 0, (row) => row[ranked]],
    slow: [
      ({ stockQty, salesQty }) => stockQty > 0 && salesQty <= Number(slowQty),
      ({ stockAmount }) => stockAmount,
    ],
    overstock: [({ coverDays }) => (coverDays ?? 0) > Number(overstockDays), ({ coverDays }) => coverDays!],
    shortage: [
      ({ availableQty, safetyStock, soOpen }) => availableQty < Math.max(safetyStock, soOpen),
      ({ gapQty }) => gapQty,
    ],
    turnover: [({ turnover }) => turnover !== null, ({ turnover }) => -turnover!],
  }
  const [belongs, weight] = views[view]
  // Filtering has to come before sorting, as the turnover weight relies on null rows being gone.
  return goodsFigures(call)
    .filter(belongs)
    .toSorted((a, b) => weight(b) - weight(a))
}

export function rfm(call: Call): JxcRfmResult {
  const { db, query } = call
  const [begin, end] = rangeOf(call)
  const seen = new Set(customersFor(call).map(({ id }) => id))
  const lines = tradeLines(db, 'sales').filter(
    (line) =>
      seen.has(line.partnerId) &&
      line.bizDate >= begin &&
      line.bizDate <= end &&
      agrees(query, line, ['region']),
  )
  // Frequency counts documents of shipped lines alone, while monetary also takes in the returns,
  // so goods sent back lower a customer's value but not the number of purchases.
  const buyers = [...groupRows(lines, ({ partnerId }) => partnerId)].flatMap(([customerId, own]) => {
    const shipped = own.filter(({ isReturn }) => !isReturn)
    const lastDate = shipped
      .map(({ bizDate }) => bizDate)
      .toSorted()
      .at(-1)
    // A customer with nothing but returns in the period has no last purchase to score; the empty
    // list makes flatMap drop the customer before the quintiles are worked out.
    if (!lastDate) return []
    const { code, name } = db(customers).get(customerId)
    return {
      customerId,
      code,
      name,
      lastDate,
      recency: daysBetween(lastDate, day()),
      frequency: figuresOf(shipped).docCount,
      monetary: figuresOf(own).netAmount,
    }
  })

  type Buyer = (typeof buyers)[number]
  // The share of buyers worth no more than this one, scaled to 5 and rounded up. For worths of 10,
  // 20, 20 and 40 the scores are 2, 4, 4 and 5: equals share a score, and since a buyer counts
  // itself the result is never 0.
  const quintile = (buyer: Buyer, worth: (each: Buyer) => number) =>
    Math.ceil((5 * buyers.filter((other) => worth(other) <= worth(buyer)).length) / buyers.length)
  // Recency is negated because fewer days since the last purchase must score higher.
  const scored = buyers.map((buyer) => ({
    ...buyer,
    r: quintile(buyer, ({ recency }) => -recency),
    f: quintile(buyer, ({ frequency }) => frequency),
    m: quintile(buyer, ({ monetary }) => monetary),
  }))
  const average = (score: 'r' | 'f' | 'm') => sumOf(scored, (buyer) => buyer[score]) / (scored.length || 1)
  const [avgR, avgF, avgM] = [average('r'), average('f'), average('m')]

  // A search narrows the rows; it doesn't change a customer's scores.
  const rows = scored
    .filter(({ code, name }) => isFound(query.keyword, code, name))
    .map((buyer): JxcRfmRow => {
      // Scores are held against the unrounded averages, and a score equal to the average counts as
      // high. With averages of 3, scores of r 4, f 2 and m 5 give IMPORTANT_DEVELOP.
      const isFrequent = buyer.f >= avgF
      const habit = buyer.r >= avgR ? (isFrequent ? 'VALUE' : 'DEVELOP') : isFrequent ? 'KEEP' : 'RETAIN'
      return { ...buyer, segment: `${buyer.m >= avgM ? 'IMPORTANT' : 'GENERAL'}_${habit}` }
    })
    .toSorted((a, b) => b.monetary - a.monetary)
  // Counted from the searched rows, so these totals follow the keyword although the averages
  // don't. A segment without customers is still listed, with a count of 0.
  const segments = Object.values(RfmSegment).map((segment) => {
    const own = rows.filter((row) => row.segment === segment)
    return { segment, count: own.length, monetary: sumOf(own, ({ monetary }) => monetary) }
  })
  return { rows, segments, avgR: round2(avgR), avgF: round2(avgF), avgM: round2(avgM) }
}
