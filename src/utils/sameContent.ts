/** An array, or an object of fields: no date, file or element. */
export const isPlain = (value: unknown): value is Record<string, unknown> =>
  Array.isArray(value) || (value != null && Object.getPrototypeOf(value) === Object.prototype)

/** Whether two values say the same, though they may be different objects; a missing field is one that is undefined. */
export function isSameContent(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (!isPlain(one) || !isPlain(other)) return false
  return Object.keys({ ...one, ...other }).every((name) => isSameContent(one[name], other[name]))
}

/** Arrays and objects anew, so that later changes don't reach them; files and the like stay the same ones. */
export function copyOf<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(copyOf) as Value
  if (!isPlain(value)) return value
  const copy: Record<string | symbol, unknown> = { ...value }
  // Symbols, too: by one of them a form knows what has been filled in.
  for (const name of Reflect.ownKeys(copy)) copy[name] = copyOf(copy[name])
  return copy as Value
}
