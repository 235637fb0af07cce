/*
 * Supplies the choices for inspection level and AQL and puts a sampling plan into one line of
 * text. formatSampling goes by the mode and takes the level's wording from INSPECTION_LEVELS.
 */
import { InspectionLevel, SamplingMode } from '@/enums'
import { translate } from '@/utils/i18n'

export interface Sampling {
  samplingMode: SamplingMode
  /** Of a fixed sample. */
  fixedQty: number | null
  acceptQty: number | null
  /** Of AQL sampling. */
  aql: number | null
  inspectionLevel: InspectionLevel | null
}

export const INSPECTION_LEVELS: { value: InspectionLevel; label: string }[] = [
  { value: InspectionLevel.S1, label: 'S-1' },
  { value: InspectionLevel.S2, label: 'S-2' },
  { value: InspectionLevel.S3, label: 'S-3' },
  { value: InspectionLevel.S4, label: 'S-4' },
  { value: InspectionLevel.I, label: 'I' },
  {
    value: InspectionLevel.II,
    // A getter, so that the translation happens at use and not when the list is built.
    get label() {
      return translate('qms.common.levelII')
    },
  },
  { value: InspectionLevel.III, label: 'III' },
]

/**
 * Written as text because a number would lose the trailing zero: 0.040 is the label, 0.04 the
 * value.
 */
export const AQL_VALUES = '0.040 0.065 0.10 0.15 0.25 0.40 0.65 1.0 1.5 2.5 4.0 6.5'
  .split(' ')
  .map((label) => ({ label, value: Number(label) }))

/**
 * A level that isn't listed is shown as it came; null or undefined gives an empty text.
 */
export const inspectionLevelLabel = (level: string | null | undefined): string =>
  INSPECTION_LEVELS.find(({ value }) => value === level)?.label ?? level ?? ''

export function formatSampling(plan: Partial<Sampling> | null | undefined): string {
  if (!plan) return ''
  if (plan.samplingMode === SamplingMode.FULL) return translate('qms.common.full')
  if (plan.samplingMode === SamplingMode.FIXED) {
    return translate('qms.common.fixed', { qty: Number(plan.fixedQty), ac: plan.acceptQty ?? 0 })
  }
  // Whatever is neither FULL nor FIXED ends up here, a plan without a mode included.
  return translate('qms.common.aql', {
    aql: Number(plan.aql),
    level: inspectionLevelLabel(plan.inspectionLevel),
  })
}
