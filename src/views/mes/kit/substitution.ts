import type { KitOrderLine, KitSubstitute } from '@/api/mes/kit'
import { roundTo } from '@/utils/number'

type Line = Pick<KitOrderLine, 'shortageQty' | 'serialEnabled'>

const decimalsOf = ({ serialEnabled }: Line): number => (serialEnabled === 1 ? 0 : 4)

/** As much of the shortage as the substitute's stock covers, rounded down. */
export function proposedQty(
  line: Line,
  { onHandQty, ratio }: Pick<KitSubstitute, 'onHandQty' | 'ratio'>,
): number {
  const covered = Number(ratio) > 0 ? Number(onHandQty) / Number(ratio) : 0
  const scale = 10 ** decimalsOf(line)
  // In binary, 1.13 × 10000 lies just below 11300.
  return Math.floor(roundTo(Math.max(0, Math.min(Number(line.shortageQty), covered)) * scale, 5)) / scale
}
