/*
 * Tests the checks that a flow and a request form must pass before they are stored, mostly by
 * comparing the full list of messages. The flow cases start from `soundFlow`, spoil one thing and
 * expect just the fault that follows, so that base must itself be free of errors. The form cases
 * do the same with a single sound field.
 */
import { describe, expect, it } from 'vitest'
import {
  addBranch,
  createDefaultFlow,
  createStartNode,
  insertNodeAfter,
  type ConditionField,
  type ConditionRule,
  type FlowNode,
  type ProcessFormField,
} from './design'
import { validateFlow, validateFormFields } from './validation'

/** Start, an approver, and a condition node with one sound condition. */
function soundFlow() {
  const start = createStartNode()
  // The approver is inserted after the start as well, so it lands before the condition node:
  // start, approver, condition. The case of the repeated id relies on this, as the later node is
  // the one reported.
  const node = insertNodeAfter(start, 'CONDITION')
  const approver = insertNodeAfter(start, 'APPROVER')
  const branch = node.branches![0]!
  // An initiator needs no ids, which makes this the shortest complete assignee.
  approver.assignee = { type: 'INITIATOR', ids: [], names: [] }
  // The first branch is the one with conditions; the node already has its default branch besides.
  branch.conditions = [[{ field: 'days', operator: 'GE', value: '3' }]]
  return { start, approver, node, branch }
}

type Parts = ReturnType<typeof soundFlow>

const amount: ConditionField = { field: 'amount', label: '金额', type: 'NUMBER' }
const kind: ConditionField = {
  field: 'kind',
  label: '类别',
  type: 'SELECT',
  options: [
    { label: '报废', value: 'SCRAP' },
    { label: '返工', value: 'REWORK' },
  ],
}

describe('the flow', () => {
  it('passes when everybody is chosen and every condition is filled in', () => {
    const { start } = soundFlow()

    expect(validateFlow(start, [{ field: 'days' }])).toEqual({ errors: [], invalidIds: new Set() })
    // Without a list of fields, the check that a condition's field exists is skipped.
    expect(validateFlow(start).errors).toEqual([])
  })

  // Returns a function that changes the only rule of the first branch, in the form the table below
  // expects.
  const rule = (change: Partial<ConditionRule>) => (parts: Parts) =>
    Object.assign(parts.branch.conditions[0]![0]!, change)

  // A row holds its title, the change, the messages and the ids to be marked. Making the first
  // branch a default also ends the check of its conditions, so only the node is reported. Taking
  // away the first branch leaves the default one, so the count of branches is the sole fault.
  it.each<[string, (parts: Parts) => unknown, string[], (parts: Parts) => string[]]>([
    [
      'nobody chosen',
      (p) => (p.approver.assignee!.type = 'USER'),
      ['「审批人」未选择成员'],
      (p) => [p.approver.id],
    ],
    [
      'no role chosen',
      (p) => (p.approver.assignee!.type = 'ROLE'),
      ['「审批人」未选择角色'],
      (p) => [p.approver.id],
    ],
    ['no assignee', (p) => delete p.approver.assignee, ['「审批人」未设置审批人'], (p) => [p.approver.id]],
    ['a blank name', (p) => (p.approver.name = ' '), ['存在未填写名称的节点'], (p) => [p.approver.id]],
    ['a bad id', (p) => (p.approver.id = '1x'), ['「审批人」的标识不合法'], () => ['1x']],
    [
      'an id used twice',
      (p) => (p.node.id = p.approver.id),
      ['「条件分支」的标识重复'],
      (p) => [p.approver.id],
    ],
    ['a blank value', rule({ value: '  ' }), ['「条件1」的条件未填写完整'], (p) => [p.branch.id]],
    ['no field', rule({ field: undefined }), ['「条件1」的条件未填写完整'], (p) => [p.branch.id]],
    [
      'a group without rules',
      (p) => p.branch.conditions.push([]),
      ['「条件1」的条件未填写完整'],
      (p) => [p.branch.id],
    ],
    [
      'a field that is gone',
      rule({ field: 'gone' }),
      ['「条件1」引用了表单中不存在的字段'],
      (p) => [p.branch.id],
    ],
    [
      'two default branches',
      (p) => (p.branch.defaultBranch = true),
      ['「条件分支」必须有且只有一个「其他情况」分支'],
      (p) => [p.node.id],
    ],
    [
      'a nameless branch',
      (p) => (p.branch.name = ''),
      ['「条件分支」存在未填写名称的分支'],
      (p) => [p.branch.id],
    ],
    ['one branch', (p) => p.node.branches!.shift(), ['「条件分支」至少需要 2 个分支'], (p) => [p.node.id]],
  ])('is refused for %s', (_fault, spoil, errors, ids) => {
    const parts = soundFlow()
    spoil(parts)

    const result = validateFlow(parts.start, [{ field: 'days' }])

    // The ids are looked up after the change, so a row that alters an id expects the altered one.
    expect(result).toEqual({ errors, invalidIds: new Set(ids(parts)) })
  })

  // A comma groups digits in '100,000' for a single comparison but separates values for IN, where
  // '1, x' fails on its second piece. A select accepts an option's value or its label, and any
  // value while it has no options. Ordering operators are refused for plain text, and a date field
  // wants a date.
  it.each<[ConditionField, ConditionRule['operator'], string, boolean]>([
    [amount, 'GE', '100000.50', true],
    [amount, 'GE', '100,000', true],
    [amount, 'GE', 'abc', false],
    [amount, 'GE', '10万', false],
    [amount, 'IN', '1, 2.5', true],
    [amount, 'IN', '1, x', false],
    [amount, 'CONTAINS', '1', false],
    [{ ...amount, type: 'INPUT' }, 'GT', '3', false],
    [{ ...amount, type: 'INPUT' }, 'CONTAINS', 'a,b', true],
    [{ ...amount, type: 'DATE' }, 'LT', '3', false],
    [{ ...amount, type: 'DATE' }, 'LT', '2026-03-01', true],
    [kind, 'IN', 'SCRAP，返工', true],
    [kind, 'IN', '报废了', false],
    [kind, 'EQ', 'GONE', false],
    [{ ...kind, options: [] }, 'EQ', 'LATER', true],
  ])('of %j asks for %s %j: %s', (field, operator, value, passes) => {
    const { start, branch } = soundFlow()
    // Replaces the rule on `days`, so that the field under test is the only one referred to.
    branch.conditions = [[{ field: field.field, operator, value }]]

    const errors = passes ? [] : [`「条件1」中「${field.label}」的条件无效：请检查运算符和值`]
    expect(validateFlow(start, [field]).errors).toEqual(errors)
  })

  // The missing approver is known only after the whole walk, yet its message leads. The others
  // show the order of the walk: the branch itself, the node inside it, then what follows the
  // condition node.
  it('names a missing approver first and the rest in reading order', () => {
    const start = createStartNode()
    const node = insertNodeAfter(start, 'CONDITION')
    insertNodeAfter(node, 'CC').name = '最后'
    insertNodeAfter(node.branches![0]!, 'CC').name = '里面'

    expect(validateFlow(start).errors).toEqual([
      '流程至少需要一个审批人节点',
      '「条件1」的条件未填写完整',
      '「里面」未选择成员',
      '「最后」未选择成员',
    ])
  })

  it('asks parallel branches for no conditions', () => {
    const { start } = soundFlow()
    // Neither branch has a condition and none is a default; for a condition node both would be
    // faults.
    addBranch(insertNodeAfter(start, 'PARALLEL'))

    expect(validateFlow(start).errors).toEqual([])
  })

  // Without a start node nothing else is checked, so there is one message and no id is marked.
  it.each([null, undefined, {}, { type: 'APPROVER' }])('has no initiator in %o', (root) => {
    expect(validateFlow(root as FlowNode)).toEqual({ errors: ['流程缺少发起人节点'], invalidIds: new Set() })
  })

  it('answers messages for a damaged document instead of failing', () => {
    // Nearly every member has the wrong type, down to a `next` that is text. The test asks only
    // for some message and no exception, not for a certain wording.
    const damaged = {
      ...createDefaultFlow(),
      next: { id: 5, type: 'CONDITION', name: 7, branches: [null, { conditions: 'x' }], next: 'lost' },
    }

    expect(validateFlow(damaged as unknown as FlowNode).errors).not.toEqual([])
  })
})

