// External links, and what their anonymous visitors get.
import { randomInt } from 'node:crypto'
import type {
  CloudExternalShare,
  CloudLinkSettings,
  PublicShareLanding,
} from '../../../src/api/cloud/sharing.ts'
import { actor, users, type Actor } from '../../access.ts'
import { Forbidden, NotFound, Refusal } from '../../answers.ts'
import { moment } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { defineState, defineTable, type Database, type Row } from '../../state.ts'
import { sendContent } from './content.ts'
import { isOfficeType, officeAsPdf } from './officeFiles.ts'
import { describe, entryFor } from './rights.ts'
import { showShared } from './shares.ts'
import {
  checkedExpiry,
  CLOUD_USER,
  entries,
  extensionOf,
  note,
  pageByFile,
  randomKey,
  versionOf,
} from './store.ts'

/**
 * Leaves out i, l, o, 0 and 1, which are easily mistaken for each other. Lower case only, because
 * unlock lowers what the visitor types.
 */
const CODE_LETTERS = 'abcdefghjkmnpqrstuvwxyz23456789'
/**
 * Counts the wrong codes for one link, whoever sends them.
 */
const GUESSES_A_MINUTE = 10

interface Link extends Row {
  key: string
  fileId: number
  createBy: number
  /** Empty for a link that anybody may open. */
  code: string
  /**
   * One for each successful unlock. They are emptied when a new code is drawn, so earlier visitors
   * must enter that one.
   */
  tickets: string[]
  expiresAt: string | null
  revoked: boolean
}

const links = defineTable<Link>()
/** When wrong codes were tried, by link. */
const guesses = defineState(() => new Map<number, number[]>(), { lasting: true })

const findLink = (db: Database, key?: string) => db(links).rows.find((link) => link.key === key)

/**
 * Visitors and pages know a link by its key, not by its row id. Of the code, this adds only
 * whether there is one.
 */
function showLink(by: Actor, link: Link): CloudExternalShare {
  return {
    ...showShared(by, link),
    id: link.key,
    protected: Boolean(link.code),
    url: `/cloud-share/${link.key}`,
  }
}

