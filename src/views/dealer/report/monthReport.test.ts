/*
 * Checks the search for a month's report across several pages, and the merging of its figures with
 * the catalogue.
 */
import { expect, it, vi } from 'vitest'
import { getDealerReport, listDealerReports, type DealerReport } from '@/api/scm/dealer'
import type { LineMaterial } from '@/api/scm/recordTypes'
import { findReport, toReportLines } from './monthReport'

vi.mock('@/api/scm/dealer')

it('finds a month beyond the first page, however small the server makes its pages', async () => {
  // The month becomes the id, so the report of 202601 has id 1.
  const reports = [202603, 202602, 202601].map((period) => ({ id: period % 100, period }) as DealerReport)
  // Gives two reports a page whatever size is asked for, which puts 202601 on the second page.
  vi.mocked(listDealerReports).mockImplementation(async ({ current = 1 }) => ({
    records: reports.slice(current * 2 - 2, current * 2),
    total: reports.length,
  }))
  vi.mocked(getDealerReport).mockImplementation(async (id) => reports.find((each) => each.id === id)!)
  expect(await findReport(202601)).toMatchObject({ id: 1 })
  // A month without a report must end the search: it stops when all three rows have been seen.
  expect(await findReport(202512)).toBeUndefined()
})

it('keeps a reported product that has left the catalogue, and a reported 0', () => {
  const catalog = [{ materialId: 1 }, { materialId: 2 }] as LineMaterial[]
  // Product 9 is missing from the catalogue and is expected last. The 0 sold of product 1 must
  // stay 0, unlike the null of product 2, which was not reported.
  const reported = [
    { materialId: 9, sellQty: 3, stockQty: 4 },
    { materialId: 1, sellQty: 0, stockQty: 7 },
  ] as DealerReport['items']
  expect(
    toReportLines(catalog, reported).map((line) => [line.materialId, line.sellQty, line.stockQty]),
  ).toEqual([
    [1, 0, 7],
    [2, null, null],
    [9, 3, 4],
  ])
})
