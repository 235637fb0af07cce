import { toRaw } from 'vue'
import type { ImConversation } from '../../engine/recordTypes'
import { oncePerClient } from '../../policy'
import { DraftStore } from '../composer/drafts'
import type { DraftPersistence, KitClient } from './config'
import type { Kit } from './context'
import { AttachmentUploadQueue, type QueueClient, type UnsentFile } from './uploadQueue'

/**
 * All that a user has written or chosen and the service doesn't have yet: texts, files, and the messages that the engine keeps. The
 * list's marks, the page's reason to stay and the change to another tab or client go by it.
 */
export class Unsent {
  persistence: DraftPersistence | null | undefined
  readonly files: AttachmentUploadQueue
  readonly texts: DraftStore
  /** What comes back after the session's end is still its user's. */
  private lastUser = ''

  constructor(private client: QueueClient) {
    this.files = new AttachmentUploadQueue(client)
    const currentUser = () => (this.lastUser = this.client.getSessionSnapshot()?.userId ?? this.lastUser)
    this.texts = new DraftStore(currentUser, () => this.persistence)
  }

  use(client: QueueClient): void {
    this.client = client
    this.files.use(client)
  }

  /** What the list says of a conversation that isn't open, in place of its last message where there is a text. */
  noteOf(conversation: ImConversation): { mark: '发送失败' | '待发送' | '草稿'; text?: string } | undefined {
    const { conversationId, sendFailed, lastMessageStatus: status } = conversation
    const files = this.files.list(conversationId)
    const nameOf = (isMeant: (file: UnsentFile) => boolean) => files.find(isMeant)?.file.name
    const failed = nameOf(({ state }) => state === 'failed')
    if (failed || sendFailed || status === 'failed') return { mark: '发送失败', text: failed }
    const waiting = nameOf(({ state }) => state !== 'chosen')
    const isWaiting = (status === 'sending' || status === 'pending') && !this.isConnected
    if (waiting || isWaiting) return { mark: '待发送', text: waiting }
    const text = this.texts.get(conversationId)?.text.trim() || files[0]?.file.name
    return text ? { mark: '草稿', text } : undefined
  }

  /** What was meant for a conversation that its user deletes. */
  drop(conversationId: string): void {
    this.files.drop(conversationId)
    this.texts.delete(conversationId)
  }

  /** A message needs no mark for the moment that it takes on a good line. */
  private get isConnected(): boolean {
    return this.client.getConnectionState() === 'connected'
  }
}

/** A host that wraps its client keeps the wrapper. */
const recordOf = oncePerClient((client: QueueClient, former?: QueueClient): Unsent => {
  if (!former) return new Unsent(client)
  const record = recordOf(toRaw(former))
  record.use(client)
  return record
})

export function unsentOf({ client, config }: Pick<Kit, 'client' | 'config'>): Unsent {
  const record = recordOf(toRaw(client.value))
  record.persistence = config.value.draftPersistence
  return record
}

/** The user's next client, which nobody has used yet, goes on with what is left. */
export function takeOverUnsent(client: KitClient, former: KitClient): void {
  recordOf(toRaw(client), former)
}

export function uploadQueueFor(client: QueueClient): AttachmentUploadQueue {
  return recordOf(toRaw(client)).files
}
