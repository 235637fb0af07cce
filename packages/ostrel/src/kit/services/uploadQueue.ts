import { toRaw } from 'vue'
import { ATTACHMENT_SIZE_LIMIT, type ImAttachmentFile } from '../../engine/config'
import { toOstrelError } from '../../engine/errors'
import { encode } from '../../engine/json'
import type { ImAttachmentContent, ImConversation, ImMessage } from '../../engine/recordTypes'
import { oncePerClient } from '../../policy'
import {
  attachmentContent,
  attachmentKind,
  fileMimeType,
  probeMediaMetadata,
  type AttachmentKind,
  type MediaMetadata,
} from './attachments'
import type { KitClient } from './config'
import { randomId } from './content'
import { describeError } from './errors'
import { pageHold } from './pageHold'

export interface UploadView {
  /** Also the id of the message that it becomes. */
  id: string
  conversationId: string
  name: string
  size: number
  state: 'queued' | 'uploading' | 'sending' | 'failed' | 'cancelled'
  progress?: number
  /** Not yet translated. */
  error?: string
  errorCode?: string
  canReplace: boolean
}

export interface UploadOptions {
  mentions?: unknown[]
  quote?: string | null
  metadata?: MediaMetadata
  /** Throws when this kind may not be sent. */
  assertSend?: (kind: AttachmentKind) => void
}

interface Task extends UploadOptions, Pick<UploadView, 'id' | 'state' | 'progress' | 'error' | 'errorCode'> {
  conversation: ImConversation
  file: File
  uploaded?: unknown
}

type QueueClient = Pick<KitClient, 'request' | 'on' | 'keepBusy'>

const MAX_TASKS = 8
/** The session has ended under the upload, which is no fault of the file. */
const OVER = ['session_changed', 'disposed', 'authentication_required']
const MAX_QUEUED_BYTES = 128 * 1024 * 1024

/** Uploads and sends one file at a time, so that messages go out in the order in which they were chosen. */
export class AttachmentUploadQueue {
  private readonly tasks = new Map<string, Task>()
  private readonly listeners = new Set<() => void>()
  /** A run goes on only while its task is this one. */
  private active: Task | undefined
  private readonly holdPage = pageHold()

