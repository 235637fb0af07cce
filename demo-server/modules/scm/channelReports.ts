// What dealers report each month: what they sold, and what they held at its end.
import type { ChannelReport, ChannelReportRow } from '../../../src/api/scm/channel.ts'
import type { DealerReportPayload } from '../../../src/api/scm/dealer.ts'
import { Refusal } from '../../answers.ts'
import type { Actor } from '../../access.ts'
import { plentiful } from '../../books/opening.ts'
import { now, period } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { isFound } from '../../search.ts'
import { defineTable, type Database } from '../../state.ts'
import { customers } from './partners.ts'
import { lineMaterial } from './promotions.ts'
import setup from './setup.ts'

/**
 * The customer's name and region and the totals are not stored. `showChannelReport` works them out
 * on each reading, so they follow later changes to the customer.
 */
export interface StoredChannelReport extends DealerReportPayload {
  id: number
  customerId: number
  period: number
  reportByName: string
  reportTime: string
}

export const channelReports = defineTable<StoredChannelReport>()

/** Replaces the dealer's report of that month where there is one. */
export function fileChannelReport(
  { db, user }: Actor,
  customerId: number,
  month: number,
  { remark, items }: DealerReportPayload,
): StoredChannelReport {
  // Zero is accepted for both quantities, but a negative or undefined one fails the comparison.
  // One bad line refuses the whole report.
  if (!items?.length || !items.every(({ sellQty, stockQty }) => sellQty >= 0 && stockQty >= 0)) {
    throw new Refusal('请填写销量和库存', 'Enter the sales and the stock')
  }
  const table = db(channelReports)
  const values = { customerId, period: month, remark, items, reportByName: user.nickname, reportTime: now() }
  // Customer and month together act as the key. Filing the same month again updates the row found
  // under its existing id, so reports written through here do not pile up.
  const earlier = table.rows.find((row) => row.customerId === customerId && row.period === month)
  return earlier ? table.update(earlier.id, values) : table.insert(values)
}

/**
 * Adds what the stored report lacks: customer, totals and material names. The line ids are just
 * positions counted from 1, so they are unique within one report only and may point to another
 * material after the dealer files again.
 */
export function showChannelReport(db: Database, report: StoredChannelReport): ChannelReport {
  const { name, region } = db(customers).get(report.customerId)
  return {
    ...report,
    customerName: name,
    region,
    itemCount: report.items.length,
    sellTotal: sumOf(report.items, ({ sellQty }) => sellQty),
    stockTotal: sumOf(report.items, ({ stockQty }) => stockQty),
    items: report.items.map((item, index) => ({
      ...item,
      ...lineMaterial(db, item.materialId),
      id: index + 1,
    })),
  }
}

/**
 * A region that is null or not in the dictionary gives an empty label.
 */
const regionName = (region: string | null) =>
  setup.dicts?.scm_region?.items.find(({ value }) => value === region)?.label ?? ''

export default defineModule({
  name: 'scm',
  history({ db, monthly, between }) {
    const products = plentiful(db, 'FINISHED').slice(0, 6)
    // The sample reports start at turn 8 and go through `fileChannelReport`, so they pass the same
    // checks as a dealer's own. The quantities are multiples of ten.
    monthly(3, 'sell', 'dealer', (by, turn) => {
      if (turn < 8) return
      for (const { id, contact } of db(customers).rows.filter(({ channel }) => channel === 'DEALER')) {
        const items = products.map(({ id: materialId }) => {
          return { materialId, sellQty: between(0, 12) * 10, stockQty: between(2, 20) * 10 }
        })
        const report = fileChannelReport(by, id, period(-1), {
          remark: turn % 3 ? null : '含项目备货',
          items,
        })
        // Filing has put in the acting user's nickname; the customer's contact takes its place
        // where there is one.
        report.reportByName = contact ?? report.reportByName
      }
    })
  },
  routes({ db, resource }) {
    // The resource only reads. Reports are written by `fileChannelReport`.
    resource<StoredChannelReport, ChannelReportRow>('/scm/channel/reports', channelReports, {
      only: ['list', 'get'],
      perms: 'scm:channel',
      filters: {
        // The text may match the customer's name, the region's code or its label.
        keyword: ({ customerName, region }, text) => isFound(text, customerName, region, regionName(region)),
      },
      // The latest month comes first, and within a month the highest id.
      sort: (a, b) => b.period - a.period || b.id - a.id,
      show(report) {
        // The items are needed for the totals but stay out of the list; `detail` returns them.
        const { items: _items, ...row } = showChannelReport(db, report)
        return row
      },
      detail: (report) => showChannelReport(db, report),
    })
  },
})
