// An entry of its own ("ostrel/notice"): a host hears of messages long before it shows the chat.
import { newest } from '../engine/newest'
import type { ImConversation, ImMessage } from '../engine/recordTypes'
import { resolveFeaturePolicy, type KitPolicyConfig } from '../policy'

export interface NoticePreferences {
  messageNotify?: unknown
  appNotificationVoice?: unknown
}

export interface NoticePolicy extends KitPolicyConfig {
  /** "full" or nothing shows the message, "hidden" not even its sender, any other word only the sender. */
  previewMode?: string
}

export interface IncomingNoticeOptions {
  client: {
    getSessionSnapshot: () => { userId: string } | null
    request: (name: string) => Promise<unknown>
  }
  getContext: () => { foreground: boolean; activeConversationId?: string; recording?: boolean }
  getPreferences?: () => Promise<NoticePreferences | null>
  getPolicy?: () => NoticePolicy | undefined
  publish?: (message: ImMessage, conversation: ImConversation) => unknown
  /** False when nothing was played. */
  play: () => unknown
  now?: () => number
}

export interface IncomingNotice {
  /** Whether a banner was published or a sound played. */
  notify: (message: Arrival) => Promise<boolean>
  updateConversations: (conversations: ImConversation[]) => void
  dispose: () => void
}

type Arrival = ImMessage & { deleted?: unknown; isDeleted?: unknown; rawContentType?: unknown }
type Listed = ImConversation & { muted?: boolean }

const MAX_SEEN = 256
const SOUND_GAP_MS = 3000

/** Decides whether the user is told of a message by a banner, a sound, both or not at all. */
export function createIncomingMessageNotice(options: IncomingNoticeOptions): IncomingNotice {
  // The default clock runs steadily, so a change of the system time cannot stretch or shorten the
  // sound gap.
  const { client, getContext, getPolicy, publish, play, now = () => performance.now() } = options
  const seen = new Set<string>()
  let alive = true
  let lastUser = ''
  const beginUser = newest()
  // Holds until `follow` meets another user. Work that waits keeps the check it started with and
  // so notices the change.
  let isSameUser = beginUser()
  let conversations: Listed[] = []
  const beginList = newest()
  // Shared by all messages that arrive while it runs, and emptied afterwards so that the next
  // message asks afresh.
  let lookup: Promise<NoticePreferences | null> | undefined
  // Lets the very first sound pass the gap test.
  let lastSound = -Infinity

  const currentUser = () => String(client.getSessionSnapshot()?.userId ?? '')
  const isEnabled = (feature: string) => resolveFeaturePolicy(getPolicy?.(), feature).enabled

  // Starts afresh when the session's user changes: seen messages, the sound gap and a running
  // lookup belong to the previous one.
  function follow(userId: string): void {
    if (userId === lastUser) return
    lastUser = userId
    isSameUser = beginUser()
    lookup = undefined
    lastSound = -Infinity
    seen.clear()
  }

  function isNew(message: ImMessage): boolean {
    // Uses the listed conversation's id where one is found, so that a message arriving under "g_9"
    // and again under the list's own id has one key.
    const { conversationId } = notificationConversation(message, conversations) ?? message
    const key = `${conversationId}:${message.clientMsgId}`
    if (seen.has(key)) return false
    seen.add(key)
    // A set keeps the order of insertion, so the first value is the oldest key. The 257th message
    // pushes out the first.
    if (seen.size > MAX_SEEN) seen.delete(seen.values().next().value!)
    return true
  }

  async function lookUp(): Promise<NoticePreferences | null> {
    const isStillUser = isSameUser
    const isNewestList = beginList()
    try {
      const [preferences, listed] = await Promise.all([
        options.getPreferences?.() ?? client.request('preferences.get'),
        client.request('conversations.list'),
      ])
      // A list that came in meanwhile is the newer one.
      if (isStillUser() && isNewestList()) conversations = listed as Listed[]
      return preferences as NoticePreferences | null
    } finally {
      // After a change of user, `lookup` may already hold the new user's promise, which must stay.
      if (isStillUser()) lookup = undefined
    }
  }

  // Cheap checks come first and without waiting. Only then are preferences and list fetched, and
  // whatever may have changed meanwhile is read after that.
  async function decide(message: Arrival): Promise<boolean> {
    const userId = alive ? currentUser() : ''
    if (!userId || !isNoteworthy(message, userId)) return false
    follow(userId)
    // Taken before the wait, so the gap is measured from arrival. Of two messages arriving at 0
    // and 100 whose lookup ends at 400, the first rings and sets `lastSound` to 400; the second
    // gives -300 and stays silent.
    const arrival = { time: now(), isStillUser: isSameUser }
    // Noted before the wait, so a second delivery during the lookup is refused as well. It stays
    // noted even if the lookup fails.
    if (!isNew(message)) return false
    const preferences = await (lookup ??= lookUp())
    // The user may have signed out or changed, or the notice been disposed of, during the lookup.
    if (!alive || !arrival.isStillUser() || userId !== currentUser()) return false

    const conversation = notificationConversation(message, conversations)
    // A message whose conversation is not in the list stays quiet, as does any receive option
    // other than 0.
    if (!conversation || conversation.muted === true || Number(conversation.receiveMsgOpt ?? 0) !== 0)
      return false
    if (!isOn(preferences?.messageNotify)) return false
    const { foreground, activeConversationId: open, recording } = getContext()
    // The open chat may be known by the message's id or by the list's, so both are compared.
    if (foreground && open && [message.conversationId, conversation.conversationId].includes(open))
      return false

    const hasBanner = foreground && publish !== undefined && isEnabled('inAppBanner')
    if (hasBanner) publish(...banner(message, conversation, getPolicy?.()?.previewMode))
    const mayRing = isEnabled('foregroundSound') && !recording && isOn(preferences?.appNotificationVoice)
    // When nothing was played, `lastSound` stays as it was and the next message may ring at once.
    if (!mayRing || arrival.time - lastSound < SOUND_GAP_MS || play() === false) return hasBanner
    lastSound = now()
    return true
  }

  return {
    // A failure anywhere, also in the host's own callbacks, counts as not told.
    notify: (message) => decide(message).catch(() => false),
    updateConversations(list) {
      conversations = list
      // Outdates a lookup under way, whose list would otherwise overwrite this one.
      beginList()
    },
    dispose() {
      alive = false
      seen.clear()
    },
  }
}

