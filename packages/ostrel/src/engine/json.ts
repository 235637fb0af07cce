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
  return copier(value)()
}

/** For several copies: the value is written once. */
export function copier<T>(value: T): () => T {
  const text = JSON.stringify(value) as string | undefined
  return () => (text === undefined ? value : (JSON.parse(text) as T))
}
