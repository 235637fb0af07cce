/*
 * Checks a flow and a request form and answers with translated messages instead of throwing.
 * `validateFlow` walks the flow once, and its inner checks share the lists of errors, faulty ids
 * and ids already seen, so messages come in the order of the walk. Input may be damaged despite
 * its declared types, which is why texts and lists are read through the helpers of `./untrusted`.
 */
import { AssigneeType, FormFieldType } from '@/enums'
import { translate } from '@/utils/i18n'
import { isRuleComplete, suitsField } from './conditions'
import {
  type ConditionField,
  type ConditionRule,
  type FlowBranch,
  type FlowNode,
  FlowNodeType,
  isAssignedNode,
  isBranchNode,
  type ProcessFormField,
  walkFlow,
} from './design'
import { isRecord, listOf, recordsOf, textOf } from './untrusted'

/**
 * One letter and up to 63 more characters, 64 in all; a field key below may have 32.
 */
const ID = /^[A-Za-z][A-Za-z0-9_]{0,63}$/
const FIELD_KEY = /^[A-Za-z][A-Za-z0-9_]{0,31}$/

/** Names that the process engine keeps for its own variables. */
const RESERVED_KEY = /^(?:(?:initiator|assignee|loopCounter|execution|task)$|nrOf|wf)/

/**
 * The listed words are reserved only as a whole, `nrOf` and `wf` as beginnings: 'task' and
 * 'wfStatus' are refused, 'tasks' is not. Case matters.
 */
export const isReservedFieldKey = (key: string) => RESERVED_KEY.test(key)

export interface FlowFaults {
  errors: string[]
  /** The nodes and branches at fault. */
  invalidIds: Set<string>
}

