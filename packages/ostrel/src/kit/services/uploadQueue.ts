import { effectScope, shallowReactive, watch } from 'vue'
import { OstrelError, toOstrelError } from '../../engine/errors'
import { encode } from '../../engine/json'
import { FILE_BYTES, WAITING_BYTES, WAITING_FILES } from '../../engine/limits'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import {
  attachmentKind,
  attachmentMessage,
  fileMimeType,
  probeMediaMetadata,
  type AttachmentKind,
  type MediaMetadata,
} from './attachments'
import type { KitClient } from './config'
import { randomId } from './content'
import { describeError } from './errors'
import { pageHold } from './pageHold'

export interface UnsentFile {
  /** Also the id of the message that it becomes. */
  readonly id: string
  readonly conversation: ImConversation
  readonly file: File
  readonly kind: AttachmentKind
  readonly state: 'chosen' | 'queued' | 'uploading' | 'sending' | 'failed'
  /** The address of a chosen picture. */
  readonly preview?: string
  readonly metadata?: MediaMetadata
  readonly progress?: number
  readonly error?: { code: string; serverMessage: string }
  readonly uploaded?: unknown
}

/** It waits above the text until the user sends. */
export type PastedAttachment = UnsentFile & { readonly state: 'chosen' }

export interface UploadOptions {
  /** A sound whose length is known is a voice message; others are files. */
  metadata?: MediaMetadata
  mentions?: unknown[]
  quote?: string | null
  /** Throws when this kind may not be sent. */
  assertSend?: (kind: AttachmentKind) => void
  /** The user may be anywhere by now. */
  onFailed?: (file: UnsentFile) => void
}

type Task = { -readonly [K in keyof UnsentFile]: UnsentFile[K] } & UploadOptions & {
    /** How often it was tried since the line last came back. */
    attempts: number
  }

export type QueueClient = Pick<
  KitClient,
  'request' | 'on' | 'keepBusy' | 'getConnectionState' | 'getSessionSnapshot'
>

/** The session has ended under the upload, which is no fault of the file. */
const OVER = ['session_changed', 'disposed', 'authentication_required']
const MAX_ATTEMPTS = 5
const FIRST_PAUSE_MS = 5_000

/**
 * A user's files until they are sent, which goes one at a time, in the order in which they were chosen. None of them outlasts the
 * page, which is therefore held as long as there is one.
 */
export class AttachmentUploadQueue {
  private readonly tasks = shallowReactive(new Map<string, Task>())
  /** What is on its way: an attempt goes on only while it is this one. */
  private active: { readonly task: Task } | undefined
  private client!: QueueClient
  private owner = ''
  private stops: (() => void)[] = []
  private endPause = () => {}

  constructor(client: QueueClient) {
    const names = () => [...this.tasks.values()].map(({ file, conversation }) => nameOf(file, conversation))
    effectScope(true).run(() => watch(() => this.tasks.size > 0, pageHold(names), { flush: 'sync' }))
    this.use(client)
  }

  /** Goes on with the user's next client. */
  use(client: QueueClient): void {
    this.suspend()
    for (const stop of this.stops) stop()
    this.client = client
    this.stops = [
      client.on('uploadProgress', ({ clientTag, sent, total }) => {
        const task = this.tasks.get(clientTag)
        if (task?.state === 'uploading' && sent > 0 && sent < total) task.progress = sent / total
      }),
      client.on('connectionState', ({ state }) => {
        if (state === 'disconnected' || state === 'authenticationRequired') this.suspend()
        else if (state === 'connected') this.resume()
      }),
    ]
    this.resume()
  }

  list(conversationId: string): readonly UnsentFile[] {
    return [...this.tasks.values()].filter((task) => task.conversation.conversationId === conversationId)
  }

  pastedFor(conversationId: string): PastedAttachment[] {
    const isPasted = (file: UnsentFile): file is PastedAttachment => file.state === 'chosen'
    return this.list(conversationId).filter(isPasted)
  }

  choose(file: File, conversation: ImConversation, metadata?: MediaMetadata): void {
    const task = this.add('chosen', file, conversation, { metadata })
    // Opened in a tab of its own, the address of an SVG picture would run its scripts on our origin.
    if (/^image\/(?!svg)/.test(fileMimeType(file))) task.preview = URL.createObjectURL(file)
  }

  start(file: File, conversation: ImConversation, options: UploadOptions = {}): string {
    this.checkRoom(file)
    const { id } = this.add('queued', file, conversation, options)
    this.run()
    return id
  }

  cancel(id: string): void {
    const task = this.tasks.get(id)
    if (!task || task.state === 'sending') return
    this.remove(task)
    if (this.active?.task !== task) return
    this.active = undefined
    this.endPause()
    this.client.request('attachments.cancel', { clientTag: id }).catch(() => undefined)
    this.run()
  }

