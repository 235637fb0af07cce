// The two ways in which a request begins: a form that someone fills in, or a document that is submitted.
import type { BusinessField } from '../../../src/api/workflow/instance.ts'
import type { ProcessFormField } from '../../../src/api/workflow/model.ts'
import { actor, userName, type Actor, type User } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { settleMessages } from '../../messages.ts'
import type { Fields } from '../../module.ts'
import { round2 } from '../../money.ts'
import { announce, defineSignal } from '../../signals.ts'
import { bySort, type Database, type Row } from '../../state.ts'
import {
  approve,
  askAnew,
  beginInstance,
  instances,
  openTasks,
  type ApprovalEnd,
  type Instance,
} from './engine.ts'
import { processes } from './models.ts'
import type { Process } from './process.ts'

/** The processes that people start by themselves. */
export const startable = (db: Database): Process[] =>
  db(processes)
    .rows.filter(({ status, published, document }) => status === 1 && published && !document)
    .toSorted(bySort)

/** For whoever can carry out what somebody has asked for. */
export const requestApproved = defineSignal<{ processKey: string; userId: number }>()

export function startRequest(
  db: Database,
  modelKey: string,
  userId: number,
  values: Fields,
  time = now(),
): Instance {
  const process = startable(db).find((each) => each.modelKey === modelKey)
  if (!process) throw new NotFound()
  const formData = readForm(process.published!.form, values)
  const name = `${userName(db, userId)}的${process.name}`
  const ended: Submission['ended'] = ({ status }, by) => {
    if (status === 'APPROVED') announce(by, requestApproved, { processKey: modelKey, userId })
  }
  return beginInstance(db, { ...run(process), name, startUserId: userId, formData, ended }, time)
}

interface Submission {
  /** The key of the process, as the document's module declares it in `processes`. */
  kind: string
  /** The document's row: it gets the status APPROVING and its approval's id as `flowInstanceId`. */
  record: Row & { flowInstanceId?: number | null }
  documentNo: string
  /** Where the document is open. */
  link: string
  userId: number
  /** The status in approval where it has a name of its own. */
  status?: string
  /**
   * What approvers read besides the variables of the process, or in place of the one with the same field: all that they
   * decide about, such as the lines (see `listed`).
   */
  details: BusinessField[]
  /** Moves the document on, as whoever had the last word. Refusing here refuses the last approval, too. */
  ended: (end: ApprovalEnd, by: Actor) => void
  time?: string
}

/** A document's lines, one below the other. */
export const listed = (lines: string[], label = '明细'): BusinessField => ({
  field: 'items',
  label,
  type: 'TEXTAREA',
  value: lines.join('\n'),
})

/** An amount as conditions compare it, in yuan; a foreign one approvers read as it was agreed, too. */
export function priced(
  field: string,
  label: string,
  amount: number | null,
  { currency, exchangeRate }: { currency: string; exchangeRate: number },
): BusinessField[] {
  if (currency === 'CNY' || amount === null) return [{ field, label, type: 'NUMBER', value: amount }]
  return [
    { field, label: `${label}（折人民币）`, type: 'NUMBER', value: round2(amount * exchangeRate) },
    { field: `${field}Agreed`, label, type: 'INPUT', value: `${currency} ${amount.toFixed(2)}` },
  ]
}

/** Whoever is asked again reads what was wrong with it before. */
function lastRefusal(db: Database, { flowInstanceId }: { flowInstanceId?: number | null }): BusinessField[] {
  const before = db(instances).find(flowInstanceId)
  const refusal =
    before?.status === 'REJECTED' && before.records.findLast(({ action }) => action === 'REJECT')
  if (!refusal) return []
  const value = `${refusal.userName}：${refusal.comment}`
  return [{ field: 'lastRefusal', label: '上次驳回意见', type: 'TEXTAREA', value }]
}

