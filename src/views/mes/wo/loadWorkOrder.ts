/*
 * Fetches an order and, page by page, its documents and reports in parallel, then totals the scrap
 * documents.
 */
import type { PageQuery, PageResult } from '@/api/client'
import { getWorkOrder, listWorkOrderDocs, listWorkOrderReports } from '@/api/mes/wo'
import { WoDocKind } from '@/enums'
import { round4, sumBy } from '@/utils/number'

const PAGE_SIZE = 200

/** An order with all its documents and reports. */
export async function loadWorkOrder(id: number) {
  const [order, docs, reports] = await Promise.all([
    getWorkOrder(id),
    allPages(listWorkOrderDocs, id),
    allPages(listWorkOrderReports, id),
  ])
  const scrapDocs = docs.filter(({ kind }) => kind === WoDocKind.SCRAP)
  // A missing order is handed back as it came, without the lists.
  return order && { order, docs, reports, scrapIn: sumBy(scrapDocs, 'totalQty', round4) }
}

async function allPages<Row extends { id: number }>(
  list: (query: PageQuery & { woId: number }) => Promise<PageResult<Row>>,
  woId: number,
): Promise<Row[]> {
  // By id, since a document that is posted meanwhile shifts the pages.
  const rows = new Map<number, Row>()
  for (let current = 1; ; current += 1) {
    const { records, total } = await list({ woId, current, size: PAGE_SIZE })
    // A row met on two pages is kept once, in its later state.
    for (const row of records) rows.set(row.id, row)
    // An empty page ends the loop even if the total promises more. For 401 rows it ends after page
    // 3, as 600 is not below 401.
    if (!records.length || !(current * PAGE_SIZE < total)) return [...rows.values()]
  }
}
