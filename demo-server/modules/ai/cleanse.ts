// Finds what fixed rules can: records that are written alike, stray blanks and wide characters, empty fields.
import type {
  CleanseOutcome,
  CleanseSource,
  CleanseSuggestion,
  CleanseTask,
  CleanseTaskDetail,
} from '../../../src/api/ai/cleanse.ts'
import type { PageResult } from '../../../src/api/client.ts'
import type { CleanseField } from '../../../src/enums.ts'
import { NotFound, Refusal, type Text } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { defineTable, type Database } from '../../state.ts'
import { customers, suppliers } from '../scm/partners.ts'
import { blankMaterial, materials } from '../wms/catalogue.ts'
import { expectFeature, spend } from './config.ts'

/**
 * The shape shared by materials, customers and suppliers. Its optional keys are the lower-cased
 * names of CleanseField, so propertyOf can turn a field into the key of a record.
 */
type Master = {
  id: number
  code: string
  name: string
  status: number
  variantText?: string | null
} & Partial<Record<Lowercase<CleanseField>, string | null>>

/**
 * perm is only the stem of a permission: mayRead appends ":list" to it, and applying a suggestion
 * needs it with ":edit".
 */
interface Source {
  label: Text
  perm: string
  fields: CleanseField[]
  rows: (db: Database) => Master[]
}

const PARTNER_FIELDS: CleanseField[] = ['NAME', 'CONTACT', 'ADDRESS']
/**
 * The keys are stored in tasks as sourceKey and arrive in requests, so look them up through
 * mayRead first. handle writes into the records that rows returns, so a source that returned
 * copies would lose applied changes.
 */
const SOURCES: Record<string, Source> = {
  'wms.material': {
    label: ['物料', 'Materials'],
    perm: 'wms:material',
    fields: ['NAME', 'SPEC', 'CATEGORY', 'UNIT'],
    rows: (db) => db(materials).rows,
  },
  'scm.customer': {
    label: ['客户', 'Customers'],
    perm: 'scm:customer',
    fields: PARTNER_FIELDS,
    rows: (db) => db(customers).rows,
  },
  'scm.supplier': {
    label: ['供应商', 'Suppliers'],
    perm: 'scm:supplier',
    fields: PARTNER_FIELDS,
    rows: (db) => db(suppliers).rows,
  },
}

/** By the real clock: the work is done at once, and shown over this time. */
const DURATION = 3000

/**
 * What examine can tell before there is a task. The task's id and the status PENDING are added
 * when the finding is stored.
 */
type Finding = Omit<CleanseSuggestion, 'id' | 'status'> & { recordId: number }
type StoredTask = Pick<
  CleanseTask,
  'id' | 'sourceKey' | 'keyword' | 'createTime' | 'createByName' | 'recordCount' | 'tokens'
> & {
  /**
   * Milliseconds of the real clock, unlike createTime, because showTask derives the progress from
   * it.
   */
  startedAt: number
  cancelled?: boolean
}

/**
 * A task stores neither status nor progress; showTask works them out whenever it is asked.
 */
const tasks = defineTable<StoredTask>()
const suggestions = defineTable<CleanseSuggestion & Finding & { taskId: number }>()

const propertyOf = (field: CleanseField) => field.toLowerCase() as Lowercase<CleanseField>
const tidy = (text: string) =>
  text
    .replace(/[Ａ-Ｚａ-ｚ０-９]/g, (wide) => wide.normalize('NFKC'))
    .replace(/\s+/g, ' ')
    .trim()
/**
 * The bars keep the parts apart: name "AB" with spec "C" gives "ab|c|", but "A" with "BC" gives
 * "a|bc|". Variants of one material differ in the last part. A record without spec and variant is
 * compared by its name alone.
 */
const essenceOf = ({ name, spec, variantText }: Master) =>
  tidy(`${name}|${spec ?? ''}|${variantText ?? ''}`)
    .replaceAll(' ', '')
    .toLowerCase()

