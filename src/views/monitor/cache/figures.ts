/*
 * Turns the raw figures of a cache server into short texts for display.
 */
import { formatCount } from '@/utils/format'

/** The cache server reports its numbers as text. */
export const formatReported = (value?: string | null) => formatCount(Number(value ?? 0))

/**
 * A missing number counts as 0, so 5 hits alone give 100.0%.
 */
export function hitRate(hits?: string, misses?: string): string {
  const lookups = Number(hits ?? 0) + Number(misses ?? 0)
  return lookups > 0 ? `${((Number(hits ?? 0) / lookups) * 100).toFixed(1)}%` : '-'
}

/**
 * Each limit belongs to the larger unit: 1000 reads 1.00 ms.
 */
export function formatMicros(micros: number): string {
  if (micros >= 1e6) return `${(micros / 1e6).toFixed(2)} s`
  return micros >= 1e3 ? `${(micros / 1e3).toFixed(2)} ms` : `${micros} μs`
}
