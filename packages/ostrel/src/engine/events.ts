import type { ImSessionSnapshot } from './config'
import { toOstrelError } from './errors'
import type { ImSignalFrame } from './frames'
import { copier } from './json'
import type { ImMutationEvent } from './pages'
import type { ImConversation, ImGroupLifecycle, ImMessage } from './recordTypes'
import type { PlainObject } from './values'

export type ImConnectionState =
  | 'disconnected'
  | 'connecting'
  | 'reconnecting'
  | 'connected'
  /** Only `connect` with a new session leads out of it. */
  | 'authenticationRequired'

export interface ImClientEvents {
  /** Work in the background failed. `message` repeats the code. */
  runtimeError: { code: string; message: string; recoverable: boolean }
  connectionState: { state: ImConnectionState; reconnectAttempt: number }
  conversationsChanged: ImConversation[]
  /** Decimal text. */
  unreadCount: string
  messageChanged: ImMessage
  messagesChanged: { conversationId: string }
  messagesDeleted: { conversationId: string; clientMessageIds: string[] }
  conversationCleared: { conversationId: string }
  incomingMessage: ImMessage
  controlSignal: ImSignalFrame
  signal: ImSignalFrame
  groupLifecycle: ImGroupLifecycle
  contactsChanged: PlainObject[]
  groupsChanged: PlainObject[]
  profileChanged: ImSessionSnapshot
  uploadProgress: { clientTag: string; sent: number; total: number }
  syncState: { state: 'running' | 'completed' | 'failed'; errorCode?: string }
  mutationsApplied: ImMutationEvent[]
}

type Listener = (payload: never) => void

/** These only say that the work belonged to a session that is over, or was called off. */
const SILENT_CODES: readonly string[] = ['session_changed', 'disposed', 'request_cancelled', 'storage_closed']

export class Events {
  private readonly listeners = new Map<string, Set<Listener>>()

  on<E extends keyof ImClientEvents>(event: E, listener: (payload: ImClientEvents[E]) => void): () => void {
    const listeners = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  emit<E extends keyof ImClientEvents>(event: E, payload: ImClientEvents[E]): void {
    const listeners = this.listeners.get(event)
    if (!listeners?.size) return
    const copy = copier(payload)
    // A copy: a listener may add or remove listeners.
    for (const listener of Array.from(listeners)) {
      try {
        ;(listener as (payload: ImClientEvents[E]) => void)(copy())
      } catch {
        // A broken listener must not keep the others from hearing it.
      }
    }
  }

  /** Tells of a failure that nobody waits for. */
  report(failure: unknown): void {
    const { code, recoverable } = toOstrelError(failure)
    if (!SILENT_CODES.includes(code)) this.emit('runtimeError', { code, message: code, recoverable })
  }

  clear(): void {
    this.listeners.clear()
  }
}
