/*
 * Runs the chat session in several simulated browser tabs of one user and checks which of them is
 * connected, when it retries and how the chat moves between them. The tabs live in one document:
 * they share the stores, the window's events and `holder`, which stands for the database that one
 * client at a time can have. Tests play the service by calling the listeners of `holder`, and play
 * the browser by dispatching events. Timers are faked, so a retry happens when a test lets time
 * pass. The setup has to run before a tab is opened, since a tab connects as soon as it is
 * mounted, unless it was given a pause.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { setToken, showsDataOf } from '@/api/client'
import { openChatSession, type ChatSessionGrant } from '@/api/system/chat'
import { useBusinessChatStore } from '@/stores/businessChat'
import { useUserStore } from '@/stores/user'
import { message } from '@/ui'
import { deferred, mountComposable } from '@/composables/testing'
import { useChatSession } from './useChatSession'

vi.mock('@/api/system/chat')
// Vitest moves these mocks above the imports. `notice` and `fakeClient` may therefore be used
// inside functions that run later, but not while the factory itself runs.
vi.mock('./incomingNotice', () => ({ loadIncomingNotice: async () => () => notice }))
vi.mock('ostrel', () => ({ createWebImClient: (config: Config) => fakeClient(config) }))

const notice = { notify: vi.fn(), updateConversations: vi.fn(), dispose: vi.fn() }

type Config = { refreshSession: () => Promise<unknown> }

/**
 * Settles when the holder's files have arrived. Renewed for each test, which is why `whenIdle`
 * reads it at the time of the call.
 */
let idle = deferred<void>()

/** The database of the user's browser: one client at a time has it. */
let holder: ReturnType<typeof fakeClient> | undefined

function fakeClient(config: Config) {
  const listeners: Record<string, (payload: unknown) => void> = {}
  const client = {
    config,
    listeners,
    isBusy: false,
    whenIdle: () => idle.promise,
    on(event: string, listener: (payload: unknown) => void) {
      listeners[event] = listener
      // Unsubscribing removes the listener, so a test that wants to call it after a disconnect has
      // to keep a reference.
      return () => delete listeners[event]
    },
    async connect(): Promise<void> {
      // The code is what the session looks at to tell a taken database from other failures.
      if (holder) throw Object.assign(new Error('in use'), { code: 'database_in_use' })
      holder = client
    },
    async dispose(): Promise<void> {
      // A client that was refused is disposed of, too, and must not free the database of the one
      // that has it.
      if (holder === client) holder = undefined
    },
  }
  return client
}

const grant = {
  session: { userId: '1', accessToken: 'a', deviceCode: 'd', platform: 'web' },
} as ChatSessionGrant

/** Each call is a tab of the same user. */
async function openTab(path = '/dashboard', pause?: number) {
  const page = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/chat', name: 'Chat', component: page },
      { path: '/:page', component: page },
    ],
  })
  // The route stands before mounting, because the first attempt already asks whether this tab is
  // on the chat page.
  await router.push(path)
  const { result, wrapper } = mountComposable(
    () => useChatSession({ ring: () => true, showBanner: () => undefined }, pause),
    router,
  )
  await settle()
  return { ...result, router, close: () => wrapper.unmount() }
}

/** Messages between tabs take a few turns of the event loop. */
async function settle() {
  for (let turn = 0; turn < 8; turn += 1) await flushPromises()
}

/**
 * A retry that is scheduled while promises settle starts its delay after the jump in time. One
 * long pass therefore doesn't run through a whole series of retries; the tests below pass one
 * delay after the other.
 */
async function pass(milliseconds: number) {
  vi.advanceTimersByTime(milliseconds)
  await settle()
}

const requests = () => vi.mocked(openChatSession).mock.calls.length

beforeEach(() => {
  holder = undefined
  idle = deferred()
  // `performance` has to move along with the timers, as the rest after a handover is measured with
  // it. What isn't listed keeps running for real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // A chat page without focus gives the database away when asked; tests about a typing user turn
  // this to true.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  vi.clearAllMocks()
  // Clearing forgets the calls but keeps implementations, so a rejection set by an earlier test
  // needs the reset.
  vi.mocked(openChatSession).mockReset().mockResolvedValue(grant)
  const user = useUserStore()
  user.adoptToken('token')
  user.$patch({ chatAvailable: true, user: { id: 5 } })
  // Vitest runs the returned function after the test.
  return () => vi.useRealTimers()
})

it('does nothing while the server offers no chat', async () => {
  useUserStore().chatAvailable = false
  const tab = await openTab('/chat')
  tab.retry()
  await settle()
  expect(requests()).toBe(0)
  expect([tab.client.value, tab.connecting.value, tab.count.value]).toEqual([null, false, 0])
})

