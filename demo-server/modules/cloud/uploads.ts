/*
 * Takes files in chunks and turns them into a new drive file or a new version of an existing one.
 * `start` checks the request and puts an Upload under a random key, `receive` fills its slots in
 * whatever order the chunks arrive, and `complete` joins them and stores the result. The uploads
 * live in shared state between these requests, and uploadOf ties each one to the user who began
 * it.
 */
import type { CloudUploadRequest, CloudUploadSession } from '../../../src/api/cloud/upload.ts'
import { CLOUD_UPLOAD_MAX_BYTES } from '../../../src/utils/cloud/cloudFiles.ts'
import type { Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineState } from '../../state.ts'
import { entryFor, folderFor, showEntry } from './rights.ts'
import { addEntry, addVersion, assertRoom, checkedName, CLOUD_USER, randomKey, type Entry } from './store.ts'

export const CHUNK_BYTES = 2 * 1024 * 1024

interface Upload extends CloudUploadRequest {
  userId: number
  /**
   * One slot per chunk, undefined until that chunk has arrived.
   */
  parts: (Buffer | undefined)[]
  /** Once completed; whoever missed that answer gets it again. */
  storedId?: number
}

export const uploads = defineState(() => new Map<string, Upload>(), { lasting: true })

/** The file that gets a new version, or the folder that gets a new file. */
function targetOf(by: Actor, { fileId, parentId, expectedVersion }: CloudUploadRequest): Entry {
  if (!fileId) return folderFor(by, parentId)
  const file = entryFor(by, fileId, 'update')
  if (file.kind !== 'FILE') throw new Forbidden()
  // Guards against overwriting unseen work: a client that saw 3 versions is refused once a fourth
  // has been stored.
  if (file.versions.length !== expectedVersion)
    throw new Refusal(
      '文件已有更新的版本，请刷新后重试',
      'The file has a newer version. Refresh and try again.',
    )
  return file
}

function uploadOf({ db, user, params }: Call): Upload {
  const upload = db(uploads).get(params.key!)
  // An unknown key and somebody else's upload get the same answer, so the reply doesn't reveal
  // that the key exists.
  if (upload?.userId !== user.id) throw new Refusal('上传任务不存在或已结束', 'The upload has ended')
  return upload
}

function start(call: Call<CloudUploadRequest>): CloudUploadSession {
  const { db, user, body } = call
  const { totalBytes } = body
  if (!Number.isInteger(totalBytes) || totalBytes < 0 || totalBytes > CLOUD_UPLOAD_MAX_BYTES)
    throw new Refusal('文件不能超过 500 MiB', 'A file may have at most 500 MiB')
  // Nothing is reserved here. Other uploads may use up the room meanwhile, which is why addVersion
  // checks it again on completion.
  assertRoom(db, targetOf(call, body).spaceId, totalBytes)
  const [id, chunks] = [randomKey(), Math.ceil(totalBytes / CHUNK_BYTES)]
  // Array.from creates real slots holding undefined. `new Array(chunks)` would leave holes, and
  // `index in parts` would fail for them in `receive`.
  const parts = Array.from({ length: chunks }, () => undefined)
  // The fields after `...body` override what the client sent, so it can't supply a userId or
  // storedId of its own.
  db(uploads).set(id, { ...body, name: checkedName(body.name), userId: user.id, parts, storedId: undefined })
  return { id, chunkBytes: CHUNK_BYTES, chunks, received: [] }
}

async function receive(call: Call): Promise<void> {
  // The body is awaited before the upload is looked up, so nothing can complete or cancel the
  // upload between the checks and the write.
  const data = (await call.upload()).files[0]?.data
  const { parts, totalBytes } = uploadOf(call)
  const index = Number(call.params.index)
  // Every chunk but the last must be full. For 5 MiB there are 3 chunks, and index 2 must hold 5 -
  // 4 = 1 MiB. NaN, negative or fractional numbers aren't keys of `parts`. Sending a chunk again
  // replaces it.
  if (!(index in parts) || data?.length !== Math.min(CHUNK_BYTES, totalBytes - index * CHUNK_BYTES))
    throw new Refusal('分片序号或大小不正确', 'The chunk has the wrong number or size')
  parts[index] = data
}

function complete(call: Call) {
  const upload = uploadOf(call)
  if (upload.storedId) return showEntry(call, entryFor(call, upload.storedId, 'read'))
  if (upload.parts.includes(undefined)) throw new Refusal('文件尚未上传完整', 'Some chunks are missing')
  const data = Buffer.concat(upload.parts as Buffer[])
  // The target is resolved a second time because rights or versions may have changed while the
  // chunks came in.
  const target = targetOf(call, upload)
  const file = upload.fileId ? target : addEntry(call, target, upload.name, data)
  if (upload.fileId) addVersion(call, file, data, 'version_create')
  // Lets go of the chunks but keeps the upload itself, so that a repeated request finds storedId.
  // With no slots left, late chunks are refused.
  Object.assign(upload, { parts: [], storedId: file.id })
  return showEntry(call, file)
}

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ db, post, put, del }) {
    post('/cloud/uploads', start, CLOUD_USER)
    put('/cloud/uploads/:key/chunks/:index', receive, CLOUD_USER)
    post('/cloud/uploads/:key/complete', complete, CLOUD_USER)
    del('/cloud/uploads/:key', (call) => uploadOf(call) && db(uploads).delete(call.params.key!), CLOUD_USER)
  },
})
