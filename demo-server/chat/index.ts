// The instant-messaging service of the demo server. State lives in memory.
import { randomBytes } from 'node:crypto'
import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import websocket from '@fastify/websocket'
import type { FastifyPluginAsync } from 'fastify'
import { startColleagues } from './colleagues.ts'
import { post, type Draft } from './conversations.ts'
import type { Faults } from './faults.ts'
import { joinCompanyGroup } from './groups.ts'
import { createHub } from './hub.ts'
import { FIRST_ID, nextId } from './ids.ts'
import { registerRoutes } from './routes.ts'
import { seedTalks } from './seed.ts'
import type { Chat, ChatState } from './types.ts'
import { addPeople, addUser, chatUserId, listContacts, type NewUser } from './users.ts'

export type { FrameFault, Faults } from './faults.ts'
export type { Frame } from './types.ts'

const SESSION_MS = 2 * 60 * 60 * 1000

export interface ChatServiceOptions {
  /** What an earlier service remembered; a new one begins with the seeded chats. */
  state?: ChatState
  /** Begins with people only. */
  empty?: boolean
  /** How long a colleague takes to answer; 0 keeps them all quiet. */
  answerMs?: number
  /** How long an unacknowledged frame waits before it is sent again. */
  resendMs?: number
  sessionMs?: number
  now?: () => number
}

export interface ChatPluginOptions {
  /** Hears of requests that nobody serves. */
  reportGap?: (text: string) => void
}

/** The answer of the application server's "/system/chat/session". */
export interface ChatSessionGrant {
  session: {
    userId: string
    accessToken: string
    deviceCode: string
    platform: 'web'
    expiresAt: number
    nickname: string
    avatar: string
  }
  apiBaseUrl: string
  websocketUrl: string
  storageNamespace: string
}

export function chatService(options: ChatServiceOptions = {}) {
  const { answerMs = 1800, resendMs = 3000, sessionMs = SESSION_MS, now = Date.now } = options
  const state = options.state ?? newState()
  const faults: Faults = { lateMs: 300, refusing: false }
  const chat: Chat = {
    state,
    now,
    push: () => undefined,
    onMessage: () => undefined,
    onFriendRequest: () => undefined,
  }
  if (!options.state && !options.empty) seedTalks(chat)
  const hub = createHub(chat, faults, resendMs)
  const colleagues = startColleagues(chat, answerMs)
  chat.push = hub.push
  if (answerMs > 0) {
    chat.onMessage = colleagues.onMessage
    chat.onFriendRequest = colleagues.onFriendRequest
  }

  const plugin: FastifyPluginAsync<ChatPluginOptions> = async (app, { reportGap = console.error }) => {
    // A newcomer fetches the whole history.
    await app.register(compress, { threshold: 1024, encodings: ['gzip'] })
    await app.register(multipart)
    await app.register(websocket)
    registerRoutes(app, chat, hub, faults, reportGap)
    app.get('/ws', { websocket: true }, (socket, request) => {
      hub.connect(socket, request.headers['sec-websocket-protocol'] ?? '')
    })
    app.addHook('preClose', async () => {
      colleagues.stop()
      hub.cut()
    })
  }

  return {
    plugin,
    state,
    /** Set these to make the service misbehave. */
    faults,
    /** Cuts the connections of one user, or everybody's. */
    cutConnections: hub.cut,
    /** Takes a socket that came without a network, for tests. */
    connect: hub.connect,

    /**
     * Signs a user of the application in; somebody new needs a name. `address` is where the plug-in is mounted, for
     * example "http://localhost:4173/im".
     */
    createSession(
      id: number,
      address: string,
      details?: Omit<NewUser, 'id'>,
      isSignedIn = () => true,
    ): ChatSessionGrant {
      const known = state.users.get(chatUserId(id))
      const user = known ?? addUser(state, { username: String(id), nickname: String(id), ...details, id })
      if (!known) joinCompanyGroup(chat, user.id)
      user.answers = false
      const accessToken = randomBytes(24).toString('hex')
      const expiresAt = now() + sessionMs
      state.sessions.set(accessToken, { userId: user.id, address, expiresAt, isSignedIn })
      return {
        session: {
          userId: user.id,
          accessToken,
          deviceCode: `web-${id}`,
          platform: 'web',
          expiresAt,
          nickname: user.nickname,
          avatar: user.avatar,
        },
        apiBaseUrl: address,
        websocketUrl: `${address.replace(/^http/, 'ws')}/ws`,
        storageNamespace: `tavora-${state.id}`,
      }
    },

    /** Lets a person write to another, as if from a device of its own. */
    say(from: number, to: number, text: string): void {
      post(chat, {
        senderId: chatUserId(from),
        target: chatUserId(to),
        toGroup: false,
        clientMsgId: `said-${nextId(state)}`,
        type: 'txt',
        content: { text },
      })
    },

    /** Writes a message that the application sends for somebody, such as a cloud file. */
    post: (draft: Draft) => post(chat, draft),

    /** The employees one can chat with, for "/system/chat/contacts". */
    listContacts: () => listContacts(state),
  }
}

function newState(): ChatState {
  const state: ChatState = {
    id: randomBytes(4).toString('hex'),
    lastId: FIRST_ID + 100_000n,
    secret: randomBytes(32).toString('hex'),
    users: new Map(),
    sessions: new Map(),
    conversations: new Map(),
    groups: new Map(),
    messages: new Map(),
    friendRequests: [],
    files: new Map(),
    favourites: [],
    reports: [],
  }
  addPeople(state)
  return state
}

export type ChatService = ReturnType<typeof chatService>
