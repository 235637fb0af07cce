/** For reading designs that may be damaged: whatever isn't what it should be counts as missing. */

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const listOf = <T>(value: readonly T[] | null | undefined): readonly T[] =>
  Array.isArray(value) ? value : []

export const recordsOf = <T extends object>(value: readonly T[] | null | undefined): T[] =>
  listOf(value).filter((entry) => isRecord(entry))

/** Numbers are texts that were stored as such. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
