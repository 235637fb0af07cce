// The instant-messaging service of the demo server. State lives in memory.
import { randomBytes } from 'node:crypto'
import multipart from '@fastify/multipart'
import websocket from '@fastify/websocket'
import type { FastifyPluginAsync } from 'fastify'
import { people, roleName } from '../people.ts'
import { startColleagues } from './colleagues.ts'
import { userOf } from './conversations.ts'
import type { Faults } from './faults.ts'
import { createHub } from './hub.ts'
import { addressOf, registerRoutes } from './routes.ts'
import { chatUserId, newState, seedTalks } from './seed.ts'
import type { Chat, ChatState } from './types.ts'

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
  if (answerMs > 0) Object.assign(chat, colleagues)

  const plugin: FastifyPluginAsync = async (app) => {
    await app.register(multipart)
    await app.register(websocket)
    registerRoutes(app, chat, hub, faults)
    app.get('/ws', { websocket: true }, (socket, request) => {
      hub.connect(socket, request.headers['sec-websocket-protocol'] ?? '', addressOf(request, app.prefix))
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

    /** Signs a person in. `address` is where the plug-in is mounted, for example "http://localhost:4173/im". */
    createSession(personId: number, address: string): ChatSessionGrant {
      const user = userOf(chat, chatUserId(personId))
      user.answers = false
      const accessToken = randomBytes(24).toString('hex')
      const deviceCode = `web-${personId}`
      const expiresAt = now() + sessionMs
      state.sessions.set(accessToken, { userId: user.id, expiresAt })
      const { id: userId, nickname, avatar } = user
      return {
        session: { userId, accessToken, deviceCode, platform: 'web', expiresAt, nickname, avatar },
        apiBaseUrl: address,
        websocketUrl: `${address.replace(/^http/, 'ws')}/ws`,
        storageNamespace: `tavora-${state.id}`,
      }
    },

    /** The employees one can chat with, for "/system/chat/contacts". */
    listContacts: () =>
      people
        .filter((person) => person.deptId > 0)
        .map(({ id, name, department, roles }) => ({
          userId: chatUserId(id),
          erpUserId: String(id),
          name,
          department,
          roleNames: roles.map(roleName),
          avatar: state.users.get(chatUserId(id))?.avatar,
        })),
  }
}

export type ChatService = ReturnType<typeof chatService>
