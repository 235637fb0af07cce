import { useEventListener, useTimeoutFn } from '@vueuse/core'
import type { ImSession, ImWebClient } from 'ostrel'
import {
  onMounted,
  onScopeDispose,
  ref,
  shallowRef,
  watch,
  type InjectionKey,
  type Ref,
  type ShallowRef,
} from 'vue'
import { useRoute } from 'vue-router'
import { getToken, tokenToSend } from '@/api/client'
import { openChatSession } from '@/api/system/chat'
import { useBusinessChatStore } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { noteChatUser } from '@/utils/chat/storedMessages'
import { translate } from '@/utils/i18n'
import { newest } from '@/utils/newest'
import { loadIncomingNotice, type ChatNotifier } from './incomingNotice'
import { openTabChannel, type TabChannel, type TabMessage } from './tabChannel'

export interface ChatSession {
  /** Set while this tab is connected. */
  client: ShallowRef<ImWebClient | null>
  connecting: Ref<boolean>
  /** Another tab still sends files or holds unsaved input, and hands the chat over afterwards. */
  waiting: Ref<boolean>
  /** Unread messages. */
  count: Ref<number>
  retry: () => void
}

export const CHAT_SESSION_KEY: InjectionKey<ChatSession> = Symbol('chatSession')

export const CHAT_RETRY_DELAYS = [1000, 2000, 4000, 8000]

/** How long a tab that gave the database away leaves it alone. */
const HOLD_OFF = 2000

/** Nobody waits longer for the chat once the service is back. */
const LONGEST_PAUSE = 30_000

