/*
 * Turns confirmed inspections into quality figures: monthly pass rates, defects by type, a record
 * per supplier and the measured series behind control charts. The inspections come through
 * confirmedIn, which sorts them by date, and grouped keeps that order, so months and chart points
 * run from oldest to newest. The routes only read. The listener answers another module's question
 * about one supplier by adding to the figures object it is handed. A concession counts as passed
 * in the rates and only FAIL counts against them.
 */
import type {
  AnalysisRange,
  DefectParetoRow,
  PassRateTrendRow,
  SpcItemOption,
  SpcResult,
  SupplierQualityRow,
} from '../../../src/api/qms/analysis.ts'
import { NotFound } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import { suppliers } from '../scm/partners.ts'
import { supplierQualityAsked } from '../scm/sourcing/evaluations.ts'
import { namesOfMaterial } from '../wms/catalogue.ts'
import { claimsOf } from './claims.ts'
import { plans } from './plans.ts'
import { analyseProcess, type Subgroup } from './spc.ts'
import { inspections, type StoredInspection } from './tables.ts'

/** Only confirmed inspections count; the oldest come first. */
const confirmedIn = (db: Database, { beginDate, endDate }: AnalysisRange = {}): StoredInspection[] =>
  db(inspections)
    .rows.filter(({ status }) => status === 'CONFIRMED')
    .filter(({ inspectDate }) => inspectDate >= (beginDate || '0') && inspectDate <= (endDate || '9'))
    .toSorted((a, b) => a.inspectDate.localeCompare(b.inspectDate))

/**
 * Gives one row per supplier with confirmed inspections in the range, in the order of their first
 * inspection. Lots whose supplier is not found drop out, since flatMap removes the empty array.
 * Reading lots[0] is sound because grouped creates a group only when it has a row to put in it.
 */
export const supplierQuality = (
  db: Database,
  range: AnalysisRange,
): (SupplierQualityRow & { supplierId: number })[] =>
  grouped(confirmedIn(db, range), ({ supplierId }) => supplierId).flatMap((lots) => {
    const supplier = db(suppliers).find(lots[0]!.supplierId)
    if (!supplier) return []
    const count = (result: string) => lots.filter((lot) => lot.result === result).length
    const [defectQty, sampleQty] = [sumOf(lots, (lot) => lot.defectQty), sumOf(lots, (lot) => lot.sampleQty)]
    // The pass rate is 100 less the share of failed lots: 1 FAIL in 8 lots gives 100 - 100 / 8 =
    // 87.5. Concessions lift this rate but are not part of passCount, so the two need not agree.
    // The defect rate counts pieces, not lots: 3 defects in 200 sampled give 1.5. With nothing
    // sampled it is null, which avoids a division by zero.
    return {
      supplierId: supplier.id,
      groupKey: supplier.code,
      groupName: supplier.name,
      totalCount: lots.length,
      passCount: count('PASS'),
      failCount: count('FAIL'),
      concessionCount: count('CONCESSION'),
      passRate: round2(100 - (count('FAIL') * 100) / lots.length),
      defectRate: sampleQty ? round2((defectQty * 100) / sampleQty) : null,
      defectQty,
      sampleQty,
    }
  })

/**
 * Groups appear in the order of their first row, and rows keep their order within a group. Keys
 * are matched as a Map matches them, so keyOf has to return a plain value such as a number or
 * string; a fresh object per row would put each row in its own group.
 */
function grouped<T>(rows: T[], keyOf: (row: T) => unknown): T[][] {
  const groups = new Map<unknown, T[]>()
  for (const row of rows) {
    const key = keyOf(row)
    if (!groups.has(key)) groups.set(key, [])
    groups.get(key)!.push(row)
  }
  return [...groups.values()]
}

/**
 * Makes one subgroup per inspection that measured this plan item. Inspections without the item,
 * with an empty list or with a result that is not a list of values are skipped. The order of the
 * lots carries over, so they must arrive oldest first.
 */
const subgroupsOf = (lots: StoredInspection[], planItemId: number): Subgroup[] =>
  lots.flatMap(({ inspNo, inspectDate: date, items }) => {
    const values = items.find((item) => item.planItemId === planItemId)?.measured
    return Array.isArray(values) && values.length ? { inspNo, date, values } : []
  })

