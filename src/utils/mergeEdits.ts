import { isPlain, isSameContent } from './sameContent'

export interface Versions<Value> {
  /** What the user began with. */
  before: Value
  /** What the user has made of it. */
  own: Value
  /** What somebody else has stored meanwhile. */
  now: Value
}

export interface Merged<Form> {
  /** What is stored now, with the user's changes carried onto it. */
  value: Form
  /** The fields that show something else than before, by their names. */
  theirs: (keyof Form & string)[]
  /** The fields that both have changed, each in another way. They hold the user's version. */
  both: (keyof Form & string)[]
}

type Line = Record<string, unknown>

/** Carries a user's changes onto what is stored now. A line counts as one value, since its figures belong together. */
export function mergeEdits<Form extends object>({ before, own, now }: Versions<Form>): Merged<Form> {
  const names = Object.keys({ ...own, ...now }) as (keyof Form & string)[]
  const merged = names.map((name) => {
    const version = { before: before[name], own: own[name], now: now[name] }
    return { name, own: version.own, ...merge(version) }
  })
  return {
    value: Object.fromEntries(merged.map(({ name, value }) => [name, value])) as Form,
    theirs: merged.filter((field) => !isSameStored(field.value, field.own)).map(({ name }) => name),
    both: merged.filter(({ isContested }) => isContested).map(({ name }) => name),
  }
}

interface Outcome<Value> {
  value: Value
  isContested?: boolean
}

function merge(versions: Versions<unknown>): Outcome<unknown> {
  const { own, now } = versions
  const before = versions.before ?? (isList(own) || isList(now) ? [] : undefined)
  const all = [before, own, now]
  if (all.every(isList) && all.flat().some(isLine))
    return mergeLines({ before: before as Line[], own: own as Line[], now: now as Line[] })
  if (isSameStored(now, before) || isSameStored(own, now)) return { value: own }
  if (isSameStored(own, before)) return { value: now }
  if (all.every(isList)) return { value: mergeTicks({ before, own, now } as Versions<unknown[]>) }
  if (!all.every(isLine)) return { value: own, isContested: true }
  const { value, both } = mergeEdits({ before, own, now } as Versions<Line>)
  return { value, isContested: both.length > 0 }
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value)
const isLine = (value: unknown): value is Line => isPlain(value) && !isList(value)

/** Each was set or taken away by one of the two, or left alone. */
function mergeTicks({ before, own, now }: Versions<unknown[]>): unknown[] {
  const isKept = (tick: unknown) => now.includes(tick) || !before.includes(tick)
  return [...own.filter(isKept), ...now.filter((tick) => !own.includes(tick) && !before.includes(tick))]
}

function mergeLines({ before, own, now }: Versions<Line[]>): Outcome<Line[]> {
  const storedAs = counterparts(before, now)
  const ownNames = new Set(own.map(nameOf))
  const firsts = new Map(before.map((line, index) => [nameOf(line, index), line]))
  const removed = before.filter((line, index) => !ownNames.has(nameOf(line, index)))
  let isContested = removed.some((line) => storedAs.has(line) && !isSameStored(storedAs.get(line), line))

  function mergeLine(line: Line, index: number): Line[] {
    const first = firsts.get(nameOf(line, index))
    if (!first) return [line]
    const stored = storedAs.get(first)
    const isChanged = !isSameStored(line, first)
    if (!stored) {
      isContested ||= isChanged
      return isChanged ? [line] : []
    }
    const isStoredAnew = !isSameStored(stored, first)
    isContested ||= isChanged && isStoredAnew && !isSameStored(line, stored)
    // The server may give all lines new ids; the page knows a line by a key of its own.
    return [{ ...(isStoredAnew && !isChanged ? stored : line), ...pick(stored, 'id'), ...pick(line, 'key') }]
  }

  const known = new Set(storedAs.values())
  const added = now.filter((line) => !known.has(line))
  return { value: [...own.flatMap(mergeLine), ...added], isContested }
}

/** What the lines of one list are called in the other one. */
function counterparts(before: Line[], now: Line[]): Map<Line, Line> {
  const free = new Set(now)
  const found = new Map<Line, Line>()
  const match = (isSame: (one: Line, other: Line) => boolean) => {
    for (const line of before) {
      const other = !found.has(line) && [...free].find((each) => isSame(line, each))
      if (!other) continue
      found.set(line, other)
      free.delete(other)
    }
  }
  match((one, other) => one.id != null && one.id === other.id)
  if (found.size) return found
  match(isSameStored)
  match((one, other) => before.indexOf(one) === now.indexOf(other))
  return found
}

const nameOf = ({ key, id }: Line, index: number) => key ?? id ?? index
const pick = (line: Line, name: string) => (name in line ? { [name]: line[name] } : {})

/** Whether two versions say the same: the keys of lines, and the ids behind them, may be new at each reading. */
export function isSameStored(one: unknown, other: unknown): boolean {
  if (!isPlain(one) || !isPlain(other)) return isSameContent(one ?? null, other ?? null)
  const names = Object.keys({ ...one, ...other }).filter(
    (name) => name !== 'key' && (name !== 'id' || one.key === undefined),
  )
  return names.every((name) => isSameStored(one[name], other[name]))
}
