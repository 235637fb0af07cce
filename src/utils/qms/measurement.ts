import { numberOrNull } from '../number'

type Decimal = number | string | null | undefined

export interface Spec {
  lowerLimit?: Decimal
  upperLimit?: Decimal
  unit?: string | null
  standard?: string | null
}

/** The numbers in a typed or stored list. A comma always separates, and what is no finite number is left out. */
export const parseMeasuredValues = (measured: string | readonly Decimal[] | null | undefined): number[] =>
  String(measured ?? '')
    .split(/[\s,，;；]+/)
    .filter(Boolean)
    .map(Number)
    .filter(Number.isFinite)

/** A value on a limit is within it. */
export const isOutOfLimits = (value: number, { lowerLimit, upperLimit }: Spec): boolean =>
  value < (numberOrNull(lowerLimit) ?? -Infinity) || value > (numberOrNull(upperLimit) ?? Infinity)

export function formatSpec({ lowerLimit, upperLimit, unit, standard }: Spec): string {
  const [lower, upper] = [numberOrNull(lowerLimit), numberOrNull(upperLimit)]
  const unitPart = unit ? ` ${unit}` : ''
  if (lower !== null && upper !== null) return `${lower} ~ ${upper}${unitPart}`
  if (lower !== null) return `≥ ${lower}${unitPart}`
  if (upper !== null) return `≤ ${upper}${unitPart}`
  return standard || '-'
}
