import { computed, onScopeDispose, ref, shallowReactive, shallowRef } from 'vue'
import { isRefusal } from '@/api/client'
import type { CloudEntry, CloudPlace } from '@/api/cloud/drive'
import {
  completeCloudUpload,
  createCloudUpload,
  uploadCloudChunk,
  type CloudUploadSession,
} from '@/api/cloud/upload'
import { useDirtyGuard, useOngoing } from '@/composables/useDirtyGuard'
import { message } from '@/ui'
import { CLOUD_UPLOAD_MAX_BYTES, failureText, isValidCloudName } from '@/utils/cloud/cloudFiles'
import { translate } from '@/utils/i18n'
import { latest } from '@/utils/stored'
import { abandonUpload, chunkOf, newVersionOf } from './transfer'

export interface UploadTarget extends CloudPlace {
  /** The file that gets a new version. */
  overwrite?: CloudEntry
}

export interface CloudUploadTask {
  key: number
  file: File
  target: UploadTarget
  state: 'queued' | 'uploading' | 'done' | 'failed' | 'cancelled'
  error: string
  completedBytes: number
  received: Set<number>
  upload?: CloudUploadSession
  /** The version that the new one follows. */
  version?: number
  controller?: AbortController
}

export const isFinished = ({ state }: CloudUploadTask) => state === 'done' || state === 'cancelled'

/** Sends one chunk of one file at a time. A failed file keeps its session, and a retry sends what is missing. */
export function useUploadQueue(onCreated: (entry: CloudEntry) => void) {
  const tasks = shallowRef<CloudUploadTask[]>([])
  const active = computed(() => tasks.value.some(({ state }) => state === 'queued' || state === 'uploading'))
  let lastKey = 0
  let running = false

  useDirtyGuard(active, ref(false), cancelAll)
  // An ended session fails them all, and they are to be there once their user has signed in again.
  useOngoing(() => !tasks.value.every(isFinished))
  onScopeDispose(cancelAll)

  function add(files: File[], target: UploadTarget): void {
    const added = files.filter(isAcceptable).map((file) =>
      shallowReactive<CloudUploadTask>({
        key: ++lastKey,
        file,
        target,
        state: 'queued',
        error: '',
        completedBytes: 0,
        received: new Set(),
      }),
    )
    tasks.value = [...tasks.value, ...added]
    void run()
  }

  function retry(failed = tasks.value): void {
    for (const task of failed) {
      if (task.state !== 'failed') continue
      // Whoever has seen a newer version in the list means to follow it.
      const { overwrite } = task.target
      const now = overwrite && latest(overwrite)
      if (now && now.versionNo !== task.version) {
        forgetUpload(task)
        task.target = { ...task.target, overwrite: now }
      }
      Object.assign(task, { state: 'queued', error: '' })
    }
    void run()
  }

  function cancel(task: CloudUploadTask): void {
    if (isFinished(task)) return
    Object.assign(task, { state: 'cancelled', error: '' })
    task.controller?.abort()
    if (task.upload) abandonUpload(task.upload)
  }

  function cancelAll(): void {
    tasks.value.forEach(cancel)
  }

  function clearFinished(): void {
    tasks.value = tasks.value.filter((task) => !isFinished(task))
  }

  async function run(): Promise<void> {
    if (running) return
    running = true
    const next = () => tasks.value.find(({ state }) => state === 'queued')
    for (let task = next(); task; task = next()) await process(task)
    running = false
  }

  async function process(task: CloudUploadTask): Promise<void> {
    const { signal } = (task.controller = new AbortController())
    task.state = 'uploading'
    try {
      const upload = task.upload ?? (await start(task))
      if (signal.aborted) return abandonUpload(upload)
      await sendMissing(task, upload, signal)
      if (signal.aborted) return
      const entry = await completeCloudUpload(upload.id)
      // A cancellation that came too late has stopped nothing: the file is there.
      task.state = 'done'
      onCreated(entry)
    } catch (error) {
      if (signal.aborted) return
      // Such as one that has ended on the server: a retry needs a new one.
      if (isRefusal(error)) forgetUpload(task)
      Object.assign(task, { state: 'failed', error: failureText(error) || translate('cloud.uploadError') })
    } finally {
      task.controller = undefined
    }
  }

  return { tasks, active, add, retry, cancel, clearFinished }
}

function isAcceptable({ name, size }: File): boolean {
  if (size > CLOUD_UPLOAD_MAX_BYTES) message.warning(translate('cloud.uploadTooLarge', { name }))
  else if (!isValidCloudName(name)) message.warning(translate('cloud.uploadBadName', { name }))
  else return true
  return false
}

/** What the server has refused once, or was sent to follow an older version, is refused for ever. */
function forgetUpload(task: CloudUploadTask): void {
  if (task.upload) abandonUpload(task.upload)
  Object.assign(task, { upload: undefined, completedBytes: 0 })
}

async function start(task: CloudUploadTask): Promise<CloudUploadSession> {
  const { name, size } = task.file
  const { overwrite, ...place } = task.target
  task.version = overwrite?.versionNo
  task.upload = await createCloudUpload(
    overwrite ? newVersionOf(overwrite, size) : { ...place, name, totalBytes: size },
  )
  task.received = new Set(task.upload.received)
  return task.upload
}

async function sendMissing(task: CloudUploadTask, upload: CloudUploadSession, signal: AbortSignal) {
  const { file, received } = task
  const bytesOf = (index: number) =>
    Math.max(0, Math.min(upload.chunkBytes, file.size - index * upload.chunkBytes))
  for (let index = 0; index < upload.chunks && !signal.aborted; index++) {
    if (!received.has(index)) await uploadCloudChunk(upload.id, index, chunkOf(file, upload, index), signal)
    received.add(index)
    task.completedBytes = [...received].reduce((sum, each) => sum + bytesOf(each), 0)
  }
}
