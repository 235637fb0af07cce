/*
 * Keeps the expected demand per material and month. Posting a month that already has a forecast
 * replaces its quantity and remark, so there is one row for each pair. Access follows the
 * `mes:mrp` permissions.
 */
import type { ForecastPayload } from '../../../src/api/mes/plan.ts'
import { Refusal } from '../../answers.ts'
import { firstDayOf, isDate, period } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { defineTable, type Row } from '../../state.ts'
import { materialByCode } from '../scm/pricing.ts'
import { materials } from '../wms/catalogue.ts'
import { materialNames } from '../wms/stockNames.ts'

/**
 * Seeds three months per product, each 20 above the one before: THA-100 gets 300, 320 and 340.
 * Only the first month carries a remark.
 */
export const forecasts = defineTable<Row & ForecastPayload>((db) =>
  Object.entries({ 'THA-100': 300, 'THB-200': 160, 'VAC-020': 240 }).flatMap(([code, qty]) =>
    [0, 1, 2].map((month) => ({
      materialId: materialByCode(db, code).id,
      period: period(month),
      qty: qty + month * 20,
      remark: month ? null : '按近三个月销量',
    })),
  ),
)

export default defineModule({
  name: 'mes',
  routes({ db, post, resource }) {
    resource('/mes/forecast', forecasts, {
      only: ['list', 'remove'],
      perms: { read: 'mes:mrp:list', write: 'mes:mrp:run' },
      search: ['materialCode', 'materialName'],
      show: (row: Row & ForecastPayload) => ({ ...row, ...materialNames(db, row.materialId) }),
      filters: { beginPeriod: (row, first) => row.period >= Number(first) },
      // By month, then by material within a month.
      sort: (a, b) => a.period - b.period || a.materialId - b.materialId,
    })
    post<void, ForecastPayload>(
      '/mes/forecast',
      ({ body: { materialId, period: month, qty, remark } }) => {
        db(materials).get(materialId)
        // Written as `!(qty > 0)` so that an absent or non-numeric quantity is refused as well as
        // zero and negative ones.
        if (!isDate(firstDayOf(month)) || !(qty > 0))
          throw new Refusal('请填写月份和大于 0 的数量', 'Enter the month and a quantity above 0')
        // Looks for the pair first, since a second row would count the same demand twice.
        const old = db(forecasts).rows.find((row) => row.materialId === materialId && row.period === month)
        if (old) Object.assign(old, { qty, remark })
        else db(forecasts).insert({ materialId, period: month, qty, remark })
      },
      { perm: 'mes:mrp:run' },
    )
  },
})
