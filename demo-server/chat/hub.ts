// The websocket side: tickets, logins, heartbeats, and frames that are sent again until the client has them.
import { randomBytes } from 'node:crypto'
import type { WebSocket } from '@fastify/websocket'
import { markRead, post, userOf } from './conversations.ts'
import { type Faults, unreliable } from './faults.ts'
import { attachmentsWithAddress, expectOwnPictures } from './media.ts'
import { type Chat, ChatError, type Frame, type JsonObject, type Session } from './types.ts'

/**
 * Counts from issueTicket to the opening of the socket. A socket that is open already keeps
 * working after its ticket's time is up.
 */
const TICKET_MS = 30_000
const MAX_ATTEMPTS = 5

/**
 * One per open socket, so a user with two tabs has two, each with its own login and its own
 * unconfirmed frames.
 */
interface Connection {
  /**
   * Comes from the ticket and never changes. A login must bring a session of this same user.
   */
  userId: string
  /** Set by the login. */
  session: Session | null
  send: (frame: Frame) => void
  close: () => void
  /** Timers that send frames again until the client has acknowledged them, by correlation id. */
  unconfirmed: Map<string, NodeJS.Timeout>
}

export const isCurrent = ({ now }: Chat, { expiresAt, isSignedIn }: Session): boolean =>
  expiresAt > now() && isSignedIn()

/**
 * Null, arrays and bare values become an empty object, so reading a field of a frame can't throw.
 * A frame {"op":"ping"} gets an empty d this way.
 */
const plainObject = (value: unknown): JsonObject =>
  value && typeof value === 'object' && !Array.isArray(value) ? (value as JsonObject) : {}

function parseFrame(text: string): Frame | null {
  try {
    const value = plainObject(JSON.parse(text))
    // Only op and d are checked. The other fields have whatever type the client sent, which is why
    // later code wraps them in String().
    return typeof value.op === 'string' ? ({ ...value, d: plainObject(value.d) } as unknown as Frame) : null
  } catch {
    return null
  }
}

