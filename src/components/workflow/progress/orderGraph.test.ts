/*
 * Checks the order graph and the next-step sentence against literal Chinese texts, so a changed
 * translation fails here just as changed logic does. graphOf boils a graph down to ids and labels,
 * split into what is drawn and what is recorded as having happened. Two tables then run through
 * order histories and through readers with different permissions.
 */
import { expect, test } from 'vitest'
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { orderNextStepText } from './nextStep'
import { buildOrderGraph, type OrderState } from './orderGraph'

/**
 * Ids and labels keep the order in which the graph lists them, so the expected arrays fix that
 * order as well.
 */
const graphOf = (order: OrderState, instance?: Partial<ApprovalInstanceDetail>, isSales = false) => {
  const { nodes, edges, height } = buildOrderGraph(order, instance as ApprovalInstanceDetail, isSales)
  return {
    height,
    states: nodes.map(({ id }) => id),
    recorded: nodes.filter((node) => node.recorded).map(({ id }) => id),
    ways: edges.map(({ label }) => label),
    taken: edges.filter((edge) => edge.recorded).map(({ label }) => label),
  }
}

test('an order that the system has made is neither approved by people nor closed', () => {
  const graph = graphOf({ status: 'APPROVED', source: 'DIRECT', createTime: '2026-03-02' })
  expect(graph).toMatchObject({
    height: 282,
    states: ['DRAFT', 'APPROVED', 'PARTIAL', 'COMPLETED'],
    recorded: ['DRAFT', 'APPROVED'],
    ways: ['自动审核', '分批入库', '余量收齐', '一次入库收齐', '退货后需补收'],
    taken: ['自动审核'],
  })
})

// No order here has a createTime, so DRAFT is missing from the recorded states. The third column
// is the status of the approval instance, not of the order: a returned order is a DRAFT again
// while its instance says REJECTED.
test.each<[string, OrderState, string | undefined, string[], string[]]>([
  ['approved directly', { status: 'APPROVED' }, undefined, ['APPROVED'], ['未启用审批时直接审核']],
  [
    'approved by a process',
    { status: 'APPROVED', flowInstanceId: '7' },
    'APPROVED',
    ['APPROVING', 'APPROVED'],
    ['提交审批', '审批通过'],
  ],
  [
    'returned',
    { status: 'DRAFT', flowInstanceId: '7' },
    'REJECTED',
    ['APPROVING'],
    ['提交审批', '审批拒绝或撤回'],
  ],
  [
    'closed after a part came',
    { status: 'CLOSED', items: [{ doneQty: '0' }, { doneQty: '2.5' }] },
    undefined,
    ['APPROVED', 'PARTIAL', 'CLOSED'],
    ['未启用审批时直接审核'],
  ],
  [
    'closed before anything came',
    { status: 'CLOSED', items: [{ doneQty: '0' }] },
    undefined,
    ['APPROVED', 'CLOSED'],
    ['未启用审批时直接审核'],
  ],
])('an order that was %s', (_what, order, status, recorded, taken) => {
  const instance = status && ({ status, records: [] } as Partial<ApprovalInstanceDetail>)
  expect(graphOf(order, instance || undefined)).toMatchObject({ height: 422, recorded, taken })
})

/**
 * Holds the codes of both sides, so one list serves purchase and sales rows.
 */
const buyer = ['scm:purchase:approve', 'scm:purchaseIn:add', 'scm:sales:approve', 'scm:salesOut:add']

// Rights of the other side must not count: scm:sales:approve doesn't help with a purchase draft,
// nor scm:purchaseIn:add with a shipment. The empty order has no status and gets the text that
// asks for a refresh.
test.each<[OrderState, 'purchase' | 'sales', string[], string]>([
  [{ status: 'DRAFT' }, 'purchase', buyer, '核对物料、数量和交期后，提交审核。'],
  [{ status: 'DRAFT' }, 'purchase', ['scm:sales:approve'], '等待有审核权限的人员处理订单。'],
  [{ status: 'APPROVED' }, 'sales', buyer, '发货时，按订单办理销售出库。'],
  [{ status: 'PARTIAL' }, 'sales', ['scm:purchaseIn:add'], '发货时由仓库办理销售出库。'],
  [{ status: 'APPROVED' }, 'purchase', [], '到货后由仓库办理采购入库。'],
  [
    { status: 'APPROVED', supplierConfirm: 'REJECTED' },
    'purchase',
    [],
    '供应商已拒绝，请采购人员先确认供货安排。',
  ],
  [{ status: 'APPROVED', supplierConfirm: 'REJECTED' }, 'sales', buyer, '发货时，按订单办理销售出库。'],
  [{}, 'sales', buyer, '请刷新单据，查看最新状态。'],
])('next for %o of %s', (order, side, perms, text) => {
  expect(orderNextStepText(order, side === 'sales', (code) => perms.includes(code))).toBe(text)
})
