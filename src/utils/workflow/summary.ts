/*
 * Puts the settings of a flow into short texts for display. `nodeSummary` takes the people from
 * `assigneeSummary` and adds the approval mode where one matters, while `branchConditionSummary`
 * builds its text rule by rule through `ruleText`. An empty string means that there is nothing to
 * say yet. Codes without a known label are shown as they are.
 */
import { AssigneeType } from '@/enums'
import { translate } from '@/utils/i18n'
import { personName } from '@/utils/person'
import { isRuleComplete, normalizeOptions, valuesOf } from './conditions'
import {
  type ConditionField,
  type ConditionRule,
  type FlowBranch,
  type FlowNode,
  FlowNodeType,
  isAssignedNode,
} from './design'
import { approveModeOptions, needsIds, operatorOptions } from './vocabulary'

/** The people of an approver or copy node; '' while none are chosen. */
export function assigneeSummary({ assignee }: FlowNode): string {
  if (!assignee) return ''
  const { type, ids, names, level = 1 } = assignee
  // Both kinds that depend on the initiator are settled before the check on `ids`, because their
  // list is normally empty and they would come out as not chosen.
  if (type === AssigneeType.INITIATOR) return translate('workflow.assignee.initiator')
  if (type === AssigneeType.DEPT_LEADER) {
    return level === 1
      ? translate('workflow.leader.direct')
      : translate('workflow.leader.level', { n: level })
  }
  if (!ids.length) return ''

  const unnamed = translate('components.user.unnamed')
  // Users go by `ids`, so one without a stored name still counts and gets the unnamed text. Roles
  // show their names, or their ids when no name is stored.
  const who =
    type === AssigneeType.USER
      ? ids.map((_, index) => personName({ name: names[index] }, unnamed))
      : names.length
        ? names
        : ids.map(String)
  // Five people give three names and the total: 「王强、李娜、陈静 等 5 人」.
  const listed = who.slice(0, 3).join(translate('workflow.text.listSep'))
  const people =
    who.length > 3 ? translate('workflow.text.andMore', { names: listed, n: who.length }) : listed
  return type === AssigneeType.ROLE ? translate('workflow.text.rolePrefix') + people : people
}

/** What the card of an approver or copy node says. */
export function nodeSummary(node: FlowNode): string {
  if (!isAssignedNode(node)) return ''
  const who = assigneeSummary(node)
  const { assignee, approveMode } = node
  // A role counts as several even with one id, since the id doesn't tell how many people hold it.
  const severalDecide =
    needsIds(assignee?.type) && (assignee!.type === AssigneeType.ROLE || assignee!.ids.length > 1)
  if (node.type === FlowNodeType.CC || !who || !severalDecide) return who
  const mode = approveModeOptions().find(({ value }) => value === approveMode)?.label ?? approveMode
  return translate('workflow.text.withMode', { who, mode })
}

/** When a condition branch is taken; '' while its conditions are incomplete. */
export function branchConditionSummary(branch: FlowBranch, fields: readonly ConditionField[] = []): string {
  if (branch.defaultBranch) return translate('workflow.text.defaultBranchDesc')
  // Rules within a group are joined by "and", groups by "or". Incomplete rules drop out first, and
  // a group left empty is removed so that no stray "or" appears.
  return branch.conditions
    .map((group) =>
      group
        .filter(isRuleComplete)
        .map((rule) => ruleText(rule, fields))
        .join(translate('workflow.text.and')),
    )
    .filter(Boolean)
    .join(translate('workflow.text.or'))
}

function ruleText(rule: ConditionRule, fields: readonly ConditionField[]): string {
  const { field, operator } = rule
  const known = fields.find((other) => other.field === field)
  const options = normalizeOptions(known?.options)
  // Rule values are text while option values may be numbers, hence the comparison as strings.
  const values = valuesOf(rule).map(
    (piece) => options.find((option) => String(option.value) === piece)?.label ?? piece,
  )
  return [
    known?.label || field,
    operatorOptions().find((option) => option.value === operator)?.label ?? operator,
    values.join(translate('workflow.text.listSep')),
  ].join(' ')
}
