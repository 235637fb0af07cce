/*
 * Answers what the drive's pages list: folders, categories, the recycle bin, reachable spaces and
 * the people to choose from. A listing runs in stages: the query is resolved to a folder or a
 * category, the rows are gathered, reduced to what the caller may see, matched against the search,
 * cut to a page and only then turned into answers. Rights are judged by shared functions, so the
 * code here decides which rows are considered and in what order. It also registers the menu and
 * the seed.
 */
import type {
  CloudCapabilities,
  CloudFilePage,
  CloudNavigation,
  CloudOptions,
} from '../../../src/api/cloud/drive.ts'
import { deptsOf, showUser, type Actor } from '../../access.ts'
import { Forbidden } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import {
  colleaguesOf,
  entryFor,
  isAdmin,
  isInChat,
  manages,
  may,
  showEntry,
  showSpace,
  staffOf,
} from './rights.ts'
import { seedDrive } from './seed.ts'
import { mayCreateSpaces } from './spaces.ts'
import {
  activity,
  childrenOf,
  CLOUD_USER,
  entries,
  extensionOf,
  homeOf,
  isTrashed,
  lineOf,
  references,
  spaces,
  treeOf,
  type Entry,
} from './store.ts'

const peopleOf = (by: Actor, people = colleaguesOf(by)) =>
  people.map((user) => ({
    id: user.id,
    name: user.nickname,
    status: user.status,
    roleNames: showUser(by.db, user).roleNames,
  }))

/**
 * The first match wins: a parent folder, then a space's root, then a personal home. Undefined
 * means that no folder is meant, and listFiles turns to the category instead.
 */
function folderOf(call: Call): Entry | undefined {
  const { db, query, user } = call
  if (query.parentId) return entryFor(call, query.parentId, 'read')
  if (query.spaceId) return entryFor(call, db(spaces).get(query.spaceId).rootId, 'read')
  if (query.category !== 'personal') return undefined
  // Without an ownerId it is the caller's own home. An ownerId that isn't a number becomes NaN,
  // matches nobody and is refused.
  const owner = colleaguesOf(call).find(({ id }) => id === Number(query.ownerId ?? user.id))
  if (!owner) throw new Forbidden()
  return entryFor(call, homeOf(db, owner).id, 'read')
}

function rowsOfFolder({ db, query }: Call, folder: Entry): Entry[] {
  const isSearch = query.keyword || query.extension
  // A search covers the whole tree below the folder. That tree includes the folder itself, which
  // must not be among its own results.
  const rows = isSearch ? treeOf(db, folder).filter((entry) => entry !== folder) : childrenOf(db, folder)
  // Kinds come in reverse alphabetical order, then the latest update first; the higher id settles
  // a tie, so that pages stay stable.
  return rows.sort(
    (a, b) => b.kind.localeCompare(a.kind) || b.updatedAt.localeCompare(a.updatedAt) || b.id - a.id,
  )
}

function rowsOfCategory(call: Call): Entry[] {
  const { db, user, query } = call
  // Reversing before the Set keeps the latest mention of each file: ids 3, 7, 3 give 3, 7, while
  // reversing afterwards would give 7, 3. Ids whose entry is gone are dropped.
  const newestFirst = (rows: { fileId: number }[]) =>
    [...new Set(rows.map(({ fileId }) => fileId).reverse())].flatMap((id) => db(entries).find(id) ?? [])
  if (query.category === 'star')
    return db(entries).rows.filter(({ starredBy }) => starredBy.includes(user.id))
  if (query.category === 'chat')
    return newestFirst(db(references).rows.filter((each) => each.status === 'sent' && isInChat(call, each)))
  if (query.category !== 'recent') return []
  return newestFirst(db(activity).rows.filter(({ userId }) => userId === user.id)).filter(
    ({ kind }) => kind === 'FILE',
  )
}

