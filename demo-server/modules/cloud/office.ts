// Editing sessions, and the document server that hands out `editor.js` and receives what is typed in it.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CloudOfficeSession, CloudOfficeStatus } from '../../../src/api/cloud/office.ts'
import { canEditOnline } from '../../../src/utils/cloud/cloudFiles.ts'
import type { Actor } from '../../access.ts'
import { FileAnswer, Forbidden, NotFound, Refusal, type Text } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { atomically, defineState } from '../../state.ts'
import { sendContent } from './content.ts'
import { readOffice, writeOffice, type OfficeText, type OfficeType } from './officeFiles.ts'
import { describe, entryFor, may } from './rights.ts'
import {
  addEntry,
  addVersion,
  CLOUD_USER,
  entries,
  extensionOf,
  homeOf,
  note,
  randomKey,
  versionOf,
} from './store.ts'

const DOCUMENT_SERVER = '/cloud/document-server'
/**
 * Eight hours without a request from the session's user.
 */
const IDLE_MS = 8 * 60 * 60 * 1000

interface Session {
  userId: number
  fileId: number
  name: string
  /** What the editor proves itself with; only a session that may edit has one. */
  editorKey?: string
  /**
   * The outcome of the last check. sessionOf works it out anew for each request of the user,
   * because rights and versions can change in between.
   */
  state: 'OPEN' | 'SAVED' | 'FAILED' | 'CONFLICT' | 'REVOKED' | 'EXPIRED' | 'CLOSED'
  /**
   * How many versions the file had when the session opened or last saved. Another count means that
   * somebody else has added one.
   */
  savedVersion: number
  /**
   * Goes up with each text received, so a status can show that newer text has arrived.
   */
  receiptNo: number
  /** Received from the editor and not yet a version. */
  unsaved?: Buffer
  /**
   * The last save that was asked for, while ackId is the last that succeeded. They are equal once
   * that save is done.
   */
  requestId?: string
  ackId?: string
  failure?: Text
  usedAt: number
}

const sessions = defineState(() => new Map<string, Session>(), { lasting: true })

function open(call: Call): CloudOfficeSession {
  const { db, user, body, say } = call
  const file = entryFor(call, call.id, 'read')
  const type = extensionOf(file)
  // Comes before the session is stored, so a file that the editor can't read is refused without
  // leaving a session behind.
  const text = readOffice(type, versionOf(file, body.version).data)
  // Asking for a particular version always means viewing, even with the right to update.
  const editing =
    body.mode === 'edit' && !body.version && may(call, file, 'update') && canEditOnline(describe(file))
  // The session id is for the user's page, and the editor key for the editor, which sends no
  // token. Without a key there is no save address, and the editor is read-only.
  const [sessionId, editorKey] = [randomKey(), editing ? randomKey() : undefined]
  db(sessions).set(sessionId, {
    editorKey,
    userId: user.id,
    fileId: file.id,
    name: file.name,
    state: 'OPEN',
    savedVersion: file.versions.length,
    receiptNo: 0,
    usedAt: Date.now(),
  })
  note(call, file, 'preview')
  return {
    sessionId,
    editing,
    documentServerUrl: `/api${DOCUMENT_SERVER}`,
    config: {
      document: { title: file.name },
      type,
      text,
      saveUrl: editorKey && `/api${DOCUMENT_SERVER}/content/${editorKey}`,
      labels: {
        hint: say(
          '演示编辑器只保存文字；原有格式保留在历史版本中。',
          'The demo editor saves text only; earlier formatting stays in the version history.',
        ),
        content: say('文档内容', 'Document content'),
        slide: say('幻灯片', 'Slide'),
        add: type === 'xlsx' ? say('添加行', 'Add row') : say('添加幻灯片', 'Add slide'),
        ended: say('编辑会话已结束，请复制未保存的内容', 'The session has ended. Copy what is not saved.'),
      },
    },
  }
}

/**
 * The order matters: ended sessions stay ended, then idleness, then lost rights, then a conflict.
 * Sessions without an editor key skip the last two, as they can't save.
 */
function stateOf(by: Actor, session: Session): Session['state'] {
  const file = by.db(entries).find(session.fileId)
  if (session.state === 'CLOSED' || session.state === 'EXPIRED') return session.state
  // A session that holds unsaved text doesn't expire, so the text can still be recovered.
  if (Date.now() - session.usedAt > IDLE_MS && !session.unsaved) return 'EXPIRED'
  if (!session.editorKey) return session.state
  if (!file || !may(by, file, 'update')) return 'REVOKED'
  // Opened at 3 versions, with text received and a fourth version added by somebody else: 4
  // differs from 3, and saving would cover up their work.
  if (session.unsaved && file.versions.length !== session.savedVersion) return 'CONFLICT'
  // The result is stored in the session, so without this a right that was taken and given back
  // would leave it revoked for good.
  return session.state === 'REVOKED' ? 'OPEN' : session.state
}

