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
  /** What the user's changes are measured by from now on: what is stored, but for what both have changed. */
  base: Form
  /** The fields that show something else than before, by their names. */
  theirs: (keyof Form & string)[]
  /** The fields that both have changed, each in another way. */
  both: (keyof Form & string)[]
}

type Line = Record<string, unknown>

/** Whether two versions of a field's line come to the same, where it also shows what nobody edits, such as stock. */
export type IsSameLine = (field: string, one: object, other: object) => boolean

/**
 * Carries a user's changes onto what is stored now. A line counts as one value, since its figures belong together. What both
 * have changed is the user's version, or else theirs.
 */
export function mergeEdits<Form extends object>(
  { before, own, now }: Versions<Form>,
  isTheirs = false,
  isSameLine: IsSameLine = (_field, one, other) => isSameStored(one, other),
): Merged<Form> {
  const names = Object.keys({ ...own, ...now }) as (keyof Form & string)[]
  const merged = names.map((name) => {
    const version = { before: before[name], own: own[name], now: now[name] }
    const isSame = (one: Line, other: Line) => isSameLine(name, one, other)
    return { name, own: version.own, ...merge(version, isTheirs, isSame) }
  })
  return {
    // With what the form knows of itself, such as who has filled in a field.
    value: { ...own, ...Object.fromEntries(merged.map(({ name, value }) => [name, value])) },
    base: Object.fromEntries(merged.map(({ name, base }) => [name, base])) as Form,
    theirs: merged.filter((field) => !isSameStored(field.value, field.own)).map(({ name }) => name),
    both: merged.filter(({ isContested }) => isContested).map(({ name }) => name),
  }
}

/** Whether all that somebody has changed is stored now, whatever else is: the answer to a save may have been lost. */
export const isCarried = (versions: Versions<unknown>): boolean =>
  isSameStored(merge(versions, false, isSameStored).value, versions.now)

interface Outcome<Value> {
  value: Value
  base: Value
  isContested?: boolean
}

type IsSame = (one: Line, other: Line) => boolean

function merge(given: Versions<unknown>, isTheirs: boolean, isSame: IsSame): Outcome<unknown> {
  const versions = Object.values(given).some(isList) ? withLists(given) : given
  const { before, own, now } = versions
  const all = [before, own, now]
  if (all.every(isList) && all.flat().some(isLine))
    return mergeLines(versions as Versions<Line[]>, isTheirs, isSame)
  if (isSameStored(now, before) || isSameStored(own, now)) return { value: given.own, base: given.now }
  if (isSameStored(own, before)) return { value: given.now, base: given.now }
  if (all.every(isTicks)) return { value: mergeTicks(versions as Versions<unknown[]>), base: now }
  if (!all.every(isLine)) return { value: isTheirs ? now : own, base: before, isContested: true }
  const { value, base, both } = mergeEdits(versions as Versions<Line>, isTheirs)
  return { value, base, isContested: both.length > 0 }
}

/** A list that is missing is an empty one. */
const withLists = ({ before, own, now }: Versions<unknown>): Versions<unknown> => ({
  before: before ?? [],
  own: own ?? [],
  now: now ?? [],
})

const isList = (value: unknown): value is unknown[] => Array.isArray(value)
/** Where something stands twice, such as the amounts of twelve months, the places count. */
const isTicks = (value: unknown) =>
  isList(value) && !value.some(isPlain) && new Set(value).size === value.length
const isLine = (value: unknown): value is Line => isPlain(value) && !isList(value)

/** Each was set or taken away by one of the two, or left alone. */
function mergeTicks({ before, own, now }: Versions<unknown[]>): unknown[] {
  const isNew = (tick: unknown) => !before.includes(tick)
  const mine = own.filter((tick) => isNew(tick) || now.includes(tick))
  const theirs = now.filter((tick) => isNew(tick) || own.includes(tick))
  const kept = new Map(before.filter((tick) => own.includes(tick)).map((tick) => [tick, tick]))
  return hasMoved(before, kept, own) ? inserted(theirs, mine) : inserted(mine, theirs)
}

