// Technical documents: one row per version; the versions of a document share its number.
import type { TechnicalDoc, TechnicalDocPayload, TechnicalDocVersion } from '../../../src/api/mes/plm.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { files } from '../../files.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { materialByCode } from '../scm/pricing.ts'
import { attachments } from '../system/attachments.ts'
import { materials } from '../wms/catalogue.ts'
import { ecns } from './ecns.ts'
import { engineeringGroup } from './menuGroups.ts'

/**
 * Material code and name, change number and file count are left out because show looks them up on
 * every read, so a renamed material appears under its new name on old versions too.
 */
type StoredDoc = Omit<TechnicalDoc, 'materialCode' | 'materialName' | 'ecnNo' | 'fileCount'>

const docs = defineTable<StoredDoc>()

/**
 * Spread after the checked terms in create and revise, so a new row starts as a draft without a
 * release stamp.
 */
const UNRELEASED = { status: 'DRAFT', releaseTime: null, releaseByName: null } as const

/**
 * Joins the looked-up fields onto a row. A document without a material or a change number still
 * shows, since optional chaining turns a lookup that finds nothing into undefined or null.
 */
function show(db: Database, doc: StoredDoc): TechnicalDoc {
  const material = db(materials).find(doc.materialId)
  // Attachments keep the owner's id as text, so the numeric id is converted; a strict comparison
  // with the number would match nothing and the file count would be 0.
  const own = db(attachments).rows.filter(
    ({ bizType, bizId }) => bizType === 'mes_doc' && bizId === String(doc.id),
  )
  const ecnNo = db(ecns).find(doc.ecnId)?.ecnNo ?? null
  return { ...doc, materialCode: material?.code, materialName: material?.name, ecnNo, fileCount: own.length }
}

/**
 * Reverses the table's row order, which puts the version inserted last at the front. revise relies
 * on this when it takes element 0 as the newest.
 */
const versionsOf = (db: Database, { docNo }: StoredDoc) =>
  db(docs)
    .rows.filter((doc) => doc.docNo === docNo)
    .toReversed()

/**
 * Checks the input and answers a fresh object with just the editable fields, so a status, docNo or
 * prevId sent along in a request never reaches the row. `others` holds the versions that the new
 * one must differ from; a brand-new document has none.
 */
function termsOf(
  { name, docType, version, materialId, ecnId, description }: TechnicalDocPayload,
  others: StoredDoc[] = [],
) {
  if (!name?.trim() || !docType || !version?.trim())
    throw new Refusal('请填写名称、类型和版本', 'Enter the name, the type and the version')
  // Compared after trimming, and stored trimmed as well: " B " clashes with an existing "B". Upper
  // and lower case count as different.
  if (others.some((doc) => doc.version === version.trim()))
    throw new Refusal('该版本已存在', 'This version already exists')
  return { name, docType, version: version.trim(), materialId, ecnId, description: description || null }
}

const create = (db: Database, input: TechnicalDocPayload) =>
  db(docs).insert({ ...termsOf(input), ...UNRELEASED, docNo: nextNo(db, 'mes_doc'), prevId: null })

/**
 * Hands the row back so that it can wrap an argument, as in release, or serve directly as the
 * resource's `removing` check.
 */
function expectDraft(doc: StoredDoc): StoredDoc {
  if (doc.status !== 'DRAFT') throw new Refusal('只有草稿可以执行此操作', 'Only a draft allows this')
  return doc
}

/**
 * Publishes a draft and retires the version it came from. Until then the earlier version stays
 * RELEASED, so the shop floor keeps a valid document while the next one is being drafted.
 */
function release({ db, user }: Actor, doc: StoredDoc): void {
  Object.assign(expectDraft(doc), { status: 'RELEASED', releaseTime: now(), releaseByName: user.nickname })
  // The earlier row still exists: it was released when it was revised, and removal through the
  // resource accepts drafts alone.
  if (doc.prevId) db(docs).get(doc.prevId).status = 'OBSOLETE'
}

type Revision = Pick<TechnicalDocPayload, 'version' | 'description'>

/**
 * Starts the next version under the same number. Because the row must itself be the newest, a
 * second revision is refused while a draft is waiting: with A released and B in draft, versions[0]
 * is B and revising A fails.
 */
function revise(db: Database, doc: StoredDoc, { version, description }: Revision): StoredDoc {
  const versions = versionsOf(db, doc)
  if (doc.status !== 'RELEASED' || versions[0] !== doc) {
    throw new Refusal('只有最新的已发布版本可以升版', 'Only the newest released version can be revised')
  }
  // Name, type and material carry over from the old version, while the change number is cleared.
  // The new version is checked against the whole family, obsolete ones included, so going from B
  // back to "A" is refused.
  const terms = termsOf({ ...doc, version, description, ecnId: null }, versions)
  return db(docs).insert({ ...terms, ...UNRELEASED, docNo: doc.docNo, prevId: doc.id })
}

/**
 * Builds a small text file from the row and links it as its attachment. The size is the length of
 * the buffer, thus bytes and not characters, which differ for Chinese text.
 */