/**
 * Submits a document for approval and answers whether a process takes it; without one it's approved at once, which is
 * the caller's business:
 *
 *     const flow = startApproval(db, {
 *       kind: 'fin_claim', record: claim, documentNo: claim.claimNo, link: `/fin/claim?id=${claim.id}`,
 *       userId: user.id, details: [listed(lines)],
 *       ended: ({ status }) => { claim.status = status === 'APPROVED' ? 'APPROVED' : 'DRAFT' },
 *     })
 *     if (!flow) claim.status = 'APPROVED'
 */
export function startApproval(db: Database, submission: Submission): boolean {
  const { kind, record, documentNo, link, userId, status = 'APPROVING', ended, time } = submission
  const details = [...submission.details, ...lastRefusal(db, record)]
  const process = db(processes).rows.find(({ modelKey }) => modelKey === kind)
  if (!process?.document) throw new Error(`No module declares the process ${kind}`)
  if (process.status !== 1 || !process.published) return false
  const { document, variables, perm } = process.document
  const own = (field: string) => details.find((each) => each.field === field)
  const business = variables.map(({ field, label, type, dictType }) => {
    const current = Object.freeze({
      field,
      label,
      type,
      dictType,
      // Some documents can be edited while they are in approval.
      get value() {
        return (record as object as Fields)[field]
      },
    })
    return own(field) ?? current
  })
  const others = details.filter((each) => !business.includes(each))
  // The flow chart names what conditions ask for by the fields of the form.
  const form = variables.map(({ field, label, type }) => ({
    field,
    label,
    type,
    required: false,
    placeholder: '',
  }))
  const before = { ...record }
  try {
    // A request that needs nobody ends at once, so the document is in approval before it begins.
    Object.assign(record, { status })
    const name = `${document} ${documentNo}`
    const matter = `${kind}:${record.id}`
    const submitted = {
      name,
      documentNo,
      link,
      matter,
      startUserId: userId,
      business: [...business, ...others],
    }
    settleMessages(db, matter)
    const { id } = beginInstance(db, { ...run(process), ...submitted, form, perm, ended }, time)
    Object.assign(record, { flowInstanceId: id })
    return true
  } catch (error) {
    Object.assign(record, before)
    throw error
  }
}

/** For documents that can be edited while they are in approval: nobody has agreed to what approvers now read. */
export function askAboutChanges(
  db: Database,
  before: object,
  record: { flowInstanceId?: number | null },
  user: User,
): void {
  const instance = db(instances).find(record.flowInstanceId)
  const isChanged = ({ field }: BusinessField) =>
    ((before as Fields)[field] ?? null) !== ((record as Fields)[field] ?? null)
  if (instance?.status === 'RUNNING' && instance.business.some(isChanged)) askAnew(db, instance, user)
}

/** For seeds and tests: everybody who is asked about the submitted document agrees. */
export function approveFully(db: Database, record: { flowInstanceId?: number | null }): void {
  const instance = db(instances).find(record.flowInstanceId)
  if (!instance) return
  while (instance.status === 'RUNNING') {
    const task = openTasks(db, instance)[0]!
    approve(db, task, actor(db, task.userId).user)
  }
}

const run = ({ modelKey, name, category, published }: Process) => ({
  processKey: modelKey,
  processName: name,
  category,
  ...structuredClone(published!),
})

/** Only what the form asks for, as the form gives it. */
function readForm(fields: ProcessFormField[], values: Fields): Fields {
  const entries = fields.map((field) => [field.field, readField(field, values)] as const)
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined))
}

function readField({ field, label, type, required, options }: ProcessFormField, values: Fields): unknown {
  const value = Object.hasOwn(values, field) ? values[field] : undefined
  if (value == null || (typeof value === 'string' && !value.trim())) {
    if (required) throw new Refusal(`请填写${label}`, `${label} is required`)
    return undefined
  }
  const sound = {
    INPUT: () => typeof value === 'string' && value.length <= 200,
    TEXTAREA: () => typeof value === 'string' && value.length <= 2000,
    NUMBER: () => Number.isFinite(value),
    DATE: () => typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value),
    SELECT: () => Boolean(options?.includes(value as string)),
  }[type]()
  if (!sound) throw new Refusal(`${label}填写有误`, `${label} is not valid`)
  return value
}
