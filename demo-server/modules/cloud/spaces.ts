/*
 * Creates, edits, hands over and deletes company spaces of the cloud drive. A space is a row in
 * `spaces` plus a root folder in `entries`, and the handlers keep the name and the owner of the
 * two in step. Changes to an existing space go through managedSpace, which turns away personal and
 * chat spaces and asks for the 'manage' right on the root. Each handler ends by leaving a note on
 * the root entry.
 */
import type { CloudSpaceSettings } from '../../../src/api/cloud/drive.ts'
import { rolesOf, type Actor } from '../../access.ts'
import { Forbidden, NotFound, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { colleaguesOf, entryFor, isAdmin, ROLE_FLAGS, showSpace } from './rights.ts'
import { addSpace, checkedName, CLOUD_USER, entries, note, spaces, usedBytes } from './store.ts'

export const mayCreateSpaces = (by: Actor) =>
  isAdmin(by) || rolesOf(by.db, by.user).some(({ code }) => code === 'gm')

function settingsOf({ body }: Call): CloudSpaceSettings {
  const { name, publicRole, quotaBytes } = body as unknown as CloudSpaceSettings
  // `!(quotaBytes > 0)` also turns away a missing capacity, since comparing undefined or NaN gives
  // false. Object.hasOwn keeps inherited names such as 'toString' from passing as a role.
  if (!Object.hasOwn(ROLE_FLAGS, publicRole) || !(quotaBytes > 0))
    throw new Refusal('成员权限或容量无效', 'The member access or the capacity is not valid')
  return { name: checkedName(name), publicRole, quotaBytes }
}

function managedSpace(call: Call) {
  const space = call.db(spaces).get(call.id)
  if (space.kind !== 'COMPANY') throw new Forbidden()
  return { space, root: entryFor(call, space.rootId, 'manage') }
}

function createSpace(call: Call) {
  if (!mayCreateSpaces(call)) throw new Forbidden()
  const space = addSpace(call.db, call.user, 'COMPANY', settingsOf(call))
  note(call, call.db(entries).get(space.rootId), 'space_create')
  return showSpace(call, space)
}

function updateSpace(call: Call) {
  const { space, root } = managedSpace(call)
  Object.assign(space, settingsOf(call))
  if (space.quotaBytes < usedBytes(call.db, space.id))
    throw new Refusal('容量不能小于已用空间', 'The capacity is less than what is in use')
  root.name = space.name
  note(call, root, 'space_update')
  return showSpace(call, space)
}

function transferSpace(call: Call): void {
  const { space, root } = managedSpace(call)
  const owner = colleaguesOf(call).find(({ id }) => id === call.body.userId)
  if (!owner) throw new NotFound()
  // Files and folders inside keep their own ownerId; just the space and its root change hands.
  space.ownerId = root.ownerId = owner.id
  note(call, root, 'space_transfer', owner.nickname)
}

function trashSpace(call: Call): void {
  const { root } = managedSpace(call)
  // Marking the root is enough: isTrashed climbs from an entry to its root, so the contents count
  // as deleted without being touched.
  root.trashedAt = now()
  note(call, root, 'space_trash')
}

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ post, put, del }) {
    post('/cloud/spaces', createSpace, CLOUD_USER)
    put('/cloud/spaces/:id', updateSpace, CLOUD_USER)
    post('/cloud/spaces/:id/transfer', transferSpace, CLOUD_USER)
    del('/cloud/spaces/:id', trashSpace, CLOUD_USER)
  },
})