/** Keeps the signed-in user connected to the chat, in one browser tab at a time, from `pause` ms after the start. */
export function useChatSession(notifier: ChatNotifier, pause = 0): ChatSession {
  const route = useRoute()
  const user = useUserStore()
  const colleagues = useBusinessChatStore()
  const client = shallowRef<ImWebClient | null>(null)
  const connecting = ref(false)
  const waiting = ref(false)
  const count = ref(0)

  const tabId = Math.random().toString(36).slice(2)
  let tabs: TabChannel | undefined
  /** False while the browser keeps the page aside for the way back. */
  let active = true
  /** The token of the last attempt, before the first one that of the start. */
  let owner = getToken()
  /** At each attempt and its end: whatever belongs to an older one has no effect. */
  const begin = newest()
  let pending: ImWebClient | undefined
  let subscriptions: (() => void)[] = []
  /** A new client waits until the one before has let go of the database. */
  let disposal = Promise.resolve()
  let retries = 0
  let retryDelay = pause
  const retryTimer = useTimeoutFn(connect, () => retryDelay, { immediate: false })
  let restUntil = 0
  /** Whether the user chats in this tab, or means to. */
  const isWanted = () => route.name === 'Chat' || colleagues.intent !== null
  /** No tab has told of having the database. */
  let isVacant = true

  function mayConnect(token: string | null): boolean {
    const isSignedIn = Boolean(token) && token === getToken() && token === user.token
    return active && isSignedIn && user.chatAvailable && !client.value && !connecting.value
  }

  async function connect(): Promise<void> {
    const token = getToken()
    // From another tab. When it turns out to be this user's, the store takes it over, which leads back here.
    if (token && token !== user.token) return void tokenToSend(true).catch(() => undefined)
    if (!mayConnect(token) || performance.now() < restUntil) return
    retryTimer.stop()
    owner = token
    const isNewest = begin()
    const isCurrent = () => isNewest() && token === getToken()
    const check = () => {
      if (!isCurrent()) throw new Error('Chat session changed')
    }

    connecting.value = true
    waiting.value = false
    try {
      joinTabs(token)
      await disposal
      const [{ createWebImClient }, createNotice] = await Promise.all([
        import('ostrel'),
        loadIncomingNotice(),
      ])
      check()
      const { session, ...service } = await openChatSession()
      check()
      if (user.user) noteChatUser(user.user.id, session.userId)
      const created = createWebImClient({
        ...service,
        maxReconnectDelayMs: LONGEST_PAUSE,
        async refreshSession() {
          check()
          const renewed = (await openChatSession()).session
          check()
          if (!isSameIdentity(renewed, session)) throw new Error('Chat identity changed')
          return renewed
        },
      })
      pending = created
      listen(created, createNotice(created, isCurrent, notifier), isCurrent)
      await created.connect(session)
      check()
      client.value = created
      connecting.value = false
      isVacant = false
    } catch (error) {
      if (!isCurrent()) return
      const code = (error as { code?: string }).code ?? 'session_setup_failed'
      console.warn('Chat connection failed', code)
      await startOver(code)
    }
  }

  function listen(
    source: ImWebClient,
    notice: ReturnType<Awaited<ReturnType<typeof loadIncomingNotice>>>,
    isCurrent: () => boolean,
  ): void {
    let hasFailure = false
    subscriptions = [
      source.on('unreadCount', (unread) => {
        if (!isCurrent()) return
        count.value = Number(unread) || 0
        tabs?.send({ type: 'count', count: count.value })
      }),
      source.on('connectionState', ({ state }) => {
        if (!isCurrent()) return
        if (state === 'authenticationRequired') void startOver('authentication_required')
        // The browser has dropped the database, unless another tab has taken it and says so.
        if (state === 'disconnected' && client.value === source) {
          isVacant = true
          void startOver('database_in_use')
        }
      }),
      source.on('incomingMessage', (message) => isCurrent() && notice.notify(message)),
      source.on('conversationsChanged', (conversations) => {
        notice.updateConversations(conversations)
        // The list marks where; its user may be anywhere.
        const fails = conversations.some(({ sendFailed }) => sendFailed)
        if (fails && !hasFailure && isCurrent()) message.warning(translate('chat.notSent'))
        hasFailure = fails
      }),
      notice.dispose,
    ]
  }

  async function startOver(code: string): Promise<void> {
    const ended = disconnect()
    const isNewest = begin()
    await ended
    if (!isNewest() || !mayConnect(owner)) return
    if (code === 'database_in_use') {
      // Another tab is connected, unless the browser is still closing it. Only a user who chats is worth a change.
      if (isWanted()) tabs?.send({ type: 'takeover', target: tabId })
      else if (!isVacant) return
    }
    const delay = CHAT_RETRY_DELAYS[retries]
    if (delay === undefined) return
    retries += 1
    retryDelay = delay
    retryTimer.start()
  }

  function disconnect(): Promise<void> {
    begin()
    retryTimer.stop()
    for (const stop of subscriptions) stop()
    subscriptions = []
    client.value = null
    connecting.value = waiting.value = false
    const leaving = pending
    pending = undefined
    if (leaving) disposal = disposal.then(() => leaving.dispose()).catch(() => undefined)
    return disposal
  }

  function retry(): void {
    retries = 0
    restUntil = 0
    void connect()
  }

  function joinTabs(token: string | null): void {
    if (tabs || user.user?.id == null) return
    tabs = openTabChannel(user.user.id, (message) => {
      if (active && token === getToken()) void hear(message)
    })
    tabs?.send({ type: 'snapshot' })
  }

  function leaveTabs(): void {
    tabs?.close()
    tabs = undefined
  }

  async function hear(message: TabMessage): Promise<void> {
    const isHolder = client.value !== null
    if (message.type === 'snapshot' && isHolder) tabs?.send({ type: 'count', count: count.value })
    if (message.type === 'takeover' && isHolder) await handOver(message.target)
    if (message.type === 'busy' && message.target === tabId && !isHolder) {
      retryTimer.stop()
      waiting.value = true
    }
    if (message.type === 'count' && !isHolder) {
      count.value = Number(message.count) || 0
      isVacant = false
      if (!isWanted()) retryTimer.stop()
    }
    if (message.type === 'released' && (!message.target || message.target === tabId)) {
      retries = 0
      isVacant = true
      await connect()
    }
  }

  /** Files on their way arrive first, and what is half written is saved: another tab could not go on with them. */
  async function handOver(target: string): Promise<void> {
    const holder = client.value
    const keeps = () => client.value !== holder || (isWanted() && document.hasFocus())
    if (keeps()) return
    if (holder?.isBusy) {
      tabs?.send({ type: 'busy', target })
      await holder.whenIdle()
      if (keeps()) return
    }
    restUntil = performance.now() + HOLD_OFF
    await disconnect()
    if (owner !== getToken()) return
    tabs?.send({ type: 'released', target })
    // That tab may be closed by now. Whoever chats here comes back to the window first, which connects.
    if (isWanted()) return
    isVacant = true
    retryDelay = HOLD_OFF
    retryTimer.start()
  }

  /** Leaves the database to the other tabs. */
  function release(): void {
    const isHolder = client.value !== null
    void disconnect()
    if (isHolder) tabs?.send({ type: 'released' })
  }

  function followIdentity(): void {
    if (owner === getToken() && user.chatAvailable) return
    leaveTabs()
    retries = 0
    restUntil = 0
    count.value = 0
    void disconnect()
    void connect()
  }

  useEventListener('focus', connect)
  useEventListener('online', retry)
  useEventListener('storage', followIdentity)
  useEventListener(document, 'visibilitychange', () => document.visibilityState === 'visible' && retry())
  useEventListener('pageshow', () => {
    if (active) return
    active = true
    retry()
  })
  useEventListener('pagehide', () => {
    active = false
    release()
  })

  watch(() => user.token, followIdentity, { flush: 'sync' })
  watch([() => route.name, () => colleagues.intent], () => isWanted() && retry())
  onMounted(() => (pause ? retryTimer.start() : void connect()))
  onScopeDispose(() => {
    active = false
    release()
    leaveTabs()
  })

  return { client, connecting, waiting, count, retry }
}

function isSameIdentity(one: ImSession, other: ImSession): boolean {
  return (['userId', 'deviceCode', 'platform'] as const).every((field) => one[field] === other[field])
}