function examine(records: Master[], fields: CleanseField[], say: Call['say']): Finding[] {
  const about = ({ id, name, code }: Master) => ({ recordId: id, recordName: name, recordCode: code })
  // A Set keeps the order of first appearance and filter that of the records, so the first record
  // of a group is the one to keep.
  const groups = [...new Set(records.map(essenceOf))]
    .map((essence) => records.filter((record) => essenceOf(record) === essence))
    .filter((group) => group.length > 1)
  // Three records alike, A, B and C, give two findings, for B and for C. Both name A as the one to
  // keep and share a groupNo, which counts from 1.
  const duplicates = groups.flatMap(([kept, ...others], at) =>
    others.map((record): Finding => ({
      ...about(record),
      kind: 'DUPLICATE',
      groupNo: at + 1,
      keepName: kept!.name,
      keepCode: kept!.code,
      confidence: 95,
      reason: say('除空格和大小写外，名称与规格相同', 'The same name and spec but for blanks and case'),
    })),
  )
  const values = records.flatMap((record) =>
    fields.flatMap((field): Finding[] => {
      // Null, undefined and empty text are all MISSING and go no further. Text of blanks alone
      // isn't empty, so it becomes a NORMALIZE whose newValue is empty.
      const oldValue = record[propertyOf(field)]
      if (!oldValue) return [{ ...about(record), kind: 'MISSING', field }]
      const reason = say('含多余空格或全角字符', 'Holds stray blanks or wide characters')
      const newValue = tidy(oldValue)
      return newValue === oldValue
        ? []
        : [{ ...about(record), kind: 'NORMALIZE', field, oldValue, newValue, reason, confidence: 90 }]
    }),
  )
  return [...duplicates, ...values]
}

const suggestionsOf = (db: Database, id: number) => db(suggestions).rows.filter(({ taskId }) => taskId === id)

function showTask(
  { db, say }: Pick<Call, 'db' | 'say'>,
  { startedAt, cancelled, ...task }: StoredTask,
): CleanseTask {
  // The counts cover suggestions of any status, so they stay the same while suggestions are
  // applied or ignored.
  const own = suggestionsOf(db, task.id)
  const count = (wanted: string) => own.filter(({ kind }) => kind === wanted).length
  // 1,600 ms after the start, 16,000 / 3,000 is rounded down to 5 steps: still RUNNING, and just
  // in the NORMALIZE phase. From 3,000 ms on it stays at 10, which means COMPLETED.
  const doneSteps = Math.min(Math.floor(((Date.now() - startedAt) * 10) / DURATION), 10)
  // Group numbers run from 1 without gaps, so the highest is the number of groups. The 0 in front
  // covers a task without suggestions, for which Math.max would give -Infinity.
  return {
    ...task,
    sourceLabel: say(...SOURCES[task.sourceKey]!.label),
    status: cancelled ? 'CANCELLED' : doneSteps < 10 ? 'RUNNING' : 'COMPLETED',
    phase: doneSteps < 5 ? 'DUPLICATE' : 'NORMALIZE',
    totalSteps: 10,
    doneSteps,
    groupCount: Math.max(0, ...own.map(({ groupNo }) => groupNo ?? 0)),
    duplicateCount: count('DUPLICATE'),
    normalizeCount: count('NORMALIZE'),
    missingCount: count('MISSING'),
  }
}

/**
 * hasOwn comes first because the key may be whatever a request holds: an unknown one has no perm
 * to read, and "toString" would be found on the prototype.
 */
const mayRead = ({ can }: Pick<Call, 'can'>, sourceKey: string) =>
  Object.hasOwn(SOURCES, sourceKey) && can(`${SOURCES[sourceKey]!.perm}:list`)

/**
 * A task of a source that the caller may not list is answered as not found, which doesn't reveal
 * that it exists.
 */