/** What keeps a flow from being stored. */
export function validateFlow(
  start: FlowNode | null | undefined,
  fields: readonly (Pick<ConditionField, 'field'> & Partial<ConditionField>)[] = [],
): FlowFaults {
  const errors: string[] = []
  const invalidIds = new Set<string>()
  // Without a start node there is nothing to walk, so this single message is the whole answer.
  if (start?.type !== FlowNodeType.START) {
    return { errors: [translate('workflow.validate.noStart')], invalidIds }
  }

  const fieldOf = (rule: ConditionRule) => fields.find(({ field }) => field === rule.field)
  // Nodes and branches share this set, so a branch may not repeat the id of a node either.
  const seenIds = new Set<string>()
  let approvers = 0

  // Adds the message and marks the element together, so that the two stay in step. An element with
  // several faults has several messages but one entry among the ids.
  const report = ({ id }: FlowNode | FlowBranch, key: string, values?: Record<string, unknown>) => {
    invalidIds.add(textOf(id))
    errors.push(translate(key, values))
  }

  const checkId = (item: FlowNode | FlowBranch, name: string) => {
    const id = textOf(item.id)
    if (!ID.test(id)) report(item, 'workflow.validate.idInvalid', { name })
    else if (seenIds.has(id)) report(item, 'workflow.validate.idDuplicate', { name })
    seenIds.add(id)
  }

  // Only users and roles must have ids. An initiator or a department leader passes with an empty
  // list, since no branch below applies to them.
  const checkAssignee = (node: FlowNode, name: string) => {
    const approver = node.type === FlowNodeType.APPROVER
    const { type, ids } = node.assignee ?? {}
    if (!type) report(node, approver ? 'workflow.validate.noApprover' : 'workflow.validate.noCc', { name })
    else if (ids?.length) return
    else if (type === AssigneeType.USER) report(node, 'workflow.validate.noUser', { name })
    else if (type === AssigneeType.ROLE) report(node, 'workflow.validate.noRole', { name })
  }

  // Stops at the first kind of fault: incomplete, then unknown field, then unfit value. The later
  // steps rely on the earlier ones, as `flat` and the cast need groups made of real, complete
  // rules.
  const checkConditions = (branch: FlowBranch, name: string) => {
    const groups = listOf(branch.conditions).map(listOf)
    // `every` is true for an empty list, so the lengths are checked as well; otherwise a group
    // without rules would pass.
    const complete =
      groups.length > 0 &&
      groups.every(
        (rules) => rules.length > 0 && rules.every((rule) => isRecord(rule) && isRuleComplete(rule)),
      )
    if (!complete) return report(branch, 'workflow.validate.conditionIncomplete', { name })
    const rules = groups.flat() as ConditionRule[]
    // An empty list of fields means that the form isn't known here, so references are not checked.
    if (fields.length && !rules.every(fieldOf)) {
      return report(branch, 'workflow.validate.fieldMissing', { name })
    }
    const unfit = rules.find((rule) => !suitsField(rule, fieldOf(rule)))
    if (unfit) {
      const field = fieldOf(unfit)?.label ?? unfit.field
      report(branch, 'workflow.validate.conditionUnfit', { name, field })
    }
  }

  const checkBranches = (node: FlowNode, name: string) => {
    // Entries that aren't records are dropped before counting: `[null, branch]` counts as one
    // branch and is too few.
    const branches = recordsOf(node.branches)
    const conditional = node.type === FlowNodeType.CONDITION
    if (branches.length < 2) report(node, 'workflow.validate.minBranches', { name })
    // Parallel nodes are exempt, as they have neither a default branch nor conditions to check.
    if (conditional && branches.filter(({ defaultBranch }) => defaultBranch).length !== 1) {
      report(node, 'workflow.validate.oneDefault', { name, branch: translate('workflow.node.defaultBranch') })
    }
    for (const branch of branches) {
      const branchName = textOf(branch.name) || translate('workflow.validate.unnamedBranch')
      checkId(branch, branchName)
      if (!textOf(branch.name).trim()) report(branch, 'workflow.validate.branchNameEmpty', { name })
      if (conditional && !branch.defaultBranch) checkConditions(branch, branchName)
    }
  }

  walkFlow(start, (node) => {
    const name = textOf(node.name) || translate('workflow.validate.unnamedNode')
    checkId(node, name)
    // Tested after trimming, so a name of spaces is refused too, although it doesn't get the text
    // for unnamed nodes.
    if (!textOf(node.name).trim()) report(node, 'workflow.validate.nodeNameEmpty')
    if (node.type === FlowNodeType.APPROVER) approvers++
    if (isAssignedNode(node)) checkAssignee(node, name)
    if (isBranchNode(node)) checkBranches(node, name)
  })
  // The count is complete only after the walk, so the message is put in front afterwards. It marks
  // no id, since no single node is at fault.
  if (!approvers) errors.unshift(translate('workflow.validate.noApproverNode'))
  return { errors, invalidIds }
}

/** What keeps a request form from being stored. */
export function validateFormFields(fields: readonly ProcessFormField[]): string[] {
  const errors: string[] = []
  const seenKeys = new Set<string>()
  for (const [index, field] of listOf(fields).entries()) {
    const n = index + 1
    const label = textOf(field?.label).trim()
    const name = label || translate('workflow.form.nthField', { n })
    const key = textOf(field?.field)
    if (!label) errors.push(translate('workflow.form.nthFieldNoName', { n }))
    // The three checks exclude each other, so a key gets one message at most. The key is
    // remembered even when refused, but a second use of it is then refused for the same reason
    // again.
    if (!FIELD_KEY.test(key)) errors.push(translate('workflow.form.keyInvalid', { name }))
    else if (isReservedFieldKey(key)) errors.push(translate('workflow.form.keyReserved', { name, key }))
    else if (seenKeys.has(key)) errors.push(translate('workflow.form.keyDuplicate', { key }))
    seenKeys.add(key)
    if (field?.type === FormFieldType.SELECT && !field.options?.length) {
      errors.push(translate('workflow.form.needOption', { name }))
    }
  }
  return errors
}
