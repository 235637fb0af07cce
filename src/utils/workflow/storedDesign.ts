/*
 * Turns stored JSON of unknown shape into a form and a flow that have the expected members, and
 * collects the names of whatever was unreadable. Control runs from the flow to a chain of nodes,
 * from a node to its branches, and from each branch back to a chain. One `damage` set is handed
 * down through all of these and filled on the way, so it may be turned into sentences only after
 * the reading is over. Objects are built anew at each level, and the stored ones are not written
 * to.
 */
import { ConditionOperator, FormFieldType, type AssigneeType } from '@/enums'
import { translate } from '@/utils/i18n'
import {
  type Assignee,
  type ConditionRule,
  createDefaultFlow,
  type FlowBranch,
  type FlowHolder,
  type FlowNode,
  FlowNodeType,
  isAssignedNode,
  isBranchNode,
  newId,
  type ProcessDesign,
  type ProcessFormField,
} from './design'
import { isRecord, textOf } from './untrusted'

type Stored = Record<string, unknown>
/** Names of the parts that can't be read. */
type Damage = Set<string>

/**
 * A working copy of a stored design that every screen can show, whatever was stored. Members that we don't know are
 * kept; what can't be read is left out and named in `problems`, sentences for the user.
 */
export function readStoredDesign(stored: { form?: unknown; flow?: unknown }): ProcessDesign & {
  problems: string[]
} {
  const damage = new Set<string>()
  const form = readForm(stored.form, damage)
  // An absent flow is no damage: it gives the default flow without a message. Only a flow that is
  // there but unreadable comes back as null and is reported below.
  const flow = stored.flow == null ? createDefaultFlow() : readFlow(stored.flow, damage)
  const problems = describe(damage)
  if (!flow) problems.push(translate('workflow.stored.newFlow'))
  if (damage.size) problems.push(translate('workflow.stored.kept'))
  return { form, flow: flow ?? createDefaultFlow(), problems }
}

/** The same for a flow that is only shown: null when there is none to show. */
export function readStoredFlow(stored: unknown): { flow: FlowNode | null; problems: string[] } {
  const damage = new Set<string>()
  const flow = stored == null ? null : readFlow(stored, damage)
  return { flow, problems: describe(damage) }
}

/**
 * A set keeps the order of insertion and drops repeats, so parts are listed once each, in the
 * order they were met.
 */
const describe = (damage: Damage): string[] =>
  damage.size
    ? [
        translate('workflow.stored.unreadable', {
          parts: [...damage].join(translate('workflow.text.listSep')),
        }),
      ]
    : []

function readForm(stored: unknown, damage: Damage): ProcessFormField[] {
  if (isOdd(stored, Array.isArray)) damage.add(translate('workflow.stored.form'))
  return asList(stored).flatMap((field, index) => {
    // An entry that is no record gets `['']`, so the next line reports it just like an unreadable
    // option. Options `['x', null]` become `['x', '']`: the field is reported and keeps `['x']`.
    const options = isRecord(field) ? asList(field.options).map(textOf) : ['']
    if (options.includes('')) damage.add(translate('workflow.stored.field', { n: index + 1 }))
    if (!isRecord(field)) return []
    return {
      ...field,
      field: textOf(field.field),
      label: textOf(field.label),
      type: (textOf(field.type) || FormFieldType.INPUT) as FormFieldType,
      required: Boolean(field.required),
      placeholder: textOf(field.placeholder),
      options: options.filter(Boolean),
    }
  })
}

function readFlow(stored: unknown, damage: Damage): FlowNode | null {
  // Without a start node at the root the whole flow is given up, since nothing after it could be
  // attached.
  if (!isRecord(stored) || stored.type !== FlowNodeType.START) {
    damage.add(translate('workflow.stored.flow'))
    return null
  }
  return readChain(stored, translate('workflow.node.start'), damage)
}

/**
 * Follows `next` in a loop and recurses only into branches, so a long chain does not deepen the
 * stack. `before` is the name to report when the very first element is unreadable.
 */
