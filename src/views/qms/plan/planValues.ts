/*
 * Converts an inspection plan between the detail the server gives, the form that is edited and the
 * payload that is saved. toPlanForm derives the switches of the form, such as scope and enabled,
 * from the stored values. toPlanPayload goes the other way and lets these switches decide which
 * values are sent and which become null. Items take the same path, and get a row key that exists
 * only while they are in the form.
 */
import type { InspectionPlanDetail, InspectionPlanPayload } from '@/api/qms/plan'
import { generateRowKey } from '@/composables/useLineItems'
import { InspectionLevel, InspectionMethod, InspectionType, SamplingMode } from '@/enums'
import { STATUS_DISABLED, STATUS_ENABLED } from '@/utils/constants'
import { numberOrNull } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

/**
 * The key identifies the row in the form; itemPayload leaves it out.
 */
export type PlanFormItem = InspectionPlanPayload['items'][number] & { key: string }

/** Fields that the scope, the sampling mode or an item's method hides keep their values until the plan is saved. */
export interface PlanForm extends Omit<InspectionPlanPayload, 'status' | 'items'> {
  id?: number
  enabled: boolean
  /**
   * Decides which of materialId and materialCategory is sent; the other becomes null.
   */
  scope: 'material' | 'category'
  materialLabel: string
  items: PlanFormItem[]
}

export const blankItem = (): PlanFormItem => ({
  key: generateRowKey(),
  name: '',
  method: InspectionMethod.QUANTITATIVE,
  standard: '',
  lowerLimit: null,
  upperLimit: null,
  unit: '',
  critical: false,
})

export const emptyPlanForm = (): PlanForm => ({
  name: '',
  inspType: InspectionType.IQC,
  enabled: true,
  scope: 'material',
  materialId: null,
  materialLabel: '',
  materialCategory: null,
  samplingMode: SamplingMode.AQL,
  fixedQty: null,
  acceptQty: 0,
  aql: 1,
  inspectionLevel: InspectionLevel.II,
  remark: '',
  items: [blankItem()],
})

/**
 * The spread also copies fields that PlanForm doesn't declare, which does no harm because
 * toPlanPayload picks its fields by name. The overrides must follow the spread, or the stored
 * values would win.
 */
export const toPlanForm = (plan: InspectionPlanDetail): PlanForm => ({
  ...plan,
  enabled: plan.status === STATUS_ENABLED,
  scope: plan.materialId ? 'material' : 'category',
  materialLabel: materialText(plan),
  fixedQty: numberOrNull(plan.fixedQty),
  aql: numberOrNull(plan.aql),
  items: plan.items.map((item) => ({
    ...item,
    key: generateRowKey(),
    lowerLimit: numberOrNull(item.lowerLimit),
    upperLimit: numberOrNull(item.upperLimit),
    critical: item.critical === 1,
  })),
})

/**
 * With a sampling mode that is neither FIXED nor AQL, all four sampling values go out as null. An
 * empty acceptQty counts as 0 under FIXED, so that a plan with fixedQty 5 and nothing entered
 * accepts no defects.
 */
export function toPlanPayload(form: PlanForm): InspectionPlanPayload {
  const { name, inspType, samplingMode, scope } = form
  const isFixed = samplingMode === SamplingMode.FIXED
  const isAql = samplingMode === SamplingMode.AQL
  return {
    name,
    inspType,
    samplingMode,
    materialId: scope === 'material' ? form.materialId : null,
    materialCategory: scope === 'category' ? form.materialCategory : null,
    fixedQty: isFixed ? form.fixedQty : null,
    acceptQty: isFixed ? (form.acceptQty ?? 0) : null,
    aql: isAql ? form.aql : null,
    inspectionLevel: isAql ? form.inspectionLevel : null,
    status: form.enabled ? STATUS_ENABLED : STATUS_DISABLED,
    remark: form.remark || null,
    items: form.items.map(itemPayload),
  }
}

/**
 * An empty standard or unit is sent as null. Limits use ?? instead of ||, so a lower limit of 0 is
 * kept as a real limit.
 */
function itemPayload({ name, method, standard, lowerLimit, upperLimit, unit, critical }: PlanFormItem) {
  const isMeasured = method === InspectionMethod.QUANTITATIVE
  return {
    name,
    method,
    standard: standard || null,
    lowerLimit: isMeasured ? (lowerLimit ?? null) : null,
    upperLimit: isMeasured ? (upperLimit ?? null) : null,
    unit: (isMeasured && unit) || null,
    critical,
  }
}
