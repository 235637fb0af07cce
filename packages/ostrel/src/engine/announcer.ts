import type { Clock } from './clock'
import { unreadOf } from './codecs'
import type { Events, ImClientEvents } from './events'
import { add } from './integers'
import type { ImLocalStore } from './store'

/** During a burst the conversation list is told this often, and once more at its end. */
const LIST_GAP_MS = 200

/** What one session has to tell the client's listeners; when it is over, it falls silent. */
export class Announcer {
  /** The conversation that the listeners show. */
  activeConversation = ''
  private isOver = false
  private toldAt = -Infinity
  private isDue = false

  constructor(private readonly session: { events: Events; store: ImLocalStore; clock: Clock }) {}

  emit<E extends keyof ImClientEvents>(event: E, payload: ImClientEvents[E]): void {
    if (!this.isOver) this.session.events.emit(event, payload)
  }

  report(failure: unknown): void {
    if (!this.isOver) this.session.events.report(failure)
  }

  /** Lets work run that nobody waits for. */
  background(work: Promise<unknown>): void {
    work.catch((failure) => this.report(failure))
  }

  /** Tells the conversation list and the unread count. */
  async changed(): Promise<void> {
    this.toldAt = this.session.clock.now()
    this.isDue = false
    const conversations = await this.session.store.conversations()
    this.emit('conversationsChanged', conversations)
    this.emit('unreadCount', conversations.map(unreadOf).reduce(add, '0'))
  }

  /** Has the list told, but not for each of many changes in a row. */
  changedSoon(): void {
    this.isDue = true
    this.tick()
  }

  /** Tells now what a burst has left for later. */
  catchUp(): void {
    if (this.isDue) this.background(this.changed())
  }

  tick(): void {
    if (this.session.clock.now() - this.toldAt >= LIST_GAP_MS) this.catchUp()
  }

  end(): void {
    this.isOver = true
  }
}
