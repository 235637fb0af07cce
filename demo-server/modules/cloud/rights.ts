// Who may do what with an entry, and how entries look to them.
import type { CloudAccessSource } from '../../../src/api/cloud/details.ts'
import type {
  CloudEntry,
  CloudFlag,
  CloudPermissionFlags,
  CloudRole,
  CloudSpace,
} from '../../../src/api/cloud/drive.ts'
import type { CloudShareScope } from '../../../src/api/cloud/sharing.ts'
import { CLOUD_FLAGS } from '../../../src/utils/cloud/cloudFiles.ts'
import { ADMIN_ROLE, depts, rolesOf, userName, users, type Actor } from '../../access.ts'
import { Forbidden, NotFound } from '../../answers.ts'
import { chatUserId } from '../../chat/users.ts'
import type { Database } from '../../state.ts'
import { chat } from '../system/chat.ts'
import {
  accessRequests,
  entries,
  extensionOf,
  isExpired,
  isTrashed,
  lineOf,
  references,
  shares,
  sizeOf,
  spaces,
  usedBytes,
  type Entry,
  type Reference,
  type Space,
} from './store.ts'

/**
 * Each role adds to the one before it. None of them carries delete, which comes from ownership or
 * from the grants of an entry.
 */
export const ROLE_FLAGS: Record<CloudRole, readonly CloudFlag[]> = {
  none: [],
  viewer: ['read'],
  downloader: ['read', 'download'],
  editor: ['read', 'download', 'update', 'create'],
}

/**
 * Names each flag of CLOUD_FLAGS, granted or not: ['read'] gives read true and the rest false.
 */
const flagsOf = (granted: readonly CloudFlag[]): CloudPermissionFlags =>
  Object.fromEntries(CLOUD_FLAGS.map((flag) => [flag, granted.includes(flag)]))

export const isAdmin = ({ db, user }: Actor) => rolesOf(db, user).some(({ code }) => code === ADMIN_ROLE)

/** Also those who have left. */
export const staffOf = ({ db, user }: Actor) =>
  db(users).rows.filter((each) => each.tenantId === user.tenantId && !each.supplierId && !each.customerId)

export const colleaguesOf = (by: Actor) => staffOf(by).filter(({ status }) => status === 1)

/**
 * The department and those above it, nearest first: 7 under 3 under 1 gives [7, 3, 1]. An id that
 * is missing or unknown ends the line. The parent links must not form a loop.
 */
const deptLine = (db: Database, id?: number | null): number[] =>
  id ? [id, ...deptLine(db, db(depts).find(id)?.parentId)] : []

export function isAddressed({ db, user }: Actor, scope: CloudShareScope, targets: (number | undefined)[]) {
  // Naming a department reaches those below it: a user in 7 has the line [7, 3, 1] and so matches
  // target 3. COMPANY matches anybody, whatever the tenant, so callers check isInCompany
  // themselves.
  const own = scope === 'USER' ? [user.id] : deptLine(db, user.deptId)
  return scope === 'COMPANY' || own.some((id) => targets.includes(id))
}

/** Whether the user is in the conversation that the reference went to. */
export function isInChat({ db, user }: Actor, { senderId, conversationType, targetId }: Reference): boolean {
  if (senderId === user.id) return true
  if (conversationType === 'PRIVATE') return targetId === chatUserId(user.id)
  // An unknown group gives undefined, which counts as not being in it.
  return Boolean(db(chat).state.groups.get(targetId)?.members.has(chatUserId(user.id)))
}

export const isInCompany = ({ db, user }: Actor, entry: Entry) =>
  db(spaces).get(entry.spaceId).tenantId === user.tenantId

/**
 * The owner of a folder in between does not manage what others put there, but gets all flags on it
 * in sourcesOf.
 */
export const manages = ({ db, user }: Actor, entry: Entry) =>
  entry.ownerId === user.id || db(spaces).get(entry.spaceId).ownerId === user.id

