/*
 * Proposes a supplier's quality score from its figures and names the current quarter. The two
 * functions are independent and keep no state.
 */
import type { SupplierKpi } from '@/api/scm/partner'
import { zonedDate } from '@/utils/date'
import { round4 } from '@/utils/number'

const POINTS_PER_CLAIM = 5

/**
 * Months count from 0, so August is 7 and gives floor(7 / 3) + 1 = Q3. The year and month come
 * from one reading of the clock.
 */
export function currentQuarter(): string {
  const today = zonedDate()
  return `${today.year()}-Q${Math.floor(today.month() / 3) + 1}`
}

/** By the incoming inspections, else by the returns; claims cost points. */
export function proposedQuality(
  kpi: Pick<SupplierKpi, 'iqcPassRate' | 'returnRate' | 'claimCount'>,
): number | null {
  const { iqcPassRate, returnRate, claimCount } = kpi
  // Only the score derived from returns is rounded to a whole number. Rounding to four decimals
  // first removes floating-point noise that could push a value like 93.5 just below the half.
  const base = iqcPassRate ?? (returnRate == null ? null : Math.round(round4(100 - 5 * returnRate)))
  // No basis stays null instead of becoming 0, and a missing claim count costs nothing.
  return base == null ? null : Math.max(0, round4(base - POINTS_PER_CLAIM * (claimCount ?? 0)))
}
