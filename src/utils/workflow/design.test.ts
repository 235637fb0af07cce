/*
 * Tests how a flow is built, edited and walked: a linked chain of nodes, where a branch node holds
 * further chains in its branches. Edits change the flow in place through the holder, which is
 * whatever comes directly before the node concerned. That is why the tests keep hold of nodes from
 * before an edit and check where those end up.
 */
import { describe, expect, it } from 'vitest'
import {
  addBranch,
  createDefaultFlow,
  createFlowNode,
  createStartNode,
  insertNodeAfter,
  moveBranch,
  normalizeFormFields,
  removeBranch,
  removeNodeAfter,
  walkFlow,
  type FlowNode,
  type FlowNodeType,
  type ProcessFormField,
} from './design'

const names = (node: FlowNode) => node.branches!.map(({ name }) => name)

/**
 * A new condition node already has two branches, the default one among them, so `branches` counts
 * that too and a lower number adds nothing.
 */
function conditionAfter(start: FlowNode, branches = 2): FlowNode {
  const node = insertNodeAfter(start, 'CONDITION')
  while (node.branches!.length < branches) addBranch(node)
  return node
}

describe('a new flow', () => {
  it('starts with an approver whom nobody has been chosen for', () => {
    // Ids are random, so only their shape can be compared.
    const id = expect.stringMatching(/^node_[0-9a-z]{8}$/)

    expect(createDefaultFlow()).toEqual({
      id: 'start',
      type: 'START',
      name: '发起人',
      next: {
        id,
        type: 'APPROVER',
        name: '审批人',
        assignee: { type: 'USER', ids: [], names: [] },
        approveMode: 'OR',
        emptyAction: 'AUTO_PASS',
        next: null,
      },
    })
  })

  it('gets condition nodes with one blank condition and a default branch', () => {
    const stored = JSON.parse(JSON.stringify(createFlowNode('CONDITION'))) as FlowNode

    expect(stored.branches).toEqual([
      expect.objectContaining({
        name: '条件1',
        defaultBranch: false,
        conditions: [[{ operator: 'EQ', value: '' }]],
      }),
      expect.objectContaining({ name: '其他情况', defaultBranch: true, conditions: [] }),
    ])
  })

  it('refuses kinds that nobody can insert', () => {
    expect(() => createFlowNode('START')).toThrow('未知节点类型：START')
    // The cast lets a kind outside the type reach the switch, whose default case throws.
    expect(() => createFlowNode('ROBOT' as FlowNodeType)).toThrow('未知节点类型：ROBOT')
  })
})

describe('editing a flow', () => {
  it('links an inserted node between its neighbours and closes the gap of a removed one', () => {
    const start = createDefaultFlow()
    const approver = start.next
    const copy = insertNodeAfter(start, 'CC')
    expect([start.next, copy.next]).toEqual([copy, approver])

    removeNodeAfter(start)
    expect(start.next).toBe(approver)
    // Nothing follows the approver, so this leaves the chain as it is.
    removeNodeAfter(approver!)
    expect(approver!.next).toBeNull()
  })

  it('keeps the default branch last and numbers new ones by how many there are', () => {
    const start = createStartNode()
    const node = conditionAfter(start, 4)
    expect(names(node)).toEqual(['条件1', '条件2', '条件3', '其他情况'])

    // Two conditions remain after this, so the next one is numbered 2 + 1 = 3 and 条件3 appears
    // twice: names needn't be unique.
    removeBranch(start, node, node.branches![0]!)
    addBranch(node)
    expect(names(node)).toEqual(['条件2', '条件3', '条件3', '其他情况'])

    const parallel = createFlowNode('PARALLEL')
    addBranch(parallel)
    expect(names(parallel)).toEqual(['分支1', '分支2', '分支3'])
  })

  it('removes the whole node with the last branch but one', () => {
    const start = createDefaultFlow()
    const approver = start.next
    const node = conditionAfter(start)

    // With only two branches the node itself goes, and the approver behind it moves up to the
    // start node.
    removeBranch(start, node, node.branches![0]!)

    expect(start.next).toBe(approver)
  })

  // In the rows that change nothing, index 0 has no branch before it, index 1 would swap with the
  // default branch, and index 2 is that branch.
  it.each([
    [0, 1, ['条件2', '条件1', '其他情况']],
    [1, -1, ['条件2', '条件1', '其他情况']],
    [0, -1, ['条件1', '条件2', '其他情况']],
    [1, 1, ['条件1', '条件2', '其他情况']],
    [2, -1, ['条件1', '条件2', '其他情况']],
  ] as const)('moves branch %i by %i, never past the default one', (index, step, order) => {
    const node = conditionAfter(createStartNode(), 3)

    moveBranch(node, node.branches![index]!, step)

    expect(names(node)).toEqual(order)
  })

  it('walks into each branch before it goes on', () => {
    const start = createStartNode()
    const node = conditionAfter(start)
    const [branch] = node.branches!
    insertNodeAfter(node, 'APPROVER')
    // Both are inserted directly behind the branch, so the approver that comes second ends up
    // before the CC.
    insertNodeAfter(branch!, 'CC')
    insertNodeAfter(branch!, 'APPROVER')
    const visits: unknown[] = []

    walkFlow(start, ({ type }, within) => visits.push([type, within?.name]))

    expect(visits).toEqual([
      ['START', undefined],
      ['CONDITION', undefined],
      ['APPROVER', '条件1'],
      ['CC', '条件1'],
      ['APPROVER', undefined],
    ])
  })
})

it('stores options for dropdown fields only', () => {
  const field = { field: 'a', label: 'A', required: false, placeholder: '' }
  const fields: ProcessFormField[] = [
    { ...field, type: 'INPUT', options: ['left over'] },
    { ...field, type: 'SELECT' },
  ]

  // Options left over on the INPUT field are dropped, and the SELECT field without any gets an
  // empty list.
  expect(normalizeFormFields(fields)).toEqual([
    { ...field, type: 'INPUT' },
    { ...field, type: 'SELECT', options: [] },
  ])
})
