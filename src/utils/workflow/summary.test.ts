/*
 * Pins the exact wording of the summaries on approver and copy nodes and on condition branches.
 * Each table row holds the expected text and the members that lead to it, laid over a freshly
 * built node or branch.
 */
import { expect, it } from 'vitest'
import {
  createBranch,
  createFlowNode,
  type Assignee,
  type ConditionField,
  type ConditionRule,
  type FlowNode,
} from './design'
import { branchConditionSummary, nodeSummary } from './summary'

const people = ['王强', '李娜', '陈静', '刘洋', '黄敏']
/**
 * Ids count from 1 and match the names by position; `users(0)` is an assignee with nobody in it.
 */
const users = (count: number): Assignee => ({
  type: 'USER',
  ids: people.slice(0, count).map((_, index) => index + 1),
  names: people.slice(0, count),
})

// Rows that set no `approveMode` show the one `createFlowNode` gives. A single user shows no mode,
// but a single role does, and a copy node shows none even for two people.
it.each<[string, Partial<FlowNode>]>([
  ['', { assignee: users(0) }],
  ['', { assignee: undefined }],
  ['王强', { assignee: users(1) }],
  ['王强、李娜、陈静（或签）', { assignee: users(3) }],
  ['王强、李娜、陈静 等 5 人（会签）', { assignee: users(5), approveMode: 'AND' }],
  ['王强、李娜', { assignee: users(2), type: 'CC' }],
  ['未设置姓名', { assignee: { type: 'USER', ids: [1], names: ['13800138000'] } }],
  ['角色：财务（或签）', { assignee: { type: 'ROLE', ids: [3], names: ['财务'] } }],
  ['角色：3（或签）', { assignee: { type: 'ROLE', ids: [3], names: [] } }],
  ['直属主管', { assignee: { type: 'DEPT_LEADER', ids: [], names: [] } }],
  ['第 2 级主管', { assignee: { type: 'DEPT_LEADER', ids: [], names: [], level: 2 } }],
  ['发起人自己', { assignee: { type: 'INITIATOR', ids: [], names: [] } }],
])('a node says %j', (text, members) => {
  expect(nodeSummary({ ...createFlowNode('APPROVER'), ...members })).toBe(text)
})

/**
 * Options come in both accepted forms, pairs and plain texts, and one pair has a number as its
 * value.
 */
const fields: ConditionField[] = [
  { field: 'amount', label: '金额', type: 'NUMBER' },
  {
    field: 'kind',
    label: '类别',
    type: 'SELECT',
    options: [{ label: '设备', value: 'EQUIP' }, { label: '三号', value: 3 }, '原料'],
  },
]
/**
 * Without a field and a value it is incomplete and must leave no trace in the text, not even a
 * joining word.
 */
const blank: ConditionRule = { operator: 'EQ', value: '' }

// The list with mixed commas checks that both widths separate, that spaces are trimmed, that '3'
// finds the numeric option 3, and that a value without an option is shown as it is.
it.each<[string, ConditionRule[][]]>([
  ['', [[blank]]],
  ['days 大于等于 3', [[{ field: 'days', operator: 'GE', value: '3' }]]],
  ['类别 属于 设备、三号、原料、别的', [[{ field: 'kind', operator: 'IN', value: 'EQUIP， 3,原料,别的' }]]],
  [
    '金额 大于 10 且 类别 等于 设备 或 金额 等于 0',
    [
      [
        { field: 'amount', operator: 'GT', value: '10' },
        blank,
        { field: 'kind', operator: 'EQ', value: 'EQUIP' },
      ],
      [blank],
      [{ field: 'amount', operator: 'EQ', value: '0' }],
    ],
  ],
])('a branch says %j', (text, conditions) => {
  expect(branchConditionSummary({ ...createBranch('A'), conditions }, fields)).toBe(text)
})
