import { singleConversationId, type ImWebClient } from 'ostrel'
import { computed, inject, ref, shallowRef, watch, type ComputedRef, type Ref, type ShallowRef } from 'vue'
import { markHandled } from '@/api/client'
import { useAction } from '@/composables/useAction'
import { useBusinessChatStore, type ChatIntent } from '@/stores/businessChat'
import { message } from '@/ui'
import { documentLinkMessage } from '@/utils/chat/documentLink'
import { translate } from '@/utils/i18n'
import { newest } from '@/utils/newest'
import { randomUuid } from '@/utils/uuid'
import { CHAT_SESSION_KEY } from './useChatSession'
import type { ChatTarget, GroupConversation } from './useDiscussion'
import { useIntentCheck } from './useIntentCheck'

type Conversation = Pick<GroupConversation, 'conversationId' | 'targetId' | 'groupId' | 'name'>

export interface LinkSender {
  /** The conversation that the chat page shows. */
  selected: ShallowRef<Conversation | null>
  /** Hears from the chat page which conversation is on the screen, if any. */
  select: (conversationId: unknown) => Promise<void>
  canSend: ComputedRef<boolean>
  sending: Ref<boolean>
  send: () => Promise<unknown>
}

/** Sends the record's link into the conversation on screen. */
export function useLinkSender(intent: ChatIntent, target: Readonly<Ref<ChatTarget | null>>): LinkSender {
  const chat = useBusinessChatStore()
  const { client } = inject(CHAT_SESSION_KEY)!
  const begin = useIntentCheck(intent)
  const document = intent.context && documentLinkMessage(intent.context)

  const selected = shallowRef<Conversation | null>(null)
  const sending = ref(false)
  const beginSelection = newest()
  /** Kept after a failure, so that a second click doesn't send a second message. */
  let messageId = ''

  const canSend = computed(() => Boolean(client.value && selected.value && document))

  function deselect() {
    selected.value = null
    messageId = ''
    return beginSelection()
  }

  async function select(conversationId: unknown): Promise<void> {
    const isNewest = deselect()
    const im = client.value
    if (!im || !conversationId || typeof conversationId !== 'string') return
    const isCurrent = begin()
    const found = (await findConversation(im, conversationId)) ?? null
    if (isNewest() && isCurrent()) selected.value = found
  }

  /** A conversation that has just been begun isn't in the client's list yet. */
  async function findConversation(im: ImWebClient, id: string): Promise<Conversation | undefined> {
    const userId = String(im.getSessionSnapshot()?.userId)
    const contact = chat.contacts.find((each) => singleConversationId(userId, each.userId) === id)
    if (contact) return { conversationId: id, targetId: contact.userId, groupId: null, name: contact.name }
    const opened = target.value
    if (opened?.groupId && opened.conversationId === id) return opened
    // Should they be out of reach, choosing the conversation again tries again.
    const conversations = await im.conversations.list().catch(() => undefined)
    return conversations?.find(({ conversationId }) => conversationId === id)
  }

  const sendLink = useAction(
    async () => {
      const { conversationId, groupId, targetId } = selected.value!
      messageId ||= randomUuid()
      try {
        const isAccepted = await sendAndHear(client.value!, {
          ...document!,
          conversationId,
          clientMsgId: messageId,
          groupId,
          receiverId: groupId ? null : targetId,
        })
        messageId = ''
        return isAccepted
      } catch (error) {
        message.error(translate('chat.business.linkSendFailed'))
        return markHandled(error as Error)
      }
    },
    {
      successKey: (isAccepted) =>
        translate(isAccepted ? 'chat.business.linkSent' : 'chat.business.linkWaits'),
      loading: sending,
    },
  )

  watch(client, deselect)

  return { selected, select, canSend, sending, send: () => sendLink().catch(() => undefined) }
}

/** How long anybody watches for an answer. */
const PATIENCE = 5000

/**
 * The client stores a message and sends it when it can. Says whether the service has accepted it by now; a refusal is a failure.
 */
async function sendAndHear(im: ImWebClient, link: Parameters<ImWebClient['messages']['send']>[0]) {
  let stop = () => {}
  const decision = new Promise<boolean>((resolve, reject) => {
    const timer = setTimeout(resolve, PATIENCE, false)
    const stopListening = im.on('messageChanged', ({ clientMsgId, sdkStatus }) => {
      if (clientMsgId !== link.clientMsgId) return
      if (sdkStatus === 'failed') reject(new Error('refused'))
      else if (sdkStatus === 'sent' || sdkStatus === 'read') resolve(true)
    })
    stop = () => (clearTimeout(timer), stopListening())
  })
  try {
    await im.messages.send(link)
    return await decision
  } finally {
    stop()
  }
}