function attachText({ db, user }: Actor, { id, name, version, description }: StoredDoc): void {
  const data = Buffer.from(`${name}（${version} 版）\n\n${description}\n`)
  const fileName = `${name}-${version}.txt`
  const fileId = db(files).insert({ name: fileName, type: 'text/plain', data }).id
  const made = { createByName: user.nickname, createTime: now() }
  db(attachments).insert({
    bizType: 'mes_doc',
    bizId: String(id),
    fileId,
    fileName,
    fileSize: data.length,
    ...made,
  })
}

/**
 * A null code makes a document that belongs to no material. The optional fifth entry is the
 * description of a version B, so that one document shows a revision.
 */
const SEEDS: [name: string, docType: string, code: string | null, description: string, revised?: string][] = [
  ['静电防护规范', 'PROCESS', null, '接触主板前佩戴防静电手环，每班点检一次。'],
  [
    '温控器整机装配指导书',
    'SOP',
    'THA-100',
    '主板对准定位柱装入壳体，四颗螺丝对角拧紧。',
    '螺丝扭力改为 0.35 N·m。',
  ],
  ['温控器主板回流焊规格', 'SPEC', 'PCBA-THA-100', '峰值温度 245±5℃，液相线以上 45 至 75 秒。'],
  ['比例执行器成品检验标准', 'INSPECTION', 'VAC-050', '1.6 MPa 保压 60 秒无渗漏，行程误差不超过 2%。'],
]

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      engineeringGroup({
        id: 6003,
        name: ['技术文件', 'Technical Documents'],
        path: 'doc',
        component: 'mes/doc/index',
        icon: 'FileTextOutlined',
        perms: 'mes:doc:list',
        roles: ['planner', 'quality'],
        readers: ['workshop'],
        buttons: {
          'mes:doc:add': ['新增与升版', 'Add and revise'],
          'mes:doc:edit': ['修改文件', 'Edit documents'],
          'mes:doc:remove': ['删除文件', 'Delete documents'],
          'mes:doc:release': ['发布文件', 'Release documents'],
        },
      }),
    ],
  },
  codeRules: { mes_doc: codeRule(['技术文件', 'Technical document'], 'DOC') },

  records: { mes_doc: ['/mes/doc', 'mes:doc:edit'] },
  history({ db, on, after }) {
    SEEDS.forEach(([name, docType, code, description, revised], index) => {
      // The offsets run from -150 for the first seed in steps of 30 to -60 for the fourth.
      on(index * 30 - 150, 'plan', 'planner', (by) => {
        const materialId = code ? materialByCode(db, code).id : null
        const publish = (doc: StoredDoc) => {
          attachText(by, doc)
          release(by, doc)
        }
        // `first` is kept for the later revision, because revise compares row objects by identity
        // and a copy would be refused.
        const first = create(db, { name, docType, version: 'A', materialId, ecnId: null, description })
        publish(first)
        if (revised)
          after(80, 'plan', 'planner', () =>
            publish(revise(db, first, { version: 'B', description: revised })),
          )
      })
    })
  },

  routes({ db, get, post, put, resource }) {
    const docOf = (id: number) => db(docs).get(id)
    const [reading, adding] = [{ perm: 'mes:doc:list' }, { perm: 'mes:doc:add' }]
    resource('/mes/doc', docs, {
      only: ['list', 'get', 'remove'],
      perms: 'mes:doc',
      search: ['docNo', 'name', 'materialCode', 'materialName'],
      show: (doc: StoredDoc) => show(db, doc),
      removing: expectDraft,
    })
    // Takes material ids as a comma-separated list, such as "3,8". Without the parameter the
    // condition is undefined for each row and the answer is an empty list.
    get<TechnicalDoc[]>(
      '/mes/doc/released',
      ({ query }) =>
        db(docs)
          .rows.filter(
            ({ status, materialId }) =>
              status === 'RELEASED' && query.materialIds?.split(',').includes(String(materialId)),
          )
          .map((doc) => show(db, doc)),
      reading,
    )
    get<TechnicalDocVersion[]>('/mes/doc/:id/versions', ({ id }) => versionsOf(db, docOf(id)), reading)
    post<number, TechnicalDocPayload>('/mes/doc', ({ body }) => create(db, body).id, adding)
    put<void, TechnicalDocPayload>(
      '/mes/doc/:id',
      ({ id, body }) => {
        // The row itself is taken out of the versions to compare with; otherwise saving a draft
        // with its version unchanged would be refused as a duplicate. termsOf runs before the
        // assignment, so refused input leaves the draft as it was.
        const doc = expectDraft(docOf(id))
        Object.assign(
          doc,
          termsOf(
            body,
            versionsOf(db, doc).filter((other) => other !== doc),
          ),
        )
      },
      { perm: 'mes:doc:edit' },
    )
    post('/mes/doc/:id/release', (call) => release(call, docOf(call.id)), { perm: 'mes:doc:release' })
    post<number, Revision>('/mes/doc/:id/revise', ({ id, body }) => revise(db, docOf(id), body).id, adding)
  },
})