export function createHub(chat: Chat, faults: Faults, resendMs: number) {
  const connections = new Set<Connection>()
  const tickets = new Map<string, { userId: string; expiresAt: number }>()
  /** Why a frame was refused. Sent again it isn't accepted either, as its sender knows the answer by then. */
  const refusals = new Map<string, string>()

  function issueTicket(userId: string): { ticket: string; expires_at: number } {
    // Each new ticket sweeps out the expired ones, so tickets that nobody redeemed don't pile up.
    for (const [ticket, { expiresAt }] of tickets) if (expiresAt < chat.now()) tickets.delete(ticket)
    const ticket = randomBytes(32).toString('base64url')
    const expiresAt = chat.now() + TICKET_MS
    tickets.set(ticket, { userId, expiresAt })
    return { ticket, expires_at: expiresAt }
  }

  function connect(socket: WebSocket, protocols: string): void {
    // 32 random bytes make 43 base64url characters without padding (256 bits at 6 each, rounded
    // up), hence the fixed length.
    const offered = /im-ticket\.([\w-]{43})/.exec(protocols)?.[1] ?? ''
    const ticket = tickets.get(offered)
    // Deleted before the checks, so a ticket works for one attempt, even if that attempt is
    // refused.
    tickets.delete(offered)
    if (faults.refusing || !ticket || ticket.expiresAt < chat.now()) {
      socket.close(4401, 'invalid ticket')
      return
    }
    const { userId } = ticket
    const close = () => {
      // Leaves the set first: from here on push skips the connection and incoming messages are
      // dropped, before the socket reports its end.
      connections.delete(connection)
      socket.terminate()
    }
    const send = unreliable({ send: (text) => socket.send(text), cut: close }, faults)
    const connection: Connection = {
      userId,
      session: null,
      // The faults are asked anew at every call, so a frame that is sent again can fare
      // differently from its first attempt.
      send: (frame) => send(JSON.stringify(frame), faults.toClient?.(frame, userId)),
      close,
      unconfirmed: new Map(),
    }
    connections.add(connection)
    const receive = unreliable({ send: (text) => read(connection, text), cut: close }, faults)
    socket.on('message', (data) => {
      // What was on its way when the connection was cut is lost.
      if (!connections.has(connection)) return
      const text = String(data)
      const frame = parseFrame(text)
      receive(text, frame ? faults.fromClient?.(frame, userId) : undefined)
    })
    // Also runs when the client goes away by itself. Without clearing the timers, frames would be
    // sent again to a closed socket.
    socket.on('close', () => {
      connections.delete(connection)
      for (const timer of connection.unconfirmed.values()) clearTimeout(timer)
    })
  }

  function read(connection: Connection, text: string): void {
    const frame = parseFrame(text)
    if (!frame) return
    // Login comes before the check, as it is the one operation open to a connection without a
    // session. Text that doesn't parse and unknown operations get no answer.
    if (frame.op === 'login') login(connection, frame)
    else if (!isLoggedIn(connection)) answer(connection, frame, 'err', { isUnlogin: true, errorCode: 401 })
    else if (frame.op === 'ping') answer(connection, frame, 'pong', {})
    else if (frame.op === 'ack') confirm(connection, String(frame.fp))
    else if (frame.op === 'logout') connection.close()
    else if (frame.op === 'msg') receiveMessage(connection, frame)
  }

  function isLoggedIn({ session, close }: Connection): boolean {
    if (session?.isSignedIn()) return true
    // A session that was signed out meanwhile ends the connection, while one that never logged in
    // stays open and may still do so.
    if (session) close()
    return false
  }

  function answer(connection: Connection, frame: Frame, op: string, d: JsonObject, seq?: number): void {
    const { fp, cid } = frame
    const { userId } = connection
    // Echoes fp and cid so that the client can match the answer to its request. Answers bypass
    // deliver and are never repeated; fields left undefined vanish in the JSON.
    connection.send({ v: 2, op, f: '0', t: userId, tk: 'user', qos: false, fp, cid, seq, sm: chat.now(), d })
  }

  function login(connection: Connection, frame: Frame): void {
    const session = chat.state.sessions.get(String(frame.d.loginToken))
    // An unknown token gives undefined, which equals no user id, so isCurrent only sees a real
    // session.
    const valid = session?.userId === connection.userId && isCurrent(chat, session)
    connection.session = valid ? session : null
    // The operation is login.ok either way; the code tells success (0) from failure (401). A
    // failed login also drops an earlier session.
    answer(connection, frame, 'login.ok', { code: valid ? 0 : 401 })
  }

  function receiveMessage(connection: Connection, frame: Frame): void {
    const type = String(frame.d.type ?? '')
    const content = plainObject(frame.d.content)
    const meta = plainObject(frame.d.meta)
    // The same for a frame sent again unchanged; another cm makes it a new attempt that is judged
    // afresh.
    const key = `${connection.userId} ${frame.cid ?? frame.fp} ${frame.cm}`
    try {
      if (refusals.has(key)) throw new ChatError(refusals.get(key)!)
      if (type === 'evt.read' || type.startsWith('sig.')) {
        relay(connection, frame)
        answer(connection, frame, 'ack', {})
        return
      }
      // Must precede post, so that a refused message is never stored. The session is present
      // because read has checked the login.
      expectOwnPictures(content, connection.session!.address)
      const message = post(
        chat,
        {
          senderId: connection.userId,
          target: String(frame.t),
          toGroup: frame.tk === 'group',
          clientMsgId: String(frame.cid ?? frame.fp),
          type,
          content,
          meta,
          clientTime: frame.cm,
        },
        connection,
      )
      answer(connection, frame, 'ack', { serverMsgId: message.serverMsgId }, message.seq)
    } catch (error) {
      if (!(error instanceof ChatError)) console.error('chat frame failed', error)
      const reason = error instanceof ChatError ? error.message : '服务异常，请稍后重试'
      refusals.set(key, reason)
      answer(connection, frame, 'reject', { message: reason })
    }
  }

  /** Passes a signal on; signals aren't stored. */
  function relay(connection: Connection, frame: Frame): void {
    const { userId } = connection
    const members = chat.state.groups.get(String(frame.t))?.members
    // An unknown group has no members, so it is refused like one the sender isn't in.
    if (frame.tk === 'group' && !members?.has(userId)) throw new ChatError('你已不是群成员', 403)
    const targets = frame.tk === 'group' ? members!.keys() : [userOf(chat, frame.t).id]
    // The sender and time are set here, whatever the frame claimed. A group's members include the
    // sender, whose other connections get the signal too.
    for (const target of targets) push(target, { ...frame, f: userId, sm: chat.now() }, connection)
  }

  function push(userId: string, frame: Frame, except?: object): void {
    for (const connection of connections) {
      if (connection.userId !== userId || connection === except || !isLoggedIn(connection)) continue
      // Worked out per connection, because each session has its own base address.
      const content = attachmentsWithAddress(chat, plainObject(frame.d.content), connection.session!.address)
      deliver(connection, { ...frame, d: { ...frame.d, content } })
    }
  }

  // With a resendMs of 3000, a frame goes out at 0, 3, 6, 9 and 12 seconds, and the connection is
  // closed at 15 if no acknowledgement came.
  function deliver(connection: Connection, frame: Frame, attempts = 1): void {
    if (frame.qos && frame.fp) {
      const again = () => {
        if (attempts < MAX_ATTEMPTS) deliver(connection, frame, attempts + 1)
        // The client has stopped listening. When it comes back, it asks for what it missed.
        else connection.close()
      }
      // Set before sending, so that even an acknowledgement arriving during the send finds its
      // timer. With unref, a waiting timer doesn't keep the process alive.
      connection.unconfirmed.set(frame.fp, setTimeout(again, resendMs).unref())
    }
    connection.send(frame)
  }

  function confirm(connection: Connection, id: string): void {
    // An id that is unknown or already confirmed changes nothing.
    clearTimeout(connection.unconfirmed.get(id))
    connection.unconfirmed.delete(id)
  }

  function cut(userId?: string): void {
    for (const connection of connections) {
      if (userId === undefined || connection.userId === userId) connection.close()
    }
  }

  return {
    issueTicket,
    connect,
    push,
    cut,
  }
}

export type Hub = ReturnType<typeof createHub>

/** What a person's own client does when it shows a conversation: the service and the peer learn of it. */
export function readAs(
  chat: Chat,
  readerId: string,
  peerId: string,
  conversationId: string,
  sequence: number,
) {
  markRead(chat, readerId, conversationId, sequence)
  // Built from the reading position, so the same position gives the same id. It serves as fp,
  // which the peer's client must send back to stop the repeats.
  const id = `read-${conversationId}-${readerId}-${sequence}`
  chat.push(peerId, {
    v: 2,
    op: 'msg',
    f: readerId,
    t: peerId,
    tk: 'user',
    qos: true,
    fp: id,
    cid: id,
    sm: chat.now(),
    d: { type: 'evt.read', content: { fromUid: readerId, toUid: peerId, readSeq: sequence }, meta: {} },
  })
}
