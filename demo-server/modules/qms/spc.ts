// Control limits, capability and signals of a series of subgroups.
import type { SpcResult } from '../../../src/api/qms/analysis.ts'
import type { Call } from '../../module.ts'
import { round2, round4 } from '../../money.ts'

/**
 * Subgroups are expected in order of time, since moving ranges and runs compare neighbours.
 */
export interface Subgroup {
  inspNo: string
  date: string
  values: number[]
}

/**
 * A missing limit leaves that side open.
 */
interface Limits {
  lowerLimit?: number | null
  upperLimit?: number | null
}

/** The mean and the deviation of the range of 2 to 10 normal values, in σ. */
const D2 = [1.128, 1.693, 2.059, 2.326, 2.534, 2.704, 2.847, 2.97, 3.078]
/**
 * Both tables start at size 2, so size n is at index n - 2 and size 10 at index 8.
 */
const D3 = [0.853, 0.888, 0.88, 0.864, 0.848, 0.833, 0.82, 0.808, 0.797]
const RUN_LENGTH = 9

/** The limits are those for the commonest size of subgroup; the few of another size are only drawn. */
export function analyseProcess(subgroups: Subgroup[], spec: Limits, say: Call['say']): SpcResult {
  const n = commonest(subgroups.map(({ values }) => values.length))
  // Single values use moving ranges, sizes 2 to 10 use ranges, and larger subgroups use standard
  // deviations.
  const chart = n === 1 ? 'I_MR' : n <= 10 ? 'XBAR_R' : 'XBAR_S'
  const means = subgroups.map(({ values }) => meanOf(values))
  const spreads = subgroups.map(({ values }, index) => {
    // The first value has no predecessor and so no moving range.
    if (chart === 'I_MR') return index ? Math.abs(means[index]! - means[index - 1]!) : null
    if (values.length < 2) return null
    return chart === 'XBAR_R' ? Math.max(...values) - Math.min(...values) : deviationOf(values)
  })
  const points = subgroups.map(({ inspNo, date }, index) => {
    const spread = spreads[index] ?? null
    return { inspNo, date, mean: round4(means[index]!), spread: spread && round4(spread) }
  })
  // The index must be that of the subgroup, so this filter has to run before the nulls are removed
  // and shift the positions.
  const isUsual = (_: unknown, index: number) => subgroups[index]!.values.length === n
  const usualSpreads = spreads.filter(isUsual).filter((spread) => spread !== null)
  if (points.length < 2 || !usualSpreads.length) {
    return {
      chart,
      n,
      points,
      signals: [say('子组不足，无法计算控制限', 'Too few subgroups for control limits')],
    }
  }

  const [center, spread] = [meanOf(means.filter(isUsual)), meanOf(usualSpreads)]
  const [expected, deviation] = spreadFactors(n)
  // Sigma comes from the spread within subgroups, so a drift between them does not widen the
  // limits. A mean range of 2 in pairs gives 2 / 1.128 = 1.773.
  const sigma = spread / expected
  const lines = {
    meanCenter: round4(center),
    meanUcl: round4(center + (3 * sigma) / Math.sqrt(n)),
    meanLcl: round4(center - (3 * sigma) / Math.sqrt(n)),
    spreadCenter: round4(spread),
    spreadUcl: round4(spread + 3 * deviation * sigma),
    spreadLcl: round4(Math.max(spread - 3 * deviation * sigma, 0)),
  }
  // Points and limits are both rounded to four decimals before they are compared.
  const signals = [
    ...beyondLimits(
      points.filter(({ mean }) => mean > lines.meanUcl || mean < lines.meanLcl),
      say('个点超出控制限', 'points beyond the control limits'),
    ),
    ...beyondLimits(
      points.filter((point) => (point.spread ?? 0) > lines.spreadUcl),
      say('个点的波动超出控制限', 'points with a spread beyond its limit'),
    ),
  ]
  const run = latestRun(means, center)
  if (run >= 0) {
    const { date } = points[run]!
    signals.push(
      say(
        `截至 ${date} 连续 ${RUN_LENGTH} 点位于中心线同一侧，过程可能已偏移`,
        `${RUN_LENGTH} points in a row up to ${date} lie on one side of the center line: the process may have shifted`,
      ),
    )
  }
  return { chart, n, points, signals, sigma: round4(sigma), ...lines, ...capability(center, sigma, spec) }
}

/** The mean and the deviation of a subgroup's spread, in σ. */
function spreadFactors(n: number): [expected: number, deviation: number] {
  const index = Math.max(n, 2) - 2
  if (n <= 10) return [D2[index]!, D3[index]!]
  const c4 = (4 * (n - 1)) / (4 * n - 3)
  return [c4, Math.sqrt(1 - c4 ** 2)]
}

/**
 * With one limit missing, cp is null and cpk follows the other side. A sigma of 0 also gives null,
 * as the quotient is not finite.
 */
function capability(center: number, sigma: number, { lowerLimit, upperLimit }: Limits) {
  const margins = [center - (lowerLimit ?? -Infinity), (upperLimit ?? Infinity) - center] as const
  const index = (value: number) => (Number.isFinite(value) ? round2(value) : null)
  return {
    cp: index((margins[0] + margins[1]) / (6 * sigma)),
    cpk: index(Math.min(...margins) / (3 * sigma)),
  }
}

/**
 * Names at most the last three: five points give the count 5, an ellipsis and three numbers.
 */
function beyondLimits(points: { inspNo: string }[], what: string): string[] {
  const latest = points.slice(-3).map(({ inspNo }) => inspNo)
  return points.length
    ? [`${points.length} ${what} (${points.length > 3 ? '… ' : ''}${latest.join(', ')})`]
    : []
}

/** Where the last run on one side of the centre ends. */
function latestRun(means: number[], center: number): number {
  const sides = means.map((mean) => Math.sign(mean - center))
  // Needs the eight sides before a point to equal its own. A mean exactly on the centre breaks the
  // run, and -1 means there is none.
  return sides.findLastIndex(
    (side, end) =>
      side !== 0 &&
      end >= RUN_LENGTH - 1 &&
      sides.slice(end + 1 - RUN_LENGTH, end).every((each) => each === side),
  )
}

function commonest(sizes: number[]): number {
  const counts = new Map<number, number>()
  for (const size of sizes) counts.set(size, (counts.get(size) ?? 0) + 1)
  // The sort is stable, so on a tie the size seen first wins: 5, 4, 4, 5 gives 5. No subgroups at
  // all give 1.
  return [...counts].toSorted((a, b) => b[1] - a[1])[0]?.[0] ?? 1
}

const meanOf = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

/**
 * Divides by one less than the count, so it needs two values or more; analyseProcess gives smaller
 * subgroups no spread.
 */
function deviationOf(values: number[]): number {
  const mean = meanOf(values)
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (values.length - 1))
}