it('counts in one tab and shows the count in all; the next tab takes over when the first is closed', async () => {
  const first = await openTab()
  holder!.listeners.unreadCount!('12')
  const second = await openTab()
  await pass(60_000)
  // The second tab spent one request before the database was refused. The count it got from the
  // first tells it that the database is taken, so a minute brings no further attempt.
  expect(requests()).toBe(2)
  expect([first.client.value !== null, second.client.value !== null]).toEqual([true, false])
  expect(second.count.value).toBe(12)
  // What isn't a number counts as 0, and the other tab is told so.
  holder!.listeners.unreadCount!('?')
  await settle()
  expect([first.count.value, second.count.value]).toEqual([0, 0])

  first.close()
  await settle()
  expect(second.client.value).not.toBeNull()
})

it('waits for a closed tab whose database the browser has not let go yet', async () => {
  const first = await openTab()
  const second = await openTab()
  // The first tab still announces that the database is free, but `holder` stays. The second is
  // refused once more and, having heard that nobody has it, tries again after 1000 ms.
  vi.spyOn(holder!, 'dispose').mockResolvedValue()
  first.close()
  await settle()
  expect(second.client.value).toBeNull()
  holder = undefined
  await pass(1000)
  expect(second.client.value).not.toBeNull()
})

it.each([
  ['the chat page', ({ router }: Awaited<ReturnType<typeof openTab>>) => router.push('/chat')],
  ['a talk about a record', () => useBusinessChatStore().open()],
])('moves to the tab that opens %s, and leaves it alone for a moment', async (_what, open) => {
  const first = await openTab()
  const second = await openTab()
  await open(second)
  await settle()
  expect([first.client.value, second.client.value !== null]).toEqual([null, true])

  // The closing tab announces the free database and the window gets the focus, but the first tab
  // rests for 2000 ms after its handover and ignores both.
  second.close()
  dispatchEvent(new Event('focus'))
  await settle()
  expect(first.client.value).toBeNull()
  await pass(2000)
  // Needed for the talk about a record: the intent is in the shared store, so the first tab counts
  // as wanted, too, and has set no timer to come back.
  dispatchEvent(new Event('focus'))
  await settle()
  expect(first.client.value).not.toBeNull()
})

it('tells of a message that was not sent, once, wherever its user is', async () => {
  const warning = vi.spyOn(message, 'warning').mockReturnValue(undefined as never)
  await openTab()
  // Warns when a failure appears after a list without one: at the second and the fifth value, not
  // at the third.
  for (const sendFailed of [0, 1, 1, 0, 1]) holder!.listeners.conversationsChanged!([{ sendFailed }])
  expect(warning).toHaveBeenCalledTimes(2)
})

it('lets files on their way arrive before another tab gets the chat, which says so', async () => {
  const first = await openTab('/chat')
  Object.assign(holder!, { isBusy: true })
  const second = await openTab()
  useBusinessChatStore().open()
  await settle()
  // The answer `busy` has stopped the second tab's retries, so it waits without asking again.
  await pass(60_000)
  expect([first.client.value !== null, second.client.value, second.waiting.value]).toEqual([true, null, true])

  idle.resolve()
  await settle()
  expect([first.client.value, second.client.value !== null, second.waiting.value]).toEqual([
    null,
    true,
    false,
  ])
})

it('takes the chat back when the tab that asked for it is gone', async () => {
  const first = await openTab()
  Object.assign(holder!, { isBusy: true })
  const second = await openTab('/chat')
  // A tab that isn't connected announces nothing when it closes. The first still hands over to it,
  // gets no successor, and returns by its own timer after 2000 ms.
  second.close()
  idle.resolve()
  await settle()
  expect(first.client.value).toBeNull()
  await pass(2000)
  expect(first.client.value).not.toBeNull()
})

it('finds the database free when the tab that had it went before anybody listened', async () => {
  // Belongs to no tab, so nobody answers the new tab's question for the count. It takes the
  // database for vacant and keeps retrying.
  holder = fakeClient({ refreshSession: async () => null })
  const tab = await openTab()
  expect(tab.client.value).toBeNull()
  holder = undefined
  await pass(1000)
  expect(tab.client.value).not.toBeNull()
})

it('stays with the chat page that the user is typing in; the other tab asks four times more', async () => {
  const first = await openTab('/chat')
  vi.mocked(document.hasFocus).mockReturnValue(true)
  const second = await openTab('/chat')
  // Already 2, one for each tab. A refused attempt costs a request as well, because the session is
  // fetched before the database is opened.
  const before = requests()
  for (const delay of [1000, 2000, 4000, 8000]) {
    await pass(delay - 1)
    await pass(1)
  }
  await pass(60_000)
  expect(requests()).toBe(before + 4)
  expect([first.client.value !== null, second.client.value]).toEqual([true, null])
})

