/*
 * Decides which actions an entry's menu shows from the user's permissions, the right to manage and
 * whether it is a folder. Each row carries its own condition, and the order of the rows is the
 * order of the menu.
 */
import type { CloudEntry, CloudOperation } from '@/api/cloud/drive'
import { hasCloudPermission, isCloudFolder, mayEditContent } from '@/utils/cloud/cloudFiles'

export type EntryAction =
  | CloudOperation
  | 'open'
  | 'download'
  | 'detail'
  | 'star'
  | 'share'
  | 'external'
  | 'rename'
  | 'overwrite'
  | 'edit'

/**
 * Folders are excluded whatever their permissions say. Copying asks for the permission directly,
 * so a folder can offer 'copy' while this is false.
 */
export const mayDownload = (entry: CloudEntry) =>
  !isCloudFolder(entry) && hasCloudPermission(entry, 'download')

/** What the menu of an entry offers this user: each action with the key of its label. */
export function menuActions(entry: CloudEntry): [action: EntryAction, label: string][] {
  const mayUpdate = hasCloudPermission(entry, 'update')
  const all: [EntryAction, string, unknown][] = [
    ['star', entry.star ? 'cloud.unstar' : 'cloud.starAction', true],
    ['share', 'cloud.share', entry.canManage],
    ['external', 'cloud.externalShare', entry.canManage && mayDownload(entry)],
    ['rename', 'cloud.rename', mayUpdate],
    ['overwrite', 'cloud.overwrite', mayUpdate && !isCloudFolder(entry)],
    ['edit', 'cloud.edit', mayEditContent(entry)],
    ['move', 'cloud.move', mayUpdate],
    ['copy', 'cloud.copy', hasCloudPermission(entry, 'download')],
    ['trash', 'cloud.trashAction', hasCloudPermission(entry, 'delete')],
  ]
  // Conditions may be undefined, as a missing canManage is, so they are tested for truth and then
  // dropped from the result.
  return all.filter(([, , isOffered]) => isOffered).map(([action, label]) => [action, label])
}
