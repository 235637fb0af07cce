/*
 * Counts check items by level, errors and warnings apart; without items both are 0.
 */
import type { CloseCheckItem } from '@/api/fin/period'

export function countLevels(items: readonly CloseCheckItem[] = []) {
  const count = (wanted: CloseCheckItem['level']) => items.filter(({ level }) => level === wanted).length
  return { errors: count('ERROR'), warnings: count('WARN') }
}