function taskOf(call: Pick<Call, 'db' | 'can'>, id: number): StoredTask {
  const task = call.db(tasks).get(id)
  if (!mayRead(call, task.sourceKey)) throw new NotFound()
  return task
}

/** Answers why it can't be done, if so. */
function handle(
  call: Call<{ ids: number[] }>,
  id: number,
  status: 'APPLIED' | 'IGNORED',
): string | undefined {
  const { db, say, can, user } = call
  const suggestion = db(suggestions).get(id)
  const { kind, field, recordId, oldValue, newValue } = suggestion
  // taskOf throws if the caller may not list the source, whereas the reasons below are returned as
  // text.
  const source = SOURCES[taskOf(call, suggestion.taskId).sourceKey]!
  // An id that comes twice in one request is handled once; the second time it ends here.
  if (suggestion.status !== 'PENDING') return say('建议已处理', 'It has been handled')
  if (status === 'APPLIED') {
    const record = source.rows(db).find((row) => row.id === recordId)
    // MISSING has no newValue to write, so it can only be ignored. Ignoring doesn't need the right
    // to edit the source.
    if (!can(`${source.perm}:edit`) || kind === 'MISSING')
      return say('不能应用这条建议', 'It cannot be applied')
    // The value must still be the one that was examined, or a later edit would be overwritten. A
    // DUPLICATE has no field, so its record only has to exist.
    if (!record || (field && record[propertyOf(field)] !== oldValue))
      return say('记录已被修改', 'The record has changed since')
    // A duplicate is disabled, not deleted. Later tasks examine only records with status 1 and so
    // pass it over.
    Object.assign(record, field ? { [propertyOf(field)]: newValue } : { status: 0 })
  }
  // Reached only if nothing stood in the way: a suggestion that couldn't be applied stays PENDING
  // and may be tried again.
  Object.assign(suggestion, { status, handledTime: now(), handledByName: user.nickname })
  return undefined
}

