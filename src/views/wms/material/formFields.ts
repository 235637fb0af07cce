/*
 * Maps a material and its planning data to one form and splits the form into two payloads again.
 * The material and its plan come as separate answers, so materialFields and planFields each give a
 * part that can be laid over emptyMaterial. On the way back each payload names its fields, so what
 * the form merely carried along isn't sent. Empty inputs become null there.
 */
import type { MaterialPlanDetail, MaterialPlanPayload, SubstitutePayload } from '@/api/mes/material'
import { PRICE_LEVEL_FIELDS, type Material, type MaterialPayload } from '@/api/wms/material'
import { generateRowKey } from '@/composables/useLineItems'
import { CostMethod, SupplyType } from '@/enums'

/** A material with the way it is planned, as the form edits them together. */
export interface MaterialFields
  extends
    Omit<MaterialPayload, 'category' | 'brand'>,
    Omit<MaterialPlanPayload, 'supplyType' | 'substitutes'> {
  id?: number
  category?: string | null
  brand?: string | null
  /** Empty for the automatic choice. */
  supplyType: SupplyType | ''
  substitutes: SubstituteLine[]
}

/**
 * While a line is being filled in, its material and its ratio may still be null.
 */
export interface SubstituteLine extends Omit<SubstitutePayload, 'substituteId' | 'ratio'> {
  key: string
  substituteId: number | null
  /** The picked material's text. */
  label: string
  ratio: number | null
}

/**
 * One list for the empty form, for reading and for sending. A decimal field added here is handled
 * in all three.
 */
const DECIMALS = [...PRICE_LEVEL_FIELDS, 'safetyStock', 'reorderPoint', 'reorderQty', 'refCost'] as const

const noDecimals = Object.fromEntries(DECIMALS.map((field) => [field, null])) as Record<
  (typeof DECIMALS)[number],
  null
>

/**
 * A function, so that each form gets its own list of substitutes.
 */
export const emptyMaterial = (): MaterialFields => ({
  code: '',
  name: '',
  spec: '',
  unit: '',
  category: undefined,
  brand: undefined,
  ...noDecimals,
  barcode: '',
  costMethod: CostMethod.WEIGHTED,
  defaultWarehouseId: null,
  defaultLocationId: null,
  batchEnabled: 0,
  serialEnabled: 0,
  iqcRequired: 0,
  remark: '',
  supplyType: '',
  leadDays: null,
  planner: '',
  minLot: null,
  lotMultiple: null,
  overIssueRate: 0,
  fqcRequired: 0,
  substitutes: [],
})

/** Servers may write decimals as texts. */
const decimal = (value: number | string | null | undefined) => (value == null ? null : Number(value))

/**
 * The decimals come after the spread to replace texts: '12.50' becomes 12.5. Null stays null, as a
 * plain Number would turn it into 0.
 */
export function materialFields(material: Material): Partial<MaterialFields> {
  const decimals = Object.fromEntries(DECIMALS.map((field) => [field, decimal(material[field])]))
  return { ...material, ...decimals, barcode: material.barcode ?? '' }
}

/**
 * Reads the numbers of a plan in the same way and gives each substitute a row key. The label is
 * put together from code and name.
 */
export function planFields(plan: MaterialPlanDetail): Partial<MaterialFields> {
  return {
    supplyType: plan.supplyType ?? '',
    leadDays: decimal(plan.leadDays),
    minLot: decimal(plan.minLot),
    lotMultiple: decimal(plan.lotMultiple),
    overIssueRate: Number(plan.overIssueRate),
    fqcRequired: plan.fqcRequired ?? 0,
    planner: plan.planner ?? '',
    substitutes: (plan.substitutes ?? []).map(
      ({ substituteId, substituteCode, substituteName, ratio, priority, remark }) => ({
        key: generateRowKey(),
        substituteId,
        label: `${substituteCode} ${substituteName}`,
        ratio: Number(ratio),
        priority,
        remark: remark ?? '',
      }),
    ),
  }
}

export function materialPayload(form: MaterialFields): MaterialPayload {
  // A price or a stock level of 0 is a value and is sent as such; only a missing one becomes null.
  const decimals = Object.fromEntries(DECIMALS.map((field) => [field, form[field] ?? null]))
  // A location is sent only along with a warehouse: without one, a location left in the form
  // becomes null. A barcode of blanks counts as none.
  return {
    code: form.code,
    name: form.name,
    spec: form.spec,
    unit: form.unit,
    category: form.category || null,
    brand: form.brand || null,
    ...(decimals as Record<(typeof DECIMALS)[number], number | null>),
    batchEnabled: form.batchEnabled,
    serialEnabled: form.serialEnabled,
    iqcRequired: form.iqcRequired,
    barcode: form.barcode?.trim() || null,
    defaultWarehouseId: form.defaultWarehouseId || null,
    defaultLocationId: (form.defaultWarehouseId && form.defaultLocationId) || null,
    costMethod: form.costMethod,
    remark: form.remark,
  }
}

/**
 * A phantom is sent without substitutes, even if the form still has lines from another supply
 * type.
 */
export function planPayload(form: MaterialFields): MaterialPlanPayload {
  const isPhantom = form.supplyType === SupplyType.PHANTOM
  // 0 lead days are kept, while a minimum lot or a lot multiple of 0 is sent as null, the same as
  // an empty input.
  return {
    supplyType: form.supplyType || null,
    leadDays: form.leadDays ?? null,
    minLot: form.minLot || null,
    lotMultiple: form.lotMultiple || null,
    overIssueRate: form.overIssueRate ?? 0,
    fqcRequired: form.fqcRequired ?? 0,
    planner: form.planner || null,
    // The form's rules have seen to it that every line has a material and a ratio.
    substitutes: isPhantom
      ? []
      : form.substitutes.map(({ substituteId, ratio, priority, remark }) => ({
          substituteId: substituteId!,
          ratio: ratio!,
          priority,
          remark: remark || null,
        })),
  }
}