function sessionOf(call: Call): Session {
  const session = call.db(sessions).get(call.params.key!)
  // An unknown key and somebody else's session get the same answer.
  if (session?.userId !== call.user.id) throw new NotFound()
  // The state is worked out before usedAt is overwritten, so idleness is measured from the
  // previous request. Merely asking for the status keeps a session alive.
  return Object.assign(session, { state: stateOf(call, session), usedAt: Date.now() })
}

function statusOf({ say }: Call, session: Session): CloudOfficeStatus {
  const { state, savedVersion, receiptNo, requestId, ackId, unsaved, failure } = session
  const errorMessage = state === 'FAILED' && failure ? say(...failure) : ''
  return { state, savedVersion, receiptNo, requestId, ackId, errorMessage, hasRecovery: Boolean(unsaved) }
}

function save(call: Call): CloudOfficeStatus {
  const session = sessionOf(call)
  const requestId = call.body.requestId as string | undefined
  if (!session.editorKey) throw new Forbidden()
  // In the other states nothing is stored; the status tells why, and the unsaved text stays for
  // recovery.
  if (!['OPEN', 'SAVED', 'FAILED'].includes(session.state)) return statusOf(call, session)
  session.requestId = requestId
  try {
    const { unsaved } = session
    // With nothing unsaved the request is still acknowledged, but no version is made.
    if (unsaved) {
      atomically(call.db, () =>
        addVersion(call, call.db(entries).get(session.fileId), unsaved, 'office_save'),
      )
      // Keeps step with the version just added; otherwise the session would take its own save for
      // a conflict.
      session.savedVersion++
    }
    Object.assign(session, { state: 'SAVED', ackId: requestId, unsaved: undefined })
  } catch (error) {
    // A refusal becomes the session's state, with its text kept for the status. The unsaved
    // content stays, and a failed session may try again. Other errors are passed on.
    if (!(error instanceof Refusal)) throw error
    Object.assign(session, { state: 'FAILED', failure: error.text })
  }
  return statusOf(call, session)
}

function receive({ db, params, body }: Call<{ text: OfficeText }>): void {
  const session = [...db(sessions).values()].find(({ editorKey }) => editorKey === params.key)
  // The editor takes the 403 as the end of its session. Text for a revoked or conflicting session
  // is still accepted, since recovery can hand it out.
  if (!session || ['CLOSED', 'EXPIRED'].includes(session.state)) throw new Forbidden()
  // Each text is complete and replaces the one before. The type comes from the name kept in the
  // session, so the file itself isn't needed.
  session.unsaved = writeOffice(extensionOf(session) as OfficeType, body.text)
  session.receiptNo++
}

function recoveryOf({ unsaved }: Session): Buffer {
  if (!unsaved) throw new Refusal('没有可恢复的内容', 'There is nothing to recover')
  return unsaved
}

function downloadRecovery(call: Call) {
  const session = sessionOf(call)
  return sendContent(call, session.name, recoveryOf(session), true)
}

function resolveRecovery(call: Call): void {
  const session = sessionOf(call)
  // The copy goes to the user's own home, so this works without any right to the original. Other
  // actions discard the text.
  if (call.body.action === 'saveCopy')
    addEntry(call, homeOf(call.db, call.user), session.name, recoveryOf(session))
  // Comes last, so if making the copy fails, the session stays as it was and keeps its text.
  Object.assign(session, { state: 'CLOSED', unsaved: undefined })
}

/**
 * Reads the script at each request, so a change to it shows without a restart.
 */
const editorScript = async () =>
  new FileAnswer(await readFile(join(import.meta.dirname, 'editor.js')), 'text/javascript; charset=utf-8')

export default defineModule({
  name: 'cloud',
  tenants: true,

  routes({ get, post, put }) {
    post('/cloud/files/:id/office', open, CLOUD_USER)
    get('/cloud/office/:key', (call) => statusOf(call, sessionOf(call)), CLOUD_USER)
    post('/cloud/office/:key/save', save, CLOUD_USER)
    get('/cloud/office/:key/recovery', downloadRecovery, CLOUD_USER)
    post('/cloud/office/:key/recovery/resolve', resolveRecovery, CLOUD_USER)

    get(`${DOCUMENT_SERVER}/web-apps/apps/api/documents/api.js`, editorScript, { open: true })
    // Open because the key in the address stands for the sign-in.
    put(`${DOCUMENT_SERVER}/content/:key`, receive, { open: true, longestText: Infinity })
  },
})