  constructor(private readonly client: QueueClient) {
    client.on('uploadProgress', ({ clientTag, sent, total }) => {
      const task = this.tasks.get(clientTag)
      if (task?.state === 'uploading' && sent > 0 && sent < total)
        this.change(task, { progress: sent / total })
    })
    client.on('connectionState', ({ state }) => {
      if (state === 'disconnected' || state === 'authenticationRequired') this.suspend()
      else if (state === 'connected') this.run()
    })
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  list(conversationId: string): UploadView[] {
    return [...this.tasks.values()]
      .filter((task) => task.conversation.conversationId === conversationId)
      .map(({ id, file: { name, size }, state, progress, error, errorCode, uploaded }) => ({
        id,
        conversationId,
        name,
        size,
        state,
        progress,
        error,
        errorCode,
        canReplace: state === 'failed' && !uploaded,
      }))
  }

  start(file: File, conversation: ImConversation, options: UploadOptions = {}): string {
    this.checkRoom(file)
    const id = randomId()
    this.tasks.set(id, { ...options, id, file, conversation: { ...conversation }, state: 'queued' })
    this.notify()
    this.run()
    return id
  }

  cancel(id: string): void {
    const task = this.tasks.get(id)
    if (!task || task.state === 'sending') return
    this.drop(task)
    this.notify()
    this.run()
  }

  retry(id: string): void {
    const task = this.tasks.get(id)
    if (task?.state !== 'failed') return
    this.change(task, { state: 'queued', error: undefined, errorCode: undefined })
    this.run()
  }

  replace(id: string, file: File): void {
    const task = this.tasks.get(id)
    if (task?.state !== 'failed' || task.uploaded) return
    this.checkRoom(file, task)
    Object.assign(task, { file, metadata: undefined })
    this.retry(id)
  }

  /** Goes on with what the user's former client has left unsent. */
  takeOver(former: AttachmentUploadQueue): void {
    for (const [id, task] of former.tasks) this.tasks.set(id, task)
    former.tasks.clear()
    former.notify()
    this.notify()
    this.run()
  }

  /** The page is still held: the user may sign in again in another tab. */
  private suspend(): void {
    this.active = undefined
    for (const task of this.tasks.values()) if (task.state !== 'failed') task.state = 'queued'
  }

  private checkRoom(file: File, replaced?: Task): void {
    if (!file.size || file.size > ATTACHMENT_SIZE_LIMIT) throw new Error('附件大小须在 1 字节到 100 MiB 之间')
    const others = [...this.tasks.values()].filter((task) => task !== replaced && task.state !== 'failed')
    const bytes = others.reduce((sum, task) => sum + task.file.size, file.size)
    if (others.length >= MAX_TASKS || bytes > MAX_QUEUED_BYTES)
      throw new Error('待发送附件过多，请等待上传完成')
  }

  private drop(task: Task): void {
    task.state = 'cancelled'
    this.tasks.delete(task.id)
    if (this.active === task) this.active = undefined
    this.client.request('attachments.cancel', { clientTag: task.id }).catch(() => undefined)
  }

  private run(): void {
    this.client.keepBusy(this.drain())
  }

  private async drain(): Promise<void> {
    const task = [...this.tasks.values()].find(({ state }) => state === 'queued')
    if (this.active || !task) return
    this.active = task
    try {
      await this.deliver(task)
      if (this.active !== task) return
      this.tasks.delete(task.id)
    } catch (failure) {
      if (this.active !== task) return
      const { code } = toOstrelError(failure)
      if (OVER.includes(code)) return this.suspend()
      Object.assign(task, { state: 'failed', error: describeError(failure), errorCode: code })
    }
    this.active = undefined
    this.notify()
    await this.drain()
  }

  private async deliver(task: Task): Promise<void> {
    const { id, file, conversation, mentions = [] } = task
    const record = { data: file, name: file.name, size: file.size, mimeType: fileMimeType(file) }
    const kind = attachmentKind(record.mimeType)
    const isDropped = () => this.active !== task

    this.change(task, { state: 'uploading', progress: undefined })
    task.assertSend?.(kind)
    task.metadata ??= await probeMediaMetadata(file).catch(() => ({}))
    if (isDropped()) return
    task.uploaded ??= await this.client.request('attachments.upload', { file: record, clientTag: id })
    if (isDropped()) return

    this.change(task, { state: 'sending' })
    const [known] = await this.client.request<ImMessage[]>('messages.getMany', { clientMessageIds: [id] })
    if (isDropped()) return
    if (known?.sdkStatus === 'failed') await this.client.request('messages.retry', { clientMessageId: id })
    if (known) return
    const [contentType, content] = messageOf(kind, task.uploaded, record, task.metadata)
    task.assertSend?.(contentType)
    const message = {
      conversationId: conversation.conversationId,
      clientMsgId: id,
      groupId: conversation.groupId,
      receiverId: conversation.groupId ? null : conversation.targetId,
      contentType,
      content: encode(content),
      sdkStatus: 'pending',
      quote: task.quote ?? null,
      ex: mentions.length ? encode({ mentions }) : null,
    }
    await this.client.request('sendMessage', { message })
  }

  private change(task: Task, changes: Partial<Task>): void {
    Object.assign(task, changes)
    this.notify()
  }

  private notify(): void {
    this.holdPage([...this.tasks.values()].some(({ state }) => state !== 'failed'))
    for (const listener of this.listeners) {
      try {
        listener()
      } catch (failure) {
        console.error(failure)
      }
    }
  }
}

/** What this browser can't measure, or what is too large to show, goes as an ordinary file. */
function messageOf(
  kind: AttachmentKind,
  uploaded: unknown,
  file: Omit<ImAttachmentFile, 'data'>,
  metadata: MediaMetadata,
): [AttachmentKind, ImAttachmentContent] {
  try {
    return [kind, attachmentContent(kind, uploaded, file, metadata)]
  } catch {
    return ['file', { ...attachmentContent('file', uploaded, file), isPlain: true }]
  }
}

const queueOf = oncePerClient((client: QueueClient) => new AttachmentUploadQueue(client))

/** The queue lives as long as the client object: a host that wraps its client keeps the wrapper. */
export function uploadQueueFor(client: QueueClient): AttachmentUploadQueue {
  return queueOf(toRaw(client))
}
