import { singleConversationId, type ImWebClient } from 'ostrel'
import { computed, inject, ref, shallowRef, watch, type ComputedRef, type Ref, type ShallowRef } from 'vue'
import { useBusinessChatStore, type ChatIntent } from '@/stores/businessChat'
import { message } from '@/ui'
import { documentLinkMessage } from '@/utils/chat/documentLink'
import { translate } from '@/utils/i18n'
import { randomUuid } from '@/utils/uuid'
import { CHAT_SESSION_KEY } from './useChatSession'
import type { ChatTarget, GroupConversation } from './useDiscussion'
import { useIntentCheck } from './useIntentCheck'

type Conversation = Pick<GroupConversation, 'conversationId' | 'targetId' | 'groupId' | 'name'>

export interface LinkSender {
  /** The conversation that the chat page shows. */
  selected: ShallowRef<Conversation | null>
  /** Hears from the chat page which conversation the user has opened. */
  select: (conversationId: unknown) => Promise<void>
  canSend: ComputedRef<boolean>
  sending: Ref<boolean>
  send: () => Promise<void>
}

/** Sends the record's link into the conversation on screen. */
export function useLinkSender(intent: ChatIntent, target: Readonly<Ref<ChatTarget | null>>): LinkSender {
  const chat = useBusinessChatStore()
  const { client } = inject(CHAT_SESSION_KEY)!
  const begin = useIntentCheck(intent)
  const document = intent.context && documentLinkMessage(intent.context)

  const selected = shallowRef<Conversation | null>(null)
  const sending = ref(false)
  let selections = 0
  /** Kept after a failure, so that a second click doesn't send a second message. */
  let messageId = ''

  const canSend = computed(() => Boolean(client.value && selected.value && document))

  function deselect(): void {
    selections += 1
    selected.value = null
    messageId = ''
  }

  async function select(conversationId: unknown): Promise<void> {
    deselect()
    const selection = selections
    const im = client.value
    if (!im || typeof conversationId !== 'string') return
    const isCurrent = begin()
    const found = (await findConversation(im, conversationId)) ?? null
    if (selection === selections && isCurrent()) selected.value = found
  }

  /** A conversation that has just been begun isn't in the client's list yet. */
  async function findConversation(im: ImWebClient, id: string): Promise<Conversation | undefined> {
    const userId = String(im.getSessionSnapshot()?.userId)
    const contact = chat.contacts.find((each) => singleConversationId(userId, each.userId) === id)
    if (contact) return { conversationId: id, targetId: contact.userId, groupId: null, name: contact.name }
    const opened = target.value
    if (opened?.groupId && opened.conversationId === id) return opened
    const conversations = await im.conversations.list().catch(() => [])
    return conversations.find(({ conversationId }) => conversationId === id)
  }

  async function send(): Promise<void> {
    const conversation = selected.value
    if (!client.value || !conversation || !document || sending.value) return
    const isCurrent = begin()
    const { conversationId, groupId, targetId } = conversation
    messageId ||= randomUuid()
    sending.value = true
    try {
      await client.value.messages.send({
        ...document,
        conversationId,
        clientMsgId: messageId,
        groupId,
        receiverId: groupId ? null : targetId,
      })
      if (!isCurrent()) return
      messageId = ''
      message.success(translate('chat.business.linkSent'))
    } catch {
      if (isCurrent()) message.error(translate('chat.business.linkSendFailed'))
    } finally {
      if (isCurrent()) sending.value = false
    }
  }

  watch(client, () => {
    deselect()
    sending.value = false
  })

  return { selected, select, canSend, sending, send }
}
