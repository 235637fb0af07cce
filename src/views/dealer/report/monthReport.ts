/*
 * Finds a dealer's report of one month and lays its figures over the catalogue. findReport reads
 * the list page by page and fetches the full report as soon as a row matches; toReportLines joins
 * reported items and products by materialId.
 */
import { getDealerReport, listDealerReports, type DealerReport, type DealerReportRow } from '@/api/scm/dealer'
import type { LineMaterial } from '@/api/scm/recordTypes'
import type { Period } from '@/utils/fin/period'
import { numberOrNull } from '@/utils/number'

const PAGE_SIZE = 100

/** Looks through all of the dealer's reports: one that was missed would be overwritten. */
export async function findReport(period: Period): Promise<DealerReport | undefined> {
  const seen: DealerReportRow[] = []
  for (let current = 1; ; current++) {
    const { records, total } = await listDealerReports({ current, size: PAGE_SIZE })
    const found = records.find((row) => Number(row.period) === period)
    if (found) return getDealerReport(found.id)
    seen.push(...records)
    // Counts the rows received, as the server may send smaller pages than asked for. An empty page
    // also ends the loop, which could otherwise run on if total is never reached.
    if (!records.length || seen.length >= total) return undefined
  }
}

export interface ReportLine extends LineMaterial {
  key: number
  /**
   * Null means that nothing was reported, 0 that zero was.
   */
  sellQty: number | null
  stockQty: number | null
}

/** The catalogue's products, then those of the report that can't be ordered any more. */
export function toReportLines(catalog: LineMaterial[], reported: DealerReport['items'] = []): ReportLine[] {
  const figures = new Map(reported.map((item) => [item.materialId, item]))
  // A map keeps the place of the first entry but the value of the last, so a product in both lists
  // stays where the catalogue has it and takes its name and unit from the report.
  const products = new Map([...catalog, ...reported].map((item) => [item.materialId, item]))
  return [...products.values()].map(({ materialId, materialCode, materialName, spec, unit }) => ({
    key: materialId,
    materialId,
    materialCode,
    materialName,
    spec,
    unit,
    sellQty: numberOrNull(figures.get(materialId)?.sellQty),
    stockQty: numberOrNull(figures.get(materialId)?.stockQty),
  }))
}
