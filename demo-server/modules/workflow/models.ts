// The processes that administrators design and publish.
import type { ProcessDesign, ProcessModel } from '../../../src/api/workflow/model.ts'
import { Refusal } from '../../answers.ts'
import { moment, now } from '../../clock.ts'
import { defineModule, loadedModules } from '../../module.ts'
import { bySort, defineTable, type NewRow } from '../../state.ts'
import type { DocumentProcess } from './design.ts'
import type { Process, ProcessSeed } from './process.ts'
import { requestProcesses } from './requestProcesses.ts'
import { isSoundDesign } from './soundDesign.ts'

/** What a process begins with besides its name. */
const blank = {
  category: '',
  icon: '',
  sort: 0,
  remark: '',
  status: 1,
  version: null,
  deployTime: null,
  form: [],
  flow: null,
  published: null,
  document: null,
}

/**
 * Request processes come first, then those that the loaded modules bring for their documents. The
 * position in this list gives each its `sort`.
 */
export const processes = defineTable<Process>((db) => {
  const documents = db(loadedModules).flatMap((module) => module.processes ?? [])
  return [...requestProcesses, ...documents.map(builtIn)].map(seedRow)
})

/**
 * An unpublished one sets `version` to null explicitly. `seedRow` fills in 1 only where the
 * version is undefined, so null survives and nothing gets published.
 */
function builtIn(document: DocumentProcess): ProcessSeed {
  const { key, name, category, icon, flow, unpublished } = document
  const seed = { modelKey: key, name, category, icon, flow, document }
  const remark = `由「${document.document}」提交审批`
  return unpublished ? { ...seed, remark, status: 0, version: null } : { ...seed, remark }
}

function seedRow(seed: ProcessSeed, index: number): NewRow<Process> {
  // A seed with a flow and no version counts as published in version 1; one without a flow gets
  // null. Only with both a version and a flow does the row receive a published copy, cloned so
  // that later changes to the design do not reach it.
  const { version = seed.flow ? 1 : null, form = [], flow = null } = seed
  const updateTime = moment(-40, '14:20:00')
  return {
    ...blank,
    sort: index + 1,
    ...seed,
    version,
    updateTime,
    ...(version && flow && { published: structuredClone({ form, flow }), deployTime: updateTime }),
  }
}

/**
 * Lists leave out the form and flow and say only whether a design exists; `detail` below adds
 * both.
 */
function show({ form: _form, flow, published: _published, document, ...process }: Process): ProcessModel {
  const business = document && { name: document.document, variables: document.variables }
  return { ...process, designed: flow !== null, builtIn: Boolean(document), business }
}

const FIXED = [
  '内置业务流程不能修改、停用或删除，请通过设计调整',
  'Built-in processes cannot be edited, disabled or deleted; adjust their design',
] as const

export default defineModule({
  name: 'workflow',

  routes({ db, resource, put, post }) {
    resource<Process, ProcessModel>('/workflow/model', processes, {
      perms: 'wf:model',
      labels: { modelKey: ['流程标识', 'Process key'], name: ['流程名称', 'Process name'] },
      required: ['modelKey', 'name'],
      unique: ['modelKey'],
      search: ['name'],
      sort: bySort,
      show,
      detail: ({ form, flow }) => ({ form, flow }),
      // `old` is missing when a process is created. An update may carry only some fields, so the
      // key is checked only if it is sent: a letter, then up to 63 letters, digits or underscores.
      check(values, old) {
        if (old?.document) throw new Refusal(...FIXED)
        if (values.modelKey !== undefined && !/^[A-Za-z]\w{0,63}$/.test(values.modelKey)) {
          throw new Refusal('流程标识以字母开头，只含字母、数字、下划线', 'The process key is not valid')
        }
        // Before the first publication the version is null and the key may still change.
        if (old?.version && values.modelKey !== undefined && values.modelKey !== old.modelKey) {
          throw new Refusal('已发布的流程不能修改标识', 'The key of a published process cannot be changed')
        }
        // Given values override the blanks, and the update time comes last so that it cannot be
        // sent along.
        if (!old) Object.assign(values, { ...blank, ...values, updateTime: now() })
      },
      removing({ document }) {
        if (document) throw new Refusal(...FIXED)
      },
    })

    put<void, ProcessDesign>(
      '/workflow/model/:id/design',
      ({ id, body: { form, flow } }) => {
        // Checks only the outer shape, so an unfinished design can be saved. Completeness is asked
        // for when it is deployed.
        if (!Array.isArray(form) || flow?.type !== 'START') {
          throw new Refusal('流程设计的格式不正确', 'This is not the design of a process')
        }
        // Leaves `published` alone: new requests keep the last published version until the next
        // deployment.
        db(processes).update(id, { form, flow, updateTime: now() })
      },
      { perm: ['wf:model:edit', 'wf:model:deploy'] },
    )

    post<number>(
      '/workflow/model/:id/deploy',
      ({ id }) => {
        const process = db(processes).get(id)
        const { form, flow, document } = process
        if (!flow) throw new Refusal('请先设计流程', 'Design the process first')
        // Document processes are also checked against the variables their document offers.
        if (!isSoundDesign({ form, flow }, document?.variables)) {
          throw new Refusal(
            '流程设计不完整，请检查后重新保存',
            'The design is incomplete; check and save it again',
          )
        }
        // The first deployment turns null into 1, the next gives 2.
        const version = (process.version ?? 0) + 1
        const published = structuredClone({ form, flow })
        // Publishing also enables a document's process, since `check` refuses to edit its status.
        // Other processes keep the status they have.
        db(processes).update(id, { version, published, deployTime: now(), ...(document && { status: 1 }) })
        return version
      },
      { perm: 'wf:model:deploy' },
    )
  },
})
