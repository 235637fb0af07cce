/*
 * Keeps the changes asked for on orders that are under way, and sees them through approval. A
 * route finds the order among those the caller may see and passes it to changeOrder, which checks
 * the request, works out the revised lines for their amount, stores the change as APPROVING and
 * starts an approval. The order itself is rewritten when that approval ends as approved, or at
 * once if none was started. An order that loses its approval or is closed takes its waiting change
 * down with it.
 */
import type { OrderChange, OrderChangeLine, OrderChangePayload } from '../../../src/api/scm/orderChange.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { openPrice } from '../../../src/utils/scm/openPart.ts'
import { actor, madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { approver, flow, head } from '../workflow/design.ts'
import { instances, terminate } from '../workflow/engine.ts'
import { approveFully, listed, priced, startApproval } from '../workflow/start.ts'
import {
  expectUnderWay,
  orderClosed,
  orders,
  orderUnapproved,
  revisedLines,
  reviseOrder,
  type OrderNews,
  type StoredOrder,
} from './orderBook.ts'
import { priceText } from './orderLines.ts'
import { lineMaterial } from './promotions.ts'

interface StoredChange extends OrderChange {
  kind: OrderKind
  orderId: number
  orderNo: string
  /**
   * Not filled in by changeOrder's insert; endChanges needs it to find the approval it terminates.
   */
  flowInstanceId?: number | null
}

export const orderChanges = defineTable<StoredChange>()

/**
 * Both must match: purchase and sales orders stand in separate tables, so an id alone does not
 * tell which order is meant.
 */
const changesOf = (db: Database, kind: OrderKind, orderId: number) =>
  db(orderChanges).rows.filter((change) => change.kind === kind && change.orderId === orderId)

export function changeOrder(by: Actor, kind: OrderKind, order: StoredOrder, input: OrderChangePayload) {
  const { db } = by
  checkChangeable(db, kind, order, input)
  // Works on copies, so the order stays as it is while approvers decide. It comes before the
  // insert so that a revision it refuses leaves no record and uses up no number.
  const revised = revisedLines(db, order, input)
  // The old amount, quantities, prices and dates are written down now, because the order will no
  // longer have them once it has been revised.
  const change = db(orderChanges).insert({
    kind,
    orderId: order.id,
    orderNo: order.orderNo,
    changeNo: nextNo(db, 'scm_order_change'),
    version: order.version + 1,
    status: 'APPROVING',
    reason: input.reason.trim(),
    oldAmount: order.totalAmount,
    newAmount: sumOf(revised, ({ amount }) => amount),
    oldWholeDiscount: order.wholeDiscount,
    newWholeDiscount: input.wholeDiscount,
    approveTime: null,
    items: input.lines.map((line) => describe(db, order, line)),
    ...madeBy(by),
  })

  function end(last: Actor, isApproved: boolean) {
    // The order is read again by its id, as an approval can end long after this call. It is
    // revised from the input, not from the lines above, which only served to give newAmount. This
    // goes before the update: if it throws, the change is not marked APPROVED.
    if (isApproved) reviseOrder(last, kind, db(orders[kind]).get(order.id), input)
    db(orderChanges).update(change.id, { status: isApproved ? 'APPROVED' : 'REJECTED', approveTime: now() })
  }
  const isSent = startApproval(db, {
    kind: 'scm_order_change',
    record: change,
    documentNo: change.changeNo,
    link: `/scm/${kind}?id=${order.id}`,
    userId: by.user.id,
    details: [
      ...priced('oldAmount', '变更前金额', change.oldAmount, order),
      ...priced('newAmount', '变更后金额', change.newAmount, order),
      listed(change.items.map((line) => changeText(line, order.currency))),
    ],
    // Any outcome other than APPROVED leaves the order alone and marks the change REJECTED.
    ended: ({ status }, last) => end(last, status === 'APPROVED'),
  })
  // Without an approval to wait for, the change takes effect now, in the name of whoever asked for
  // it.
  if (!isSent) end(by, true)
  return change
}

/** There is nothing left to change. */
function endChanges({ db, user }: Actor, { kind, order }: OrderNews): void {
  // Changes already decided keep their status. As checkChangeable lets in one waiting change at a
  // time, at most one approval is terminated here.
  for (const { status, flowInstanceId } of changesOf(db, kind, order.id)) {
    if (status === 'APPROVING')
      terminate(db, db(instances).get(flowInstanceId!), user, '订单已撤销审核或关闭')
  }
}

function checkChangeable(db: Database, kind: OrderKind, order: StoredOrder, input: OrderChangePayload): void {
  expectUnderWay(order)
  if (!input.reason?.trim()) throw new Refusal('请填写变更原因', 'Enter the change reason')
  // A discount of 0 counts as a request, namely to drop the discount, so the test is for null and
  // not for falsy values.
  if (!input.lines?.length && input.wholeDiscount == null) {
    throw new Refusal('没有修改任何明细', 'No lines were changed')
  }
  // A second change would be priced on lines that the first may still alter.
  if (changesOf(db, kind, order.id).some(({ status }) => status === 'APPROVING')) {
    throw new Refusal('订单已有审批中的变更', 'Another change of this order is in approval')
  }
}

const CHANGES = { ADD: '新增', MODIFY: '修改', REMOVE: '删除' }

/** As approvers read it: what stays is named once. */
function changeText(line: OrderChangeLine, currency: string): string {
  // Null passes through, so that a missing price is still seen as missing below. For an order in
  // EUR, 12 becomes "EUR 12".
  const priceOf = (price: number | null) => price && priceText(price, currency)
  const fields = [
    ['数量', line.oldQty, line.newQty],
    ['单价', priceOf(line.oldPrice), priceOf(line.newPrice)],
    ['交期', line.oldDeliveryDate, line.newDeliveryDate],
  ]
  const texts = fields.flatMap(([name, old, next]) => {
    // Fields without a value on either side are left out. A quantity going from 100 to 150 reads
    // "数量 100 → 150", an unchanged one "数量 100", and that of an added line "数量 无 → 100".
    if (old == null && next == null) return []
    return `${name} ${old === next ? old : `${old ?? '无'} → ${next ?? '无'}`}`
  })
  return `${CHANGES[line.action]} ${line.materialCode} ${line.materialName}：${texts.join('，')}`
}

/** Both prices are those before discounts that were taken off as a sum, as the user entered them. */
function describe(
  db: Database,
  order: StoredOrder,
  line: OrderChangePayload['lines'][number],
): OrderChangeLine {
  // An added line has no old side and a removed one no new side; a modified line has both, and its
  // material is then taken from the order. Ids the order does not have were refused by
  // revisedLines before this runs.
  const old = line.action === 'ADD' ? undefined : order.items.find(({ id }) => id === line.orderItemId)
  const next = line.action === 'REMOVE' ? undefined : line
  const { materialCode, materialName, unit } = lineMaterial(db, (old ?? next)!.materialId)
  return {
    action: line.action,
    materialCode,
    materialName,
    unit,
    oldQty: old?.qty ?? null,
    newQty: next?.qty ?? null,
    oldPrice: old ? openPrice(old) : null,
    newPrice: next?.price ?? null,
    oldDeliveryDate: old?.deliveryDate ?? null,
    newDeliveryDate: next?.deliveryDate ?? null,
  }
}

function raiseFirstLine(db: Database, kind: OrderKind, reason: string): void {
  const order = db(orders[kind]).rows.findLast(({ status }) => status === 'APPROVED')
  if (!order) return
  const [line] = order.items
  // openPrice gives the same figure that a modification is compared with, so the price counts as
  // unchanged and only the quantity moves, say from 120 to 240. The delivery date comes along with
  // the copied line.
  const raised = { ...line!, orderItemId: line!.id, qty: line!.qty * 2, price: openPrice(line!) }
  const input: OrderChangePayload = { reason, wholeDiscount: null, lines: [{ ...raised, action: 'MODIFY' }] }
  approveFully(db, changeOrder(actor(db, order.createBy), kind, order, input))
}

export default defineModule({
  name: 'scm',
  codeRules: { scm_order_change: codeRule(['订单变更', 'Order change'], 'OC') },
  processes: [
    {
      key: 'scm_order_change',
      name: '订单变更审批',
      category: 'PURCHASE',
      icon: 'SwapOutlined',
      document: '订单变更',
      perm: 'scm:purchase:list',
      variables: [
        { field: 'orderNo', label: '订单号', type: 'INPUT' },
        { field: 'oldAmount', label: '变更前金额', type: 'NUMBER' },
        { field: 'newAmount', label: '变更后金额', type: 'NUMBER' },
        { field: 'reason', label: '变更原因', type: 'TEXTAREA' },
      ],
      unpublished: true,
      flow: flow(approver('主管审批', head())),
    },
  ],

  history({ db, every }) {
    every(45, 'close', 'sales', () => raiseFirstLine(db, 'sales', '客户追加数量'))
    every(60, 'close', 'buyer', () => raiseFirstLine(db, 'purchase', '生产计划增加，追加采购'))
  },

  listeners: [orderUnapproved.listen(endChanges), orderClosed.listen(endChanges)],

  routes({ db, get, post }) {
    for (const kind of ['purchase', 'sales'] as const) {
      // Both routes look the order up through the caller's data scope, so holding the permission
      // alone does not open every order.
      const orderOf = (call: Call<unknown>) => seenBy(call)(orders[kind]).get(call.id)
      get<OrderChange[]>(
        `/scm/${kind}/order/:id/changes`,
        (call) => changesOf(db, kind, orderOf(call).id).toReversed(),
        {
          perm: `scm:${kind}:list`,
        },
      )
      post<number, OrderChangePayload>(
        `/scm/${kind}/order/:id/change`,
        (call) => changeOrder(call, kind, orderOf(call), call.body).id,
        { perm: `scm:${kind}:change` },
      )
    }
  },
})
