// Actual against standard costs of the work orders that ended in a month, each over its whole life.
import type {
  ComponentVarianceRow,
  CostVariance,
  WorkOrderVarianceRow,
} from '../../../../src/api/fin/cost.ts'
import { movements } from '../../../books/stockTables.ts'
import { round2, round4, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { totalCost, workOrders, type StoredWorkOrder } from '../../mes/workOrderBook.ts'
import { materialNames } from '../names.ts'
import { activityOf, hasEnded } from './periodCosts.ts'
import { standardHours, standardOf, unitStandard, type StoredVersion } from './standardBook.ts'

/**
 * Splits the material cost of an order into usage and price, one row per material. With 2 per
 * unit, 10 finished, a standard price of 5, and 22 used for 115.50, usage is 110 - 100 = 10 and
 * price is 115.50 - 110 = 5.50. Together they make up the 15.50 between actual and standard cost.
 */
export function componentVariances(
  db: Database,
  version: StoredVersion,
  order: StoredWorkOrder,
): ComponentVarianceRow[] {
  // Production returns count beside the issues. Quantities and amounts are negated below, so
  // movements of -22 and +2 come to a use of 20.
  const used = db(movements).rows.filter(
    ({ sourceNo, bizType, docBizType }) =>
      sourceNo === order.woNo && (bizType === 'OUT' || docBizType === 'PRODUCTION_RETURN'),
  )
  // Joins planned and moved materials without duplicates. A planned material that was never issued
  // still gets a row, and so does one issued outside the plan.
  const ids = new Set([...order.materials, ...used].map(({ materialId }) => materialId))
  return [...ids].map((materialId) => {
    const own = used.filter((movement) => movement.materialId === materialId)
    const standard = standardOf(version, materialId)
    // Without a standard the price is 0, which puts the whole actual amount into the price
    // variance and leaves usage at 0.
    const stdPrice = standard ? unitStandard(standard) : 0
    // A material outside the plan has a standard quantity of 0, so its whole use at standard price
    // becomes usage variance.
    const unitQty = order.materials.find((line) => line.materialId === materialId)?.unitQty ?? 0
    const stdQty = round4(unitQty * order.finishedQty)
    const actualQty = sumOf(own, ({ qty }) => -qty)
    const actualAmount = sumOf(own, ({ costAmount }) => -costAmount)
    const atStandardPrice = round2(actualQty * stdPrice)
    return {
      materialId,
      ...materialNames(db, materialId),
      hasStd: stdPrice > 0,
      unitQty,
      stdQty,
      actualQty,
      stdPrice,
      actualAmount,
      usageVariance: round2(atStandardPrice - round2(stdQty * stdPrice)),
      priceVariance: round2(actualAmount - atStandardPrice),
    }
  })
}

/**
 * An ended order belongs to the last month in which it had activity: it needs some in the period
 * and none after it. That way it appears in one month only, and later activity moves it to the
 * later month.
 */
export const orderVariances = (
  db: Database,
  version: StoredVersion,
  period: number,
): WorkOrderVarianceRow[] =>
  db(workOrders)
    .rows.filter(hasEnded)
    .filter((order) => activityOf(db, order, (month) => month === period).count)
    .filter((order) => !activityOf(db, order, (month) => month > period).count)
    .map((order) => orderVariance(db, version, order))

export function totalVariance(orders: CostVariance[]): CostVariance {
  const sum = (key: keyof CostVariance) => sumOf(orders, (order) => order[key])
  return {
    stdTotal: sum('stdTotal'),
    actualTotal: sum('actualTotal'),
    totalVariance: sum('totalVariance'),
    materialPrice: sum('materialPrice'),
    materialUsage: sum('materialUsage'),
    laborRate: sum('laborRate'),
    laborEfficiency: sum('laborEfficiency'),
    overheadSpending: sum('overheadSpending'),
    overheadEfficiency: sum('overheadEfficiency'),
  }
}

function orderVariance(db: Database, version: StoredVersion, order: StoredWorkOrder): WorkOrderVarianceRow {
  const { id: woId, woNo, status, materialId, finishedQty } = order
  // Takes in the months of the order's whole life, not just the reported one.
  const actual = activityOf(db, order, () => true)
  const components = componentVariances(db, version, order)
  const standard = standardOf(version, materialId)
  const unitHours = standard ? standardHours(standard) : 0
  // Returns the rate or spending variance first, then efficiency. With a unit cost of 30 for 2
  // hours, 10 finished, 22 hours worked and 350 spent, the hours are worth 330 at the standard
  // rate. The rate variance is 20 and efficiency is 330 - 300 = 30.
  const split = (element: 'laborCost' | 'overheadCost') => {
    const unitCost = standard?.[element] ?? 0
    // Zero standard hours would mean a division by zero. The rate variance then takes the whole
    // actual cost.
    const atStandardRate = unitHours ? round2((actual.hours * unitCost) / unitHours) : 0
    return [
      round2(actual[element] - atStandardRate),
      round2(atStandardRate - unitCost * finishedQty),
    ] as const
  }
  const [laborRate, laborEfficiency] = split('laborCost')
  const [overheadSpending, overheadEfficiency] = split('overheadCost')
  const parts = {
    materialPrice: sumOf(components, ({ priceVariance }) => priceVariance),
    materialUsage: sumOf(components, ({ usageVariance }) => usageVariance),
    laborRate,
    laborEfficiency,
    overheadSpending,
    overheadEfficiency,
  }
  // The total adds every field of parts, so a field added there changes it. The standard total is
  // derived below as actual minus variance, which keeps the three figures in agreement despite the
  // rounding of the parts.
  const [actualTotal, variance] = [totalCost(actual), sumOf(Object.values(parts), Number)]
  return {
    woId,
    woNo,
    status,
    ...materialNames(db, materialId),
    ...parts,
    finishedQty,
    hours: actual.hours,
    stdHours: round4(unitHours * finishedQty),
    actualTotal,
    stdTotal: round2(actualTotal - variance),
    totalVariance: variance,
    lossAmount: actual.left,
    hasStd: Boolean(standard),
    missingStd: components.filter(({ hasStd }) => !hasStd).length,
  }
}
