/*
 * Runs a delayed message search for a component and keeps the shown hits current. Typing clears
 * the old results and starts a timer; run() then asks for messages and conversations together, and
 * groupHits sorts the hits into groups. reset() is the common way to stop: it outdates and aborts
 * whatever is under way. Client events have the affected group checked again. Call it during
 * setup, as it registers an unmount hook.
 */
import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import { normalizeConversation } from '../../engine/codecs'
import { singleConversationId } from '../../engine/config'
import { newest } from '../../engine/newest'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import { isWithdrawn } from '../messages/ordering'
import { useClientEvents, type Kit } from '../services/context'

export interface SearchGroup {
  conversation: ImConversation
  messages: ImMessage[]
}

export type SearchState = 'idle' | 'loading' | 'results' | 'empty' | 'error'

const LIMIT = 100
const DEBOUNCE_MS = 250
const NOTICES = ['ntf.group', 'ntf.system']

/** Searches all messages and groups the hits by conversation. */
export function useMessageSearch(kit: Kit, withProfiles: (conversation: ImConversation) => ImConversation) {
  const text = ref('')
  const state = ref<SearchState>('idle')
  const found = shallowRef<SearchGroup[]>([])
  /** There may be more than was found. */
  const isCut = ref(false)
  const selectedId = ref('')
  const begin = newest()
  let timer: ReturnType<typeof setTimeout> | undefined
  let reading = new AbortController()

  const query = computed(() => text.value.trim())
  const groups = computed(() =>
    found.value.map((group) => ({ ...group, conversation: withProfiles(group.conversation) })),
  )
  const selected = computed(() =>
    groups.value.find(({ conversation }) => conversation.conversationId === selectedId.value),
  )

  // Leaves the typed text alone, so run() can reset first and still read the query.
  function reset() {
    clearTimeout(timer)
    // The result is dropped on purpose: beginning anew is what makes an answer still under way
    // count as outdated.
    begin()
    reading.abort()
    found.value = []
    selectedId.value = ''
    state.value = 'idle'
  }

  function type(typed: string, isComposing = false) {
    reset()
    text.value = typed
    // While an input method is composing, the text is unfinished: the old results go, but no
    // search starts.
    if (!query.value || isComposing) return
    state.value = 'loading'
    timer = setTimeout(run, DEBOUNCE_MS)
  }

  async function run() {
    // Also stops a waiting timer, so a direct call isn't followed by a second search.
    reset()
    if (!query.value) return
    const isCurrent = begin()
    const { signal } = (reading = new AbortController())
    state.value = 'loading'
    // A failed conversation list costs only the details: the hits then get conversations built
    // from the messages. A failed search ends in the catch block.
    try {
      const [messages, conversations] = await Promise.all([
        kit.request<ImMessage[]>('messages.search', { query: query.value, limit: LIMIT, signal }),
        kit.request<ImConversation[]>('conversations.list').catch(() => []),
      ])
      if (!isCurrent()) return
      found.value = groupHits(messages, conversations, kit.userId())
      // Counts the hits before notices are filtered out: 100 hits with 5 notices among them show
      // 95 but still count as cut.
      isCut.value = messages.length === LIMIT
      state.value = found.value.length ? 'results' : 'empty'
    } catch (failure) {
      // An aborted or overtaken search must neither replace the newer state nor show a toast.
      if (!isCurrent()) return
      state.value = 'error'
      kit.toastError(failure)
    }
  }

  /** What was taken back or deleted meanwhile must not stay readable. */
  async function recheck({ conversationId }: { conversationId: string }) {
    const hits = found.value.find((group) => group.conversation.conversationId === conversationId)
    if (!hits) return
    // Noted before the wait, since a newer search may replace the results meanwhile. Only the
    // messages asked about can then be removed.
    const asked = hits.messages.map(({ clientMsgId }) => clientMsgId)
    const stored = await kit
      .request<ImMessage[]>('messages.getMany', { clientMessageIds: asked })
      .catch(() => undefined)
    // When the lookup fails, the shown hits stay as they are.
    if (!stored) return
    // A message that is withdrawn, or that the answer doesn't contain, is not kept.
    const kept = new Set(
      stored.filter((message) => !isWithdrawn(message)).map(({ clientMsgId }) => clientMsgId),
    )
    const isGone = ({ clientMsgId }: ImMessage) => asked.includes(clientMsgId) && !kept.has(clientMsgId)
    found.value = found.value
      .map((group) => ({ ...group, messages: group.messages.filter((message) => !isGone(message)) }))
      .filter(({ messages }) => messages.length)
    if (state.value === 'results' && !found.value.length) state.value = 'empty'
  }

  useClientEvents(() => kit.client.value, {
    messageChanged: recheck,
    messagesChanged: recheck,
    messagesDeleted: recheck,
    conversationCleared: recheck,
    // Losing the connection or the login clears the results; other states leave them.
    connectionState: (event) => ['disconnected', 'authenticationRequired'].includes(event.state) && reset(),
  })
  onBeforeUnmount(reset)

  return { text, query, state, groups, isCut, selectedId, selected, type, run }
}

function groupHits(messages: ImMessage[], conversations: ImConversation[], me: string): SearchGroup[] {
  const known = new Map(conversations.map((conversation) => [conversation.conversationId, conversation]))
  const groups = new Map<string, SearchGroup>()
  for (const message of messages.filter(({ contentType }) => !NOTICES.includes(contentType))) {
    const conversation = known.get(message.conversationId) ?? conversationOf(message, me)
    // Uses the id of the conversation and not of the message, which may lack one. The map keeps
    // insertion order, so groups stand in the order of their first hits.
    const group = groups.get(conversation.conversationId) ?? { conversation, messages: [] }
    group.messages.push(message)
    groups.set(conversation.conversationId, group)
  }
  return [...groups.values()]
}

/** For a hit in a conversation that the list doesn't show. */
function conversationOf(message: ImMessage & { groupName?: string; conversationName?: string }, me: string) {
  const { conversationId } = message
  // Without a groupId, it is taken from the conversation's id: 'g_5' gives '5'.
  const groupId = message.groupId || /^g_(.+)/.exec(conversationId)?.[1]
  if (groupId) {
    const name = message.groupName || message.conversationName
    return normalizeConversation({
      conversationId: conversationId || `g_${groupId}`,
      groupId,
      targetId: groupId,
      name,
    })
  }
  // The other person is the receiver of one's own message and the sender of any other.
  const targetId = (message.senderId === me ? message.receiverId : message.senderId) ?? ''
  return normalizeConversation({
    conversationId: conversationId || singleConversationId(me, targetId),
    targetId,
  })
}
