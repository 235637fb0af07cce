import { keepAllTables, Table, type Database } from '../../demo-server/state.ts'

/** Ends an attribute or a text, and then runs and fetches wherever it is taken for markup. */
export const PLANTED = `"'><img src="/planted/image" onerror="planted()"><script>planted()</script>![](/planted/markdown)`

const isProse = (text: string) => /\p{Script=Han}/u.test(text) && !/^[[{]|^https?:/.test(text)

function planted(value: unknown, seen: Set<unknown>): unknown {
  if (typeof value === 'string') return isProse(value) ? value + PLANTED : value
  const isPlain = Array.isArray(value) || (value && Object.getPrototypeOf(value) === Object.prototype)
  if (!isPlain || seen.has(value)) return value
  seen.add(value)
  const record = (Object.isFrozen(value) ? structuredClone(value) : value) as Record<string, unknown>
  for (const [name, member] of Object.entries(record)) {
    const changed = planted(member, seen)
    if (changed !== member) record[name] = changed
  }
  return record
}

/** Puts markup into every name and remark that the server knows. */
export function plantMarkup(db: Database): void {
  keepAllTables(db)
  const seen = new Set<unknown>()
  for (const state of db.undoable())
    if (state instanceof Table) for (const row of state.rows) planted(row, seen)
}
