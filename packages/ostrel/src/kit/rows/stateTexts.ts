// What a row says about a message's delivery, failure or recall.
import type { ImMessage, ImMessageStatus } from '../../engine/recordTypes'
import { firstPresent, trimmedText } from '../presentation/content'
import { namelessMember, type Translate, untranslated, worded } from '../presentation/wording'

/**
 * The Record type makes the compiler demand a label for each status. The failed label also serves
 * as the general answer of sendFailureText.
 */
export const messageStatusLabels: Readonly<Record<ImMessageStatus, string>> = {
  pending: '待发送',
  sending: '发送中',
  sent: '已发送',
  read: '已读',
  failed: '发送失败',
  revoked: '已撤回',
}

export const notFriendText = '你们还不是好友，添加好友后才能发送消息'
export const blockedByPeerText = '对方已将你拉入黑名单'
const blockedByMeText = '你已将对方拉入黑名单'

const TEXTS_BY_CODE = new Map([
  ['message_recipient_blocked', blockedByPeerText],
  ['message_sender_blocked', blockedByMeText],
  ['message_relationship_denied', notFriendText],
])
/**
 * A reason matches only as a whole, after trimming; several wordings lead to the same text.
 */
const TEXTS_BY_REASON = new Map([
  ['对方已把你拉入黑名单', blockedByPeerText],
  [blockedByPeerText, blockedByPeerText],
  ['对方已将你加入黑名单', blockedByPeerText],
  ['你已把对方拉入黑名单', blockedByMeText],
  [blockedByMeText, blockedByMeText],
  [notFriendText, notFriendText],
  ['当前不是好友，无法发送消息；仅已有临时单聊会话可继续沟通', notFriendText],
])

/**
 * The code is tried before the reason, and the general label remains when neither is known.
 */
export function sendFailureText({ failureCode, failureReason }: Partial<ImMessage>): string {
  return (
    TEXTS_BY_CODE.get(trimmedText(failureCode)) ??
    TEXTS_BY_REASON.get(trimmedText(failureReason)) ??
    messageStatusLabels.failed
  )
}

export function relationshipFailureText(message: Partial<ImMessage>): string {
  // Any text other than the general label means that a relationship cause was recognised. A failed
  // message with 'message_sender_blocked' gives blockedByMeText; the same code on a sent message
  // gives an empty string.
  const text = sendFailureText(message)
  return message.sdkStatus === 'failed' && text !== messageStatusLabels.failed ? text : ''
}

export function revokedMessageText(
  { revokeInfo, senderId, senderName }: Partial<ImMessage>,
  selfId: string,
  isGroup: boolean,
  t: Translate = untranslated,
): string {
  // Without a recorded operator, the sender counts as the one who recalled the message.
  const actor = clean(firstPresent(revokeInfo, ['operatorId', 'userId'])) || clean(senderId)
  if (actor && actor === clean(selfId)) return t('你撤回了一条消息')
  if (!isGroup) return t('对方撤回了一条消息')
  // The sender's name serves only if the sender is the actor; otherwise a recall by someone else
  // would be put down to the sender. A name that merely repeats the id is passed over as well.
  const names = [revokeInfo?.operatorName, actor === clean(senderId) ? senderName : ''].map(clean)
  return worded(t, '{p0}撤回了一条消息', names.find((name) => name && name !== actor) ?? namelessMember(t))
}

/**
 * Treats the word "null", in any letter case, as a missing value.
 */
function clean(value: unknown): string {
  const text = trimmedText(value)
  return text.toLowerCase() === 'null' ? '' : text
}
