/*
 * Checks the table of document flows as data and the functions that read a record. The first three
 * tests run over every kind, gather what is wrong into a list and expect it to be empty, so a
 * failure names the culprits. The others pin down one approval flow in full and the states and
 * paths that depend on a record's fields.
 */
import { expect, test } from 'vitest'
import dictionaries from '@/locales/en-US/dict'
import { hasMessage } from '@/utils/i18n'
import type { DocumentFlowDefinition } from './documentFlow'
import { documentFlows, flowOf } from './documentFlows'

/**
 * Stock and note choose their flow by the record, so each kind is resolved twice. An empty record
 * yields the plain stock document and the payable note, the second record the transfer and the
 * receivable note. Other kinds simply appear twice.
 */
const flows = Object.keys(documentFlows).flatMap((kind) => [
  { kind, flow: flowOf(kind, {})! },
  { kind, flow: flowOf(kind, { inTransit: 1, kind: 'RECEIVABLE' })! },
])
/**
 * The path is included because a flow such as trade has a state but no transitions.
 */
const statesOf = ({ main, transitions }: DocumentFlowDefinition) => [
  ...new Set([...main, ...transitions.flatMap(({ from, to }) => [from, to])]),
]

test('every state has a name and every action a text', () => {
  const dicts: Record<string, object | undefined> = dictionaries
  const isNamed = ({ dict = '', labels }: DocumentFlowDefinition, state: string) =>
    hasMessage(labels?.[state] ?? `workflow.progress.states.${state}`) || state in (dicts[dict] ?? {})
  const unnamed = flows.flatMap(({ kind, flow }) => [
    ...statesOf(flow)
      .filter((state) => !isNamed(flow, state))
      .map((state) => `${kind} ${state}`),
    ...flow.transitions
      .filter(({ action }) => !hasMessage(`workflow.progress.actions.${action}`))
      .map(({ action }) => `${kind} ${action}`),
  ])
  expect(unnamed).toEqual([])
})

test('every path leads from its first state to its last', () => {
  // Relies on defineFlow reading the path before the further transitions, so that transition i
  // joins main[i] and main[i + 1]. A mistyped arrow like `DRAFT -send> SENT` still splits into two
  // states but yields no transition, which shows up here.
  const broken = flows.filter(({ flow: { main, transitions } }) =>
    main.slice(1).some((to, i) => transitions[i]?.from !== main[i] || transitions[i]?.to !== to),
  )
  expect(broken).toEqual([])
})

test('evidence and names belong to states that the document can reach', () => {
  const odd = flows.flatMap(({ kind, flow }) =>
    Object.keys({ ...flow.evidence, ...flow.labels })
      .filter((state) => !statesOf(flow).includes(state))
      .map((state) => `${kind} ${state}`),
  )
  expect(odd).toEqual([])
})

test('a document with approval can be submitted, returned, and approved without a process', () => {
  const { main, transitions } = documentFlows.voucher
  expect(main).toEqual(['DRAFT', 'APPROVING', 'AUDITED', 'POSTED'])
  expect(transitions.map(({ from, to, action, alternate }) => [from, action, to, alternate])).toEqual([
    ['DRAFT', 'submit', 'APPROVING', false],
    ['APPROVING', 'pass', 'AUDITED', false],
    ['AUDITED', 'post', 'POSTED', false],
    ['DRAFT', 'auditDirect', 'AUDITED', false],
    ['APPROVING', 'returnDraft', 'DRAFT', true],
    ['AUDITED', 'undoAudit', 'DRAFT', true],
    ['POSTED', 'undoPost', 'AUDITED', true],
  ])
})

test.each([
  ['advance', { usedAmount: 0, amount: 100 }, 'UNSETTLED'],
  ['advance', { usedAmount: '30.00', amount: '100.00' }, 'PARTIAL'],
  ['advance', { usedAmount: 100, amount: 100 }, 'SETTLED'],
  ['settlement', {}, 'APPROVED'],
  ['projectCost', { status: 'APPROVING' }, 'APPROVING'],
  ['opportunity', { stage: 'NEEDS', status: 1 }, 'NEEDS'],
  ['trade', { status: 'DRAFT' }, 'DONE'],
])('the state of %s %o is %s', (kind, record, state) => {
  expect(flowOf(kind, record)!.status!(record)).toBe(state)
})

test.each([
  ['stock', { inTransit: '1' }, 'TRANSIT'],
  ['stock', { status: 'TRANSIT' }, 'TRANSIT'],
  ['stock', { inTransit: 0 }, 'DONE'],
  ['note', { kind: 'RECEIVABLE' }, 'ENDORSED'],
  ['note', { kind: 'PAYABLE' }, 'PAID'],
])('the path of %s %o leads to %s', (kind, record, state) => {
  // Index 2 is DONE for a plain stock document because APPROVING is inserted at index 1.
  expect(flowOf(kind, record)!.main[2]).toBe(state)
})
