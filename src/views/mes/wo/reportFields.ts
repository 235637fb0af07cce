/*
 * Prefills a production report for one operation and words the hint on how far its shots wear the
 * mould.
 */
import type { EquipmentOption } from '@/api/mes/equipment'
import type { WorkOrderMold } from '@/api/mes/mold'
import type { WoOp, WoReportPayload } from '@/api/mes/wo'
import { getTodayDate } from '@/utils/date'
import { translate } from '@/utils/i18n'
import { arrivedQty, leftToReport, type Made } from '@/utils/mes/wo'
import { round4, roundTo, toNumber } from '@/utils/number'

/**
 * Proposes what has arrived at the operation as good output, in its standard time. Where nothing has, the user knows more: beside
 * a 0 the hours would stay 0 when the quantity is typed.
 */
export function proposedReport(
  order: Made,
  op: WoOp,
  equipment: EquipmentOption[],
  molds: WorkOrderMold[],
): WoReportPayload {
  const arrived = arrivedQty(order, op)
  // A 0 remains only where nothing is left to report; otherwise a missing arrival becomes null,
  // and the hours follow it.
  const goodQty = arrived || !leftToReport(order, op) ? arrived : null
  const machines = equipment.filter(({ workCenterId }) => workCenterId === op.workCenterId)
  // Seven pieces at 0.333 hours give 2.331, thus 2.33. The first mould's equipment goes before the
  // work center's machine, even where several moulds leave the mould itself open.
  return {
    opId: op.id,
    reportDate: getTodayDate(),
    goodQty,
    scrapQty: 0,
    hours: goodQty === null ? null : roundTo(toNumber(op.stdHours) * goodQty, 2),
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
  // A begun shot counts whole: 11 pieces from 4 cavities make 2.75, thus 3. Rounding the sum first
  // keeps a floating-point remainder from adding a shot. Missing or zero cavities count as 1.
  const shots = Math.ceil(round4(toNumber(goodQty) + toNumber(scrapQty)) / (toNumber(mold.cavities) || 1))
  const used = toNumber(mold.usedCount) + shots
  return mold.designLife
    ? translate('mes.wo.shotsHintLife', { shots, used, life: mold.designLife })
    : translate('mes.wo.shotsHint', { shots, used })
}

const onlyOne = (choices: { id: number }[]) => (choices.length === 1 ? choices[0]!.id : null)
