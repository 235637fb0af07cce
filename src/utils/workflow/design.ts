import { ApproveMode, AssigneeType, ConditionOperator, FormFieldType } from '@/enums'
import { translate } from '@/utils/i18n'
import { recordsOf } from './untrusted'

export const FlowNodeType = {
  START: 'START',
  APPROVER: 'APPROVER',
  CC: 'CC',
  CONDITION: 'CONDITION',
  PARALLEL: 'PARALLEL',
} as const
export type FlowNodeType = (typeof FlowNodeType)[keyof typeof FlowNodeType]

/** What an approver node does when it resolves to nobody. */
export const EmptyAction = { AUTO_PASS: 'AUTO_PASS', TO_ADMIN: 'TO_ADMIN' } as const
export type EmptyAction = (typeof EmptyAction)[keyof typeof EmptyAction]

/** One field of the request form. */
export interface ProcessFormField {
  field: string
  label: string
  type: FormFieldType
  required: boolean
  placeholder: string
  /** Only of a SELECT field once the design is saved. */
  options?: string[]
}

export interface ConditionOption {
  label: string
  value: string | number
}

/** What conditions can ask for: a form field, or a value that a business document hands to the process. */
export interface ConditionField {
  field: string
  label: string
  type: FormFieldType
  options?: readonly (string | ConditionOption)[]
}

export interface ConditionRule {
  field?: string
  operator: ConditionOperator
  /** Several values, separated by commas, with IN. */
  value: string
}

export interface Assignee {
  type: AssigneeType
  /** User or role ids; empty for the other types. */
  ids: (number | string)[]
  /** Display names in the order of `ids`. */
  names: string[]
  /** Only for DEPT_LEADER: 1 to 10. */
  level?: number
}

export interface FlowBranch {
  id: string
  name: string
  defaultBranch: boolean
  /** Alternatives, each a group of rules that must all hold. */
  conditions: ConditionRule[][]
  next: FlowNode | null
}

export interface FlowNode {
  id: string
  type: FlowNodeType
  name: string
  /** The node that follows; for a branch node, the one where its branches join again. */
  next: FlowNode | null
  assignee?: Assignee
  approveMode?: ApproveMode
  emptyAction?: EmptyAction
  branches?: FlowBranch[]
}

/** The start node, any node, or a branch: whatever a node can follow. */
export type FlowHolder = Pick<FlowNode, 'next'>

/** The design document of a process, as it is stored. */
export interface ProcessDesign {
  form: ProcessFormField[]
  flow: FlowNode
}

export type NodeRunStatus = 'DONE' | 'RUNNING' | 'REJECTED'

/** Run status by node or branch id; ids that have not been reached are missing. */
export type NodeStatusMap = Record<string, NodeRunStatus>

export const isBranchNode = ({ type }: FlowNode) =>
  type === FlowNodeType.CONDITION || type === FlowNodeType.PARALLEL

/** Approvers, and those who get a copy. */
export const isAssignedNode = ({ type }: FlowNode) =>
  type === FlowNodeType.APPROVER || type === FlowNodeType.CC

export const newId = (prefix: 'node' | 'branch') =>
  `${prefix}_${Math.random().toString(36).slice(2, 10).padEnd(8, '0')}`

export const createStartNode = (): FlowNode => ({
  id: 'start',
  type: FlowNodeType.START,
  name: translate('workflow.node.start'),
  next: null,
})

export const createConditionRule = (): ConditionRule => ({ operator: ConditionOperator.EQ, value: '' })

export const createBranch = (name: string, defaultBranch = false): FlowBranch => ({
  id: newId('branch'),
  name,
  defaultBranch,
  conditions: defaultBranch ? [] : [[createConditionRule()]],
  next: null,
})

export const createAssignee = (): Assignee => ({ type: AssigneeType.USER, ids: [], names: [] })