function mergeLines(
  { before, own, now }: Versions<Line[]>,
  isTheirs: boolean,
  isSame: IsSame,
): Outcome<Line[]> {
  const [areStoredNamed, areKeptNamed] = [
    shareNames(before, now) && !areNumbered(before, now),
    shareNames(before, own),
  ]
  const storedAs = counterparts(before, now, areStoredNamed)
  const keptAs = counterparts(before, own, areKeptNamed)
  const firsts = new Map([...keptAs].map(([first, line]) => [line, first]))
  const known = new Set(storedAs.values())
  const added = now.filter((line) => !known.has(line))
  const ownAdded = own.filter((line) => !firsts.has(line))
  const addedByBoth = alike(ownAdded, added)
  /** A line that is in neither list may have been changed in both, where no name tells. */
  const mayBeChanged = (added.length > 0 && !areStoredNamed) || (ownAdded.length > 0 && !areKeptNamed)
  const isRemovalContested = (line: Line) =>
    storedAs.has(line) ? !isSame(storedAs.get(line)!, line) : mayBeChanged
  const contested = before.filter((line) => !keptAs.has(line) && isRemovalContested(line))
  const restored = isTheirs ? contested.flatMap<Line>((line) => storedAs.get(line) ?? []) : []
  const taken = byName(now)
  /** The names of lines that are stored no more may be those of others by now. */
  const lost = before.filter((line) => !storedAs.has(line) && namesOf(line).some((name) => taken.has(name)))
  const newNames = new Map(lost.map((line) => [line, namesAnew(line)]))
  /** What has become of the stored lines. */
  const merged = new Map([...added, ...restored].map((line) => [line, line]))

  function mergeLine(line: Line): Line[] {
    const first = firsts.get(line)
    if (!first) return [addedByBoth.get(line) ?? line]
    const stored = storedAs.get(first)
    // A price looked up for comparison is no edit: it is never sent.
    const isChanged = !isSameStored(line, first) && !isSame(line, first)
    if (!stored) {
      if (isChanged) contested.push(first)
      return isChanged && !isTheirs ? [{ ...line, ...newNames.get(first) }] : []
    }
    const isStoredAnew = !isSameStored(stored, first)
    const isLineContested = isChanged && isStoredAnew && !isSameStored(line, stored) && !isSame(stored, first)
    if (isLineContested) contested.push(first)
    const isStoredTaken = isChanged ? isLineContested && isTheirs : isStoredAnew
    const kept = isStoredAnew && !isStoredTaken ? upToDate(line, first, stored) : line
    merged.set(stored, named(isStoredTaken ? stored : kept, stored))
    return [merged.get(stored)!]
  }

  /** The user's line, with what is stored now of all that it only shows, such as stock. */
  function upToDate(line: Line, first: Line, stored: Line): Line {
    if ([line, stored].flatMap(subjectsOf).some((name) => line[name] !== stored[name])) return line
    const isOnlyShown = ([name, value]: [string, unknown]) =>
      value !== line[name] &&
      isSameStored(line[name], first[name]) &&
      isSame(line, { ...line, [name]: value })
    return { ...line, ...Object.fromEntries(Object.entries(stored).filter(isOnlyShown)) }
  }

  const mine = own.flatMap(mergeLine)
  const theirs = now.flatMap<Line>((line) => merged.get(line) ?? [])
  const [isMoved, isStoredMoved] = [hasMoved(before, keptAs, own), hasMoved(before, storedAs, now)]
  const isOwnOrder = isMoved && !(isTheirs && isStoredMoved)
  const measures = new Map(contested.map((line) => [storedAs.get(line), line]))
  return {
    value: isOwnOrder ? inserted(theirs, mine) : inserted(mine, theirs),
    base: [
      ...now.map((line) => named(measures.get(line) ?? line, line)),
      ...contested.filter((line) => !storedAs.has(line)).map((line) => ({ ...line, ...newNames.get(line) })),
    ],
    isContested: contested.length > 0 || (isMoved && isStoredMoved),
  }
}

/** By the names that a line has now, it is found again at the next merge. */
const named = (line: Line, stored: Line): Line => ({ ...line, ...pick(stored, 'id'), ...pick(stored, 'key') })

let keptLines = 0
const namesAnew = (line: Line): Line => ({
  ...('id' in line && { id: undefined }),
  ...('key' in line && { key: `kept-${++keptLines}` }),
})

/** The new lines that stand in the other list as well, whatever names and further fields the server has given them. */
function alike(lines: Line[], others: Line[]): Map<Line, Line> {
  const free = new Set(others)
  const found = new Map<Line, Line>()
  for (const line of lines) {
    const fields = Object.keys(line).filter((name) => !NAMES.includes(name))
    const same = [...free].find((other) => fields.every((name) => isSameStored(line[name], other[name])))
    if (same && free.delete(same)) found.set(line, same)
  }
  return found
}