it('starts over with a new session when the service asks for one', async () => {
  const tab = await openTab()
  const old = holder!
  old.listeners.connectionState!({ state: 'authenticationRequired' })
  // Holds without settling: the client is cleared before the first wait.
  expect(tab.client.value).toBeNull()
  await settle()
  await pass(1000)
  expect(requests()).toBe(2)
  expect(tab.client.value).toBe(holder)
  // The old client is stopped before it requests anything; the new one below does request, and
  // then refuses the other user's session.
  await expect(old.config.refreshSession()).rejects.toThrow('Chat session changed')

  vi.mocked(openChatSession).mockResolvedValue({ ...grant, session: { ...grant.session, userId: '2' } })
  await expect(holder!.config.refreshSession()).rejects.toThrow('Chat identity changed')
})

it('rests after four retries; then each return to the window is one more try', async () => {
  vi.mocked(openChatSession).mockRejectedValue(new Error('down'))
  const tab = await openTab()
  for (const delay of [1000, 2000, 4000, 8000, 60_000]) await pass(delay)
  // The first attempt and four retries. The focus adds one without renewing the retries, whereas
  // `online` starts the series afresh.
  expect(requests()).toBe(5)
  dispatchEvent(new Event('focus'))
  await pass(60_000)
  expect(requests()).toBe(6)
  vi.mocked(openChatSession).mockResolvedValue(grant)
  dispatchEvent(new Event('online'))
  await settle()
  expect(tab.client.value).not.toBeNull()
})

it('comes back when the browser has dropped its database', async () => {
  const tab = await openTab()
  const old = holder!
  // The tab isn't on the chat page and would leave a taken database alone; this state makes it
  // regard the database as vacant, so it retries.
  old.listeners.connectionState!({ state: 'disconnected' })
  await settle()
  await pass(1000)
  expect(tab.client.value).not.toBeNull()
  expect(holder).not.toBe(old)
})

it('lets another computer be that throws this one out again and again', async () => {
  const tab = await openTab()
  // A successful connection doesn't renew the retries. The first four rounds use them up, and the
  // fifth leaves the tab disconnected until the focus returns.
  for (const delay of [1000, 2000, 4000, 8000, 60_000]) {
    holder?.listeners.connectionState!({ state: 'authenticationRequired' })
    await settle()
    await pass(delay)
  }
  expect(tab.client.value).toBeNull()
  dispatchEvent(new Event('focus'))
  await settle()
  expect(tab.client.value).not.toBeNull()
})

it('connects after its pause, whatever another tab stores meanwhile', async () => {
  const tab = await openTab('/dashboard', 1000)
  // The token is still that of the start, so the event must not cancel the waiting timer.
  dispatchEvent(new StorageEvent('storage', { key: 'anything' }))
  await pass(1000)
  expect(tab.client.value).not.toBeNull()
})

it('goes on as soon as its user has signed in again in another tab', async () => {
  const user = useUserStore()
  const asked = deferred<void>()
  const owns = async (token: string) => {
    await asked.promise
    // The session watches this token. Until it equals the stored one, both events above end
    // without a connection.
    user.token = token
    return true
  }
  const tab = await openTab()
  showsDataOf({ token: 'token', owns })
  setToken('newer')
  dispatchEvent(new Event('storage'))
  dispatchEvent(new Event('focus'))
  await settle()
  expect(tab.client.value).toBeNull()
  asked.resolve()
  await settle()
  expect(tab.client.value).not.toBeNull()
})

it.each([
  ['in this tab', () => useUserStore().reset()],
  [
    'in another tab',
    () => {
      localStorage.removeItem('kesto_erp_token')
      // Browsers send this event to other documents than the one that made the change, so the test
      // sends it itself.
      dispatchEvent(new Event('storage'))
    },
  ],
])('ends with a sign-out %s', async (_where, signOut) => {
  const tab = await openTab()
  const left = holder!
  left.listeners.unreadCount!('3')
  left.listeners.incomingMessage!({ clientMsgId: 'm' })
  // Kept from before the sign-out, to show that late calls change neither the count nor the
  // notices.
  const { unreadCount, incomingMessage } = left.listeners
  signOut()
  unreadCount!('4')
  incomingMessage!({})
  await settle()
  expect([tab.client.value, tab.count.value, holder]).toEqual([null, 0, undefined])
  expect(notice.notify.mock.calls).toEqual([[{ clientMsgId: 'm' }]])
  expect(notice.dispose).toHaveBeenCalledTimes(1)
})
