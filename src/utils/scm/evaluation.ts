/*
 * Scores a supplier: totalScore weighs the four criteria into one total, and gradeOf turns that
 * into a letter.
 */
import { round4, roundTo } from '../number.ts'

/** What a supplier is scored on; the weights are percentages. */
export const CRITERIA = [
  { name: 'quality', field: 'qualityScore', weight: 40 },
  { name: 'delivery', field: 'deliveryScore', weight: 30 },
  { name: 'price', field: 'priceScore', weight: 20 },
  { name: 'service', field: 'serviceScore', weight: 10 },
] as const

export type Scores = Record<(typeof CRITERIA)[number]['field'], number | null>

export function totalScore(scores: Scores): number {
  // A missing score counts as 0 and its weight stays in: 100 for quality alone gives 40, and so a
  // D.
  const weighted = CRITERIA.reduce((sum, { field, weight }) => sum + (scores[field] ?? 0) * weight, 0)
  return roundTo(round4(weighted / 100), 1)
}

export function gradeOf(total: number): string {
  // Each bound belongs to the better grade: 90 is A, 89.9 is B.
  return total >= 90 ? 'A' : total >= 75 ? 'B' : total >= 60 ? 'C' : 'D'
}
