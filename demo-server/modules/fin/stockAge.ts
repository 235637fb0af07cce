/*
 * Builds the stock age report: for each material on hand at a date, how much quantity and value
 * falls into each span of days since receipt. `stockAge` reads the day limits, groups the
 * movements up to that date by material and works out quantity and value. `newestReceipts` then
 * picks the receipts that make up the quantity, and their dates decide the bucket. Row ages,
 * totals and labels share one bucket order by index, which follows the ascending limits.
 */
import type { StockAgeAnalysis, StockAgeRow } from '../../../src/api/fin/analysis.ts'
import { Refusal } from '../../answers.ts'
import { changesValue, movements, type Movement } from '../../books/stockTables.ts'
import { addDays, day, isDate } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { isFound } from '../../search.ts'
import { materials } from '../wms/catalogue.ts'

export function groupRows<Row, Key>(rows: readonly Row[], keyOf: (row: Row) => Key): Map<Key, Row[]> {
  const groups = new Map<Key, Row[]>()
  for (const row of rows) {
    const key = keyOf(row)
    if (!groups.has(key)) groups.set(key, [])
    groups.get(key)!.push(row)
  }
  return groups
}

/** First in, first out: what is on hand came with the newest receipts. */
export function stockAge({ db, query, say }: Call): StockAgeAnalysis {
  const { asOf = day(), category, keyword } = query
  if (!isDate(asOf)) throw new Refusal('截止日期无效', 'The date is not valid')
  const limits = readLimits(query.buckets)
  // Later dates come first, so the first match in `findIndex` is the youngest bucket that fits.
  // With limits 30 and 60 and a report for 31 March, receipts from 1 March on go to bucket 0; the
  // extra last entry is the open bucket beyond the greatest limit.
  const firstDays = [...limits.map((days) => addDays(asOf, -days)), '']
  const warehouseId = Number(query.warehouseId)
  const moved = db(movements).rows.filter(({ bizDate }) => bizDate <= asOf)

  const rows = [...groupRows(moved, ({ materialId }) => materialId)].flatMap(
    ([materialId, own]): StockAgeRow[] => {
      const { code, name, spec, unit, category: ownCategory } = db(materials).get(materialId)
      const isWanted = isFound(keyword, code, name, spec)
      const valued = own.filter((movement) => changesValue(db, movement))
      const here = warehouseId ? own.filter((movement) => movement.warehouseId === warehouseId) : valued
      const qty = qtyOf(here)
      if (qty <= 0 || !isWanted || (category && category !== ownCategory)) return []

      // Valued at the material's average cost over all warehouses, even when one is chosen: 100 in
      // total worth 1,000 and 30 here give 300. A total quantity of 0 divides by Infinity and so
      // yields 0.
      const amount = round2(
        (qty * sumOf(valued, ({ costAmount }) => costAmount)) / (qtyOf(valued) || Infinity),
      )
      const layers = newestReceipts(here, qty)
      const byAge = groupRows(layers, ({ bizDate }) => firstDays.findIndex((first) => bizDate >= first))
      const quantities = firstDays.map((_, bucket) => qtyOf(byAge.get(bucket) ?? []))
      const ages = spread(amount, quantities).map((share, bucket) => ({
        qty: quantities[bucket]!,
        amount: share,
      }))
      const oldest = layers.at(-1)!
      const oldestDate = oldest.docBizType === 'OPENING' ? null : oldest.bizDate
      return [{ materialId, code, name, spec, unit, qty, amount, ages, oldestDate }]
    },
  )

  const spans = limits.map((last, bucket) => `${bucket ? limits[bucket - 1]! + 1 : 0}–${last}`)
  return {
    buckets: [
      ...spans.map((span) => ({ label: say(`${span} 天`, `${span} days`) })),
      { label: say(`${limits.at(-1)} 天以上`, `Over ${limits.at(-1)} days`) },
    ],
    total: {
      amount: sumOf(rows, ({ amount }) => amount),
      ages: firstDays.map((_, bucket) => ({ amount: sumOf(rows, ({ ages }) => ages[bucket]!.amount) })),
    },
    rows: rows.toSorted((a, b) => b.amount - a.amount),
  }
}

const qtyOf = (moved: Movement[]) => sumOf(moved, ({ qty }) => qty)

/**
 * Walks back from the newest receipt until the wanted quantity is covered, cutting the last one
 * short. Receipts of 40 and later 50 with an issue of 20 leave 70: the later 50 in full and 20 of
 * the earlier 40. Issues have a negative quantity and drop out.
 */
function newestReceipts(moved: Movement[], wanted: number): Movement[] {
  let left = wanted
  return moved
    .toSorted((a, b) => b.bizDate.localeCompare(a.bizDate))
    .flatMap((movement) => {
      const qty = Math.min(left, movement.qty)
      if (qty <= 0) return []
      left = round4(left - qty)
      return { ...movement, qty }
    })
}

function readLimits(text = '30,60,90,180,365'): number[] {
  const parts = text.split(/[,，\s]+/).filter(Boolean)
  if (!parts.length || parts.length > 10 || !parts.every((part) => /^[1-9]\d{0,3}$/.test(part))) {
    throw new Refusal(
      '库龄区间应为至多 10 个以逗号分隔的天数',
      'Enter up to 10 numbers of days, separated by commas',
    )
  }
  // Repeated limits would make empty buckets, and unsorted ones would break the search and the
  // labels: "60,30,30" becomes 30 and 60.
  return [...new Set(parts.map(Number))].toSorted((a, b) => a - b)
}
