import { formatNumber, round4, roundTo, sumBy, toNumber } from '../number'

const GRADES = [
  { grade: 'S', least: 90, color: 'gold' },
  { grade: 'A', least: 80, color: 'green' },
  { grade: 'B', least: 70, color: 'blue' },
  { grade: 'C', least: 60, color: 'orange' },
  { grade: 'D', least: -Infinity, color: 'red' },
]

/** The grade follows the rounded score. Weights count as they are, also when they don't add up to 100. */
export function weightedScoreGrade(lines: readonly { value?: number | null; weight: number }[]) {
  const points = sumBy(lines, ({ value, weight }) => toNumber(value) * toNumber(weight), round4)
  const score = roundTo(points, -1) / 100
  // While a score can't be read, none is known.
  const { grade, color } = GRADES.find(({ least }) => score >= least) ?? { grade: '-', color: 'default' }
  return { score: formatNumber(score, { min: 1 }), grade, color }
}
