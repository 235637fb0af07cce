/*
 * Opens a form or a detail view that the page's address asks for, on mounting and whenever the
 * address changes. The query is read first and then removed from the address; after that the
 * user's rights, and for a userId the server's answer, decide what to open. The choosing functions
 * open nothing themselves: they return a function to call, or something falsy, so that the last
 * checks come right before the opening.
 */
import { onMounted, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { getEmployeeByUser, getUserAccount } from '@/api/hr/employee'
import { canLeaveAllForms } from '@/stores/unsavedForms'
import { useUserStore } from '@/stores/user'
import { newest } from '@/utils/newest'
import { MANAGE_ACCOUNTS } from './accounts'
import { employeeFromAccount, type EmployeeModel } from './employeeModel'

interface Openers {
  create: (values: Partial<EmployeeModel>) => unknown
  edit: (employee: { id: number }) => unknown
  account: (target: { id: number }, accountMode?: boolean) => unknown
  detail: (id: number) => unknown
}

/** Opens what `userId` or `create` in the address ask for, as far as the user's rights reach. */
export function useEmployeeDeepLink(open: Openers): void {
  const route = useRoute()
  const router = useRouter()
  const { hasPerm } = useUserStore()
  // Taken once at setup, this marks the page that the links belong to; later navigation to another
  // path is ignored.
  const { path } = route
  const begin = newest()

  async function openEmployeeDeepLink() {
    const { userId, create, deptId } = route.query
    // The replace below changes the address and so calls this function again, now with an empty
    // query. That call must return before begin, or it would outdate the one still under way.
    if (route.path !== path || (!userId && !create)) return
    const isCurrent = begin()
    // Reloading the page must not open the form again.
    await router.replace({ path })
    // A userId outweighs create. A deptId that is missing, 0 or not a number becomes null.
    const show = userId ? await chooseForUser(Number(userId)) : chooseForOnboarding(Number(deptId) || null)
    // Asked before and after the question about unsaved forms, since the user may navigate on
    // while it is open.
    const isWanted = () => isCurrent() && route.path === path
    // By then somebody may be typing into the form that this one would replace.
    if (show && isWanted() && (await canLeaveAllForms()) && isWanted()) await show()
  }

  const chooseForOnboarding = (deptId: number | null) =>
    hasPerm('hr:employee:add') && (() => open.create({ deptId }))

  // For an existing employee the widest right wins: editing, then the account, and otherwise the
  // plain details.
  async function chooseForUser(userId: number) {
    const employee = await getEmployeeByUser(userId)
    if (employee) {
      if (hasPerm('hr:employee:edit')) return () => open.edit(employee)
      return hasPerm(MANAGE_ACCOUNTS) ? () => open.account(employee) : () => open.detail(employee.id)
    }
    // The user has no employee record, and this user may not add one. What remains is the account
    // alone, addressed by the user's id and with accountMode set.
    if (!hasPerm('hr:employee:add'))
      return hasPerm(MANAGE_ACCOUNTS) && (() => open.account({ id: userId }, true))
    // Fetched only on this branch, because the account's data serve to fill in the new record.
    const account = await getUserAccount(userId)
    return () => open.create(employeeFromAccount(account))
  }

  onMounted(openEmployeeDeepLink)
  watch(() => route.fullPath, openEmployeeDeepLink, { flush: 'post' })
}
