/*
 * Pairs the codes of the workflow settings with translated labels, for choices on screen and for
 * the texts in `summary.ts`. `labelled` stores only translation keys and returns a function, so
 * each call translates afresh and builds a new array. The leader levels are numbers and are built
 * separately: level 1 has its own text, and 2 to 10 are numbered.
 */
import { ApproveMode, AssigneeType, ConditionOperator, FormFieldType } from '@/enums'
import { translate } from '@/utils/i18n'
import { EmptyAction } from './design'

export interface LabelledValue<V> {
  value: V
  label: string
}

/** Enum values with their labels, in display order; asked for when shown, since texts arrive after the code. */
function labelled<V extends string>(keys: Record<V, string>): () => LabelledValue<V>[] {
  // `Object.entries` keeps the order of insertion for keys that don't look like integers, so the
  // order of the lines in each table below is the order shown.
  return () =>
    (Object.entries(keys) as [V, string][]).map(([value, key]) => ({ value, label: translate(key) }))
}

/**
 * The record type wants a key for each member of the enum, so a new member doesn't compile until
 * it has a text here. The same holds for the tables that follow.
 */
export const fieldTypeOptions = labelled<FormFieldType>({
  [FormFieldType.INPUT]: 'workflow.fieldType.input',
  [FormFieldType.TEXTAREA]: 'workflow.fieldType.textarea',
  [FormFieldType.NUMBER]: 'workflow.fieldType.number',
  [FormFieldType.DATE]: 'workflow.fieldType.date',
  [FormFieldType.SELECT]: 'workflow.fieldType.select',
})

export const assigneeTypeOptions = labelled<AssigneeType>({
  [AssigneeType.USER]: 'workflow.assignee.user',
  [AssigneeType.ROLE]: 'workflow.assignee.role',
  [AssigneeType.DEPT_LEADER]: 'workflow.assignee.deptLeader',
  [AssigneeType.INITIATOR]: 'workflow.assignee.initiator',
})

/**
 * `nodeSummary` looks up its label for the mode here, so a changed text shows on the cards too.
 */
export const approveModeOptions = labelled<ApproveMode>({
  [ApproveMode.SEQUENTIAL]: 'workflow.approveMode.sequential',
  [ApproveMode.AND]: 'workflow.approveMode.and',
  [ApproveMode.OR]: 'workflow.approveMode.or',
})

/**
 * The same codes as above, but `label` holds the longer explanation.
 */
export const approveModeDescriptions = labelled<ApproveMode>({
  [ApproveMode.SEQUENTIAL]: 'workflow.approveMode.sequentialDesc',
  [ApproveMode.AND]: 'workflow.approveMode.andDesc',
  [ApproveMode.OR]: 'workflow.approveMode.orDesc',
})

export const emptyActionOptions = labelled<EmptyAction>({
  [EmptyAction.AUTO_PASS]: 'workflow.emptyAction.autoPass',
  [EmptyAction.TO_ADMIN]: 'workflow.emptyAction.toAdmin',
})

/**
 * These labels stand between field and value in a branch summary, as in 「金额 大于 10」, so they must
 * read well there.
 */
export const operatorOptions = labelled<ConditionOperator>({
  [ConditionOperator.EQ]: 'workflow.operator.eq',
  [ConditionOperator.NE]: 'workflow.operator.ne',
  [ConditionOperator.GT]: 'workflow.operator.gt',
  [ConditionOperator.GE]: 'workflow.operator.ge',
  [ConditionOperator.LT]: 'workflow.operator.lt',
  [ConditionOperator.LE]: 'workflow.operator.le',
  [ConditionOperator.IN]: 'workflow.operator.in',
  [ConditionOperator.CONTAINS]: 'workflow.operator.contains',
})

/** The heads above an initiator, from the nearest up. */
export const leaderLevelOptions = (): LabelledValue<number>[] => [
  { value: 1, label: translate('workflow.leader.directWithDept') },
  ...Array.from({ length: 9 }, (_, index) => ({
    value: index + 2,
    label: translate('workflow.leader.level', { n: index + 2 }),
  })),
]

/** Addressed by chosen people or roles, not by their relation to the initiator. */
export const needsIds = (type: AssigneeType | undefined) =>
  type === AssigneeType.USER || type === AssigneeType.ROLE
