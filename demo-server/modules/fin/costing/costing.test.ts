/*
 * Checks on the demo data that the cost figures agree with each other: across months, with the
 * value of the stock, and between an order's standard and its parts.
 */
import { expect, it } from 'vitest'
import { stockValues } from '../../../books/stockTables.ts'
import { period } from '../../../clock.ts'
import { sumOf } from '../../../money.ts'
import { startServer } from '../../../testing.ts'
import { totalCost, workOrders } from '../../mes/workOrderBook.ts'
import { cutoffNow, materialCosts, workOrderCosts } from './periodCosts.ts'
import { versionFor } from './standardBook.ts'
import { componentVariances, orderVariances } from './variances.ts'

it('rolls costs from month to month up to the value of the stock', async () => {
  const { db } = (await startServer()).server
  // Both cutoffs are taken at the same moment, so they see the same rows and differ in the month
  // alone.
  const [last, present] = [cutoffNow(db, period(-1)), cutoffNow(db, period())]

  expect(sumOf(materialCosts(db, present), (row) => row.closeAmount)).toBeCloseTo(
    sumOf(db(stockValues).rows, ({ amount }) => amount),
  )
  expect(sumOf(workOrderCosts(db, present), (row) => row.wipOpen)).toBeCloseTo(
    sumOf(workOrderCosts(db, last), (row) => row.wipClose),
  )
  // Nothing may get lost on an order: what it opened with plus what it was charged equals what was
  // delivered, still held or written off.
  for (const row of workOrderCosts(db, present)) {
    expect(row.wipOpen + totalCost(row)).toBeCloseTo(row.finishedAmount + row.wipClose + row.lossAmount)
  }

  const version = versionFor(db, last.period)!
  const [order] = orderVariances(db, version, last.period)
  const parts = componentVariances(db, version, db(workOrders).get(order!.woId))
  const { laborCost, overheadCost } = version.items.find(
    (item) => item.materialId === db(workOrders).get(order!.woId).materialId,
  )!
  // Parts are already standard quantities for the whole order, whereas labor and overhead are per
  // unit and need the finished quantity.
  const standard =
    sumOf(parts, (part) => part.stdQty * part.stdPrice) + (laborCost + overheadCost) * order!.finishedQty
  // Zero digits allow a difference below 0.5, which leaves room for the rounding of unit costs.
  expect(order!.stdTotal).toBeCloseTo(standard, 0)
})
