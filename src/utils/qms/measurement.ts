import { narrow } from '../halfWidth'
import { numberOrNull } from '../number'

type Decimal = number | string | null | undefined

export interface Spec {
  lowerLimit?: Decimal
  upperLimit?: Decimal
  unit?: string | null
  standard?: string | null
}

type Measured = string | readonly Decimal[] | null | undefined

/** A comma always separates. */
const piecesOf = (measured: Measured): string[] =>
  narrow(String(measured ?? ''))
    .split(/[\s,;、]+/)
    .filter(Boolean)

const isNumber = (piece: string) => Number.isFinite(Number(piece))

/** The numbers in a typed or stored list. */
export const parseMeasuredValues = (measured: Measured): number[] =>
  piecesOf(measured).filter(isNumber).map(Number)

/** The first value that is no number, and would be missing from the verdict. */
export const unreadableValue = (measured: Measured): string | undefined =>
  piecesOf(measured).find((piece) => !isNumber(piece))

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
