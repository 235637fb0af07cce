import type { CurrentUser } from '@/api/system/auth'

/** In the order in which a user with several roles is taken to have one. */
export const MANUAL_ROLES = [
  'admin',
  'common',
  'sales',
  'purchaser',
  'planner',
  'workshop',
  'warehouse',
  'quality',
  'accountant',
  'gm',
  'cashier',
  'hr',
  'pm',
  'staff',
  'supplier',
  'dealer',
] as const

export type ManualRole = (typeof MANUAL_ROLES)[number]

const files = import.meta.glob<string>('/manuals/*.md', { eager: true, query: '?pdf', import: 'default' })

export const manualAddress = (role: ManualRole): string => files[`/manuals/${role}.md`]!

/** Everybody's roles say least about what somebody does. */
const GENERAL: readonly ManualRole[] = ['common', 'staff']

export function detectRole(user: CurrentUser | null, roles: readonly string[]): ManualRole | undefined {
  if (user?.supplierId != null) return 'supplier'
  if (user?.customerId != null) return 'dealer'
  const own = MANUAL_ROLES.filter((role) => roles.includes(role))
  return own.find((role) => !GENERAL.includes(role)) ?? own.at(-1)
}
