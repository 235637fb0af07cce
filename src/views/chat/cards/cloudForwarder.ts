/*
 * Sends a copy of a cloud file to a conversation and remembers attempts that didn't succeed. A
 * send resolves the card and the target, checks the download permission and the session, and then
 * either creates a task or retries a failed one. What is remembered lives in the forwarder, so a
 * retry has to use the same one.
 */
import type { ImMessage } from 'ostrel'
import { createChatReference, getChatReference, retryChatReference } from '@/api/cloud/chat'
import { message } from '@/ui'
import { hasCloudPermission } from '@/utils/cloud/cloudFiles'
import {
  CLOUD_FILE_CONTENT_TYPE,
  parseCloudReference,
  resolveCloudChatTarget,
  type AnyConversation,
} from '@/utils/cloud/reference'
import { translate } from '@/utils/i18n'
import { randomUuid } from '@/utils/uuid'

/** Its message is in the user's language already. */
export class ForwardRefusal extends Error {}

/** Forwards a cloud file as an independent copy. A retry names the same task, so that one message is delivered. */
export function createCloudForwarder(isSameSession: () => boolean) {
  const unfinished = new Map<string, { requestId: string; failedReference?: string }>()

  async function send(card: ImMessage, conversation: AnyConversation, isStillWanted: () => boolean) {
    // Asked again after the file has been fetched, as the user or the session may have moved on
    // meanwhile.
    const isCurrent = () => isStillWanted() && isSameSession()
    const reference = parseCloudReference(card)
    const target = resolveCloudChatTarget(conversation)
    if (!reference || !target || !isCurrent()) throw new ForwardRefusal(translate('cloud.state.unavailable'))
    const { file } = await getChatReference(reference.id)
    if (!file || !hasCloudPermission(file, 'download') || !isCurrent())
      throw new ForwardRefusal(translate('cloud.noDownload'))

    const key = [reference.id, target.conversationType, target.targetId].join(':')
    const { requestId, failedReference } = unfinished.get(key) ?? { requestId: randomUuid() }
    // Stored before the request, so that after a timeout the next attempt sends the same
    // requestId.
    unfinished.set(key, { requestId, failedReference })
    const { status, referenceId } = await (failedReference
      ? retryChatReference(failedReference)
      : createChatReference({ ...target, fileId: file.id, mode: 'copy', role: 'downloader', requestId }))
    if (status === 'failed') {
      // From here on the next attempt retries this reference instead of creating another.
      unfinished.set(key, { requestId, failedReference: referenceId })
      throw new ForwardRefusal(translate('cloud.chatSendFailed'))
    }
    // Sent or still sending, the task is done with, and forwarding the same file again gets a new
    // requestId.
    unfinished.delete(key)
    if (status !== 'sent') message.info(translate('cloud.chatSending'))
  }

  return { types: [CLOUD_FILE_CONTENT_TYPE], send }
}
