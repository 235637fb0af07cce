/*
 * Sends the bytes of cloud files, either straight to a signed-in user or through a ticketed
 * address that a media player can open without a token. Both ways end in one function, which picks
 * the content type, sets the protective headers and cuts out the requested byte range; it is
 * exported for buffers from elsewhere too. Tickets live in a shared map: one handler writes them,
 * and the open route looks them up, then checks user and right anew before it sends.
 */
import { cloudFileKind } from '../../../src/utils/cloud/cloudFiles.ts'
import { signedInUser, tokenOf } from '../../access.ts'
import { Forbidden } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineState } from '../../state.ts'
import { describe, entryFor } from './rights.ts'
import { CLOUD_USER, extensionOf, note, randomKey, versionOf } from './store.ts'

const TICKET_MS = 2 * 60 * 60 * 1000
/**
 * Holds only extensions that differ from their media subtype: "jpg" becomes image/jpeg, while
 * "png" isn't listed and gives image/png as it is.
 */
const SUBTYPES: Record<string, string> = { jpg: 'jpeg', mp3: 'mpeg', m4a: 'mp4' }

/** Players send no token: their address holds a ticket instead. */
const mediaTickets = defineState(
  () => new Map<string, { token: string; fileId: number; versionNo: number; until: number }>(),
  { lasting: true },
)

/** Only types that run nothing are ever named, so an uploaded page or drawing can't act for our origin. */
function harmlessType(name: string): string | undefined {
  const extension = extensionOf({ name })
  const kind = cloudFileKind({ extension })
  if (kind === 'text') return 'text/plain; charset=utf-8'
  if (kind === 'pdf') return 'application/pdf'
  return ['image', 'video', 'audio'].includes(kind)
    ? `${kind}/${SUBTYPES[extension] ?? extension}`
    : undefined
}

export function sendContent({ request, reply }: Call, name: string, data: Buffer, download: boolean) {
  const type = download ? 'application/octet-stream' : harmlessType(name)
  // Only previews can end here, since a download has a type whatever its name.
  if (!type) throw new Forbidden()
  // Ranges count the file's own bytes.
  request.headers['x-no-compression'] = 'true'
  reply.type(type).headers({
    'content-disposition': `${download ? 'attachment' : 'inline'}; filename*=UTF-8''${encodeURIComponent(name).replaceAll("'", '%27')}`,
    'content-security-policy': "sandbox; default-src 'none'",
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
    'accept-ranges': 'bytes',
  })
  // On 2000 bytes, "bytes=500-" gives 500 to 1999, and "bytes=-500" means the last 500, so 1500 to
  // 1999. A header of another form, such as several ranges, doesn't match and gets the whole file.
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? []
  if (!from && !to) return reply.send(data)
  const start = from ? Number(from) : Math.max(0, data.length - Number(to))
  // Without a start, the second number is a length and not a position, so it must not limit the
  // end.
  const end = Math.min(from && to ? Number(to) : Infinity, data.length - 1)
  // Reached by a start past the end, a reversed range, or any range of an empty file, whose last
  // position is -1.
  if (start > end) return reply.code(416).header('content-range', `bytes */${data.length}`).send()
  return reply
    .code(206)
    .header('content-range', `bytes ${start}-${end}/${data.length}`)
    .send(data.subarray(start, end + 1))
}

function content(call: Call) {
  const download = call.query.download === 'true'
  const file = entryFor(call, call.id, download ? 'download' : 'read')
  const { data } = versionOf(file, call.query.version)
  note(call, file, download ? 'download' : 'preview')
  return sendContent(call, file.name, data, download)
}

function mediaAddress(call: Call): { url: string } {
  const file = entryFor(call, call.id, 'read')
  if (!['audio', 'video'].includes(cloudFileKind(describe(file)))) throw new Forbidden()
  const { versionNo } = versionOf(file, call.body.version)
  const key = randomKey()
  // The ticket pins the version, so a player that fetches range after range stays with the same
  // bytes when a newer version is saved.
  call
    .db(mediaTickets)
    .set(key, { token: tokenOf(call.request), fileId: file.id, versionNo, until: Date.now() + TICKET_MS })
  note(call, file, 'preview')
  return { url: `/api/cloud/media/${key}` }
}

function play(call: Call) {
  const { db, params } = call
  const ticket = db(mediaTickets).get(params.key!)
  // The token is resolved at each request, so a ticket serves only while its token still leads to
  // a user.
  const user = ticket && signedInUser(db, ticket.token)
  if (!user || ticket.until < Date.now()) throw new Forbidden()
  const file = entryFor({ db, user }, ticket.fileId, 'read')
  return sendContent(call, file.name, versionOf(file, ticket.versionNo).data, false)
}

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ get, post }) {
    get('/cloud/files/:id/content', content, CLOUD_USER)
    post('/cloud/files/:id/media', mediaAddress, CLOUD_USER)
    get('/cloud/media/:key', play, { open: true })
  },
})
