/*
 * Carries a wish for access from the asking to the answer. askForAccess stores a pending row and
 * tells the owner of the file; review settles the row and tells the applicant. Approval writes no
 * separate grant: the approved row itself is what sourcesOf in rights.ts reads, with its role and
 * expiry. While a row is pending, its shown status is worked out afresh by statusOf, so it follows
 * changes to the file and to the applicant's rights.
 */
import type { CloudRole } from '../../../src/api/cloud/drive.ts'
import type { CloudAccessRequest, CloudAccessWish, CloudReview } from '../../../src/api/cloud/sharing.ts'
import { grantableRoles } from '../../../src/utils/cloud/cloudFiles.ts'
import { actor, userName, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { defineModule, type Call } from '../../module.ts'
import { describe, entryFor, holdsRole, manages } from './rights.ts'
import {
  accessRequests,
  checkedExpiry,
  CLOUD_USER,
  entries,
  isTrashed,
  note,
  pageByFile,
  type AccessRequest,
  type Entry,
} from './store.ts'

const LINK = '/cloud/index?tab=requests'
/**
 * Ties messages to their request: request 12 gives "cloud-request:12". review builds the same key
 * to settle what askForAccess sent.
 */
const matterOf = ({ id }: AccessRequest) => `cloud-request:${id}`

export const rolesFor = (entry: Entry) => grantableRoles(describe(entry))

export function checkedRole(entry: Entry, role: CloudRole): CloudRole {
  // The role comes from the request body, so it is held against what this file can offer before it
  // is stored.
  if (!rolesFor(entry).includes(role))
    throw new Refusal('该文件不支持此权限', 'This role is not available for the file')
  return role
}

/**
 * The caller must have settled that the user may know of this file, as nothing here checks it.
 * shareId links the request to the share it came from, where showShare looks it up.
 */
export function askForAccess(
  by: Actor,
  file: Entry,
  { role, reason }: CloudAccessWish,
  shareId?: number,
): void {
  const { db, user } = by
  if (!reason?.trim()) throw new Refusal('请填写申请理由', 'Enter a reason for the request')
  // checkedRole runs first, so a role that the file cannot have is refused as such. A role without
  // flags would count as already held.
  if (holdsRole(by, file, checkedRole(file, role)))
    throw new Refusal('你已拥有该权限', 'You already have this access')
  const mine = db(accessRequests).rows.filter(
    (each) => each.fileId === file.id && each.applicantId === user.id,
  )
  // The live status counts, not the stored one. Somebody who asked for viewer and has since got it
  // through a share is "satisfied", and may now ask for downloader.
  if (mine.some((each) => statusOf(by, each) === 'pending'))
    throw new Refusal('已有待处理的申请', 'A request of yours is still pending')
  const request = db(accessRequests).insert({
    fileId: file.id,
    shareId,
    applicantId: user.id,
    role,
    reason,
    status: 'pending',
    createdAt: now(),
  })
  note(by, file, 'access_apply', reason)
  notify(db, [file.ownerId], {
    category: 'REMIND',
    title: `${user.nickname}申请访问「${file.name}」`,
    content: reason,
    link: LINK,
    matter: matterOf(request),
  })
}

function statusOf({ db }: Actor, request: AccessRequest): CloudAccessRequest['status'] {
  // An answered request keeps its answer, even after the file is gone.
  if (request.status !== 'pending') return request.status
  const file = db(entries).find(request.fileId)
  if (!file || isTrashed(db, file)) return 'invalid'
  // The rights are those of the applicant, since the one looking may be the reviewer.
  return holdsRole(actor(db, request.applicantId), file, request.role) ? 'satisfied' : 'pending'
}

function showRequest(by: Actor, request: AccessRequest): CloudAccessRequest {
  const { id, role, reason, reply, createdAt } = request
  // The file may have been purged; then the name is empty and canReview is undefined, which drops
  // the row from the review tab.
  const file = by.db(entries).find(request.fileId)
  return {
    id,
    role,
    reason,
    reply,
    createdAt,
    fileName: file?.name ?? '',
    applicantName: userName(by.db, request.applicantId),
    status: statusOf(by, request),
    canReview: file && manages(by, file),
    availableRoles: file && rolesFor(file),
  }
}

function requestsOf(by: Actor, tab?: string): CloudAccessRequest[] {
  // toReversed makes a copy, so the stored rows keep their order.
  const all = by.db(accessRequests).rows.toReversed()
  if (tab === 'review') return all.map((each) => showRequest(by, each)).filter(({ canReview }) => canReview)
  return all.filter(({ applicantId }) => applicantId === by.user.id).map((each) => showRequest(by, each))
}

function review(call: Call<CloudReview>): void {
  const request = call.db(accessRequests).get(call.id)
  const file = entryFor(call, request.fileId, 'manage')
  // This refuses a second answer, and also an answer to a request that other access has satisfied
  // meanwhile.
  if (statusOf(call, request) !== 'pending')
    throw new Refusal('该申请已处理', 'The request is no longer pending')
  const { approved, role, expiresAt, reply } = call.body
  Object.assign(request, { reply, status: approved ? 'approved' : 'rejected' })
  // The reviewer's role replaces the one asked for: a wish for downloader approved as viewer
  // grants viewer. A rejected row keeps the wished role.
  if (approved) Object.assign(request, { role: checkedRole(file, role), expiresAt: checkedExpiry(expiresAt) })
  note(call, file, 'access_review', userName(call.db, request.applicantId))
  const title = `「${file.name}」的权限申请${approved ? '已同意' : '已拒绝'}`
  const matter = matterOf(request)
  // Settling comes before notify because the new message carries the same matter and would
  // otherwise be settled along with the old one.
  settleMessages(call.db, matter)
  notify(call.db, [request.applicantId], { category: 'REMIND', title, content: reply, link: LINK, matter })
}

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ get, post }) {
    get('/cloud/requests', (call) => pageByFile(requestsOf(call, call.query.tab), call.query), CLOUD_USER)
    post('/cloud/requests/:id/review', review, CLOUD_USER)
  },
})
