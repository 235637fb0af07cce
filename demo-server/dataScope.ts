// What somebody may see. A table tells it for its own records, and whatever lists, shows, counts or answers for a user
// takes its rows from `seenBy(call)`: the same database without the rest.
import { depts, rolesOf, users, type Actor, type RoleRecord, type User } from './access.ts'
import { defineState, Table, type Database, type NewRow, type Row, type State } from './state.ts'

type Sight<T> = (by: Actor) => (row: T) => boolean
type OwnersOf<T> = (row: T, db: Database) => (number | null | undefined)[]

const ownedTables: [State<Table<Row>>, OwnersOf<Row>][] = []

/** By owner: the records of the departments in which they have worked before. */
const leftBehind = defineState(() => new Map<number, Map<Row, number | null>>())

export function limitSight<T extends Row>(table: State<Table<T>>, sight: Sight<T>): void {
  table.sight = sight
}

/** For records that users answer for: one who is in the data scope is enough, and nobody's records are everybody's. */
export function ownedBy<T extends Row>(table: State<Table<T>>, ownersOf: OwnersOf<T>): void {
  ownedTables.push([table as never, ownersOf as never])
  limitSight(table, (by) => {
    if (seesAllData(by)) return () => true
    const { db, user } = by
    return (row) => {
      const owners = ownersOf(row, db)
      return (
        !owners.some(Boolean) ||
        owners.includes(user.id) ||
        owners.some((id) => id && coversDept(by, deptOf(db, row, id)))
      )
    }
  })
}

/** For what belongs to another record: whoever sees that one sees this, too. */
export function partOf<T extends Row>(
  table: State<Table<T>>,
  isSeen: (row: T, seen: Database) => unknown,
): void {
  limitSight(table, (by) => {
    if (seesAllData(by)) return () => true
    const seen = seenBy(by)
    return (row) => Boolean(isSeen(row, seen))
  })
}

/** A record stays in the department in which its owner got it, unless that is no more. */
function deptOf(db: Database, row: Row, ownerId: number): number | null | undefined {
  const left = db(depts).find(db(leftBehind).get(ownerId)?.get(row))
  return left && !left.isDeleted ? left.id : db(users).find(ownerId)?.deptId
}

export function moveToDept(db: Database, user: User, deptId: number | null): void {
  const before = db(leftBehind).get(user.id)
  const owned = ownedTables.flatMap(([table, ownersOf]) =>
    db(table).rows.filter((row) => ownersOf(row, db).includes(user.id)),
  )
  db(leftBehind).set(user.id, new Map(owned.map((row) => [row, before?.get(row) ?? user.deptId])))
  user.deptId = deptId
}

export function seenBy(by: Actor): Database {
  const tables = new Map<State<unknown>, unknown>()
  const seen = <T>(state: State<T>): T => {
    const value = by.db(state)
    if (!state.sight || !(value instanceof Table)) return value
    if (!tables.has(state)) tables.set(state, new SeenTable(value, (state.sight as Sight<Row>)(by)))
    return tables.get(state) as T
  }
  return Object.assign(seen, { undoable: by.db.undoable })
}

/** What is written goes to the whole table. */
class SeenTable<T extends Row> extends Table<T> {
  private readonly whole: Table<T>
  private readonly isSeen: (row: T) => boolean

  constructor(whole: Table<T>, isSeen: (row: T) => boolean) {
    super()
    this.whole = whole
    this.isSeen = isSeen
  }

  override get rows(): T[] {
    return this.whole.rows.filter(this.isSeen)
  }

  override find(id: number | string | null | undefined): T | undefined {
    const row = this.whole.find(id)
    return row && this.isSeen(row) ? row : undefined
  }

  override insert(values: NewRow<T>): T {
    return this.whole.insert(values)
  }

  override remove(ids: readonly (number | string)[]): void {
    this.whole.remove(ids)
  }
}

/** The widest data scope among somebody's roles counts. */
export const seesAllData = ({ db, user }: Actor): boolean =>
  rolesOf(db, user).some(({ dataScope }) => dataScope === 1)

export const coversDept = (by: Actor, deptId?: number | null): boolean =>
  rolesOf(by.db, by.user).some((role) => covers(by, role, deptId))

/** Whether somebody's figures are theirs to see; nobody's are everybody's. */
export const coversUser = (by: Actor, userId?: number | null): boolean =>
  !userId || userId === by.user.id || coversDept(by, by.db(users).find(userId)?.deptId)

function covers({ db, user }: Actor, { dataScope, deptIds }: RoleRecord, deptId?: number | null): boolean {
  if (dataScope === 1) return true
  if (!deptId) return false
  if (dataScope === 2) return deptIds.includes(deptId)
  if (dataScope === 3) return deptId === user.deptId
  return dataScope === 4 && user.deptId !== null && isWithinDept(db, deptId, user.deptId)
}

/** Whether a department is the other one or lies below it. */
export function isWithinDept(db: Database, deptId: number | null, topId: number): boolean {
  const dept = db(depts).find(deptId)
  return dept !== undefined && (dept.id === topId || isWithinDept(db, dept.parentId, topId))
}
