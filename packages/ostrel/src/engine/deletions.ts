import { isInactiveGroup } from './codecs'
import type { Connection } from './connection'
import { toOstrelError } from './errors'
import type { Foundation } from './foundation'
import { Job } from './job'
import type { Outbox } from './outbox'
import type { ImConversation } from './recordTypes'
import { slices } from './values'

const MAX_IDS = 100
const CHECK_MS = 5_000

interface Surroundings extends Foundation {
  connection: Connection
  outbox: Outbox
}

/** Tells the service what this user has deleted, except what the service may not have yet. */
export class Deletions extends Job<Surroundings> {
  /** Some wait for a message that is still on its way. */
  private isHoldingBack = false

  /** Offline they wait for the next login. */
  override request(): void {
    if (this.session.connection.isConnected) super.request()
  }

  /** A message has reached the service, or never will. */
  settled(): void {
    if (this.isHoldingBack) this.request()
  }

  protected async run(): Promise<void> {
    const { store, outbox } = this.session
    const pending = await store.pendingDeletions()
    const ready = pending.filter(({ clientMsgId }) => !outbox.has(clientMsgId))
    this.isHoldingBack = ready.length < pending.length
    if (this.isHoldingBack) this.schedule(CHECK_MS)
    let refusal: unknown
    for (const conversationId of new Set(ready.map((deletion) => deletion.conversationId))) {
      const deletions = ready.filter((deletion) => deletion.conversationId === conversationId)
      const ids = deletions.map((deletion) => deletion.clientMsgId)
      for (const clientMsgIds of slices(ids, MAX_IDS)) {
        try {
          await this.tell(conversationId, clientMsgIds)
        } catch (failure) {
          if (toOstrelError(failure).recoverable) throw failure
          // It concerns this conversation alone.
          refusal ??= failure
        }
      }
    }
    if (refusal) throw refusal
  }

  private async tell(conversationId: string, clientMsgIds: string[]): Promise<void> {
    const { store, http } = this.session
    try {
      await http.post('chat/msg/delete', { conversationId, clientMsgIds })
    } catch (failure) {
      if (!isFinal(failure, await store.conversation(conversationId))) throw failure
    }
    await store.write(async (handle) => {
      for (const id of clientMsgIds) {
        const deletion = await handle.get('deletions', id)
        if (deletion) handle.put('deletions', id, { ...deletion, pending: false })
      }
    })
  }
}

/** The user may not see the conversation any more, or the service doesn't know it: asking again changes nothing. */
function isFinal(failure: unknown, conversation: ImConversation | undefined): boolean {
  const { code, recoverable } = toOstrelError(failure)
  if (recoverable || !/^(http|server)_/.test(code)) return false
  return /_(400|403|404|410)$/.test(code) || isInactiveGroup(conversation)
}
