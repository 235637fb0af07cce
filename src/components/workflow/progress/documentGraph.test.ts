/*
 * Runs real flows from the table through buildDocumentGraph and checks pixel positions, the
 * transitions counted as taken, and the people and times on the nodes. graphOf prepares the input
 * and adds lookups, and places reduces the nodes to coordinates. The expected numbers follow from
 * the layout constants, so changing a box size, column or lane width means working them out again.
 */
import { expect, test } from 'vitest'
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { flowOf } from './documentFlows'
import { buildDocumentGraph, type StateChange } from './documentGraph'

function graphOf(
  kind: string,
  record: Record<string, unknown>,
  more: { instance?: Partial<ApprovalInstanceDetail>; history?: StateChange[] } = {},
) {
  const graph = buildDocumentGraph(flowOf(kind, record)!, {
    record,
    status: record.status as string,
    // Labels are the bare state names, which keeps these tests independent of the dictionaries.
    stateLabel: (state) => state,
    history: more.history,
    instance: more.instance as ApprovalInstanceDetail,
  })
  return {
    ...graph,
    node: (id: string) => graph.nodes.find((node) => node.id === id),
    passed: graph.edges.filter(({ recorded }) => recorded).map(({ from, to }) => `${from} ${to}`),
  }
}

const places = ({ nodes }: { nodes: { id: string; x: number; y: number }[] }) =>
  Object.fromEntries(nodes.map(({ id, x, y }) => [id, [x, y]]))

test('ways that skip a state run above the row, ways back below it', () => {
  // One skip moves the row down by a lane, from 22 to 52. The boxes end at 148, three lanes below
  // add 90 and the margin 22, which makes the height 260.
  const graph = graphOf('voucher', { status: 'DRAFT' })
  expect([graph.width, graph.height]).toEqual([1010, 260])
  expect(places(graph)).toEqual({
    DRAFT: [22, 52],
    APPROVING: [286, 52],
    AUDITED: [550, 52],
    POSTED: [814, 52],
  })
  // The holes pass over pass and post. The direct way has index 3, so it leaves at 0.27 + 3 * 0.14
  // = 0.69 of the box's width.
  const [submit, , , direct, ...back] = graph.edges
  expect([submit!.labelX, submit!.labelY, submit!.via]).toEqual([241, 91, undefined])
  expect(direct).toMatchObject({ fromSide: 'top', toSide: 'top', via: [{ y: 22 }, { y: 22 }], labelY: 14 })
  expect(direct!.labelX).toBeCloseTo(373)
  expect(direct!.fromRatio).toBeCloseTo(0.69)
  expect(back.map(({ via, fromSide }) => [via![0]!.y, fromSide])).toEqual([
    [178, 'bottom'],
    [208, 'bottom'],
    [238, 'bottom'],
  ])
})

// Both side states come from PENDING in column 0 and want column 1. REJECTED is met first and
// takes it, so RETURNED moves on to column 2.
test('states off the path stand in a row below, each in a column of its own', () => {
  expect(places(graphOf('stockHold', { status: 'PENDING' }))).toEqual({
    PENDING: [22, 22],
    RELEASED: [286, 22],
    REJECTED: [286, 268],
    RETURNED: [550, 268],
  })
})

// No transition leads to DRAFT here, so it gets column 0 of the lower row.
test('a state that the kind does not know is shown as well', () => {
  const graph = graphOf('inquiry', { status: 'DRAFT' })
  expect(graph.current).toBe('DRAFT')
  expect(places(graph)).toMatchObject({ CLOSED: [286, 178], DRAFT: [22, 178] })
})

test('a document that only records a fact is one box', () => {
  const graph = graphOf('trade', {})
  expect([graph.width, graph.height, graph.edges.length]).toEqual([390, 140, 0])
})

/**
 * The instance id alone marks the way into APPROVING as taken, even when no instance is loaded.
 */
const record = { status: 'APPROVING', flowInstanceId: '7' }

test.each([
  ['RUNNING', ['DRAFT APPROVING']],
  ['APPROVED', ['DRAFT APPROVING', 'APPROVING APPROVED']],
  ['REJECTED', ['DRAFT APPROVING', 'APPROVING DRAFT']],
  ['CANCELED', ['DRAFT APPROVING', 'APPROVING DRAFT']],
  [undefined, ['DRAFT APPROVING']],
] as const)('an approval that is %s has taken the document through %o', (status, passed) => {
  expect(graphOf('expenseClaim', record, { instance: status && { status, records: [] } }).passed).toEqual(
    passed,
  )
})

test('a running approval names each person it waits for once', () => {
  const waiting = (userName: string | null) => ({ action: 'PENDING', nodeName: '审批', userName }) as const
  const instance = {
    startTime: '2026-03-02 10:00:00',
    records: [
      { action: 'START', nodeName: '发起人', userName: '林晓彤' } as const,
      waiting('方敏'),
      waiting('方敏'),
      waiting(null),
      waiting('陈悦'),
    ],
  }
  expect(graphOf('expenseClaim', record, { instance }).node('APPROVING')).toMatchObject({
    actor: '待处理：方敏、陈悦',
    time: '2026-03-02 10:00:00',
  })
})

// The second entry matches no transition, so it marks no edge, yet as the latest arrival in NEEDS
// it supplies that node's actor. INITIAL has no entry and falls back to the record's creator.
test('the log of changes tells more than the record', () => {
  const moved = (fromStage: string, toStage: string, userName: string) => ({
    fromStage,
    toStage,
    userName,
    createTime: '2026-03-02',
  })
  const graph = graphOf(
    'opportunity',
    { status: 'PROPOSAL', createByName: '林晓彤', createTime: '2026-03-01' },
    { history: [moved('INITIAL', 'NEEDS', '方敏'), moved('PROPOSAL', 'NEEDS', '陈悦')] },
  )
  expect(graph.passed).toEqual(['INITIAL NEEDS'])
  expect(graph.node('NEEDS')).toMatchObject({ recorded: true, actor: '陈悦' })
  expect(graph.node('INITIAL')).toMatchObject({ recorded: true, actor: '林晓彤', time: '2026-03-01' })
  expect(graph.node('WON')).toMatchObject({ recorded: false, actor: undefined })
})
