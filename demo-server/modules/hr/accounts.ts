// The accounts with which employees sign in; they have no page of their own.
import type { AccountPayload, Employee, UserAccount } from '../../../src/api/hr/employee.ts'
import {
  ADMIN_ROLE,
  expectRoomForAccount,
  roles,
  rolesOf,
  signOut,
  tokenOf,
  users,
  type User,
} from '../../access.ts'
import { Forbidden, NotFound, Refusal } from '../../answers.ts'
import { seenBy, seesAllData } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { setPassword } from '../../passwords.ts'
import type { Database } from '../../state.ts'
import { isOwn } from '../../tenants.ts'
import { passOnTasks } from '../workflow/engine.ts'
import { openAccount } from './hiring.ts'
import { employeeOfUser, employees, showEmployee } from './staff.ts'

const BUILT_IN_ADMIN = 1
const MANAGE = ['hr:employee:account', 'sys:user:edit']
const RESET = ['hr:employee:resetPwd', 'sys:user:resetPwd']

/**
 * The part of a call that the checks need, so they can also be used where there is no full request
 * at hand.
 */
type Caller = Pick<Call, 'db' | 'user' | 'can' | 'hasRole'>

/** Not a partner's account, nor another tenant's, nor that of an employee outside the data scope. */
export function staffAccount(call: Caller, id: number | null): User {
  const account = call.db(users).find(id)
  if (!account || account.supplierId || account.customerId || account.tenantId !== call.user.tenantId)
    throw new NotFound()
  // A caller with a limited data scope must find an employee for the account within it, so an
  // account without an employee is not found either. The answer is the same as for an id that does
  // not exist and gives nothing away.
  if (!seesAllData(call) && !employeeOfUser(seenBy(call), account.id)) throw new NotFound()
  return account
}

/** Else HR could take over an administrator's account. */
function checkMayTouch({ db, hasRole }: Caller, account: User): void {
  if (!hasRole(ADMIN_ROLE) && rolesOf(db, account).some(({ code }) => code === ADMIN_ROLE)) {
    throw new Refusal(
      '只有管理员可以修改管理员账号',
      "Only an administrator may change an administrator's account",
    )
  }
}

/**
 * To be called before `closeAccount`, which makes no checks itself. Keeping the built-in
 * administrator and the caller's own account open means that nobody locks themselves out.
 */
export function checkMayClose(call: Caller, account: User): void {
  if (account.id === BUILT_IN_ADMIN || account.id === call.user.id) {
    throw new Refusal(
      '不能停用内置管理员或自己的账号',
      'The built-in administrator and your own account cannot be disabled',
    )
  }
  checkMayTouch(call, account)
}

export function assignRoles(call: Caller, account: User, roleIds: number[] | undefined): void {
  // No list means that the roles are not to be touched; an empty list takes all of them away.
  if (!roleIds) return
  if (!MANAGE.some(call.can)) throw new Forbidden()
  // Sending back the same roles in another order is no change, so a form saved as it was passes
  // even for the built-in administrator.
  if (String(roleIds.toSorted()) === String(account.roleIds.toSorted())) return
  if (account.id === BUILT_IN_ADMIN)
    throw new Refusal('内置管理员的角色不能修改', 'The roles of the built-in administrator are fixed')
  checkMayTouch(call, account)
  const own = call.db(roles).rows.filter(isOwn(account))
  // Ids of roles that do not belong to the account's tenant drop out silently, and repeated ids
  // count once.
  account.roleIds = own.flatMap(({ id }) => (roleIds.includes(id) ? id : []))
  // The first check looked at the old roles, this one looks at the new ones: without it, someone
  // who is no administrator could hand out the administrator role.
  checkMayTouch(call, account)
}

/**
 * Ends the sessions and passes the open tasks on as well, since approvals would otherwise wait for
 * someone who can no longer sign in.
 */
export function closeAccount(db: Database, account: User): void {
  account.status = 0
  signOut(db, account)
  passOnTasks(db, account)
}

function resetPassword(call: Call<{ newPassword?: string }>, account: User): void {
  checkMayTouch(call, account)
  setPassword(call.db, account.id, call.body.newPassword ?? '', true)
  signOut(call.db, account, tokenOf(call.request))
}

export default defineModule({
  name: 'hr',

  routes({ db, get, put }) {
    // Goes through the employee as the caller may see them, then applies the account's own checks.
    const accountOf = (call: Caller & { id: number }) =>
      staffAccount(call, seenBy(call)(employees).get(call.id).userId)

    get<Employee | null>(
      '/hr/employee/by-user/:id',
      (call) => {
        const employee = employeeOfUser(seenBy(call), call.id)
        return employee ? showEmployee(db, employee) : null
      },
      { perm: 'hr:employee:list' },
    )
    // One request serves both cases: an employee without an account gets one opened, an existing
    // account is kept and its password in the request ignored. The roles are assigned afterwards
    // either way.
    put<void, AccountPayload>(
      '/hr/employee/:id/account',
      (call) => {
        const employee = seenBy(call)(employees).get(call.id)
        const account = employee.userId ? accountOf(call) : openAccount(call, employee, call.body.password)
        assignRoles(call, account, call.body.roleIds)
      },
      { perm: MANAGE },
    )
    put<void, { status: number }>(
      '/hr/employee/:id/account/status',
      (call) => {
        const account = accountOf(call)
        if (db(employees).get(call.id).status === 'LEFT')
          throw new Refusal('该员工已离职', 'The employee has left')
        // Applies to enabling as well as disabling, because the new status is looked at only
        // afterwards.
        checkMayClose(call, account)
        if (!call.body.status) return closeAccount(db, account)
        // An account that is already active takes up no further place, so the tenant's limit is
        // checked just for one that is being enabled again.
        if (account.status !== 1) expectRoomForAccount(db, account.tenantId)
        account.status = 1
      },
      { perm: MANAGE },
    )
    put<void, { newPassword?: string }>(
      '/hr/employee/:id/account/password',
      (call) => resetPassword(call, accountOf(call)),
      { perm: RESET },
    )

    get<UserAccount>(
      '/hr/employee/accounts/:id',
      (call) => {
        // Names the fields one by one, so anything else stored with the account stays out of the
        // answer.
        const { id, username, nickname, deptId, phone, email, status, roleIds } = staffAccount(call, call.id)
        return { id, username, nickname, deptId, phone, email, status, roleIds }
      },
      { perm: ['hr:employee:add', ...MANAGE] },
    )
    // These two routes take the id of the account instead of the employee, and so also reach
    // accounts without an employee, for callers who see all data.
    put<void, AccountPayload>(
      '/hr/employee/accounts/:id',
      (call) => assignRoles(call, staffAccount(call, call.id), call.body.roleIds),
      { perm: MANAGE },
    )
    put<void, { newPassword?: string }>(
      '/hr/employee/accounts/:id/password',
      (call) => resetPassword(call, staffAccount(call, call.id)),
      { perm: RESET },
    )
  },
})
