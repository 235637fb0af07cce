import { NotFound } from './answers.ts'
import { atTime, moment } from './clock.ts'
import { forGood, keep, onUndo, undoable, undoableRequest } from './undo.ts'

/**
 * What one running server remembers. A module declares its state once; each server makes its own copy the first time
 * it is asked for, so seeds may look things up in the tables of other modules in any order.
 */
export interface State<T> {
  create: (db: Database) => T
  /** A refused request doesn't take it back: failed sign-ins, logs. */
  lasting?: boolean
  /** Who sees which rows of a table (see `dataScope.ts`). */
  sight?: (by: never) => (row: never) => boolean
}

export interface Database {
  <T>(state: State<T>): T
  /** Everything made so far that a refusal takes back. */
  undoable: () => unknown[]
}

export const defineState = <T>(create: (db: Database) => T, { lasting = false } = {}): State<T> => ({
  create,
  lasting,
})

export function createDatabase(): Database {
  const made = new Map<State<unknown>, unknown>()
  const making = new Set<State<unknown>>()
  function open<T>(state: State<T>): T {
    if (!made.has(state)) {
      if (making.has(state))
        throw new Error('Two seeds need each other: let one of them fill in the ids in `seed`')
      making.add(state)
      // The seeds are the same whoever asks first, be it a refused request or an event of last year.
      const value = forGood(() => atTime(null, () => state.create(db)))
      made.set(state, value)
      if (!state.lasting) keep([value])
    }
    return made.get(state) as T
  }
  const db: Database = Object.assign(open, {
    undoable: () => [...made].filter(([state]) => !state.lasting).map(([, value]) => value),
  })
  return db
}

/** A request's work: if it throws, nothing has changed. Tables look after themselves; other state is kept here. */
export const asRequest = <T>(db: Database, work: () => T | Promise<T>, mayChange = true): Promise<T> =>
  undoableRequest(() => {
    keep(db.undoable())
    return work()
  }, mayChange)

/** The same for a part of a request whose refusal is caught, such as one row of an import. */
export const atomically = <T>(db: Database, work: () => T): T =>
  undoable(() => {
    keep(db.undoable())
    return work()
  })

/** Before running code that holds rows from an earlier request, which no table would notice. */
export function keepAllTables(db: Database): void {
  for (const value of db.undoable()) if (value instanceof Table) keep(value.rows)
}

export interface Row {
  id: number
}

type ServerFields = 'id' | 'createTime'

/** A record as it is written down or posted: the id and the creation time may be left to the table. */
export const bySort = (a: Row & { sort: number }, b: Row & { sort: number }): number =>
  a.sort - b.sort || a.id - b.id

export const byCode = (a: { code: string }, b: { code: string }): number => a.code.localeCompare(b.code)

export type NewRow<T> = Omit<T, ServerFields> & Partial<Pick<T, ServerFields & keyof T>>

export class Table<T extends Row> {
  private readonly list: T[] = []
  private readonly byId = new Map<number, T>()
  private lastId = 0

  constructor(seeds: NewRow<T>[] = []) {
    seeds.forEach((seed, index) => this.insert({ createTime: moment(index - seeds.length), ...seed }))
  }

  /** Rows may be changed in place; they come and go by `insert` and `remove`. */
  get rows(): T[] {
    keep(this.list)
    return this.list
  }

  insert(values: NewRow<T>): T {
    const { list, byId, lastId } = this
    const id = (values as Partial<Row>).id ?? lastId + 1
    if (byId.has(id)) throw new Error(`The id ${id} is taken: ${JSON.stringify(values)}`)
    const row = { ...values, id } as unknown as T
    this.lastId = Math.max(lastId, id)
    list.push(row)
    byId.set(id, row)
    onUndo(() => {
      const index = list.lastIndexOf(row)
      if (index >= 0) list.splice(index, 1)
      byId.delete(id)
      this.lastId = lastId
    })
    return row
  }

  find(id: number | string | null | undefined): T | undefined {
    const row = id == null ? undefined : this.byId.get(Number(id))
    if (row) keep(row)
    return row
  }

  /** The record, or an answer that tells the user it is gone. */
  get(id: number | string): T {
    const row = this.find(id)
    if (!row) throw new NotFound()
    return row
  }

  update(id: number | string, values: Partial<T>): T {
    return Object.assign(this.get(id), values, { id: Number(id) })
  }

  remove(ids: readonly (number | string)[]): void {
    const { rows, byId } = this
    const gone = new Set(ids.flatMap((id) => byId.get(Number(id)) ?? []))
    rows.splice(0, rows.length, ...rows.filter((row) => !gone.has(row)))
    for (const { id } of gone) byId.delete(id)
    onUndo(() => gone.forEach((row) => byId.set(row.id, row)))
  }
}

export const defineTable = <T extends Row>(seed: (db: Database) => NewRow<T>[] = () => []): State<Table<T>> =>
  defineState((db) => new Table<T>(seed(db)))
