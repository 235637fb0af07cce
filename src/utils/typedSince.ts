import { toRaw } from 'vue'

const typed = new WeakMap<object, Record<string, number>>()

/** For what the user enters into a line while its material is still looked up. */
export function noteTyped<Line extends object>(line: Line, field: keyof Line & string): void {
  typed.set(toRaw(line), { ...typed.get(toRaw(line)), [field]: performance.now() })
}

/** What was entered after a choice is meant for it, even when the answer about the choice comes later. */
export const isTypedSince = <Line extends object>(
  line: Line,
  field: keyof Line & string,
  time = Infinity,
): boolean => (typed.get(toRaw(line))?.[field] ?? -Infinity) >= time