function recycleBin(by: Actor): Entry[] {
  const isMine = (entry: Entry) => entry.trashedBy === by.user.id || manages(by, entry)
  // Something deleted on its own before its folder was deleted is not listed separately; the
  // folder stands for it.
  const liesInDeleted = ({ parentId }: Entry) => parentId && isTrashed(by.db, by.db(entries).get(parentId))
  return by
    .db(entries)
    .rows.filter((entry) => entry.trashedAt && isMine(entry) && !liesInDeleted(entry))
    .sort((a, b) => b.trashedAt!.localeCompare(a.trashedAt!))
}

function listFiles(call: Call): CloudFilePage {
  const { db, query } = call
  const { category, keyword, extension } = query
  // The recycle bin belongs to no folder, so a parentId or spaceId sent along with it is ignored.
  const folder = category === 'trash' ? undefined : folderOf(call)
  const isReadable = (entry: Entry) => may(call, entry, 'read')
  // The read filter applies to folders and categories only; recycleBin has its own rule, which is
  // who deleted the entry or who manages it.
  const rows =
    category === 'trash'
      ? recycleBin(call)
      : (folder ? rowsOfFolder(call, folder) : rowsOfCategory(call)).filter(isReadable)
  const matches = (entry: Entry) =>
    isFound(keyword, entry.name) && (!extension || extensionOf(entry) === extension.toLowerCase())
  // Filtering comes before paging, so the total counts only rows that the caller can see, and
  // showEntry runs for one page of them.
  const { records, total } = toPage(rows.filter(matches), query)
  // The breadcrumbs start from the folder's line reversed. Ancestors that the caller can't read
  // are left out, so the path may begin in the middle of the tree.
  return {
    records: records.map((entry) => showEntry(call, entry)),
    total,
    breadcrumbs: (folder ? lineOf(db, folder) : [])
      .filter(isReadable)
      .map(({ id, name }) => ({ id, name }))
      .reverse(),
    currentFolder: folder && showEntry(call, folder),
  }
}

function navigationOf(by: Actor): CloudNavigation {
  const { db, user } = by
  const home = homeOf(db, user)
  // The caller's own home is listed without a check, a company space only if its root is readable,
  // and other people's homes not at all.
  const reachable = db(spaces).rows.filter(
    ({ kind, rootId }) =>
      rootId === home.id || (kind === 'COMPANY' && may(by, db(entries).get(rootId), 'read')),
  )
  return {
    spaces: reachable.map((space) => showSpace(by, space)),
    members: isAdmin(by) ? peopleOf(by) : [],
    canViewMembers: isAdmin(by),
    canCreateSpace: mayCreateSpaces(by),
  }
}

export default defineModule({
  name: 'cloud',
  tenants: true,
  menus: {
    '/cloud': [
      {
        id: 8801,
        name: ['文件管理', 'File Management'],
        path: 'index',
        component: 'cloud/index',
        icon: 'CloudOutlined',
        perms: CLOUD_USER.perm,
        roles: ['staff'],
      },
    ],
  },
  seed: seedDrive,

  routes({ get }) {
    get<CloudCapabilities>(
      '/cloud/capabilities',
      () => ({ documentTypes: ['docx', 'xlsx', 'pptx', 'txt', 'md'] }),
      CLOUD_USER,
    )
    get('/cloud/navigation', navigationOf, CLOUD_USER)
    // A user without a department is offered no departments.
    get<CloudOptions>(
      '/cloud/options',
      (call) => ({
        users: peopleOf(call, staffOf(call)),
        departments: call.user.deptId
          ? deptsOf(call).map(({ id, name, status }) => ({ id, name, status }))
          : [],
      }),
      CLOUD_USER,
    )
    get('/cloud/files', listFiles, CLOUD_USER)
    get('/cloud/files/:id', (call) => showEntry(call, entryFor(call, call.id, 'read')), CLOUD_USER)
  },
})
