import { textOf } from '../../engine/values'

/** The first of the values that isn't blank, as trimmed text. */
export function firstFilled(...values: unknown[]): string {
  return values.map((value) => textOf(value).trim()).find(Boolean) ?? ''
}
