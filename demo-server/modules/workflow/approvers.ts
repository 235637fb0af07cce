import type { Assignee } from '../../../src/api/workflow/model.ts'
import { ADMIN_ROLE, depts, roles, users, type User } from '../../access.ts'
import { defineState, type Database } from '../../state.ts'

/** Approvals stay in the company: accounts of suppliers and dealers take no part, nor do disabled ones. */
export const takesPart = (user: User | undefined): user is User =>
  user?.status === 1 && !user.supplierId && !user.customerId

/** Who has taken over from those who have left, by the users' ids. */
export const successors = defineState(() => new Map<number, number>())

/** Who is asked in place of somebody: whoever's account is off is replaced by the successor, if there is one. */
export function standIn(db: Database, userId: number | null): User | undefined {
  const passed = new Set<number>()
  for (let id = userId; id && !passed.has(id); id = db(successors).get(id) ?? null) {
    const found = db(users).find(id)
    if (takesPart(found)) return found
    passed.add(id)
  }
  return undefined
}

/** The people whom a node addresses, in the order in which they are asked. */
export function resolveAssignee(db: Database, assignee: Assignee | undefined, initiatorId: number): User[] {
  const initiator = db(users).get(initiatorId)
  switch (assignee?.type) {
    case 'USER':
      return unique(assignee.ids.map((id) => standIn(db, Number(id))))
    case 'ROLE':
      return withRoles(db, assignee.ids.map(Number), initiator)
    case 'DEPT_LEADER':
      return unique([headAbove(db, initiator, assignee.level ?? 1)])
    case 'INITIATOR':
      return unique([initiator])
    default:
      return []
  }
}

export function administrators(db: Database, initiatorId: number): User[] {
  const initiator = db(users).get(initiatorId)
  const roleIds = db(roles).rows.flatMap(({ code, id }) => (code === ADMIN_ROLE ? id : []))
  return withRoles(db, roleIds, initiator)
}

/** Those of the initiator's own tenant. Nobody is asked about their own request as long as others have the role. */
function withRoles(db: Database, roleIds: number[], initiator: User): User[] {
  const active = db(roles).rows.filter(({ id, status }) => status === 1 && roleIds.includes(id))
  const colleagues = db(users).rows.filter(({ tenantId }) => tenantId === initiator.tenantId)
  const found = unique(colleagues.filter((user) => active.some(({ id }) => user.roleIds.includes(id))))
  const others = found.filter((user) => user !== initiator)
  return others.length ? others : found
}

const unique = (found: (User | undefined)[]): User[] => [...new Set(found)].filter(takesPart)

/** A department without a head, or with the initiator as its head, leaves the matter to the next one up. */
function headAbove(db: Database, initiator: User, level: number): User | undefined {
  let dept = db(depts).find(initiator.deptId)
  for (let step = 1; dept; step++) {
    const leader = standIn(db, dept.leaderUserId)
    if (step >= level && leader && leader !== initiator) return leader
    dept = db(depts).find(dept.parentId)
  }
  return undefined
}
