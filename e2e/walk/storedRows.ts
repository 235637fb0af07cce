import { Table, type Database } from '../../demo-server/state.ts'

/** Every record of the company as text: by its table, then by its id. */
export type Stored = Map<unknown, Map<string, string>>

export interface Change {
  field: string
  before: unknown
  after: unknown
}

export function readStored(db: Database): Stored {
  return new Map(db.undoable().map((state) => [state, new Map(recordsOf(state))]))
}

/** A setting that was never stored has its default, like a record that is still to come. */
function recordsOf(state: unknown): [string, string][] {
  if (state instanceof Table) return state.rows.map((row) => [String(row.id), JSON.stringify(row)])
  const members = state instanceof Map ? [...state] : Object.entries(state as object)
  return members.map(([name, value]) => [String(name), JSON.stringify(value, withMaps) ?? 'null'])
}

const withMaps = (_: string, value: unknown) =>
  value instanceof Map ? Object.fromEntries(value) : value instanceof Set ? [...value] : value

/** What the server writes down by itself at every save. */
const BOOKKEEPING = /(?:^|\.)(?:id|last|createTime|createBy\w*|updateTime|updateBy\w*)$/

/** What has become of the records that there were; those that were stored anew are compared with the ones they replace. */
export function changesSince(before: Stored, db: Database): { changes: Change[]; texts: string } {
  const now = readStored(db)
  const changed: string[] = []
  const changes = [...before].flatMap(([state, rows]) => {
    const rowsNow = now.get(state)!
    const added = [...rowsNow].filter(([id]) => !rows.has(id)).map(([, text]) => text)
    changed.push(...added)
    return [...rows].flatMap(([id, text]) => {
      const textNow = rowsNow.get(id) ?? added.shift()
      if (textNow === text) return []
      if (!textNow) return [{ field: 'the record', before: text, after: undefined }]
      changed.push(textNow)
      return fieldChanges(JSON.parse(text), JSON.parse(textNow), state instanceof Table ? '' : id)
    })
  })
  return { changes: changes.filter(({ field }) => !BOOKKEEPING.test(field)), texts: changed.join('\n') }
}

function fieldChanges(before: unknown, after: unknown, field = ''): Change[] {
  if (isBlank(before) && isBlank(after)) return []
  if (typeof before !== 'object' || typeof after !== 'object' || !before || !after)
    return said(before) === said(after) ? [] : [{ field, before, after }]
  const names = Object.keys({ ...before, ...after })
  const valueOf = (record: object, name: string) => (record as Record<string, unknown>)[name]
  return names.flatMap((name) =>
    fieldChanges(valueOf(before, name), valueOf(after, name), field ? `${field}.${name}` : name),
  )
}

/** Forms leave out the blanks around a text. */
const said = (value: unknown) => (typeof value === 'string' ? value.trim() : value)

const isBlank = (value: unknown): boolean =>
  value == null || value === '' || (typeof value === 'object' && Object.values(value).every(isBlank))
