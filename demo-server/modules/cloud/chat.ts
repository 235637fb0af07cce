// Files sent into conversations: the drive grants the access and writes the message.
import type { ChatReference, ChatReferenceDetail, ChatReferenceRequest } from '../../../src/api/cloud/chat.ts'
import type { CloudAccessWish } from '../../../src/api/cloud/sharing.ts'
import type { Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { ChatError } from '../../chat/types.ts'
import { chatUserId } from '../../chat/users.ts'
import { defineModule, type Call } from '../../module.ts'
import { chat } from '../system/chat.ts'
import { askForAccess, checkedRole, rolesFor } from './requests.ts'
import { describe, entryFor, holdsRole, isInChat, rightsOf } from './rights.ts'
import {
  addEntry,
  CLOUD_USER,
  entries,
  homeOf,
  isTrashed,
  note,
  randomKey,
  references,
  versionOf,
  type Entry,
  type Reference,
} from './store.ts'

/**
 * Posts the message for a reference that has not been delivered, and otherwise just reports its
 * status. This makes it fit for first sends, repeats and retries: a sent or revoked reference is
 * not posted again.
 */
function deliver({ db }: Actor, reference: Reference): ChatReference {
  const { referenceId } = reference
  try {
    if (reference.status === 'failed') {
      db(chat).post({
        senderId: chatUserId(reference.senderId),
        target: reference.targetId,
        toGroup: reference.conversationType === 'GROUP',
        clientMsgId: `cloud-${referenceId}`,
        type: 'x.oa.cloud.file',
        content: { schemaVersion: 1, reference: referenceId },
      })
      // Set after the post, so a post that throws leaves the reference failed and open to a retry.
      reference.status = 'sent'
    }
  } catch (error) {
    // A refusal by the chat is reported through the status in the answer; other errors go on to
    // the caller.
    if (!(error instanceof ChatError)) throw error
  }
  return { referenceId, status: reference.status }
}

/**
 * The right demanded of the sender depends on what is given away: download for a copy, read for a
 * bare reference, and manage when a role comes with it.
 */
function fileToSend(by: Actor, { fileId, mode, role }: ChatReferenceRequest): Entry {
  const file = entryFor(by, fileId, mode === 'copy' ? 'download' : role === 'none' ? 'read' : 'manage')
  const { data } = versionOf(file)
  // The copy is a new entry in the sender's own chat folder, so the recipients' access concerns
  // the copy and not the original file.
  if (mode === 'copy') return addEntry(by, homeOf(by.db, by.user, 'CHAT'), file.name, data)
  // The result is not used; the call is there to check the role against the file.
  if (role !== 'none') checkedRole(file, role)
  return file
}

function send(call: Call<ChatReferenceRequest>): ChatReference {
  const { db, user, body } = call
  const { requestId, conversationType, targetId } = body
  // A repeated request is recognised by sender and request id before anything is created, so it
  // makes no second copy, note or reference.
  const known = db(references).rows.find((each) => each.senderId === user.id && each.requestId === requestId)
  if (known) return deliver(call, known)
  const file = fileToSend(call, body)
  note(call, file, 'chat_share')
  // Stored as failed until the chat has accepted the message, which is also the state in which
  // deliver will post it.
  const reference = db(references).insert({
    requestId,
    conversationType,
    targetId,
    referenceId: randomKey(),
    fileId: file.id,
    senderId: user.id,
    role: body.mode === 'copy' ? 'downloader' : body.role,
    status: 'failed',
  })
  return deliver(call, reference)
}

/**
 * The common gate for viewing, retrying, revoking and applying: it finds the reference and its
 * file, or refuses.
 */
function opened(by: Actor, key?: string) {
  const reference = by.db(references).rows.find(({ referenceId }) => referenceId === key)
  const file = by.db(entries).find(reference?.fileId)
  const isSender = reference?.senderId === by.user.id
  // A sent reference is visible to those in the conversation, a failed one to its sender alone,
  // and a revoked one to nobody, its sender included.
  const isShown =
    reference?.status === 'sent' ? isInChat(by, reference) : isSender && reference?.status === 'failed'
  // The same refusal answers an unknown key, a hidden reference and a trashed file, so the reply
  // does not tell which it was.
  if (!reference || !isShown || !file || isTrashed(by.db, file))
    throw new Refusal('文件不可用或已被撤销', 'The file is unavailable or was revoked')
  return { reference, file, isSender }
}

/**
 * Someone who may see the reference but did not send it gets Forbidden; someone who may not see it
 * is already refused by opened.
 */
function ownReference(call: Call): Reference {
  const { reference, isSender } = opened(call, call.params.key)
  if (!isSender) throw new Forbidden()
  return reference
}

function show(call: Call): ChatReferenceDetail {
  const { reference, file, isSender } = opened(call, call.params.key)
  const { referenceId, status } = reference
  // Offers just the roles that the viewer does not hold yet; when none are left there is nothing
  // to apply for.
  const availableRoles = rolesFor(file).filter((role) => !holdsRole(call, file, role))
  return {
    referenceId,
    status,
    availableRoles,
    file: { ...describe(file), id: file.id, permissions: rightsOf(call, file) },
    canApply: availableRoles.length > 0,
    canRetry: isSender,
    canRevoke: isSender,
  }
}

/**
 * Passing through opened means that access can be requested by this route only while the reference
 * is visible to the caller.
 */
const apply = (call: Call<CloudAccessWish>) =>
  askForAccess(call, opened(call, call.params.key).file, call.body)

export default defineModule({
  name: 'cloud',

  routes({ get, post, del }) {
    post('/cloud/chat/references', send, CLOUD_USER)
    get('/cloud/chat/references/:key', show, CLOUD_USER)
    post('/cloud/chat/references/:key/retry', (call) => deliver(call, ownReference(call)), CLOUD_USER)
    // Revoking keeps the row and changes its status, which opened then refuses. The void makes the
    // route answer with nothing rather than with the assigned text.
    del('/cloud/chat/references/:key', (call) => void (ownReference(call).status = 'revoked'), CLOUD_USER)
    post('/cloud/chat/references/:key/requests', apply, CLOUD_USER)
  },
})
