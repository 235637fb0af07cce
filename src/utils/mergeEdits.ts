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
  if (all.every(isTicks)) return { value: mergeTicks({ before, own, now } as Versions<unknown[]>) }
  if (!all.every(isLine)) return { value: own, isContested: true }
  const { value, both } = mergeEdits({ before, own, now } as Versions<Line>)
  return { value, isContested: both.length > 0 }
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value)
/** Where something stands twice, such as the amounts of twelve months, the places count. */
const isTicks = (value: unknown) => isList(value) && new Set(value).size === value.length
const isLine = (value: unknown): value is Line => isPlain(value) && !isList(value)

/** Each was set or taken away by one of the two, or left alone. */
function mergeTicks({ before, own, now }: Versions<unknown[]>): unknown[] {
  const isKept = (tick: unknown) => now.includes(tick) || !before.includes(tick)
  return [...own.filter(isKept), ...now.filter((tick) => !own.includes(tick) && !before.includes(tick))]
}

function mergeLines({ before, own, now }: Versions<Line[]>): Outcome<Line[]> {
  const storedAs = counterparts(before, now)
  const keptAs = counterparts(before, own)
  const firsts = new Map([...keptAs].map(([first, line]) => [line, first]))
  const known = new Set(storedAs.values())
  const added = now.filter((line) => !known.has(line))
  const ownAdded = own.filter((line) => !firsts.has(line))
  /** A line that is in neither list may have been changed in both, where no name tells. */
  const mayBeChanged =
    (added.length > 0 && !shareNames(before, now)) || (ownAdded.length > 0 && !shareNames(before, own))
  const isRemovalContested = (line: Line) =>
    storedAs.has(line) ? !isSameStored(storedAs.get(line), line) : mayBeChanged
  let isContested = before.some((line) => !keptAs.has(line) && isRemovalContested(line))

  function mergeLine(line: Line): Line[] {
    const first = firsts.get(line)
    if (!first) return [line]
    const stored = storedAs.get(first)
    const isChanged = !isSameStored(line, first)
    if (!stored) {
      isContested ||= isChanged
      return isChanged ? [line] : []
    }
    const isStoredAnew = !isSameStored(stored, first)
    isContested ||= isChanged && isStoredAnew && !isSameStored(line, stored)
    // By the names that it has now, it is found again at the next merge.
    return [
      { ...(isStoredAnew && !isChanged ? stored : line), ...pick(stored, 'id'), ...pick(stored, 'key') },
    ]
  }

  return { value: [...own.flatMap(mergeLine), ...added], isContested }
}

/** Which lines of two lists are the same: by their names, else by what they say, else by their places. */
function counterparts(before: Line[], others: Line[]): Map<Line, Line> {
  const free = new Set(others)
  const found = new Map<Line, Line>()
  const match = (isSame: (one: Line, other: Line) => boolean) => {
    for (const line of before) {
      const other = !found.has(line) && [...free].find((each) => isSame(line, each))
      if (!other) continue
      found.set(line, other)
      free.delete(other)
    }
  }
  const isInPlace = (one: Line, other: Line) => before.indexOf(one) === others.indexOf(other)
  match(haveSameName)
  match((one, other) => isInPlace(one, other) && isSameStored(one, other))
  match(isSameStored)
  // Where lines have come or gone, a place says nothing.
  if (before.length === others.length && !shareNames(before, others)) match(isInPlace)
  return found
}

const haveSameName = (one: Line, other: Line) =>
  NAMES.some((name) => one[name] != null && one[name] === other[name])
/** The server may give all lines new names. */
const shareNames = (before: Line[], others: Line[]) =>
  before.some((line) => others.some((other) => haveSameName(line, other)))

const NAMES = ['id', 'key']
const pick = (line: Line, name: string) => (name in line ? { [name]: line[name] } : {})

/** Whether two versions say the same: the keys of lines, and the ids behind them, may be new at each reading. */
export function isSameStored(one: unknown, other: unknown): boolean {
  if (!isPlain(one) || !isPlain(other)) return isSameContent(one ?? null, other ?? null)
  const names = Object.keys({ ...one, ...other }).filter(
    (name) => name !== 'key' && (name !== 'id' || one.key === undefined),
  )
  return names.every((name) => isSameStored(one[name], other[name]))
}
