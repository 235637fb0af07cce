/*
 * Lets those who manage a file share it with employees, departments or the whole company, and lets
 * those addressed open the share or ask for more. A share grants nothing by itself: sourcesOf in
 * rights.ts reads the stored rows whenever rights are worked out, so a change or a revocation
 * takes effect at the next check. The landing and the request for access both go through
 * sharedFile, which decides whether a share still holds for the user.
 */
import type {
  CloudAccessWish,
  CloudShare,
  CloudShareLanding,
  CloudShareSettings,
  CloudShareStatus,
} from '../../../src/api/cloud/sharing.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { askForAccess, checkedRole, rolesFor } from './requests.ts'
import { entryFor, isAddressed, isInCompany, manages, may } from './rights.ts'
import {
  accessRequests,
  checkedExpiry,
  CLOUD_USER,
  entries,
  isExpired,
  isTrashed,
  note,
  pageByFile,
  shares,
  type Entry,
  type Share,
} from './store.ts'

/** What internal shares and external links say alike. */
export function showShared(by: Actor, shared: Pick<Share, 'fileId' | 'revoked' | 'expiresAt'>) {
  const { fileId, revoked, expiresAt } = shared
  const file = by.db(entries).find(fileId)
  // Later checks override earlier ones: a share that has expired, whose file is in the bin and
  // which was revoked reads "revoked".
  let status: CloudShareStatus = isExpired(shared) ? 'expired' : 'active'
  if (!file || isTrashed(by.db, file)) status = 'unavailable'
  if (revoked) status = 'revoked'
  return {
    fileId,
    expiresAt,
    status,
    fileName: file?.name ?? '',
    canManage: file && manages(by, file),
    canRead: file && may(by, file, 'read'),
  }
}

function showShare(by: Actor, share: Share): CloudShare {
  const { id, scope, targets, role } = share
  // The viewer's latest request through this share, so that asking again after a rejection shows
  // the new reason and reply. Without a request both stay undefined.
  const { reason, reply } =
    by.db(accessRequests).rows.findLast((each) => each.shareId === id && each.applicantId === by.user.id) ??
    {}
  return {
    ...showShared(by, share),
    id,
    scope,
    targets,
    role,
    reason,
    reply,
    url: `/cloud/index?share=${id}`,
  }
}

function settingsFor(
  file: Entry,
  { scope, targets, role, expiresAt }: CloudShareSettings,
): CloudShareSettings {
  if (scope !== 'COMPANY' && !targets?.length)
    throw new Refusal('请选择员工或部门', 'Choose employees or departments')
  // Names the four fields one by one, so nothing else in the request body, such as fileId or
  // revoked, reaches the stored share.
  return { scope, targets: targets ?? [], role: checkedRole(file, role), expiresAt: checkedExpiry(expiresAt) }
}

function list(call: Call) {
  const { db, user, query } = call
  // Own shares and shares of purged files are left out. Those that were revoked or have expired
  // stay in the list and show it in their status.
  const isReceived = (share: Share) => {
    const file = db(entries).find(share.fileId)
    return (
      share.createBy !== user.id &&
      file &&
      isInCompany(call, file) &&
      isAddressed(call, share.scope, share.targets)
    )
  }
  const rows = db(shares)
    .rows.filter((share) => (query.tab === 'received' ? isReceived(share) : share.createBy === user.id))
    .map((share) => showShare(call, share))
  // rows is a fresh array after filter and map, so reversing it in place leaves the table alone.
  return pageByFile(rows.reverse(), query)
}

function create(call: Call<CloudShareSettings>): CloudShare {
  const file = entryFor(call, call.id, 'manage')
  const share = call
    .db(shares)
    .insert({ ...settingsFor(file, call.body), fileId: file.id, createBy: call.user.id, revoked: false })
  note(call, file, 'share_create')
  return showShare(call, share)
}

function update(call: Call<CloudShareSettings>): CloudShare {
  const share = call.db(shares).get(call.id)
  // The id in the path is that of the share, so the right is checked on the file it points to.
  const file = entryFor(call, share.fileId, 'manage')
  note(call, file, 'share_update')
  // Only the settings are replaced. The share keeps its id, and with it its url, and a revoked one
  // stays revoked.
  return showShare(call, Object.assign(share, settingsFor(file, call.body)))
}

function revoke(call: Call): void {
  const share = call.db(shares).get(call.id)
  note(call, entryFor(call, share.fileId, 'manage'), 'share_revoke')
  // The row stays, so both sides still see the share as revoked, while sourcesOf passes over it.
  share.revoked = true
}

function sharedFile(by: Actor, shareId: number): Entry {
  const share = by.db(shares).get(shareId)
  const file = by.db(entries).find(share.fileId)
  // Somebody who can read the file by other means may use the share without being addressed.
  const isInvited = file && (isAddressed(by, share.scope, share.targets) || may(by, file, 'read'))
  // A missing file makes isInvited false and stops here. All the reasons share one answer, so it
  // does not tell which of them applied.
  if (!isInvited || !isInCompany(by, file) || showShared(by, share).status !== 'active')
    throw new Refusal('分享已失效，或你不在分享范围内', 'The share has ended or is not meant for you')
  return file
}

function landing(call: Call): CloudShareLanding {
  const file = sharedFile(call, call.id)
  return {
    id: call.id,
    fileId: file.id,
    fileName: file.name,
    canRead: may(call, file, 'read'),
    availableRoles: rolesFor(file),
  }
}

/**
 * sharedFile runs first, so an ended share can no longer be used to ask. call.id is passed on as
 * the shareId of the request.
 */
const apply = (call: Call<CloudAccessWish>) =>
  askForAccess(call, sharedFile(call, call.id), call.body, call.id)

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ get, post, put, del }) {
    get('/cloud/shares', list, CLOUD_USER)
    post('/cloud/files/:id/shares', create, CLOUD_USER)
    put('/cloud/shares/:id', update, CLOUD_USER)
    del('/cloud/shares/:id', revoke, CLOUD_USER)
    get('/cloud/shares/:id/landing', landing, CLOUD_USER)
    post('/cloud/shares/:id/requests', apply, CLOUD_USER)
  },
})
