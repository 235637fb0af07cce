import type { CloudAccessRules } from '@/api/cloud/details'
import type { CloudFlag, CloudPermissionFlags } from '@/api/cloud/drive'
import { CLOUD_FLAGS } from '@/utils/cloud/cloudFiles'

/** Every right includes that to view. */
export function withFlag(flags: CloudPermissionFlags, flag: CloudFlag, isSet: boolean): CloudPermissionFlags {
  const none = Object.fromEntries(CLOUD_FLAGS.map((each) => [each, false]))
  if (flag === 'read' && !isSet) return none
  return { ...none, ...flags, [flag]: isSet, ...(isSet && { read: true }) }
}

export function rulesToSave({ inherit, grants }: CloudAccessRules): CloudAccessRules {
  const own = grants.map(({ scope, targetId, permissions }) => ({
    scope,
    targetId: scope === 'COMPANY' ? 0 : targetId,
    permissions,
  }))
  return { inherit, grants: inherit ? [] : own }
}

export const lacksTarget = ({ grants }: CloudAccessRules): boolean =>
  grants.some(({ scope, targetId }) => scope !== 'COMPANY' && !targetId)