  retry(id: string): void {
    const task = this.tasks.get(id)
    if (task?.state !== 'failed') return
    Object.assign(task, { state: 'queued', error: undefined, attempts: 0 })
    this.run()
  }

  /** Only before the failed file was uploaded. */
  replace(id: string, file: File): void {
    const task = this.tasks.get(id)
    if (task?.state !== 'failed' || task.uploaded) return
    this.checkRoom(file)
    Object.assign(task, { file, kind: attachmentKind(file), metadata: undefined })
    this.retry(id)
  }

  private add(state: Task['state'], file: File, conversation: ImConversation, options: UploadOptions): Task {
    const kind = attachmentKind(file, options.metadata)
    const id = randomId()
    const task = shallowReactive<Task>({
      ...options,
      id,
      file,
      kind,
      state,
      conversation: { ...conversation },
      attempts: 0,
    })
    this.tasks.set(id, task)
    return task
  }

  /** With its conversation. */
  drop(conversationId: string): void {
    for (const { id } of this.list(conversationId)) this.cancel(id)
  }

  private remove({ id, preview }: Task): void {
    if (preview) URL.revokeObjectURL(preview)
    this.tasks.delete(id)
  }

  private checkRoom(file: File): void {
    if (!file.size || file.size > FILE_BYTES) throw new Error('附件大小须在 1 字节到 100 MiB 之间')
    const others = [...this.tasks.values()].filter(({ state }) => state !== 'failed' && state !== 'chosen')
    const bytes = others.reduce((sum, task) => sum + task.file.size, file.size)
    if (others.length >= WAITING_FILES || bytes > WAITING_BYTES)
      throw new Error('待发送附件过多，请等待上传完成')
  }

  /** The user may sign in again, also in another tab. */
  private suspend(): void {
    this.active = undefined
    this.endPause()
    for (const task of this.tasks.values())
      if (task.state === 'uploading' || task.state === 'sending') task.state = 'queued'
  }

  private resume(): void {
    const userId = this.client.getSessionSnapshot()?.userId
    if (userId && this.owner && userId !== this.owner)
      for (const task of this.tasks.values()) this.remove(task)
    this.owner = userId ?? this.owner
    for (const task of this.tasks.values()) task.attempts = 0
    this.endPause()
    this.run()
  }

  private run(): void {
    this.client.keepBusy(this.work())
  }

  private async work(): Promise<void> {
    while (!this.active) {
      const task = [...this.tasks.values()].find(({ state }) => state === 'queued')
      if (!task) return
      const attempt = (this.active = { task })
      const isDropped = () => this.active !== attempt
      try {
        await this.deliver(task, isDropped)
        if (!isDropped()) this.remove(task)
      } catch (failure) {
        if (!isDropped()) await this.fail(task, failure)
      }
      if (isDropped()) return
      this.active = undefined
    }
  }

  private async fail(task: Task, failure: unknown): Promise<void> {
    const { code } = toOstrelError(failure)
    if (OVER.includes(code)) return this.suspend()
    // The line was bad then, or the service busy: like a text, the file waits for a better moment.
    if (failure instanceof OstrelError && failure.recoverable && ++task.attempts < MAX_ATTEMPTS) {
      task.state = 'queued'
      return this.pause(FIRST_PAUSE_MS * 2 ** (task.attempts - 1))
    }
    Object.assign(task, { state: 'failed', error: { code, serverMessage: describeError(failure) } })
    task.onFailed?.(task)
  }

  /** Without a line it lasts until that is back. */
  private async pause(milliseconds: number): Promise<void> {
    const isConnected = this.client.getConnectionState() === 'connected'
    await new Promise<void>((resolve) => {
      const timer = isConnected ? setTimeout(resolve, milliseconds) : undefined
      this.endPause = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  private async deliver(task: Task, isDropped: () => boolean): Promise<void> {
    const { id, file, kind, conversation, mentions = [] } = task
    const record = { data: file, name: file.name, size: file.size, mimeType: fileMimeType(file) }

    Object.assign(task, { state: 'uploading', progress: undefined })
    task.assertSend?.(kind)
    if (kind !== 'file') task.metadata ??= await probeMediaMetadata(file).catch(() => ({}))
    if (isDropped()) return
    task.uploaded ??= await this.client.request('attachments.upload', { file: record, clientTag: id })
    if (isDropped()) return

    task.state = 'sending'
    const [known] = await this.client.request<ImMessage[]>('messages.getMany', { clientMessageIds: [id] })
    if (isDropped()) return
    if (known?.sdkStatus === 'failed') await this.client.request('messages.retry', { clientMessageId: id })
    if (known) return
    const { contentType, content } = attachmentMessage(kind, task.uploaded, record, task.metadata)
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
}

function nameOf(file: File, { name, targetId }: ImConversation): string {
  return `${file.name}（${name || targetId}）`
}
