import type { EquipmentOption } from '@/api/mes/equipment'
import type { WorkOrderMold } from '@/api/mes/mold'
import type { WoOp, WoReportPayload, WorkOrder } from '@/api/mes/wo'
import { getTodayDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { leftToReport } from '@/utils/mes/wo'
import { round4, roundTo, toNumber } from '@/utils/number'

/** Proposes what is left of the operation as good output, in its standard time. */
export function proposedReport(
  order: Pick<WorkOrder, 'qty' | 'ops'>,
  op: WoOp,
  equipment: EquipmentOption[],
  molds: WorkOrderMold[],
): WoReportPayload {
  const remaining = leftToReport(order, op)
  const machines = equipment.filter(({ workCenterId }) => workCenterId === op.workCenterId)
  return {
    opId: op.id,
    reportDate: getTodayDate(),
    goodQty: remaining,
    scrapQty: 0,
    hours: roundTo(toNumber(op.stdHours) * remaining, 2),
    remark: '',
    operatorId: null,
    equipmentId: molds[0]?.equipmentId ?? onlyOne(machines),
    moldId: onlyOne(molds),
  }
}

export function shotsHint(
  mold: WorkOrderMold | undefined,
  { goodQty, scrapQty }: Partial<WoReportPayload>,
): string {
  if (!mold) return translate('mes.wo.moldRequired')
  const shots = Math.ceil(round4(toNumber(goodQty) + toNumber(scrapQty)) / (toNumber(mold.cavities) || 1))
  const used = toNumber(mold.usedCount) + shots
  return mold.designLife
    ? translate('mes.wo.shotsHintLife', { shots, used, life: mold.designLife })
    : translate('mes.wo.shotsHint', { shots, used })
}

const onlyOne = (choices: { id: number }[]) => (choices.length === 1 ? choices[0]!.id : null)