function settle(by: Actor, link: Link, settings: CloudLinkSettings): CloudExternalShare {
  link.expiresAt = checkedExpiry(settings.expiresAt)
  if (!settings.protected) link.code = ''
  // Returns early if no code is wanted, or if there is one and no reset was asked for. Switching
  // protection off clears the code, so switching it on again always draws a new one.
  if (!settings.protected || (link.code && !settings.resetCode)) return showLink(by, link)
  link.code = Array.from({ length: 6 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('')
  link.tickets = []
  // The code is added to the answer only when it was just drawn; later answers merely say that the
  // link is protected.
  return { ...showLink(by, link), code: link.code }
}

function createLink(by: Actor, fileId: number, settings: CloudLinkSettings): CloudExternalShare {
  const file = entryFor(by, fileId, 'manage')
  if (file.kind !== 'FILE') throw new Refusal('只能为文件创建外链', 'Only files can have external links')
  note(by, file, 'external_share_create')
  const link = {
    key: randomKey(),
    fileId,
    createBy: by.user.id,
    code: '',
    tickets: [],
    expiresAt: null,
    revoked: false,
  }
  // The row goes in without a code and settle completes it. Both steps run without a pause, so no
  // other request can meet the link half made.
  return settle(by, by.db(links).insert(link), settings)
}

/**
 * The right to manage the file decides, not who made the link. The action is noted before the
 * caller makes its change.
 */
function managedLink(by: Actor, key: string | undefined, action: string): Link {
  const link = findLink(by.db, key)
  if (!link) throw new NotFound()
  note(by, entryFor(by, link.fileId, 'manage'), action)
  return link
}

const update = (call: Call<CloudLinkSettings>) =>
  settle(call, managedLink(call, call.params.key, 'external_share_update'), call.body)

function revoke(call: Call): void {
  managedLink(call, call.params.key, 'external_share_revoke').revoked = true
}

function list(call: Call) {
  // Lists what the caller made, while changing a link depends on managing its file.
  const mine = call.db(links).rows.filter(({ createBy }) => createBy === call.user.id)
  return pageByFile(mine.map((link) => showLink(call, link)).reverse(), call.query)
}

/** A link works only while its maker has an account and still manages the file. */
function visitedLink({ db, params }: Call): Link {
  const link = findLink(db, params.key)
  const maker = db(users).find(link?.createBy)
  // A visitor has no account to judge by, so status and rights are worked out as the link's maker
  // would see them.
  const shown = link && maker?.status === 1 && showLink({ db, user: maker }, link)
  // An unknown key, a disabled maker, an expired link and a lost right all get the same refusal,
  // so the answer doesn't tell which it was.
  if (!shown || shown.status !== 'active' || !shown.canManage)
    throw new Refusal('链接已过期或无法访问', 'The link expired or access is unavailable', 403)
  return link
}

const isUnlocked = (link: Link, ticket = '') => !link.code || link.tickets.includes(ticket)

function landingOf(db: Database, link: Link, ticket?: string): PublicShareLanding {
  // A locked link tells only that it wants a code, not the file's name or the expiry.
  if (!isUnlocked(link, ticket)) return { protected: true, unlocked: false }
  const file = describe(db(entries).get(link.fileId))
  // No user stands behind the visit, so the permissions are fixed: reading and downloading,
  // nothing else.
  return {
    file: { ...file, permissions: { read: true, download: true } },
    protected: Boolean(link.code),
    unlocked: true,
    canPreview: isOfficeType(file.extension),
    download: true,
    expiresAt: link.expiresAt,
  }
}

function unlock(call: Call): PublicShareLanding {
  const { db, body } = call
  const link = visitedLink(call)
  // A sliding window: only wrong codes of the last 60 seconds count, and older ones are forgotten
  // at the next wrong try.
  const recent = (db(guesses).get(link.id) ?? []).filter((time) => time > Date.now() - 60_000)
  // Checked before the code, so after ten wrong tries within a minute even the right code is
  // refused until the oldest is more than 60 seconds past.
  if (recent.length >= GUESSES_A_MINUTE)
    throw new Refusal('尝试次数过多，请稍后再试', 'Too many attempts. Try again later.')
  if (link.code && String(body.code).toLowerCase() !== link.code) {
    db(guesses).set(link.id, [...recent, Date.now()])
    throw new Refusal('提取码不正确', 'The access code is wrong')
  }
  const ticket = randomKey()
  link.tickets.push(ticket)
  return { ...landingOf(db, link, ticket), ticket }
}

async function content(call: Call) {
  const link = visitedLink(call)
  // The content has an address of its own, so the ticket is checked here again and not just on the
  // landing page.
  if (!isUnlocked(link, call.query.ticket)) throw new Forbidden()
  const file = call.db(entries).get(link.fileId)
  const { data } = versionOf(file)
  const [type, download] = [extensionOf(file), call.query.download === 'true']
  // A preview of an office file is a PDF made from its text; a download gives the stored bytes.
  if (download || !isOfficeType(type)) return sendContent(call, file.name, data, download)
  // The added ending decides the type that is sent: "plan.docx" becomes "plan.docx.pdf" and goes
  // out as a PDF.
  return sendContent(call, `${file.name}.pdf`, await officeAsPdf(type, data), false)
}

function demoLink(db: Database): string {
  const file = db(entries).rows.find(({ name }) => name === '温控器产品介绍.pptx')!
  // Acts as the file's owner, since createLink asks for the right to manage.
  return createLink(actor(db, file.ownerId), file.id, { protected: false, expiresAt: moment(30, '18:00:00') })
    .url
}

export default defineModule({
  name: 'cloud',
  tenants: true,
  addresses: { 'cloud/PublicShare': demoLink },

  routes({ db, get, post, put, del }) {
    get('/cloud/external-shares', list, CLOUD_USER)
    post(
      '/cloud/files/:id/external-shares',
      (call: Call<CloudLinkSettings>) => createLink(call, call.id, call.body),
      CLOUD_USER,
    )
    put('/cloud/external-shares/:key', update, CLOUD_USER)
    del('/cloud/external-shares/:key', revoke, CLOUD_USER)

    // These routes have no signed-in user, so each handler must go through visitedLink before it
    // answers.
    const anybody = { open: true }
    get('/public/cloud/shares/:key', (call) => landingOf(db, visitedLink(call), call.query.ticket), anybody)
    post('/public/cloud/shares/:key/unlock', unlock, anybody)
    get('/public/cloud/shares/:key/content', content, anybody)
  },
})
