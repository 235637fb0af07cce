/*
 * Builds the data of the quality screen in one pass over the stored tables. Confirmed inspections
 * are the base: the month's part of them feeds the rates, types, defects and suppliers, while the
 * trend and the latest list draw on all confirmed ones. Scrap and production yield come from this
 * month's work reports, and the ncrs table is read apart for its counts and its open list. Nothing
 * is written, so each call reflects the tables as they stand.
 */
import type { QualityScreenData } from '../../../../src/api/bi/screen.ts'
import { InspectionType } from '../../../../src/enums.ts'
import type { Database } from '../../../state.ts'
import { woReports } from '../../mes/workOrderBook.ts'
import { inspections, ncrs, type StoredInspection } from '../../qms/tables.ts'
import { materials } from '../../wms/catalogue.ts'
import { outputOf, yieldOf } from './production.ts'
import { groups, isThisMonth, labelOf, lastFortnight, LATEST, percent } from './sums.ts'

/**
 * A lot counts as rejected on FAIL alone; a lot with another result that is not PASS still counts
 * towards the pass rate.
 */
const rejected = (lots: StoredInspection[]) => lots.filter(({ result }) => result === 'FAIL').length

/**
 * Eight lots with one FAIL give a total of 8 and a rate of 87.5. With no lots the rate is null,
 * not 0.
 */
const passes = (lots: StoredInspection[]) => ({
  total: lots.length,
  rate: percent(lots.length - rejected(lots), lots.length),
})

export function qualityScreen(db: Database): QualityScreenData {
  const confirmed = db(inspections).rows.filter(({ status }) => status === 'CONFIRMED')
  const month = confirmed.filter(({ inspectDate }) => isThisMonth(inspectDate))
  // Selects from the month's lots, so the rates built on it leave out earlier months.
  const ofType = (...types: string[]) => month.filter(({ type }) => types.includes(type))
  // Wider than rejected: a result other than PASS is enough, but a defect type must be present,
  // which the assertion in the defects grouping relies on.
  const faulty = month.filter(({ result, defectType }) => result !== 'PASS' && defectType)
  const supplied = ofType('IQC').filter(({ supplierName }) => supplierName)
  const output = outputOf(db(woReports).rows.filter(({ reportDate }) => isThisMonth(reportDate)))
  // Open ones count whatever their age, whereas raised below is limited to this month and leaves
  // out cancelled ones.
  const open = db(ncrs).rows.filter(({ status }) => status === 'OPEN' || status === 'APPROVING')
  const raised = db(ncrs).rows.filter(
    ({ status, createTime }) => status !== 'CANCELLED' && isThisMonth(createTime),
  )
  // The trend filters confirmed rather than month, since fourteen days often reach back into the
  // previous month. A supplier's rate cannot be null, because a group holds at least one lot; the
  // ten lowest rates are kept, worst first. The latest inspections are the last rows in table
  // order, reversed.
  return {
    kpi: {
      inspections: month.length,
      passRate: passes(month).rate,
      iqcRate: passes(ofType('IQC')).rate,
      processRate: passes(ofType('IPQC', 'FQC')).rate,
      productionYield: yieldOf(output),
      scrapQty: output.scrap,
      openNcr: open.length,
      monthNcr: raised.length,
      doneNcr: raised.filter(({ status }) => status === 'DONE').length,
    },
    trend: lastFortnight().map((day) => ({
      day,
      ...passes(confirmed.filter(({ inspectDate }) => inspectDate === day)),
    })),
    byType: Object.values(InspectionType)
      .map((type) => ({ type, label: labelOf(db, 'mes_qc_type', type), ...passes(ofType(type)) }))
      .filter(({ total }) => total),
    defects: groups(faulty, ({ defectType }) => defectType!)
      .map(([value, lots]) => ({ value, label: labelOf(db, 'mes_defect_type', value), times: lots.length }))
      .sort((a, b) => b.times - a.times),
    suppliers: groups(supplied, ({ supplierName }) => supplierName!)
      .map(([name, lots]) => ({ name, total: lots.length, rate: passes(lots).rate!, fail: rejected(lots) }))
      .sort((a, b) => a.rate - b.rate)
      .slice(0, 10),
    inspections: confirmed
      .slice(-LATEST)
      .reverse()
      .map(({ inspectDate, inspNo, type, materialId, defectQty, result }) => ({
        date: inspectDate,
        inspNo,
        type,
        typeLabel: labelOf(db, 'mes_qc_type', type),
        material: db(materials).get(materialId).name,
        defectQty,
        result,
        resultLabel: labelOf(db, 'mes_qc_result', result),
      })),
    ncrs: open.map(({ ncrNo, materialId, defectType, qty, status }) => ({
      ncrNo,
      material: db(materials).get(materialId).name,
      defectType: defectType ?? null,
      defectLabel: labelOf(db, 'mes_defect_type', defectType),
      qty,
      status,
      statusLabel: labelOf(db, 'qms_ncr_status', status),
    })),
  }
}
