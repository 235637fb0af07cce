// Whose records somebody sees in lists and reports. The widest data scope among their roles counts.
import { rolesOf, users, type Actor, type RoleRecord } from './access.ts'
import { employees, isWithinDept } from './modules/hr/staff.ts'

export const seesAllData = ({ db, user }: Actor): boolean =>
  rolesOf(db, user).some(({ dataScope }) => dataScope === 1)

/** One of those who answer for a record is enough; nobody's records are everybody's. */
export const isInScope = (by: Actor, ...ownerIds: (number | null | undefined)[]): boolean =>
  !ownerIds.some(Boolean) ||
  ownerIds.includes(by.user.id) ||
  rolesOf(by.db, by.user).some((role) =>
    ownerIds.some((id) => covers(by, role, by.db(users).find(id)?.deptId)),
  )

/** For what is kept about employees, who always see what is theirs. */
export function isEmployeeInScope(by: Actor, employeeId: number): boolean {
  const { userId, deptId } = by.db(employees).get(employeeId)
  return userId === by.user.id || rolesOf(by.db, by.user).some((role) => covers(by, role, deptId))
}

function covers({ db, user }: Actor, { dataScope, deptIds }: RoleRecord, deptId?: number | null): boolean {
  if (dataScope === 1) return true
  if (!deptId) return false
  if (dataScope === 2) return deptIds.includes(deptId)
  if (dataScope === 3) return deptId === user.deptId
  return dataScope === 4 && user.deptId !== null && isWithinDept(db, deptId, user.deptId)
}
