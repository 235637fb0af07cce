import type { Inspection, InspectionDetail, InspectionPayload } from '@/api/mes/inspection'
import { listWorkOrders } from '@/api/mes/wo'
import type { InspectionPlanDetail, InspectionPlanItem } from '@/api/qms/plan'
import { listHolds } from '@/api/wms/hold'
import { listMaterialOptions } from '@/api/wms/material'
import { allPages } from '@/composables/listAnswer'
import { InspectionMethod, InspectionResult, InspectionType, StockHoldStatus } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { numberOrNull, round4, sumBy, toNumber } from '@/utils/number'
import { isOutOfLimits, parseMeasuredValues } from '@/utils/qms/measurement'
import { materialText } from '@/utils/wms/helpers'

/** What the inspector has entered, by the names of the plan's items: a plan that is changed gets new ones. */
export interface Findings {
  measuredText: Record<string, string>
  defectCount: Record<string, number | null>
}

type Named<Item> = Item & { key: string }

/** Items by their names; a second one with the same name counts. */
export function named<Item extends { name: string }>(items: readonly Item[]): Named<Item>[] {
  const seen = new Map<string, number>()
  return items.map((item) => {
    const n = (seen.get(item.name) ?? 0) + 1
    seen.set(item.name, n)
    return { ...item, key: n === 1 ? item.name : `${item.name} ${n}` }
  })
}

export interface InspectionValues extends Findings {
  id?: number
  type: InspectionType
  sourceNo: string | null
  woOpId: number | null
  opName?: string | null
  materialId: number | null
  materialLabel: string
  batchNo: string | null
  inspectQty: number | null
  defectType: string | null
  defectDesc: string | null
  inspectDate: string
  remark: string | null
  /** The inspector gives the verdict even where a plan applies. */
  manual: boolean
  sampleQty: number | null
  defectQty: number | null
  result: InspectionResult
}

export const emptyInspection = (): InspectionValues => ({
  type: InspectionType.IQC,
  sourceNo: '',
  woOpId: null,
  materialId: null,
  materialLabel: '',
  batchNo: '',
  inspectQty: null,
  defectType: null,
  defectDesc: '',
  inspectDate: getTodayDate(),
  remark: '',
  manual: false,
  sampleQty: null,
  defectQty: 0,
  result: InspectionResult.PASS,
  measuredText: {},
  defectCount: {},
})

/** What a form begins with that inspects goods of a receipt: all that it has on hold, on whichever shelves. */
export async function incomingLot(
  sourceNo: string,
  { materialCode, batchNo }: { materialCode?: string; batchNo?: string },
): Promise<Partial<InspectionValues>> {
  const [found, holds] = await Promise.all([
    materialCode ? listMaterialOptions(materialCode) : [],
    allPages((page) => listHolds({ keyword: sourceNo, status: StockHoldStatus.PENDING, ...page })),
  ])
  const material = found.find(({ code }) => code === materialCode)
  const lot = holds.filter(
    (hold) =>
      hold.sourceNo === sourceNo &&
      hold.materialCode === materialCode &&
      (hold.batchNo ?? '') === (batchNo ?? ''),
  )
  return {
    sourceNo,
    materialId: material?.id ?? null,
    materialLabel: material ? materialText({ materialCode, materialName: material.name }) : '',
    batchNo: batchNo ?? '',
    inspectQty: sumBy(lot, 'qty', round4) || null,
  }
}

/** The same for what a work order makes: the first article of an operation, or finished goods. */
export async function madeLot(
  woNo: string,
  { qty, woOpId }: { qty?: string; woOpId?: string },
): Promise<Partial<InspectionValues>> {
  const { records } = await listWorkOrders({ woNo, size: 5 })
  const order = records.find((each) => each.woNo === woNo)
  return {
    type: woOpId ? InspectionType.FAI : InspectionType.FQC,
    sourceNo: woNo,
    woOpId: numberOrNull(woOpId),
    materialId: order?.materialId ?? null,
    materialLabel: order ? materialText(order) : '',
    inspectQty: numberOrNull(qty),
  }
}

export function toInspectionValues(
  { items, ...record }: InspectionDetail,
  row: Inspection,
): InspectionValues {
  const saved = named(items ?? [])
  return {
    ...record,
    materialLabel: materialText(record.materialCode ? record : row),
    inspectQty: numberOrNull(record.inspectQty),
    sampleQty: numberOrNull(record.sampleQty),
    defectQty: numberOrNull(record.defectQty),
    manual: !record.planId,
    measuredText: Object.fromEntries(saved.map(({ key, measured }) => [key, String(measured ?? '')])),
    // The saved items that are measured have their number of defects, too.
    defectCount: Object.fromEntries(
      saved.flatMap((item) => (item.measured == null ? [[item.key, toNumber(item.defectCount)]] : [])),
    ),
  }
}

export const isMeasured = ({ method }: Pick<InspectionPlanItem, 'method'>) =>
  method === InspectionMethod.QUANTITATIVE

/** What the inspector has found about items that the plan has no more; the lot would pass without it. */
export function unplacedFindings(
  { measuredText, defectCount }: Findings,
  plan?: InspectionPlanDetail | null,
) {
  const items = new Map(named(plan?.items ?? []).map((item) => [item.key, isMeasured(item)]))
  const texts = Object.entries(measuredText).filter(([key, text]) => text?.trim() && items.get(key) !== true)
  const counts = Object.entries(defectCount).filter(([key, count]) => count && items.get(key) !== false)
  return [...texts, ...counts].map(([name, found]) => ({ name, found: String(found) }))
}

/** How many values an item has, and how many defects. */
export function tallyItem(item: Named<InspectionPlanItem>, { measuredText, defectCount }: Findings) {
  if (!isMeasured(item)) return { values: 0, defects: toNumber(defectCount[item.key]) }
  const values = parseMeasuredValues(measuredText[item.key])
  return { values: values.length, defects: values.filter((value) => isOutOfLimits(value, item)).length }
}

export function judgeLot(items: readonly { critical: number; defects: number }[], rejectQty?: number | null) {
  const total = items.reduce((sum, { defects }) => sum + defects, 0)
  const hasCritical = items.some(({ critical, defects }) => critical === 1 && defects > 0)
  return { total, fails: hasCritical || total >= Number(rejectQty ?? 1) }
}

/** With a plan the findings go to the server, which judges; without one only the inspector's verdict does. */
export function toInspectionPayload(
  form: InspectionValues,
  plan?: InspectionPlanDetail | null,
): InspectionPayload {
  const head = {
    type: form.type,
    sourceNo: form.sourceNo || null,
    woOpId: form.type === InspectionType.FAI ? form.woOpId : null,
    materialId: form.materialId!,
    batchNo: form.batchNo || null,
    inspectQty: form.inspectQty!,
    defectType: form.defectType || null,
    defectDesc: form.defectDesc || null,
    inspectDate: form.inspectDate,
    remark: form.remark || null,
  }
  if (!plan)
    return { ...head, sampleQty: form.sampleQty!, defectQty: form.defectQty ?? 0, result: form.result }
  const items = named(plan.items).map((item) => ({
    planItemId: item.id,
    measured: isMeasured(item) ? parseMeasuredValues(form.measuredText[item.key]) : null,
    defectCount: isMeasured(item) ? null : (form.defectCount[item.key] ?? 0),
  }))
  return { ...head, planId: plan.id, items }
}
