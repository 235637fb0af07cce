/*
 * Changes the drive: new folders and documents, renaming, stars, and a batch route that moves,
 * copies, trashes, restores or purges. Requests reach an entry through the right checks of
 * rights.ts, except in the recycle bin, where deletedEntry has its own rule. The batch route looks
 * its operation up in a table of functions that share one signature, and notes the entry each of
 * them returns. Work on whole folders relies on lineOf for what lies above an entry and on treeOf
 * or childrenOf for what lies below.
 */
import type { CloudOperation, CloudOperationRequest } from '../../../src/api/cloud/drive.ts'
import type { Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { isOfficeType, writeOffice } from './officeFiles.ts'
import { entryFor, folderFor, manages, may, showEntry } from './rights.ts'
import {
  addEntry,
  assertRoom,
  bytesOf,
  checkedName,
  childrenOf,
  CLOUD_USER,
  entries,
  extensionOf,
  freeName,
  lineOf,
  note,
  spaces,
  treeOf,
  type Entry,
} from './store.ts'

function unusedName({ db }: Actor, folder: Entry, wanted: unknown): string {
  const name = checkedName(wanted)
  // freeName hands back the wanted name when nothing in the folder uses it, so a different answer
  // means the name is taken. Creating and renaming refuse then, while move and restore accept the
  // substitute.
  if (freeName(db, folder, name) !== name)
    throw new Refusal('已存在同名文件或文件夹', 'This name is already in use here')
  return name
}

/** Roots change only with their space. */
function innerEntry(by: Actor, id: number, right: 'update' | 'delete' | 'download'): Entry {
  const entry = entryFor(by, id, right)
  if (!entry.parentId) throw new Forbidden()
  return entry
}

function destinationFor(by: Actor, entry: Entry, folderId?: number): Entry {
  const folder = folderFor(by, folderId)
  // The line of the folder includes the folder itself. With A/B/C, moving A into C finds A in the
  // line of C and is refused. Copying needs this too: copyInto reads the children after adding the
  // copy, so a folder copied into itself would go on without end.
  if (lineOf(by.db, folder).includes(entry))
    throw new Refusal('不能放入自身或其子文件夹', 'A folder cannot be put into itself')
  return folder
}

function deletedEntry(by: Actor, id: number): Entry {
  // entryFor answers NotFound for trashed entries, so the bin needs its own lookup. An entry
  // counts here by its own trashedAt; something that merely lies in a trashed folder is refused.
  const entry = by.db(entries).get(id)
  if (!entry.trashedAt) throw new Refusal('该文件不在回收站中', 'It is not in the recycle bin')
  if (entry.trashedBy !== by.user.id && !manages(by, entry)) throw new Forbidden()
  return entry
}

function copyInto(by: Actor, entry: Entry, folder: Entry): void {
  // The copy starts with the latest version and leaves the earlier ones behind. A folder has no
  // version, so data is undefined and the copy becomes a folder as well.
  const copy = addEntry(by, folder, entry.name, entry.versions.at(-1)?.data)
  // Children that may not be downloaded are left out without an error, together with all below
  // them. Trashed children drop out the same way, since may is false for them.
  for (const child of childrenOf(by.db, entry)) if (may(by, child, 'download')) copyInto(by, child, copy)
}

/**
 * The returned entry is what operate notes. For copy that is the source, not the new entry.
 */
const OPERATIONS: Record<CloudOperation, (by: Actor, id: number, folderId?: number) => Entry> = {
  move(by, id, folderId) {
    const { db } = by
    const entry = innerEntry(by, id, 'update')
    const folder = destinationFor(by, entry, folderId)
    // Without this return, freeName would meet the entry's own name in the folder and give it
    // another one.
    if (folder.id === entry.parentId) return entry
    const space = db(spaces).get(folder.spaceId)
    if (space.id !== entry.spaceId) {
      // Crossing into another space touches the whole tree. The rights and the room are checked
      // before the loop, so a refusal leaves all entries as they were.
      const tree = treeOf(db, entry)
      // Taking things out of a space takes them from its owner, as deleting does.
      if (!tree.every((each) => each.trashedAt || may(by, each, 'delete'))) throw new Forbidden()
      assertRoom(db, space.id, bytesOf(tree))
      for (const each of tree) {
        each.spaceId = space.id
        // In a company space things keep their owners; elsewhere they pass to the owner of the
        // space.
        if (space.kind !== 'COMPANY') each.ownerId = space.ownerId
      }
    }
    return Object.assign(entry, { name: freeName(db, folder, entry.name), parentId: folder.id })
  },
  copy(by, id, folderId) {
    const entry = innerEntry(by, id, 'download')
    copyInto(by, entry, destinationFor(by, entry, folderId))
    return entry
  },
  // The mark is set on this entry alone. A child trashed earlier keeps its own mark and stays in
  // the bin when the folder is restored.
  trash: (by, id) => Object.assign(innerEntry(by, id, 'delete'), { trashedAt: now(), trashedBy: by.user.id }),
  restore(by, id) {
    const entry = deletedEntry(by, id)
    const folder = by.db(entries).find(entry.parentId)
    return Object.assign(entry, {
      name: folder ? freeName(by.db, folder, entry.name) : entry.name,
      trashedAt: null,
    })
  },
  purge(by, id) {
    const entry = deletedEntry(by, id)
    by.db(entries).remove(treeOf(by.db, entry).map((each) => each.id))
    // An entry without a parent is the root of a space, so the space goes with it.
    if (!entry.parentId) by.db(spaces).remove([entry.spaceId])
    return entry
  },
}

function operate(call: Call<CloudOperationRequest>): void {
  const { operation, ids = [], targetParentId } = call.body
  // hasOwn keeps inherited names such as "toString" from passing as operations.
  if (!Object.hasOwn(OPERATIONS, operation)) throw new Refusal('不支持的操作', 'Unknown operation')
  // A search may list a folder together with what lies inside it.
  const depthOf = (id: number) => lineOf(call.db, call.db(entries).get(id)).length
  // The deepest go first: were a folder purged before a listed child, the child's turn would find
  // no entry. In root/a/b, b has depth 3 and a has 2, so b leads. Sorting reads the depths before
  // the first operation changes anything.
  for (const id of ids.toSorted((a, b) => depthOf(b) - depthOf(a)))
    note(call, OPERATIONS[operation](call, id, targetParentId), operation)
}

function create(call: Call, data?: Buffer) {
  const folder = folderFor(call, call.body.parentId)
  return showEntry(call, addEntry(call, folder, unusedName(call, folder, call.body.name), data))
}

function createDocument(call: Call) {
  const type = String(call.body.type)
  // An empty buffer still makes a file, whereas undefined data would make a folder.
  return create(call, isOfficeType(type) ? writeOffice(type, []) : Buffer.alloc(0))
}

function rename(call: Call): void {
  const entry = innerEntry(call, call.id, 'update')
  const before = entry.name
  if (call.body.name === before) return
  // innerEntry has refused roots, so parentId is set here.
  entry.name = unusedName(call, call.db(entries).get(entry.parentId!), call.body.name)
  // Else a right to preview would give the bytes of what may not be downloaded.
  if (extensionOf(entry) !== extensionOf({ name: before }) && !may(call, entry, 'download'))
    throw new Forbidden()
  entry.updatedAt = now()
  note(call, entry, 'rename', `${before} → ${entry.name}`)
}

function star(call: Call): void {
  const entry = entryFor(call, call.id, 'read')
  // Removing the user first keeps the id from appearing twice when a starred entry is starred
  // again.
  entry.starredBy = entry.starredBy.filter((id) => id !== call.user.id)
  if (call.body.star) entry.starredBy.push(call.user.id)
}

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ post }) {
    post('/cloud/folders', (call) => create(call), CLOUD_USER)
    post('/cloud/documents', createDocument, CLOUD_USER)
    post('/cloud/files/operate', operate, CLOUD_USER)
    post('/cloud/files/:id/rename', rename, CLOUD_USER)
    post('/cloud/files/:id/star', star, CLOUD_USER)
  },
})