export default defineModule({
  name: 'ai',
  menus: {
    '/ai': [
      {
        id: 14003,
        name: ['数据清洗', 'Data Cleansing'],
        path: 'cleanse',
        component: 'ai/cleanse/index',
        icon: 'ClearOutlined',
        perms: 'ai:cleanse:list',
        roles: ['gm', 'purchaser'],
        buttons: { 'ai:cleanse:apply': ['应用与忽略建议', 'Apply and ignore suggestions'] },
      },
    ],
  },

  history({ db, on }) {
    on(-1, 'close', 'admin', () => {
      // Each pair is the code of an existing material and the code of the copy made from it.
      for (const [code, twin] of [
        ['MCU-001', 'TMP-001'],
        ['LCD-004', 'TMP-002'],
      ] as const) {
        const { name, spec, unit } = db(materials).rows.find((material) => material.code === code)!
        // The doubled and trailing blanks leave the essence of the spec unchanged but make it
        // untidy, and the category is empty, so there is something to normalize and something
        // missing.
        const values = {
          code: twin,
          name,
          spec: `${spec.replace(' ', '  ')} `,
          unit,
          category: null,
          remark: '导入时重复建档',
        }
        db(materials).insert({ ...blankMaterial(), ...values, createTime: now() })
      }
    })
  },

  routes({ db, get, post }) {
    // The reading right is enough to start and cancel tasks. Handlers check the rights on the
    // source itself, since these differ from task to task.
    const [reading, applying] = [{ perm: 'ai:cleanse:list' }, { perm: 'ai:cleanse:apply' }]
    const path = '/ai/cleanse/tasks'

    get<CleanseSource[]>(
      '/ai/cleanse/sources',
      (call) =>
        Object.entries(SOURCES)
          .filter(([key]) => mayRead(call, key))
          .map(([key, { label, fields, perm }]) => {
            return {
              key,
              label: call.say(...label),
              fields,
              categories: {},
              canApply: call.can(`${perm}:edit`),
              supportsDisable: true,
            }
          }),
      reading,
    )
    get<PageResult<CleanseTask>>(
      path,
      (call) => {
        // Filtered before paging, so that the pages hold only tasks the caller may see.
        const rows = db(tasks).rows.filter(({ sourceKey }) => mayRead(call, sourceKey))
        return toPage(rows.map((task) => showTask(call, task)).toReversed(), call.query)
      },
      reading,
    )
    post<CleanseTask, { sourceKey: string; keyword?: string }>(
      path,
      (call) => {
        const { sourceKey, keyword = '' } = call.body
        expectFeature(db, 'CLEANSE')
        // Must precede the lookup in SOURCES, which relies on the key being known.
        if (!mayRead(call, sourceKey)) throw new Refusal('不能清洗这类数据', 'This data cannot be cleansed')
        const { rows, fields } = SOURCES[sourceKey]!
        const records = rows(db).filter(
          ({ code, name, status }) => status === 1 && isFound(keyword, code, name),
        )
        const findings = examine(records, fields, call.say)
        const { promptTokens, completionTokens } = spend(call, 'CLEANSE', records.map(essenceOf), findings)
        const counts = { recordCount: records.length, tokens: promptTokens + completionTokens }
        const started = { createTime: now(), createByName: call.user.nickname, startedAt: Date.now() }
        const task = db(tasks).insert({ sourceKey, keyword, ...counts, ...started })
        // All suggestions are stored at once, so they can be listed while the task still shows as
        // RUNNING.
        for (const finding of findings)
          db(suggestions).insert({ ...finding, taskId: task.id, status: 'PENDING' })
        return showTask(call, task)
      },
      reading,
    )
    get<CleanseTaskDetail>(
      `${path}/:id`,
      (call) => {
        // Holds only the combinations that occur: three pending duplicates and an applied one give
        // two entries, with cnt 3 and 1.
        const stats = new Map<string, CleanseTaskDetail['stats'][number]>()
        for (const { kind, status } of suggestionsOf(db, call.id)) {
          stats.set(kind + status, { kind, status, cnt: (stats.get(kind + status)?.cnt ?? 0) + 1 })
        }
        return { task: showTask(call, taskOf(call, call.id)), stats: [...stats.values()] }
      },
      reading,
    )
    post(
      `${path}/:id/cancel`,
      (call) => {
        const task = taskOf(call, call.id)
        // The status follows the clock, so a task can be cancelled only within DURATION of its
        // start, and only once.
        if (showTask(call, task).status !== 'RUNNING') throw new Refusal('任务已结束', 'The task has ended')
        task.cancelled = true
      },
      reading,
    )
    get<PageResult<CleanseSuggestion>>(
      `${path}/:id/suggestions`,
      (call) => {
        const { kinds, status, field, minConfidence, keyword } = call.query
        // A filter left out lets everything pass. MISSING has no confidence and counts as 0, so a
        // minConfidence of 1 already hides it.
        const rows = suggestionsOf(db, taskOf(call, call.id).id).filter(
          (row) =>
            (!kinds || kinds.split(',').includes(row.kind)) &&
            (!status || row.status === status) &&
            (!field || row.field === field) &&
            (row.confidence ?? 0) >= Number(minConfidence ?? 0) &&
            isFound(keyword, row.recordCode, row.recordName),
        )
        return toPage(rows, call.query)
      },
      reading,
    )
    post<CleanseOutcome[], { ids: number[] }>(
      '/ai/cleanse/suggestions/apply',
      (call) =>
        call.body.ids.map((id) => {
          // No message means success. A reason returned for one id doesn't keep the others from
          // being applied.
          const message = handle(call, id, 'APPLIED')
          return { id, success: !message, message }
        }),
      applying,
    )
    post<number, { ids: number[] }>(
      '/ai/cleanse/suggestions/ignore',
      (call) => call.body.ids.filter((id) => !handle(call, id, 'IGNORED')).length,
      applying,
    )
  },
})
