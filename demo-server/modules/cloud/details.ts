/*
 * Answers for a single entry: its versions, its permissions and its activity. Each handler first
 * fetches the entry together with a check of the right it needs, then reads the stored entry or
 * changes it in place. Saving permissions also reaches into the table of access requests, because
 * an entry's own rules override earlier approvals.
 */
import type {
  CloudAccessRules,
  CloudPermissionSettings,
  CloudVersion,
} from '../../../src/api/cloud/details.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { entryFor, manages, sourcesOf } from './rights.ts'
import { accessRequests, activity, addVersion, CLOUD_USER, note, versionOf } from './store.ts'

function versions(call: Call): CloudVersion[] {
  const file = entryFor(call, call.id, 'read')
  // Only the length of the data goes out. The reversal works on the mapped copy, so the stored
  // order stays as it is.
  return file.versions.map(({ data, ...version }) => ({ ...version, sizeBytes: data.length })).reverse()
}

function restoreVersion(call: Call): void {
  const file = entryFor(call, call.id, 'update')
  // The old bytes are added as a version again; nothing that came after them is removed.
  addVersion(call, file, versionOf(file, call.params.versionNo).data, 'version_restore')
}

function permissions(call: Call): CloudPermissionSettings {
  const entry = entryFor(call, call.id, 'read')
  const { inherit, grants } = entry
  return { inherit, grants, canManage: manages(call, entry), sources: sourcesOf(call, entry) }
}

function savePermissions(call: Call<CloudAccessRules>): void {
  const entry = entryFor(call, call.id, 'manage')
  entry.inherit = Boolean(call.body.inherit)
  // An entry that inherits keeps no grants of its own. A grant without read is dropped, even if it
  // allows something else.
  entry.grants = entry.inherit ? [] : (call.body.grants ?? []).filter((grant) => grant.permissions?.read)
  // Rules of its own are the last word, also on what was approved before them.
  for (const request of entry.inherit ? [] : call.db(accessRequests).rows) {
    // Requests with another status keep it, and when the entry inherits, the loop has nothing to
    // visit.
    if (request.fileId === entry.id && request.status === 'approved') request.status = 'invalid'
  }
  note(call, entry, 'permissions_update')
}

function history(call: Call) {
  const { id } = entryFor(call, call.id, 'read')
  // Filtering makes a new array, so reversing it leaves the table's own order alone.
  return toPage(
    call
      .db(activity)
      .rows.filter(({ fileId }) => fileId === id)
      .reverse(),
    call.query,
  )
}

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ get, post, put }) {
    get('/cloud/files/:id/versions', versions, CLOUD_USER)
    post('/cloud/files/:id/versions/:versionNo/restore', restoreVersion, CLOUD_USER)
    get('/cloud/files/:id/permissions', permissions, CLOUD_USER)
    put('/cloud/files/:id/permissions', savePermissions, CLOUD_USER)
    get('/cloud/files/:id/activity', history, CLOUD_USER)
  },
})
