import { moment } from './clock.ts'
import { NotFound } from './answers.ts'

/**
 * What one running server remembers. A module declares its state once; each server makes its own copy the first time
 * it is asked for, so seeds may look things up in the tables of other modules in any order.
 */
export interface State<T> {
  create: (db: Database) => T
}

export type Database = <T>(state: State<T>) => T

export const defineState = <T>(create: (db: Database) => T): State<T> => ({ create })

export function createDatabase(): Database {
  const made = new Map<State<unknown>, unknown>()
  const making = new Set<State<unknown>>()
  const db: Database = (state) => {
    if (!made.has(state)) {
      if (making.has(state))
        throw new Error('Two seeds need each other: let one of them fill in the ids in `seed`')
      making.add(state)
      made.set(state, state.create(db))
    }
    return made.get(state) as ReturnType<typeof state.create>
  }
  return db
}

export interface Row {
  id: number
}

type ServerFields = 'id' | 'createTime'

/** A record as it is written down or posted: the id and the creation time may be left to the table. */
export type NewRow<T> = Omit<T, ServerFields> & Partial<Pick<T, ServerFields & keyof T>>

export class Table<T extends Row> {
  readonly rows: T[] = []
  private lastId = 0

  constructor(seeds: NewRow<T>[] = []) {
    seeds.forEach((seed, index) => this.insert({ createTime: moment(index - seeds.length), ...seed }))
  }

  insert(values: NewRow<T>): T {
    const id = (values as Partial<Row>).id ?? this.lastId + 1
    if (this.find(id)) throw new Error(`The id ${id} is taken: ${JSON.stringify(values)}`)
    this.lastId = Math.max(this.lastId, id)
    const row = { ...values, id } as unknown as T
    this.rows.push(row)
    return row
  }

  find(id: number | string | null | undefined): T | undefined {
    return id == null ? undefined : this.rows.find((row) => row.id === Number(id))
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
    const gone = new Set(ids.map(Number))
    this.rows.splice(0, this.rows.length, ...this.rows.filter((row) => !gone.has(row.id)))
  }
}

export const defineTable = <T extends Row>(seed: (db: Database) => NewRow<T>[] = () => []): State<Table<T>> =>
  defineState((db) => new Table<T>(seed(db)))
