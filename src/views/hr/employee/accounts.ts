/*
 * Holds the permission lists and the role choices for the logins of employees. The choices and the
 * default ids both derive from the roles that load fetches, and are empty until it has finished.
 */
import { computed, shallowRef } from 'vue'
import { listRoleOptions, type RoleOption } from '@/api/system/role'
import { isOff } from '@/composables/useOffer'
import { useUserStore } from '@/stores/user'
import { ADMIN_ROLE_CODE } from '@/utils/constants'

export const MANAGE_ACCOUNTS = ['hr:employee:account', 'sys:user:edit']
export const RESET_PASSWORDS = ['hr:employee:resetPwd', 'sys:user:resetPwd']

const DEFAULT_ROLE_CODE = 'staff'

export interface LoginModel {
  userId: number | null
  roleIds: number[]
  /** The first password of an account that is yet to be made. */
  password: string
}

export interface RoleChoice {
  value: number
  label: string
  /**
   * Set for the administrator role unless the user is an administrator, so the role keeps its
   * label in the list but cannot be picked.
   */
  disabled: boolean
  status?: number
}

export function useRoleChoices() {
  const user = useUserStore()
  // Shallow is enough, as load replaces the list as a whole.
  const roles = shallowRef<RoleOption[]>([])
  return {
    choices: computed((): RoleChoice[] =>
      roles.value.map(({ id, name, code, status }) => ({
        value: id,
        label: name,
        status,
        disabled: code === ADMIN_ROLE_CODE && !user.isAdmin,
      })),
    ),
    // Answers from the roles held at the moment of the call. The list is empty when no role has
    // the default code or when that role is off.
    defaultIds: () =>
      roles.value.filter((role) => role.code === DEFAULT_ROLE_CODE && !isOff(role)).map(({ id }) => id),
    async load() {
      roles.value = await listRoleOptions()
    },
  }
}
