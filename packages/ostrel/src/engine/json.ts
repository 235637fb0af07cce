import { isLosslessNumber, LosslessNumber, parse, stringify } from 'lossless-json'
import { OstrelError } from './errors'

export { isLosslessNumber, LosslessNumber }

/** Reads JSON without rounding: every number becomes a `LosslessNumber` that keeps its exact digits. */
export function decode(text: string): unknown {
  try {
    // As in standard JSON, the last of several equal keys wins.
    return parse(text, null, { onDuplicateKey: ({ newValue }) => newValue })
  } catch {
    throw new OstrelError('invalid_json')
  }
}

export function encode(value: unknown): string {
  try {
    return stringify(value) ?? 'null'
  } catch {
    throw new OstrelError('invalid_json')
  }
}

export function deepCopy<T>(value: T): T {
  return value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T)
}