/** Access is gathered from the entry upwards; the first rules of its own end the search and shut out shares. */
export function sourcesOf(by: Actor, entry: Entry): CloudAccessSource[] {
  const { db, user } = by
  // An empty list means no right at all, even for the owner. This is why the recycle bin asks
  // manages instead of may.
  if (!isInCompany(by, entry) || isTrashed(db, entry)) return []
  const space = db(spaces).get(entry.spaceId)
  const sources: CloudAccessSource[] = []
  // An empty grant adds no source, so the role "none" leaves no trace in the list.
  const add = (type: CloudAccessSource['type'], name: string, granted: readonly CloudFlag[]) =>
    granted.length && sources.push({ type, name, permissions: flagsOf(granted) })

  if (manages(by, entry)) add('owner', user.nickname, CLOUD_FLAGS)
  else if (space.kind === 'PERSONAL' && isAdmin(by)) add('administrator', space.name, ['read'])

  // The walk starts at the entry and ends at the root, so what is nearer is gathered first.
  for (const node of lineOf(db, entry)) {
    const ruled = node === entry ? 'direct' : 'inherited'
    const about = ({ fileId }: { fileId: number }) => fileId === node.id
    // This can hold only for folders above the entry, because owning the entry itself already
    // means managing it.
    if (node.ownerId === user.id && !manages(by, entry)) add('inherited', node.name, CLOUD_FLAGS)
    // Approved requests are read before the entry's own rules are looked at, so an approval on
    // this very node still counts when it does not inherit.
    for (const request of db(accessRequests).rows.filter(about)) {
      if (request.applicantId === user.id && request.status === 'approved' && !isExpired(request))
        add(ruled, node.name, ROLE_FLAGS[request.role])
    }
    // Suppose a file is shared with a user and lies in a folder with its own rules. The file's
    // share was gathered one step earlier and stays, the grants of the folder are added, and
    // shares of the folder, anything higher up and the company role no longer count.
    if (!node.inherit) {
      for (const { scope, targetId, permissions } of node.grants) {
        if (isAddressed(by, scope, [targetId]))
          add(
            ruled,
            node.name,
            CLOUD_FLAGS.filter((flag) => permissions[flag]),
          )
      }
      return sources
    }
    for (const share of db(shares).rows.filter(about)) {
      if (!share.revoked && !isExpired(share) && isAddressed(by, share.scope, share.targets))
        add('share', node.name, ROLE_FLAGS[share.role])
    }
    for (const reference of db(references).rows.filter(about)) {
      if (reference.status === 'sent' && isInChat(by, reference))
        add('share', node.name, ROLE_FLAGS[reference.role])
    }
  }
  // Reached only when no node on the way has rules of its own.
  add('company', space.name, ROLE_FLAGS[space.publicRole])
  return sources
}

export function rightsOf(by: Actor, entry: Entry): CloudPermissionFlags {
  const sources = sourcesOf(by, entry)
  // Sources add up and none takes away: read from a share and download from the company role give
  // both.
  return flagsOf(CLOUD_FLAGS.filter((flag) => sources.some(({ permissions }) => permissions[flag])))
}

export const may = (by: Actor, entry: Entry, flag: CloudFlag) => Boolean(rightsOf(by, entry)[flag])
/**
 * Compares flags, not where they come from, so an editor also holds viewer and downloader.
 */
export const holdsRole = (by: Actor, entry: Entry, role: CloudRole) =>
  ROLE_FLAGS[role].every((flag) => may(by, entry, flag))

/** The entry, for somebody who has the right that their request needs. */
export function entryFor(by: Actor, id: unknown, right: CloudFlag | 'manage'): Entry {
  const entry = by.db(entries).get(Number(id))
  // Trashed entries are reported as not found before any right is looked at.
  if (isTrashed(by.db, entry)) throw new NotFound()
  // "manage" is no flag and cannot be granted; it goes by ownership of the entry or its space.
  if (!(right === 'manage' ? manages(by, entry) : may(by, entry, right))) throw new Forbidden()
  return entry
}

/** A folder into which the user may put things. */
export function folderFor(by: Actor, id: unknown): Entry {
  const folder = entryFor(by, id, 'create')
  if (folder.kind !== 'FOLDER') throw new NotFound()
  return folder
}

/**
 * Holds nothing about the person looking, so rolesFor can work out the roles of a file from it.
 */
export const describe = (entry: Entry) => ({
  name: entry.name,
  kind: entry.kind,
  extension: entry.kind === 'FILE' ? extensionOf(entry) : '',
  sizeBytes: sizeOf(entry),
})

export function showEntry(by: Actor, entry: Entry): CloudEntry {
  const { id, spaceId, parentId, ownerId, updatedAt, trashedAt } = entry
  // The answer depends on the viewer: star, permissions and canManage are theirs. For a trashed
  // entry the permissions are all false while canManage can still be true.
  return {
    ...describe(entry),
    id,
    spaceId,
    parentId,
    ownerId,
    updatedAt,
    trashedAt,
    versionNo: entry.versions.length,
    spaceKind: by.db(spaces).get(spaceId).kind,
    ownerName: userName(by.db, ownerId),
    star: entry.starredBy.includes(by.user.id),
    permissions: rightsOf(by, entry),
    canManage: manages(by, entry),
  }
}

export function showSpace(by: Actor, space: Space): CloudSpace {
  const { id, name, kind, rootId, quotaBytes, publicRole } = space
  return {
    id,
    name,
    kind,
    rootId,
    quotaBytes,
    publicRole,
    usedBytes: usedBytes(by.db, id),
    canManage: space.ownerId === by.user.id,
    permissions: rightsOf(by, by.db(entries).get(rootId)),
  }
}