/** Whether what is left of the lines stands in another order. */
function hasMoved<Part>(before: Part[], counterpart: Map<Part, Part>, lines: Part[]): boolean {
  const places = before
    .filter((line) => counterpart.has(line))
    .map((line) => lines.indexOf(counterpart.get(line)!))
  return places.some((place, at) => at > 0 && place < places[at - 1]!)
}

/** A list with what only another one has: each of those lines comes after the one that it follows there. */
function inserted<Part>(others: Part[], lines: Part[]): Part[] {
  const whole = [...lines]
  others.forEach((line, at) => {
    if (!whole.includes(line)) whole.splice(whole.indexOf(others[at - 1]!) + 1, 0, line)
  })
  return whole
}

/** Which lines of two lists are the same: by their names, else by what they say or are about, else by their places. */
function counterparts(before: Line[], others: Line[], areNamed: boolean): Map<Line, Line> {
  const free = new Set(others)
  const found = new Map<Line, Line>()
  function match(find: (line: Line, at: number) => Line | undefined): void {
    before.forEach((line, at) => {
      const other = found.has(line) ? undefined : find(line, at)
      if (other && free.delete(other)) found.set(line, other)
    })
  }
  const first = (isSame: (one: Line, other: Line) => boolean) => (line: Line) => {
    for (const other of free) if (isSame(line, other)) return other
    return undefined
  }
  const known = byName(others)
  if (areNamed) match((line) => namesOf(line).flatMap<Line>((name) => known.get(name) ?? [])[0])
  match((line, at) => (isSameStored(line, others[at]) ? others[at] : undefined))
  match(first(isSameStored))
  // A material may have several batches.
  match(first((one, other) => areAboutSame(one, other) && one.batchNo === other.batchNo))
  match(first(areAboutSame))
  // Where lines have come or gone, a place says nothing.
  if (before.length === others.length && !areNamed)
    match((line, at) => (subjectsOf(line).length ? undefined : others[at]))
  return found
}

/** The fields that name what a line is about, such as its material or account, else what it is called. */
function subjectsOf(line: Line): string[] {
  const ids = Object.keys(line).filter((name) => name.endsWith('Id') && line[name] != null)
  return ids.length || line.name == null ? ids : ['name']
}
const areAboutSame = (one: Line, other: Line) =>
  subjectsOf(one).length > 0 && subjectsOf(one).every((name) => one[name] === other[name])

const namesOf = (line: Line) =>
  NAMES.flatMap((name) => (line[name] == null ? [] : `${name} ${String(line[name])}`))
const byName = (lines: Line[]) =>
  new Map(lines.flatMap((line) => namesOf(line).map((name) => [name, line] as const)))
/** The server may give all lines new names. */
function shareNames(before: Line[], others: Line[]): boolean {
  const known = byName(others)
  return before.some((line) => namesOf(line).some((name) => known.has(name)))
}

/**
 * A server may number a record's lines at each save. A number, or the key made from it, then names a place and no line. What the
 * lines are about tells better; where they don't say, one that stands under another number than before gives it away.
 */
function areNumbered(before: Line[], lines: Line[]): boolean {
  if (!lines.every((line, at) => line.id === at + 1 || line.key === `item-${at + 1}`)) return false
  return (
    lines.every((line) => subjectsOf(line).length > 0) ||
    [...counterparts(before, lines, false)].some(([line, other]) => !shareNames([line], [other]))
  )
}

const NAMES = ['id', 'key']
const pick = (line: Line, name: string) => (name in line ? { [name]: line[name] } : {})

/** The server writes them down by itself. */
const MOMENTS = ['createTime', 'updateTime']

/** Whether two versions say the same: the keys of lines, and the ids behind them, may be new at each reading. */
export function isSameStored(one: unknown, other: unknown): boolean {
  if (!isPlain(one) || !isPlain(other)) return isSameContent(orNull(one), orNull(other))
  if (areKeysMoved(one, other)) return false
  const names = Object.keys({ ...one, ...other }).filter(
    (name) => name !== 'key' && !MOMENTS.includes(name) && (name !== 'id' || one.key === undefined),
  )
  return names.every((name) => isSameStored(one[name], other[name]))
}

/** Some lines are told apart by their keys alone, such as the fields of a label: the same keys in another order are a change. */
function areKeysMoved(one: unknown, other: unknown): boolean {
  const [keys, others] = [one, other].map((list) =>
    isList(list) ? list.filter(isLine).map(({ key }) => key) : [],
  )
  return !isSameContent(keys, others) && isSameContent(keys!.toSorted(), others!.toSorted())
}

/** A text field that was emptied says the same as one that was never filled. */
const orNull = (value: unknown) => (value === '' ? null : (value ?? null))
