import { isInactiveGroup, normalizeConversation } from './codecs'
import type { ImStorageHandle } from './database'
import { compare, largest, type IntegerText } from './integers'
import { compareMessages } from './order'
import type { ImConversation, ImMessage } from './recordTypes'
import { displayForm, listOf, parsedObject, trim } from './values'

/** A conversation with the metadata that decides about its place in the list, while messages are being added. */
export class ConversationDraft {
  /** Another message may be the newest now. */
  isUncertain = false
  private changed = false
  private isNewlyShown = false
  private unhidden = false

  private constructor(
    private readonly conversationId: string,
    public conversation: ImConversation | undefined,
    private shownSeq: IntegerText | null,
    private shownId: string | null,
    private readonly hiddenUpTo: IntegerText | undefined,
  ) {}

  static async read(handle: ImStorageHandle, conversationId: string): Promise<ConversationDraft> {
    const [conversation, shownSeq, shownId, hidden] = await Promise.all([
      handle.get('conversations', conversationId),
      handle.get('metadata', `preview_seq:${conversationId}`),
      handle.get('metadata', `preview_message:${conversationId}`),
      handle.get('metadata', `hidden:${conversationId}`),
    ])
    return new ConversationDraft(
      conversationId,
      conversation,
      (shownSeq ?? null) as IntegerText | null,
      (shownId ?? null) as string | null,
      hidden ? (hidden as { maxSeq: IntegerText }).maxSeq : undefined,
    )
  }

  /** It was said before the user cleared the conversation. */
  isCleared({ seq }: ImMessage): boolean {
    return seq !== null && compare(seq, this.conversation?.minSeq ?? '0') <= 0
  }

  include(message: ImMessage, userId: string): void {
    const { seq, sendTime, groupId, senderId, receiverId } = message
    this.changed = true
    const conversation = (this.conversation ??= normalizeConversation({
      conversationId: this.conversationId,
      conversationType: groupId ? 2 : 0,
      groupId,
      targetId: senderId === userId ? receiverId : senderId,
    }))
    if (seq && !isInactiveGroup(conversation)) conversation.maxSeq = largest(conversation.maxSeq, seq)

    const shownTime = conversation.lastMessageTime ?? '0'
    const order = compareMessages(message, {
      seq: this.shownSeq,
      clientMsgId: this.shownId ?? '',
      sendTime: shownTime,
      sdkStatus: conversation.lastMessageStatus ?? 'sent',
    })
    const isShown = message.clientMsgId === this.shownId
    this.isUncertain ||= isShown && (order < 0 || compare(sendTime, shownTime) < 0)
    if (isShown || order >= 0) {
      this.show(message)
      conversation.activityTime = largest(conversation.activityTime ?? '0', sendTime)
    }
    if (message.sdkStatus === 'failed' && senderId === userId) conversation.sendFailed = 1
    if (seq && this.hiddenUpTo !== undefined && compare(seq, this.hiddenUpTo) > 0) this.unhidden = true
    conversation.groupAtType = Math.max(
      conversation.groupAtType,
      mentionType(message, userId, conversation.readSeq),
    )
  }

  show(message: ImMessage | null): void {
    Object.assign(this.conversation!, {
      lastMessage: message?.content ?? null,
      lastMessageType: message?.sdkStatus === 'revoked' ? 'cmd.revoke' : (message?.contentType ?? 'txt'),
      lastMessageTime: message?.sendTime ?? null,
      lastMessageStatus: message?.sdkStatus ?? null,
    } satisfies Partial<ImConversation>)
    this.changed = this.isNewlyShown = true
    this.shownSeq = message?.seq ?? null
    this.shownId = message?.clientMsgId ?? null
  }

  write(handle: ImStorageHandle): void {
    if (!this.changed || !this.conversation) return
    handle.put('conversations', this.conversationId, this.conversation)
    if (this.isNewlyShown) {
      handle.put('metadata', `preview_seq:${this.conversationId}`, this.shownSeq)
      handle.put('metadata', `preview_message:${this.conversationId}`, this.shownId)
    }
    if (this.unhidden) handle.remove('metadata', `hidden:${this.conversationId}`)
  }
}

/** 1 when the message mentions everybody, 2 when it mentions this user, else 0. */
function mentionType(message: ImMessage, userId: string, readSeq: IntegerText): 0 | 1 | 2 {
  const { groupId, senderId, seq, ex } = message
  if (!groupId || senderId === userId) return 0
  if (seq && compare(seq, '0') > 0 && compare(seq, readSeq) <= 0) return 0
  const mentions = listOf(parsedObject(ex)?.mentions).map((id) => trim(displayForm(id)))
  if (mentions.includes('-1')) return 1
  return mentions.includes(userId) ? 2 : 0
}