/** The conversation that a message belongs to, even where the list knows it under another id. */
export function notificationConversation<Conversation extends ImConversation>(
  message: Pick<ImMessage, 'conversationId' | 'groupId' | 'senderId'>,
  conversations: readonly Conversation[],
): Conversation | undefined {
  const exact = conversations.find(({ conversationId }) => conversationId === message.conversationId)
  if (exact) return exact
  // Takes "9" from "g_9" when the message names no group itself.
  const groupId = message.groupId || /^g_(.+)/.exec(message.conversationId)?.[1]
  return conversations.find((each) => {
    const isGroup = Boolean(each.groupId) || each.conversationType === 2
    // Ids are compared as strings, since either side may carry a number. A group never matches a
    // direct chat, even when their targets are equal.
    if (groupId) return isGroup && String(each.groupId || each.targetId) === String(groupId)
    return !isGroup && String(each.targetId) === String(message.senderId)
  })
}

/**
 * Missing preferences, and even `true`, count as off.
 */
const isOn = (preference: unknown) => preference === 1 || preference === '1'

function isNoteworthy(message: Arrival, userId: string): boolean {
  // Own messages and those not in the state "sent" are no news to the user.
  if (!message.senderId || String(message.senderId) === userId || message.sdkStatus !== 'sent') return false
  if (message.deleted || message.isDeleted || message.revokeInfo) return false
  // Leaves out types such as "cmd.revoke", which begin with "cmd." or "sig.".
  return !/^(cmd|sig)\./.test(String(message.contentType ?? message.rawContentType))
}

function banner(
  message: ImMessage,
  conversation: ImConversation,
  previewMode = 'full',
): [ImMessage, ImConversation] {
  if (previewMode === 'full') return [message, conversation]
  // Copies are changed, never the message itself, which others may hold.
  const masked = { ...message, contentType: 'txt', content: JSON.stringify({ text: '收到一条新消息' }) }
  if (previewMode !== 'hidden') return [masked, conversation]
  // The conversation is masked too, as its name may be that of the sender.
  return [
    { ...masked, senderName: '新消息', senderAvatar: '' },
    { ...conversation, name: '新消息', avatar: '' },
  ]
}
