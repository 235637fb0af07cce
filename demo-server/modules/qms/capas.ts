/*
 * Keeps corrective and preventive actions and leads them through their states. One starts OPEN
 * with eight steps, goes to VERIFYING once all steps are done, and verification either closes it
 * or returns it to OPEN. Contents and steps can change, and the record can be removed, only while
 * it is OPEN; expectStatus guards each of these moves. Opening and editing share the checks in
 * soundContents, and a newly named owner has to pass expectPage.
 */
import type { Capa, CapaPayload, CapaStepPayload, CapaVerification } from '../../../src/api/qms/capa.ts'
import type { CapaStatus } from '../../../src/enums.ts'
import { expectPage, madeBy, userName, users, type Actor } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { day, isDate, now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { capas, ncrs, type StoredCapa } from './tables.ts'

export function openCapa(by: Actor, input: CapaPayload): StoredCapa {
  const { db } = by
  // Checked before the insert, so refused input neither draws a number nor leaves a row behind.
  const contents = soundContents(db, input)
  const capa = db(capas).insert({
    ...contents,
    capaNo: nextNo(db, 'qms_capa'),
    status: 'OPEN',
    steps: [],
    ...madeBy(by),
  })
  // The step ids derive from the record's own id, which is why the steps follow the insert. Record
  // 12 gets 121 to 128 and record 13 gets 131 to 138, so ids never meet across records. Each step
  // starts with the owner of the whole.
  capa.steps = [1, 2, 3, 4, 5, 6, 7, 8].map((number) => ({
    id: capa.id * 10 + number,
    step: `D${number}`,
    content: null,
    ownerId: capa.ownerId,
    done: 0,
    doneDate: null,
  }))
  return capa
}

export function fillStep(
  { db }: Actor,
  capa: StoredCapa,
  stepId: number,
  { content, ownerId, done }: CapaStepPayload,
): void {
  expectStatus(capa, 'OPEN')
  const step = capa.steps.find(({ id }) => id === stepId)
  if (!step) throw new NotFound()
  // Text may be saved without completing the step, but a step cannot be completed without text.
  if (done && !content?.trim())
    throw new Refusal('请先填写该步骤的内容', 'Fill in the step before completing it')
  expectOwnerFor(db, ownerId, step)
  // A step that is saved again while done keeps its first completion date. Done on the 3rd and
  // reworded on the 5th, it still says the 3rd; reopened in between, it says the 5th.
  Object.assign(step, {
    content,
    ownerId,
    done: done ? 1 : 0,
    doneDate: done ? (step.doneDate ?? day()) : null,
  })
}

export function submitCapa(capa: StoredCapa): void {
  expectStatus(capa, 'OPEN')
  if (capa.steps.some(({ done }) => !done))
    throw new Refusal('还有步骤未完成', 'Some steps are not completed')
  capa.status = 'VERIFYING'
}

/**
 * Notes are required whether or not the action worked.
 */
export function verifyCapa(
  { user }: Actor,
  capa: StoredCapa,
  { effective, verifyResult }: CapaVerification,
): void {
  expectStatus(capa, 'VERIFYING')
  if (!verifyResult?.trim()) throw new Refusal('请填写验证说明', 'Enter the verification notes')
  // An ineffective action goes back to OPEN with its steps still marked done, so it can be
  // reworked or submitted again. The notes, verifier and time stay until the next verification
  // replaces them.
  const status = effective ? 'CLOSED' : 'OPEN'
  Object.assign(capa, { status, verifyResult, verifiedByName: user.nickname, verifyTime: now() })
}

/** Somebody new; whoever had the work before keeps it. */
function expectOwnerFor(
  db: Database,
  ownerId: number | null,
  before?: Pick<CapaStepPayload, 'ownerId'>,
): void {
  // An empty owner passes, as does the one already there. Thus a record can still be saved when
  // its present owner would no longer pass the page check.
  if (ownerId && ownerId !== before?.ownerId) expectPage(db, ownerId, '/qms/capa')
}

function soundContents(
  db: Database,
  { source, ncrId, title, description, ownerId, dueDate }: CapaPayload,
  before?: StoredCapa,
) {
  if (!title?.trim() || !isDate(dueDate) || !db(users).find(ownerId)) {
    throw new Refusal('请填写标题、负责人和要求完成日期', 'Enter the title, the owner and the due date')
  }
  expectOwnerFor(db, ownerId, before)
  // The ncrId counts only when the source is NCR. With any other source both the id and the number
  // are stored as null, so changing the source on an edit also drops the old link.
  const ncr = source === 'NCR' ? db(ncrs).get(ncrId ?? 0) : undefined
  return { source, title, description, ownerId, dueDate, ncrId: ncr?.id ?? null, ncrNo: ncr?.ncrNo ?? null }
}

function expectStatus({ capaNo, status }: StoredCapa, wanted: CapaStatus): void {
  if (status === wanted) return
  throw new Refusal(`${capaNo} 当前状态不能执行此操作`, `The status of ${capaNo} does not allow this`)
}

/**
 * The due day itself is still in time: due 2025-03-10, it is overdue from 2025-03-11. Waiting for
 * verification does not stop the clock, only closing does.
 */
export const isOverdue = ({ status, dueDate }: Pick<StoredCapa, 'status' | 'dueDate'>): boolean =>
  status !== 'CLOSED' && dueDate < day()

export default defineModule({
  name: 'qms',
  codeRules: { qms_capa: codeRule(['质量整改与预防单', 'CAPA'], 'CA') },
  menus: {
    '/qms': [
      {
        id: 12004,
        name: ['质量整改与预防', 'Corrective & Preventive Actions'],
        path: 'capa',
        component: 'qms/capa/index',
        icon: 'SolutionOutlined',
        perms: 'qms:capa:list',
        roles: ['quality'],
        buttons: {
          'qms:capa:add': ['新增与编辑', 'Add and edit'],
          'qms:capa:edit': ['填写与提交', 'Fill in and submit'],
          'qms:capa:verify': ['效果验证', 'Verify'],
          'qms:capa:remove': ['删除', 'Delete'],
        },
      },
    ],
  },

  routes({ db, post, put, resource }) {
    const [adding, working] = [{ perm: 'qms:capa:add' }, { perm: 'qms:capa:edit' }]
    const capaOf = ({ id }: { id: number }) => db(capas).get(id)
    // Only list, get and remove come from the generic resource; adding and editing have their own
    // routes below, as they need the checks above.
    resource<StoredCapa, Capa>('/qms/capa', capas, {
      perms: 'qms:capa',
      only: ['list', 'get', 'remove'],
      search: ['capaNo', 'title'],
      filters: { overdue: (capa, value) => value !== 'true' || isOverdue(capa) },
      // The list shows how many steps are done instead of the steps themselves, which only the
      // detail carries.
      show: ({ steps, ...capa }) => ({
        ...capa,
        ownerName: userName(db, capa.ownerId),
        doneSteps: steps.filter(({ done }) => done).length,
      }),
      detail: ({ steps }) => ({
        steps: steps.map((step) => ({ ...step, ownerName: userName(db, step.ownerId) })),
      }),
      removing: (capa) => expectStatus(capa, 'OPEN'),
    })
    post<number, CapaPayload>('/qms/capa', (call) => openCapa(call, call.body).id, adding)
    put<void, CapaPayload>(
      '/qms/capa/:id',
      (call) => {
        const capa = capaOf(call)
        expectStatus(capa, 'OPEN')
        // Passing the present record lets an unchanged owner through. A new owner here does not
        // alter the owners of the steps, which are set one by one in fillStep.
        Object.assign(capa, soundContents(db, call.body, capa))
      },
      adding,
    )
    put<void, CapaStepPayload>(
      '/qms/capa/:id/steps/:stepId',
      (call) => fillStep(call, capaOf(call), Number(call.params.stepId), call.body),
      working,
    )
    post('/qms/capa/:id/submit', (call) => submitCapa(capaOf(call)), working)
    post<void, CapaVerification>(
      '/qms/capa/:id/verify',
      (call) => verifyCapa(call, capaOf(call), call.body),
      {
        perm: 'qms:capa:verify',
      },
    )
  },
})
