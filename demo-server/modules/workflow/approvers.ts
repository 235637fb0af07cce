import type { Assignee } from '../../../src/api/workflow/model.ts'
import { ADMIN_ROLE, depts, roles, users, type User } from '../../access.ts'
import type { Database } from '../../state.ts'

/** Approvals stay in the company: accounts of suppliers and dealers take no part, nor do disabled ones. */
export const takesPart = (user: User | undefined): user is User =>
  user?.status === 1 && !user.supplierId && !user.customerId

/** The people whom a node addresses, in the order in which they are asked. */
export function resolveAssignee(db: Database, assignee: Assignee | undefined, initiatorId: number): User[] {
  const initiator = db(users).get(initiatorId)
  switch (assignee?.type) {
    case 'USER':
      return unique(assignee.ids.map((id) => db(users).find(id)))
    case 'ROLE':
      return withRoles(db, assignee.ids.map(Number))
    case 'DEPT_LEADER':
      return unique([headAbove(db, initiator, assignee.level ?? 1)])
    case 'INITIATOR':
      return unique([initiator])
    default:
      return []
  }
}

/** Those of the initiator's own tenant. */
export const administrators = (db: Database, initiatorId: number): User[] =>
  withRoles(
    db,
    db(roles)
      .rows.filter(({ code }) => code === ADMIN_ROLE)
      .map(({ id }) => id),
  ).filter(({ tenantId }) => tenantId === db(users).get(initiatorId).tenantId)

function withRoles(db: Database, roleIds: number[]): User[] {
  const active = db(roles).rows.filter(({ id, status }) => status === 1 && roleIds.includes(id))
  return unique(db(users).rows.filter((user) => active.some(({ id }) => user.roleIds.includes(id))))
}

const unique = (found: (User | undefined)[]): User[] => [...new Set(found)].filter(takesPart)

/** A department without a head, or with the initiator as its head, leaves the matter to the next one up. */
function headAbove(db: Database, initiator: User, level: number): User | undefined {
  let dept = db(depts).find(initiator.deptId)
  for (let step = 1; dept; step++) {
    const leader = db(users).find(dept.leaderUserId)
    if (step >= level && takesPart(leader) && leader !== initiator) return leader
    dept = db(depts).find(dept.parentId)
  }
  return undefined
}
