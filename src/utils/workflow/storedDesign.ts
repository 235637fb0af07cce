import { AssigneeType, ConditionOperator, FormFieldType } from '@/enums'
import { translate } from '@/utils/i18n'
import {
  createDefaultFlow,
  FlowNodeType,
  isBranchNode,
  newId,
  type Assignee,
  type ConditionRule,
  type FlowBranch,
  type FlowHolder,
  type FlowNode,
  type ProcessDesign,
  type ProcessFormField,
} from './design'
import { isRecord, textOf } from './unsure'

type Stored = Record<string, unknown>
type Report = (key: string, values?: Stored) => void

/**
 * A working copy of a stored design that every screen can show, whatever was stored. Members that we don't know are
 * kept; what can't be read is left out and named in `problems`.
 */
export function readStoredDesign(stored: { form?: unknown; flow?: unknown }): ProcessDesign & {
  problems: string[]
} {
  const [problems, report] = collectProblems()
  const form = readForm(stored.form, report)
  const flow = stored.flow == null ? createDefaultFlow() : readFlow(stored.flow, report)
  if (!flow) report('workflow.stored.newFlow')
  return { form, flow: flow ?? createDefaultFlow(), problems: [...problems] }
}

/** The same for a flow that is only shown: null when there is none to show. */
export function readStoredFlow(stored: unknown): { flow: FlowNode | null; problems: string[] } {
  const [problems, report] = collectProblems()
  const flow = stored == null ? null : readFlow(stored, report)
  return { flow, problems: [...problems] }
}

function collectProblems(): [Set<string>, Report] {
  const problems = new Set<string>()
  return [problems, (key, values) => problems.add(translate(key, values))]
}

function readForm(stored: unknown, report: Report): ProcessFormField[] {
  if (stored != null && !Array.isArray(stored)) report('workflow.stored.form')
  return asList(stored).flatMap((field, index) => {
    if (!isRecord(field)) {
      report('workflow.stored.field', { n: index + 1 })
      return []
    }
    return {
      ...field,
      field: textOf(field.field),
      label: textOf(field.label),
      type: (textOf(field.type) || FormFieldType.INPUT) as FormFieldType,
      required: Boolean(field.required),
      placeholder: textOf(field.placeholder),
      options: asList(field.options).map(textOf).filter(Boolean),
    }
  })
}

function readFlow(stored: unknown, report: Report): FlowNode | null {
  if (!isRecord(stored) || stored.type !== FlowNodeType.START) {
    report('workflow.stored.flow')
    return null
  }
  return readChain(stored, translate('workflow.node.start'), report)
}

function readChain(stored: unknown, before: string, report: Report): FlowNode | null {
  const head: FlowHolder = { next: null }
  let last = head
  let name = before
  for (let rest = stored; rest != null; rest = (rest as Stored).next) {
    if (!isRecord(rest)) {
      report('workflow.stored.rest', { name })
      break
    }
    const node = readNode(rest, report)
    last.next = node
    last = node
    name = node.name || name
  }
  return head.next
}

const PLAIN_TYPES: unknown[] = [FlowNodeType.APPROVER, FlowNodeType.CC]

function readNode(stored: Stored, report: Report): FlowNode {
  const node = {
    ...stored,
    // An element without an id can't be meant by anything, so a new one does no harm.
    id: textOf(stored.id) || (stored.type === FlowNodeType.START ? 'start' : newId('node')),
    type: textOf(stored.type),
    name: textOf(stored.name),
    next: null,
  } as FlowNode
  const damaged = () =>
    report('workflow.stored.node', { name: node.name || translate('workflow.validate.unnamedNode') })

  if (isBranchNode(node)) {
    const branches = asList(stored.branches)
    node.branches = branches.filter(isRecord).map((branch) => readBranch(branch, damaged, report))
    if (node.branches.length < branches.length || isOdd(stored.branches, Array.isArray)) damaged()
  } else if (PLAIN_TYPES.includes(node.type)) {
    if (isOdd(stored.assignee, isRecord)) damaged()
    if (isRecord(stored.assignee)) node.assignee = readAssignee(stored.assignee, damaged)
    else delete node.assignee
  } else if (node.type !== FlowNodeType.START) {
    report('workflow.node.unknownType', { type: node.type })
  }
  return node
}

function readAssignee(stored: Stored, damaged: () => void): Assignee {
  if (isOdd(stored.ids, Array.isArray)) damaged()
  const isId = (id: unknown) => typeof id === 'number' || typeof id === 'string'
  return {
    ...stored,
    type: textOf(stored.type) as AssigneeType,
    ids: asList(stored.ids).filter(isId) as Assignee['ids'],
    names: asList(stored.names).map(textOf),
  }
}

function readBranch(stored: Stored, damaged: () => void, report: Report): FlowBranch {
  const name = textOf(stored.name)
  if (isOdd(stored.conditions, Array.isArray)) damaged()
  return {
    ...stored,
    id: textOf(stored.id) || newId('branch'),
    name,
    defaultBranch: Boolean(stored.defaultBranch),
    conditions: asList(stored.conditions).map((group) => {
      const rules = asList(group).filter(isRecord)
      if (!Array.isArray(group) || rules.length < group.length) damaged()
      return rules.map(readRule)
    }),
    next: readChain(stored.next, name, report),
  }
}

const readRule = (stored: Stored) =>
  ({
    ...stored,
    operator: textOf(stored.operator) || ConditionOperator.EQ,
    value: textOf(stored.value),
  }) as ConditionRule

const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** There, but not what it should be. */
const isOdd = (value: unknown, isRight: (value: unknown) => boolean) => value != null && !isRight(value)
