// Sample sizes and acceptance numbers; for AQL plans by GB/T 2828.1, normal inspection with single sampling.
import type { InspectionPlan, InspectionPlanMatch } from '../../../src/api/qms/plan.ts'
import type { InspectionLevel } from '../../../src/enums.ts'

type Sampling = Pick<InspectionPlan, 'samplingMode' | 'fixedQty' | 'acceptQty' | 'aql' | 'inspectionLevel'>

/** The largest lot of each class, and each level's code letter by class. */
const LOT_CLASSES = [8, 15, 25, 50, 90, 150, 280, 500, 1200, 3200, 10_000, 35_000, 150_000, 500_000, Infinity]
const CODE_LETTERS: Record<InspectionLevel, string> = {
  S1: 'AAAABBBBCCCCDDD',
  S2: 'AAABBBCCCDDDEEE',
  S3: 'AABBCCDDEEFFGGH',
  S4: 'AABCCDEEFGGHJJK',
  I: 'AABCCDEFGHJKLMN',
  II: 'ABCDEFGHJKLMNPQ',
  III: 'BCDEFGHJKLMNPQR',
}
const LETTERS = 'ABCDEFGHJKLMNPQR'
const SAMPLE_SIZES = [2, 3, 5, 8, 13, 20, 32, 50, 80, 125, 200, 315, 500, 800, 1250, 2000]
const AQLS = [6.5, 4, 2.5, 1.5, 1, 0.65, 0.4, 0.25, 0.15, 0.1, 0.065, 0.04]
/** Ac is the same along each diagonal of the standard's table; its second and third hold arrows. */
const ACCEPTANCE = [0, 0, 1, 1, 2, 3, 5, 7, 10, 14, 21]

export const isAqlSampling = ({ aql, inspectionLevel }: Sampling): boolean =>
  AQLS.includes(aql ?? 0) && Object.hasOwn(CODE_LETTERS, inspectionLevel ?? '')

export function sampleFor(plan: Sampling, lotQty: number): Required<Omit<InspectionPlanMatch, 'plan'>> {
  const { size, acceptQty, sampleCode } =
    plan.samplingMode === 'AQL'
      ? aqlSample(plan, lotQty)
      : { size: plan.fixedQty ?? lotQty, acceptQty: plan.acceptQty ?? 0, sampleCode: null }
  return { sampleCode, sampleQty: Math.min(size, lotQty), acceptQty, rejectQty: acceptQty + 1 }
}

function aqlSample({ aql, inspectionLevel }: Sampling, lotQty: number) {
  const sampleCode = CODE_LETTERS[inspectionLevel!][LOT_CLASSES.findIndex((most) => lotQty <= most)]!
  const strictness = AQLS.indexOf(aql!)
  const diagonal = followArrow(LETTERS.indexOf(sampleCode) - strictness)
  return { sampleCode, size: SAMPLE_SIZES[diagonal + strictness]!, acceptQty: ACCEPTANCE[diagonal]! }
}

function followArrow(diagonal: number): number {
  if (diagonal <= 1) return 0
  return Math.min(Math.max(diagonal, 3), ACCEPTANCE.length - 1)
}
