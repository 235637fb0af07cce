/*
 * Holds the rules and the small helpers that the forms of a role share. The field names listed
 * here can be handed to pickFields to cut a record down to what a form edits.
 */
import type { RoleRecord } from '@/api/system/role'
import { ADMIN_ROLE_CODE } from '@/utils/constants'
import { notBlank, required } from '@/utils/formRules'
import { translate } from '@/utils/i18n'

/** The data scope whose departments are ticked one by one. */
export const CUSTOM_DATA_SCOPE = 2

export const ROLE_BASIC_FIELDS = ['name', 'code', 'sort', 'status', 'remark'] as const

/**
 * A letter comes first, then letters, digits, underscores or hyphens: 'a-1' passes, '1a' doesn't.
 */
export const ROLE_CODE_RULES = [
  required('system.role.inputCode'),
  { pattern: /^[A-Za-z][\w-]*$/, message: translate('system.role.codePattern') },
]

export const ROLE_RULES = {
  name: [notBlank('system.role.inputName')],
  code: ROLE_CODE_RULES,
}

/**
 * The values are translation keys, not texts, and must be translated where they are shown.
 */
export const DATA_SCOPE_DESCRIPTIONS: Record<number, string> = {
  1: 'system.role.scopeDesc1',
  2: 'system.role.scopeDesc2',
  3: 'system.role.scopeDesc3',
  4: 'system.role.scopeDesc4',
  5: 'system.role.scopeDesc5',
}

export const isAdminRole = ({ code }: Pick<RoleRecord, 'code'>): boolean => code === ADMIN_ROLE_CODE

export function pickFields<T extends object, Name extends keyof T>(
  record: T | null | undefined,
  names: readonly Name[],
): Pick<T, Name> {
  // Each name gets a key even without a record, with undefined as its value, so the result has the
  // same shape either way.
  return Object.fromEntries(names.map((name) => [name, record?.[name]])) as Pick<T, Name>
}
