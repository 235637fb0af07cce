// What the cloud drive remembers, and the changes that every part of it makes.
import { randomBytes } from 'node:crypto'
import type { CloudChatTarget } from '../../../src/api/cloud/chat.ts'
import type { CloudAccessRules, CloudActivityEntry } from '../../../src/api/cloud/details.ts'
import type { CloudRole, CloudSpaceSettings } from '../../../src/api/cloud/drive.ts'
import type { CloudAccessWish, CloudShareSettings } from '../../../src/api/cloud/sharing.ts'
import { isValidCloudName } from '../../../src/utils/cloud/cloudFiles.ts'
import type { Actor, User } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import type { Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { defineTable, type Database, type Row } from '../../state.ts'

export const GIB = 1024 ** 3
export const CLOUD_USER = { perm: 'cloud:file:list' }

/** Of what belongs to files, those whose file is searched for. */
export function pageByFile<Shown extends { fileName: string }>(rows: Shown[], query: Call['query']) {
  // Rows are filtered before toPage cuts them, so a page is filled with matches and not with gaps.
  const { keyword } = query
  return toPage(
    rows.filter(({ fileName }) => isFound(keyword, fileName)),
    query,
  )
}

export interface Space extends Row, CloudSpaceSettings {
  kind: 'PERSONAL' | 'COMPANY' | 'CHAT'
  /**
   * Points to the root folder in `entries`, whose spaceId points back. It is 0 just while addSpace
   * is between its two inserts.
   */
  rootId: number
  ownerId: number
  tenantId: number
}

export interface Version {
  versionNo: number
  data: Buffer
  creator: string
  createdAt: string
}

/** A file, a folder or the root of a space. */
export interface Entry extends Row, CloudAccessRules {
  name: string
  kind: 'FOLDER' | 'FILE'
  spaceId: number
  parentId: number | null
  ownerId: number
  /**
   * Oldest first, so that version n sits at index n - 1, which versionOf relies on. A folder
   * starts with an empty list and gets none from addEntry.
   */
  versions: Version[]
  starredBy: number[]
  updatedAt: string
  /** Set on what was deleted, not on what lies inside it. */
  trashedAt: string | null
  trashedBy?: number
}

export interface Share extends Row, CloudShareSettings {
  fileId: number
  createBy: number
  revoked: boolean
}

export interface AccessRequest extends Row, CloudAccessWish {
  fileId: number
  shareId?: number
  applicantId: number
  status: 'pending' | 'approved' | 'rejected' | 'invalid'
  reply?: string
  expiresAt?: string | null
  createdAt: string
}

export interface Reference extends Row, CloudChatTarget {
  referenceId: string
  requestId: string
  fileId: number
  senderId: number
  role: CloudRole
  status: 'sent' | 'failed' | 'revoked'
}

export const spaces = defineTable<Space>()
export const entries = defineTable<Entry>()
export const shares = defineTable<Share>()
export const accessRequests = defineTable<AccessRequest>()
export const references = defineTable<Reference>()
export const activity = defineTable<Row & CloudActivityEntry & { fileId: number; userId: number }>()

/**
 * 24 random bytes become 48 hexadecimal characters.
 */
export const randomKey = (): string => randomBytes(24).toString('hex')
/**
 * Times are compared as text, which works as long as both sides have the same fixed-width format.
 * The very moment of expiry counts as expired; without an expiry the answer is false.
 */
export const isExpired = ({ expiresAt }: { expiresAt?: string | null }) =>
  Boolean(expiresAt && expiresAt <= now())
/**
 * 'Plan.v2.DOCX' gives 'docx'; a name without a dot, or ending in one, gives an empty string.
 */
export const extensionOf = ({ name }: { name: string }) => /\.([^.]+)$/.exec(name)?.[1]!.toLowerCase() ?? ''
/**
 * The newest version alone, and 0 for a folder. bytesOf, in contrast, adds up the older versions
 * too.
 */
export const sizeOf = (entry: Entry) => entry.versions.at(-1)?.data.length ?? 0

/** The entry, then its folders up to the root. */
export function lineOf(db: Database, entry: Entry): Entry[] {
  // The climb ends where no parent is found, as for a root, whose parentId is null.
  const parent = db(entries).find(entry.parentId)
  return parent ? [entry, ...lineOf(db, parent)] : [entry]
}

/**
 * Since trashedAt is set on the deleted item alone, a file in a deleted folder is recognised by
 * looking at its whole line.
 */
export const isTrashed = (db: Database, entry: Entry) => lineOf(db, entry).some(({ trashedAt }) => trashedAt)

/**
 * Direct children that weren't deleted themselves. A deletion further up isn't noticed here; that
 * takes isTrashed.
 */
export const childrenOf = (db: Database, folder: Entry) =>
  db(entries).rows.filter(({ parentId, trashedAt }) => parentId === folder.id && !trashedAt)

/** The entry with all that lies inside it, deleted or not. */
export const treeOf = (db: Database, top: Entry) =>
  db(entries).rows.filter((each) => lineOf(db, each).includes(top))

export const bytesOf = (list: Entry[]) =>
  list.flatMap(({ versions }) => versions).reduce((sum, { data }) => sum + data.length, 0)

/**
 * Deleted entries and old versions still take up capacity, because rows are chosen by spaceId and
 * nothing else.
 */
export const usedBytes = (db: Database, spaceId: number) =>
  bytesOf(db(entries).rows.filter((entry) => entry.spaceId === spaceId))

export function versionOf(file: Entry, versionNo?: unknown): Version {
  // Numbers start at 1 and may arrive as text: '2' reads index 1. A missing number, or 0, means
  // the newest version. A number beyond the list, or a folder without versions, ends in NotFound.
  const version = versionNo ? file.versions[Number(versionNo) - 1] : file.versions.at(-1)
  if (!version) throw new NotFound()
  return version
}

/**
 * The nickname is written into the row, so the entry goes on showing the name that the user had at
 * the time.
 */
export function note({ db, user }: Actor, entry: Entry, action: string, detail = ''): void {
  db(activity).insert({
    fileId: entry.id,
    userId: user.id,
    actorName: user.nickname,
    action,
    detail,
    createdAt: now(),
  })
}

export function checkedName(name: unknown): string {
  if (!isValidCloudName(name)) throw new Refusal('名称无效', 'The name is not valid')
  // The trimmed name is what callers must store, not the one they passed in.
  return String(name).trim()
}

export function checkedExpiry(expiresAt: string | null | undefined): string | null {
  if (!expiresAt) return null
  // The pattern comes first because isExpired compares text: '2030-1-5' would sort wrongly against
  // a padded date.
  if (!/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(expiresAt) || isExpired({ expiresAt }))
    throw new Refusal('有效期必须晚于当前时间', 'The expiry must lie in the future')
  return expiresAt
}

export function assertRoom(db: Database, spaceId: number, bytes: number): void {
  // Filling the space to the last byte is allowed. `bytes` is what would be added, not the new
  // total.
  if (usedBytes(db, spaceId) + bytes > db(spaces).get(spaceId).quotaBytes)
    throw new Refusal('空间容量不足', 'The space is full')
}

/** The name, or "name (2)" and so on where the folder holds it already. */
export function freeName(db: Database, folder: Entry, name: string): string {
  // childrenOf leaves out deleted entries, so their names are free again.
  const taken = new Set(childrenOf(db, folder).map((child) => child.name))
  let free = name
  // The number goes before the last extension: 'plan.docx' becomes 'plan (2).docx', then 'plan
  // (3).docx'. Each try starts from `name`, not from `free`, or the suffixes would pile up. A name
  // without an extension gets the number at its end.
  for (let n = 2; taken.has(free); n++) free = name.replace(/(\.[^.]+)?$/, ` (${n})$1`)
  return free
}

/**
 * A function rather than a constant, so that entries don't share the same arrays and `updatedAt`
 * is taken at each call.
 */
const blankEntry = () => ({
  inherit: true,
  grants: [],
  versions: [],
  starredBy: [],
  updatedAt: now(),
  trashedAt: null,
})

export function addSpace(
  db: Database,
  owner: User,
  kind: Space['kind'],
  settings: CloudSpaceSettings,
): Space {
  const { id: ownerId, tenantId } = owner
  // Space and root need each other's id. The space therefore goes in first with a placeholder, and
  // rootId is filled in once the root exists.
  const space = db(spaces).insert({ ...settings, kind, ownerId, tenantId, rootId: 0 })
  const root = { name: space.name, kind: 'FOLDER' as const, spaceId: space.id, parentId: null, ownerId }
  space.rootId = db(entries).insert({ ...blankEntry(), ...root }).id
  return space
}

/** The root of somebody's personal or chat space, which is made when it is first needed. */
export function homeOf(db: Database, user: User, kind: 'PERSONAL' | 'CHAT' = 'PERSONAL'): Entry {
  const name = kind === 'CHAT' ? '聊天文件' : `${user.nickname}的文件`
  // Looked up by kind and owner, so a user gets one space of each kind, and later calls find the
  // one made by the first. Nobody else gets a role in it by default, as publicRole is 'none'.
  const space =
    db(spaces).rows.find((each) => each.kind === kind && each.ownerId === user.id) ??
    addSpace(db, user, kind, { name, publicRole: 'none', quotaBytes: 10 * GIB })
  return db(entries).get(space.rootId)
}

/** A file when it has content, else a folder. */
export function addEntry(by: Actor, folder: Entry, name: string, data?: Buffer): Entry {
  const { db, user } = by
  const space = db(spaces).get(folder.spaceId)
  // In a company space the entry belongs to whoever adds it, but in a personal or chat space to
  // the owner of the space, whoever the actor is. An empty Buffer is still truthy, so a file of 0
  // bytes becomes a FILE and not a folder.
  const entry = db(entries).insert({
    ...blankEntry(),
    name: freeName(db, folder, name),
    kind: data ? 'FILE' : 'FOLDER',
    spaceId: space.id,
    parentId: folder.id,
    ownerId: space.kind === 'COMPANY' ? user.id : space.ownerId,
  })
  if (data) addVersion(by, entry, data, 'upload')
  else note(by, entry, 'folder_create')
  return entry
}

export function addVersion(by: Actor, file: Entry, data: Buffer, action: string): void {
  // Older versions stay and keep counting, so the new one needs room for its full size, not for
  // the difference.
  assertRoom(by.db, file.spaceId, data.length)
  const versionNo = file.versions.length + 1
  file.updatedAt = now()
  file.versions.push({ versionNo, data, creator: by.user.nickname, createdAt: file.updatedAt })
  note(by, file, action, `V${versionNo}`)
}