const conditionBranch = (n: number) => createBranch(translate('workflow.node.conditionN', { n }))
const parallelBranch = (n: number) => createBranch(translate('workflow.node.branchN', { n }))

export function createFlowNode(type: FlowNodeType): FlowNode {
  const node = (name: string, members: Partial<FlowNode>): FlowNode => ({
    id: newId('node'),
    type,
    name: translate(name),
    ...members,
    next: null,
  })
  switch (type) {
    case FlowNodeType.APPROVER:
      return node('workflow.node.approver', {
        assignee: createAssignee(),
        approveMode: ApproveMode.OR,
        emptyAction: EmptyAction.AUTO_PASS,
      })
    case FlowNodeType.CC:
      return node('workflow.node.cc', { assignee: createAssignee() })
    case FlowNodeType.CONDITION:
      return node('workflow.node.condition', {
        branches: [conditionBranch(1), createBranch(translate('workflow.node.defaultBranch'), true)],
      })
    case FlowNodeType.PARALLEL:
      return node('workflow.node.parallel', { branches: [parallelBranch(1), parallelBranch(2)] })
    default:
      throw new Error(translate('workflow.node.unknownType', { type }))
  }
}

/** The flow of a process that has never been designed. */
export function createDefaultFlow(): FlowNode {
  const start = createStartNode()
  insertNodeAfter(start, FlowNodeType.APPROVER)
  return start
}

export function insertNodeAfter(holder: FlowHolder, type: FlowNodeType): FlowNode {
  const node = createFlowNode(type)
  node.next = holder.next ?? null
  holder.next = node
  // Read back: in a reactive flow this is the node that the screen follows.
  return holder.next
}

export function removeNodeAfter(holder: FlowHolder): void {
  if (holder.next) holder.next = holder.next.next ?? null
}

export function addBranch(node: FlowNode): void {
  const branches = (node.branches ??= [])
  if (node.type === FlowNodeType.PARALLEL) {
    branches.push(parallelBranch(branches.length + 1))
    return
  }
  const count = branches.filter((branch) => !branch.defaultBranch).length
  // The default branch stays last.
  branches.splice(-1, 0, conditionBranch(count + 1))
}

export function removeBranch(holder: FlowHolder, node: FlowNode, branch: FlowBranch): void {
  const branches = node.branches ?? []
  const index = branches.indexOf(branch)
  if (branches.length <= 2) removeNodeAfter(holder)
  else if (index >= 0) branches.splice(index, 1)
}

/** Whether a branch may change places with its neighbour: the default branch keeps its place. */
export function canMoveBranch(node: FlowNode, branch: FlowBranch, step: -1 | 1): boolean {
  const branches = node.branches ?? []
  const neighbour = branches[branches.indexOf(branch) + step]
  return Boolean(neighbour) && !neighbour!.defaultBranch && !branch.defaultBranch
}

export function moveBranch(node: FlowNode, branch: FlowBranch, step: -1 | 1): void {
  if (!canMoveBranch(node, branch, step)) return
  const branches = node.branches!
  const index = branches.indexOf(branch)
  const neighbour = branches[index + step]!
  branches.splice(Math.min(index, index + step), 2, ...(step < 0 ? [branch, neighbour] : [neighbour, branch]))
}

/** Visits a node, all that its branches hold, then what follows it. */
export function walkFlow(
  from: FlowNode | null | undefined,
  visit: (node: FlowNode, branch?: FlowBranch) => void,
  within?: FlowBranch,
): void {
  for (let node = from; node; node = node.next) {
    visit(node, within)
    for (const branch of recordsOf(node.branches)) walkFlow(branch.next, visit, branch)
  }
}

/** The fields as they are stored: only a SELECT field has options. */
export function normalizeFormFields(fields: readonly ProcessFormField[]): ProcessFormField[] {
  return fields.map(({ options, ...field }) =>
    field.type === FormFieldType.SELECT ? { ...field, options: options ?? [] } : field,
  )
}