export default defineModule({
  name: 'qms',
  menus: {
    '/qms': [
      {
        id: 12006,
        name: ['质量分析', 'Quality Analysis'],
        path: 'analysis',
        component: 'qms/analysis/index',
        icon: 'PieChartOutlined',
        perms: 'qms:analysis:list',
        roles: ['quality', 'gm', 'purchaser'],
      },
      {
        id: 12007,
        name: ['质量过程控制图', 'Process Control Charts'],
        path: 'spc',
        component: 'qms/spc/index',
        icon: 'LineChartOutlined',
        perms: 'qms:spc:list',
        roles: ['quality', 'gm', 'workshop'],
      },
    ],
  },

  listeners: [
    supplierQualityAsked.listen(({ db }, { supplierId, from, to, figures }) => {
      // Takes the same confirmed lots as the analysis routes, with both end dates included.
      const lots = confirmedIn(db, { beginDate: from, endDate: to }).filter(
        (lot) => lot.supplierId === supplierId,
      )
      const claimed = claimsOf(db, supplierId).filter(({ claimDate }) => claimDate >= from && claimDate <= to)
      // The results are added, not assigned, so whatever the figures already hold is kept. The
      // asker gets its answer through this object, as nothing is returned.
      figures.iqcBatches += lots.length
      figures.iqcPassBatches += lots.filter(({ result }) => result !== 'FAIL').length
      figures.claimCount += claimed.length
      figures.claimAmount += sumOf(claimed, ({ amount }) => amount)
    }),
  ],

  routes({ db, get }) {
    const [reading, charting] = [{ perm: 'qms:analysis:list' }, { perm: 'qms:spc:list' }]
    // The key joins the month and the inspection type, as in '2025-03' followed by the type, so
    // each type has its own row per month. Both can be read from the first lot because the whole
    // group shares them.
    get<PassRateTrendRow[]>(
      '/qms/analysis/trend',
      ({ query }) =>
        grouped(confirmedIn(db, query), (lot) => lot.inspectDate.slice(0, 7) + lot.type).map((lots) => ({
          month: lots[0]!.inspectDate.slice(0, 7),
          type: lots[0]!.type,
          total: lots.length,
          pass: lots.filter(({ result }) => result !== 'FAIL').length,
        })),
      reading,
    )
    get<DefectParetoRow[]>(
      '/qms/analysis/pareto',
      ({ query }) => {
        // Lots without a defect type join those recorded as OTHER, in one row.
        const typeOf = ({ defectType }: StoredInspection) => defectType ?? 'OTHER'
        // A passed lot is left out even if it had some defects, and so is a failed one with a
        // defect quantity of zero.
        const defective = confirmedIn(db, query).filter(
          ({ result, defectQty }) => result !== 'PASS' && defectQty,
        )
        // The largest quantity comes first, as a Pareto chart needs.
        return grouped(defective, typeOf)
          .map((lots) => ({ defectType: typeOf(lots[0]!), qty: sumOf(lots, (lot) => lot.defectQty) }))
          .toSorted((a, b) => b.qty - a.qty)
      },
      reading,
    )
    get<SupplierQualityRow[]>('/qms/analysis/supplier', ({ query }) => supplierQuality(db, query), reading)

    get<SpcItemOption[]>(
      '/qms/analysis/spc-items',
      () => {
        // Read once for all plans and without a date range, so the subgroup counts cover the whole
        // history and can exceed what a chart over a shorter range shows.
        const lots = confirmedIn(db)
        return db(plans).rows.flatMap(({ name: planName, materialId, items }) =>
          items.flatMap(({ id: planItemId, name: itemName, unit }) => {
            const subgroups = subgroupsOf(lots, planItemId).length
            const materialName = materialId ? namesOfMaterial(db, materialId).materialName : null
            // An item that has never been measured is not offered for charting.
            return subgroups ? { planItemId, itemName, unit, planName, materialName, subgroups } : []
          }),
        )
      },
      charting,
    )
    get<SpcResult>(
      '/qms/analysis/spc',
      ({ query, say }) => {
        // Item ids are searched across all plans. A missing or non-numeric planItemId becomes NaN,
        // which equals no id, and ends in NotFound.
        const item = db(plans)
          .rows.flatMap(({ items }) => items)
          .find(({ id }) => id === Number(query.planItemId))
        if (!item) throw new NotFound()
        const { lowerLimit, upperLimit, unit, standard } = item
        const subgroups = subgroupsOf(confirmedIn(db, query), item.id)
        // The results of analyseProcess are spread last, so they win over a plan field of the same
        // name.
        return { lowerLimit, upperLimit, unit, standard, ...analyseProcess(subgroups, item, say) }
      },
      charting,
    )
  },
})