function readChain(stored: unknown, before: string, damage: Damage): FlowNode | null {
  const head: FlowHolder = { next: null }
  let last = head
  let name = before
  // A `next` of 7 after 「大额」 ends the chain there and reports what follows 「大额」; null ends it
  // silently.
  for (let rest = stored; rest != null; rest = (rest as Stored).next) {
    if (!isRecord(rest)) {
      damage.add(translate('workflow.stored.rest', { name }))
      break
    }
    const node = readNode(rest, damage)
    last.next = node
    last = node
    // An unnamed node leaves the last known name in place, so the message can still point
    // somewhere.
    name = node.name || name
  }
  return head.next
}

function readNode(stored: Stored, damage: Damage): FlowNode {
  const isStart = stored.type === FlowNodeType.START
  // The spread comes first so that the checked members override the stored ones. `next` is cleared
  // because `readChain` links the repaired successor itself.
  const node = {
    ...stored,
    // Nothing can refer to an element without an id, so a new one does no harm.
    id: textOf(stored.id) || (isStart ? 'start' : newId('node')),
    type: textOf(stored.type),
    name: textOf(stored.name),
    next: null,
  } as FlowNode
  const name = node.name || translate('workflow.validate.unnamedNode')
  // Also handed to the branches and the assignee, so their faults are reported under the name of
  // this node.
  const damaged = () => damage.add(translate('workflow.stored.node', { name }))

  if (isBranchNode(node)) {
    const branches = asList(stored.branches)
    if (isOdd(stored.branches, Array.isArray) || !branches.every(isRecord)) damaged()
    node.branches = branches.filter(isRecord).map((branch) => readBranch(branch, damaged, damage))
  } else if (isAssignedNode(node)) {
    if (isOdd(stored.assignee, isRecord)) damaged()
    // Set even when unreadable; otherwise the damaged value from the spread would remain.
    node.assignee = isRecord(stored.assignee) ? readAssignee(stored.assignee, damaged) : undefined
  } else if (!isStart) {
    // A node of unknown type stays in the chain, so whatever follows it is not lost.
    damage.add(translate('workflow.stored.unknown', { name, type: node.type }))
  }
  return node
}

function readAssignee(stored: Stored, damaged: () => void): Assignee {
  const ids = asList(stored.ids)
  // `textOf` serves as a test here: the id 0 gives '0' and passes, while null or '' fails. The
  // filter below returns the original ids, so numbers stay numbers.
  if (isOdd(stored.ids, Array.isArray) || !ids.every(textOf)) damaged()
  return {
    ...stored,
    type: textOf(stored.type) as AssigneeType,
    ids: ids.filter(textOf) as Assignee['ids'],
    names: asList(stored.names).map(textOf),
  }
}

/**
 * A group that isn't a list becomes an empty group instead of vanishing: `[{ field: 'x' }]` turns
 * into `[[]]`, which `validateFlow` then refuses as incomplete.
 */
function readBranch(stored: Stored, damaged: () => void, damage: Damage): FlowBranch {
  const groups = asList(stored.conditions)
  const isGroup = (group: unknown) => Array.isArray(group) && group.every(isRecord)
  if (isOdd(stored.conditions, Array.isArray) || !groups.every(isGroup)) damaged()
  const name = textOf(stored.name)
  return {
    ...stored,
    id: textOf(stored.id) || newId('branch'),
    name,
    defaultBranch: Boolean(stored.defaultBranch),
    conditions: groups.map((group) => asList(group).filter(isRecord).map(readRule)),
    next: readChain(stored.next, name, damage),
  }
}

/**
 * Values become text, so a stored 3 reads as '3'; a missing operator means equality.
 */
const readRule = (stored: Stored) =>
  ({
    ...stored,
    operator: textOf(stored.operator) || ConditionOperator.EQ,
    value: textOf(stored.value),
  }) as ConditionRule

/**
 * Gives an empty list for absent and for damaged values alike; callers that must tell them apart
 * ask `isOdd` as well.
 */
const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** There, but not what it should be. */
const isOdd = (value: unknown, isRight: (value: unknown) => boolean) => value != null && !isRight(value)