describe('the request form', () => {
  const field = (change: Partial<ProcessFormField>): ProcessFormField => ({
    field: 'days',
    label: '天数',
    type: 'NUMBER',
    required: false,
    placeholder: '',
    ...change,
  })

  // Reserved names are matched by case: 'task' and 'wfStatus' are refused, 'Task' and 'WFStatus'
  // pass. A key of 33 letters is one too long. In the last row the blank label is reported, and
  // the second message falls back on the field's position.
  it.each<[Partial<ProcessFormField>, string[]]>([
    [{ field: 'Days_2' }, []],
    [{ field: 'Task' }, []],
    [{ field: 'WFStatus' }, []],
    [{ field: '2days' }, ['「天数」的字段标识需以字母开头，只含字母、数字、下划线，最多 32 位']],
    [{ field: 'a'.repeat(33) }, ['「天数」的字段标识需以字母开头，只含字母、数字、下划线，最多 32 位']],
    [{ field: 'task' }, ['「天数」的字段标识「task」为系统保留字']],
    [{ field: 'nrOfInstances' }, ['「天数」的字段标识「nrOfInstances」为系统保留字']],
    [{ field: 'wfStatus' }, ['「天数」的字段标识「wfStatus」为系统保留字']],
    [{ type: 'SELECT', options: [] }, ['「天数」至少需要一个选项']],
    [{ label: ' ', type: 'SELECT' }, ['第 1 个字段未填写名称', '「第 1 个字段」至少需要一个选项']],
  ])('with %o gives %j', (change, errors) => {
    expect(validateFormFields([field(change)])).toEqual(errors)
  })

  // Each key gets one message at most: the reserved one is reported twice as reserved and not also
  // as a duplicate.
  it('refuses a key that is used twice, unless it is refused already', () => {
    expect(validateFormFields([field({}), field({})])).toEqual(['字段标识「days」重复'])
    expect(validateFormFields([field({ field: 'task' }), field({ field: 'task' })])).toEqual(
      Array(2).fill('「天数」的字段标识「task」为系统保留字'),
    )
  })
})
