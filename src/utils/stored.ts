import { computed, shallowRef, toRaw, type Ref } from 'vue'
import { isPlain } from './sameContent'

/** What the page has read and can read again, such as a list or a detail. */
export interface Source {
  /** Reads again what it shows, and the given records wherever they stand now; answers whether that has changed. */
  renew: (records: readonly object[]) => Promise<boolean>
  /** What has come of something that it gave; nothing once that is gone. Reactive. */
  now: (given: object) => object | undefined
  /** What the page calls one of its records, if it says so. */
  nameOf?: (record: object) => unknown
  /** What a detail shows besides, such as the record's files. */
  beside?: () => readonly object[]
}

/** Where a part stands in what holds it. */
interface Place {
  source: Source
  whole?: object
  name?: string
}

/** By the very objects that the pages hand on; a copy comes from nowhere. */
const places = new WeakMap<object, Place>()

/** Remembers where a record comes from, with all its parts: whoever edits or decides about one can then ask what is stored. */
export function noteSource(given: unknown, source: Source, place: Omit<Place, 'source'> = {}): void {
  if (!isPlain(given)) return
  const record = toRaw(given)
  places.set(record, { source, ...place })
  if (Array.isArray(record) && hasTwins(record))
    console.error('Two records of one list have the same id, so nobody can tell which one is stored as what')
  for (const [name, part] of Object.entries(record)) noteSource(part, source, { whole: record, name })
}

/** As when an answer mixes the records of two tables. */
function hasTwins(list: unknown[]): boolean {
  const ids = list.flatMap((each) => (isPlain(each) && each.id != null ? each.id : []))
  return new Set(ids).size < ids.length
}

export function nameBySource(record: object): unknown {
  const { source, whole } = places.get(toRaw(record)) ?? {}
  return whole ? undefined : source?.nameOf?.(record)
}

export const isFromSource = (record: unknown): record is object =>
  isPlain(record) && places.has(toRaw(record))

/** A record as its page knows it now, which was read again since; nothing once it is gone. Reactive. */
export function latest<Row extends object>(record: Row): Row | undefined {
  const place = places.get(toRaw(record))
  if (!place) return record
  const { source, whole, name } = place
  if (!whole) return source.now(record) as Row | undefined
  const now = latest(whole)
  if (!Array.isArray(now)) return (now as Record<string, Row> | undefined)?.[name!]
  const key = keyOf(record, [whole as Row[], now])
  const found = key
    ? now.find((each: Row) => fieldOf(each, key) === fieldOf(record, key))
    : (now[Number(name)] as Row | undefined)
  return found ?? (isPartOfMore(now) ? record : undefined)
}

/** A page of a longer list: what it no longer holds may stand on the next one. */
function isPartOfMore(list: unknown[]): boolean {
  const answer = places.get(toRaw(list))?.whole as { total?: unknown; count?: unknown } | undefined
  return Number(answer?.total ?? answer?.count) > list.length
}

/**
 * What tells the records of a list apart: their `id`, else a number that each has for itself, such as `code` or `entryId`.
 * Others go by their place.
 */
function keyOf(record: object, lists: readonly (readonly object[])[]): string | undefined {
  if (fieldOf(record, 'id') != null) return 'id'
  return Object.keys(record).find(
    (field) => /^code$|(Id|No|Code)$/.test(field) && lists.every((list) => isOwn(field, list)),
  )
}

function isOwn(field: string, list: readonly object[]): boolean {
  const values = new Set(list.map((each) => fieldOf(each, field) ?? undefined))
  return values.size === list.length && !values.has(undefined)
}

const fieldOf = (record: object, field: string) => (record as Record<string, unknown>)[field]

/** Asks the server what is stored; the pages then show it, and `latest` gives it. */
export async function readAgain(records: readonly object[]): Promise<void> {
  const bySource = new Map<Source, object[]>()
  for (const record of records) {
    const given = wholeOf(record)
    const source = places.get(given)?.source
    if (source) bySource.set(source, [...(bySource.get(source) ?? []), given])
  }
  await Promise.all([...bySource].map(([source, own]) => source.renew(own)))
}

/** Shows at once what the user has changed about a row. What the server has made of that is no colleague's change. */
export function showOwnChange<Row extends object>(row: Row, change: Partial<NoInfer<Row>>): void {
  Object.assign(row, change)
  readAgain([row]).catch(() => undefined)
}

/** What somebody looks at who decides about a record: in its detail all of that, else the record alone. */
export function shownWith(record: object): readonly object[] {
  const whole = wholeOf(record)
  const beside = places.get(whole)?.source.beside
  return beside ? [whole, ...beside()] : [record]
}

function wholeOf(record: object): object {
  const { whole } = places.get(toRaw(record)) ?? {}
  return whole ? wholeOf(whole) : toRaw(record)
}

export const statusOf = (record: object | undefined) => (record as { status?: unknown } | undefined)?.status

/** Whether a document has come further. A number only tells whether something is in use. */
export const hasMovedOn = (before: unknown, now: unknown): boolean =>
  typeof before === 'string' && typeof now === 'string' && before !== now

interface Shown {
  renew: () => Promise<boolean>
}

const shown = new Set<Shown>()

/** After a refusal or a lost answer, the server may know better than the screen; answers whether something has changed. */
export async function renewShown(): Promise<boolean> {
  const outcomes = await Promise.allSettled([...shown].map(({ renew }) => renew()))
  return outcomes.some((outcome) => outcome.status === 'fulfilled' && outcome.value)
}

/** Until the result is called, this is read again with the screen. */
export function noteShown(data: Shown): () => void {
  shown.add(data)
  return () => shown.delete(data)
}

/** Holds a record for a dialog, which by this always says what is stored, as far as the pages know. */
export function recordRef<Row extends object>(): Ref<Row | undefined> {
  const given = shallowRef<Row>()
  return computed({
    get: () => given.value && (latest(given.value) ?? given.value),
    set: (record) => (given.value = record),
  })
}
