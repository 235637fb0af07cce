/*
 * Converts access rules between the server's shape and the one edited. Scope and target id become
 * a single recipientId, so a merge can't combine the scope of one with the number of another;
 * rulesToSave takes them apart again.
 */
import type { CloudAccessRules, CloudGrant } from '@/api/cloud/details'
import type { CloudFlag, CloudPermissionFlags } from '@/api/cloud/drive'
import { CLOUD_FLAGS } from '@/utils/cloud/cloudFiles'
import { hasRecipients, readRecipients, recipientsText } from './recipients'

export interface EditedRules {
  inherit: boolean
  grants: (Pick<CloudGrant, 'permissions'> & { recipientId: string })[]
}

/** Every right includes that to view. */
export function withFlag(flags: CloudPermissionFlags, flag: CloudFlag, isSet: boolean): CloudPermissionFlags {
  const none = Object.fromEntries(CLOUD_FLAGS.map((each) => [each, false]))
  // Without the right to view, no other may remain. Conversely, setting 'update' on empty flags
  // also sets 'read'.
  if (flag === 'read' && !isSet) return none
  return { ...none, ...flags, [flag]: isSet, ...(isSet && { read: true }) }
}

export const toEditedRules = ({ inherit, grants }: CloudAccessRules): EditedRules => ({
  inherit,
  grants: (grants ?? []).map(({ scope, targetId, permissions }) => ({
    recipientId: recipientsText(scope, targetId ? [targetId] : []),
    permissions: { ...permissions },
  })),
})

export function rulesToSave({ inherit, grants }: EditedRules): CloudAccessRules {
  const own = grants.map(({ recipientId, permissions }) => {
    const { scope, ids } = readRecipients(recipientId)
    // A scope without ids, such as COMPANY, is saved with target 0, which toEditedRules reads back
    // as no id.
    return { scope, targetId: ids[0] ?? 0, permissions }
  })
  // Inherited rules are saved without own grants, even if some are still in the editor.
  return { inherit, grants: inherit ? [] : own }
}

export const lacksTarget = ({ inherit, grants }: EditedRules): boolean =>
  !inherit && grants.some(({ recipientId }) => !hasRecipients(recipientId))
