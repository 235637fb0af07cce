// Short words for writing down processes: `flow(approver('主管审批', head()), copy('抄送人事', role('hr')))`.
import type { ApproveMode, ConditionOperator } from '../../../src/enums.ts'
import type {
  Assignee,
  BusinessVariable,
  ConditionRule,
  FlowBranch,
  FlowNode,
} from '../../../src/api/workflow/model.ts'
import { people, roles } from '../../people.ts'

/** The approval that one kind of document is submitted to. */
export interface DocumentProcess {
  /** What `startApproval` calls it, such as `fin_claim`. */
  key: string
  name: string
  /** A value of the dictionary `wf_category`. */
  category: string
  icon?: string
  /** What such a document is called. */
  document: string
  /** What approvers read and conditions ask for, by the document's field names. */
  variables: BusinessVariable[]
  /** Whoever may read such documents may read their approvals. */
  perm: string
  /** Documents are approved without a process until an administrator publishes this one. */
  unpublished?: boolean
  flow: FlowNode
}

type Step = Omit<FlowNode, 'id' | 'next' | 'branches'> & { paths?: Path[] }

interface Path {
  name: string
  /** Alternatives of rules that must all hold; null for the way that is open when no other is. */
  when: ConditionRule[][] | null
  steps: Step[]
}

export function flow(...steps: Step[]): FlowNode {
  let count = 0
  const nextId = (kind: string) => `${kind}_${++count}`

  function chain([step, ...rest]: Step[]): FlowNode | null {
    if (!step) return null
    const { paths, ...node } = step
    const id = nextId('node')
    return { ...node, id, ...(paths && { branches: paths.map(branch) }), next: chain(rest) }
  }

  const branch = ({ name, when, steps: inside }: Path): FlowBranch => ({
    id: nextId('branch'),
    name,
    defaultBranch: !when,
    conditions: when ?? [],
    next: chain(inside),
  })

  return { id: 'start', type: 'START', name: '发起人', next: chain(steps) }
}

export const approver = (name: string, assignee: Assignee, approveMode: ApproveMode = 'OR'): Step => ({
  type: 'APPROVER',
  name,
  assignee,
  approveMode,
  emptyAction: 'TO_ADMIN',
})

export const copy = (name: string, assignee: Assignee): Step => ({ type: 'CC', name, assignee })

/** The first way whose rules hold is taken; end with `otherwise`. */
export const choose = (name: string, ...paths: Path[]): Step => ({ type: 'CONDITION', name, paths })

/** All at the same time: `together('会审', { 财务: [approver(…)], 技术: [approver(…)] })`. */
export const together = (name: string, paths: Record<string, Step[]>): Step => ({
  type: 'PARALLEL',
  name,
  paths: Object.entries(paths).map(([path, steps]) => ({ name: path, when: [], steps })),
})

/** Each rule given is a way in by itself; a list of rules must hold as a whole. */
export const when = (name: string, rules: (ConditionRule | ConditionRule[])[], ...steps: Step[]): Path => ({
  name,
  when: rules.map((group) => [group].flat()),
  steps,
})

export const otherwise = (...steps: Step[]): Path => ({ name: '其他情况', when: null, steps })

export const rule = (field: string, operator: ConditionOperator, value: string | number): ConditionRule => ({
  field,
  operator,
  value: String(value),
})

export const user = (...usernames: string[]): Assignee => {
  const found = usernames.map((username) => people.find((person) => person.username === username)!)
  return { type: 'USER', ids: found.map(({ id }) => id), names: found.map(({ name }) => name) }
}

export const role = (...codes: string[]): Assignee => {
  const found = codes.map((code) => roles.find((each) => each.code === code)!)
  return { type: 'ROLE', ids: found.map(({ id }) => id), names: found.map(({ name }) => name) }
}

/** The head of the initiator's department, or of one further up. */
export const head = (level = 1): Assignee => ({ type: 'DEPT_LEADER', ids: [], names: [], level })

export const initiator = (): Assignee => ({ type: 'INITIATOR', ids: [], names: [] })
