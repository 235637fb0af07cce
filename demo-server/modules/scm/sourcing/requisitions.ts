/*
 * Carries a request for materials from draft through approval to purchase orders. A DRAFT may be
 * edited, removed or submitted; approval makes it APPROVED, and any other outcome returns it to
 * DRAFT. Ordering takes the lines that have no order yet, finds a supplier for each and sets
 * ORDERED. When one of its orders is removed, its lines are free again and the requisition goes
 * back to APPROVED, so that ordering can be repeated for them. The status is checked before each
 * of these steps.
 */
import type { RequisitionPayload, RequisitionRow } from '../../../../src/api/scm/requisition.ts'
import { depts, madeBy, type Actor } from '../../../access.ts'
import { expectDate, Refusal } from '../../../answers.ts'
import { day, now } from '../../../clock.ts'
import { defineModule } from '../../../module.ts'
import { codeRule, nextNo } from '../../../numbers.ts'
import { defineTable, type Database } from '../../../state.ts'
import { warehouseIds } from '../../wms/places.ts'
import { approver, flow, head } from '../../workflow/design.ts'
import { approveFully, listed, startApproval } from '../../workflow/start.ts'
import { orderRemoved, type StoredOrder } from '../orderBook.ts'
import { suppliers } from '../partners.ts'
import {
  demandLines,
  editingButtons,
  expectStatus,
  forgetOrder,
  orderBySupplier,
  purchasingMenu,
  seeThrough,
  UNORDERED,
  usualLots,
  usualSupplierId,
  withMaterial,
  type Demand,
  type DemandLine,
  type Ordered,
} from './documents.ts'

export interface StoredRequisition extends Omit<RequisitionRow, 'itemCount' | 'flowInstanceId'> {
  /**
   * Kept as a number, but shown to the client as text.
   */
  flowInstanceId: number | null
  /**
   * The supplier suggested for the line; null leaves the choice to the usual supplier when it is
   * ordered.
   */
  items: (DemandLine & Ordered & { supplierId: number | null })[]
}

export const requisitions = defineTable<StoredRequisition>()

export interface RequisitionInput {
  reqDate?: string
  remark?: string | null
  items: (Demand & { supplierId?: number | null })[]
}

function contentsOf(db: Database, { reqDate = day(), remark, items }: RequisitionInput) {
  expectDate(reqDate)
  const lines = demandLines(db, items).map((line, index) => {
    // Pairs by index, which works because demandLines returns one line for each item in the same
    // order.
    const { supplierId } = items[index]!
    return { ...line, ...UNORDERED, supplierId: supplierId ? db(suppliers).get(supplierId).id : null }
  })
  return { reqDate, remark: remark || null, items: lines }
}

export function draftRequisition(by: Actor, input: RequisitionInput): StoredRequisition {
  const { db, user } = by
  const contents = contentsOf(db, input)
  // The department's name is copied as it is now, so the requisition keeps it if the user later
  // moves. The number follows the requisition's date and is drawn only once the contents have
  // passed.
  return db(requisitions).insert({
    ...contents,
    reqNo: nextNo(db, 'scm_requisition', contents.reqDate),
    status: 'DRAFT',
    deptName: db(depts).find(user.deptId)?.name ?? null,
    flowInstanceId: null,
    ...madeBy(by),
  })
}

/** Answers whether it went to approval; else it is approved. */
export function submitRequisition(by: Actor, requisition: StoredRequisition): boolean {
  const { db } = by
  expectStatus(requisition, 'DRAFT')
  // Takes the actor as a parameter because the approver differs: the last one to act in the
  // approval, or the submitter when none was started.
  const approve = ({ user }: Actor) => {
    const approval = { approveBy: user.id, approveByName: user.nickname, approveTime: now() }
    Object.assign(requisition, { status: 'APPROVED', ...approval })
  }
  const lines = requisition.items.map((line) => withMaterial(db, line))
  const isSent = startApproval(db, {
    kind: 'scm_requisition',
    record: requisition,
    documentNo: requisition.reqNo,
    link: `/scm/requisition?id=${requisition.id}`,
    userId: by.user.id,
    details: [listed(lines.map(({ materialName, qty, unit }) => `${materialName} × ${qty} ${unit}`))],
    // Runs when the approval is over, long after the submission has returned. Whatever isn't an
    // approval gives the requisition back as a draft, to be changed and submitted again.
    ended({ status }, last) {
      if (status === 'APPROVED') approve(last)
      else requisition.status = 'DRAFT'
    },
  })
  // No approval was started, so `ended` won't be called and the status has to be set here.
  if (!isSent) approve(by)
  return isSent
}

/** Orders what isn't ordered yet, from the suggested supplier or else the usual one. */
export function orderRequisition(
  by: Actor,
  requisition: StoredRequisition,
  warehouseId: number | null,
): StoredOrder[] {
  expectStatus(requisition, 'APPROVED')
  // After a removed order some lines may still be in others. If orders A and B came from it and A
  // is removed, only the lines of A are ordered again.
  const purchases = requisition.items
    .filter(({ orderId }) => !orderId)
    .map((line) => {
      // The suggestion on the line goes first, then the default price row, then the supplier of
      // the material.
      const supplierId = line.supplierId ?? usualSupplierId(by.db, line.materialId)
      if (supplierId) return { line, supplierId }
      const { materialCode: code } = withMaterial(by.db, line)
      throw new Refusal(`${code} 没有建议供应商或默认供应商`, `${code} has no suggested or default supplier`)
    })
  // Comes after the suppliers are settled: if one line has none, the refusal leaves the
  // requisition APPROVED and nothing is ordered.
  requisition.status = 'ORDERED'
  const remark = `请购单 ${requisition.reqNo}`
  // This source sends the orders through placeByContract. No prices are passed, unlike with a
  // quote.
  return orderBySupplier(by, { source: 'REQUISITION', remark, warehouseId }, purchases)
}

const needs = (action: string) => ({ perm: `scm:requisition:${action}` })

export default defineModule({
  name: 'scm',
  menus: purchasingMenu({
    id: 5051,
    name: ['请购单', 'Requisitions'],
    path: 'requisition',
    component: 'scm/requisition/index',
    icon: 'FormOutlined',
    perms: 'scm:requisition:list',
    buttons: {
      ...editingButtons('requisition'),
      'scm:requisition:order': ['转采购订单', 'Convert to orders'],
    },
  }),
  codeRules: { scm_requisition: codeRule(['请购单', 'Requisition'], 'PRQ') },
  processes: [
    {
      key: 'scm_requisition',
      name: '请购单审批',
      category: 'PURCHASE',
      icon: 'FormOutlined',
      document: '请购单',
      perm: 'scm:requisition:list',
      variables: [
        { field: 'reqDate', label: '请购日期', type: 'DATE' },
        { field: 'deptName', label: '请购部门', type: 'INPUT' },
        { field: 'remark', label: '请购事由', type: 'TEXTAREA' },
      ],
      flow: flow(approver('部门主管审批', head())),
    },
  ],
  listeners: [
    orderRemoved.listen(({ db }, { order }) => {
      if (order.source !== 'REQUISITION') return
      for (const row of db(requisitions).rows) {
        // forgetOrder does the unlinking as well as answering, so it must stay on the left of
        // `&&`; behind the status check it would be skipped for some rows.
        if (forgetOrder(row.items, order) && row.status === 'ORDERED') row.status = 'APPROVED'
      }
    }),
  ],

  history(story) {
    const { db, on } = story
    const draft = (by: Actor, remark: string, codes: string[]) =>
      draftRequisition(by, { remark, items: usualLots(db, codes, day(14)) })
    // Submits first, since approveFully needs an approval to act on.
    const approved = (by: Actor, remark: string, codes: string[]) => {
      const requisition = draft(by, remark, codes)
      submitRequisition(by, requisition)
      approveFully(db, requisition)
      return requisition
    }
    on(-32, 'buy', 'buyer', (by) => {
      const requisition = approved(by, '旺季备料', ['MCU-002', 'MOT-002'])
      for (const order of orderRequisition(by, requisition, warehouseIds.raw)) seeThrough(story, by, order)
    })
    on(-3, 'buy', 'buyer', (by) => approved(by, '下月生产备料', ['MCU-001', 'MCU-003', 'MOT-001']))
    // Not followed by approveFully, unlike the two before, so the seeds also show a requisition
    // that was just submitted.
    on(-1, 'buy', 'buyer', (by) => submitRequisition(by, draft(by, '新品试产用料', ['MCU-003'])))
    on(0, 'buy', 'buyer', (by) => draft(by, '售后备件补充', ['MOT-002']))
  },

  routes({ db, post, put, resource }) {
    const table = db(requisitions)
    resource<StoredRequisition, RequisitionRow>('/scm/requisition', requisitions, {
      only: ['list', 'get', 'remove'],
      perms: 'scm:requisition',
      search: ['reqNo', 'remark'],
      // Leaves the lines out of the list and gives their number instead.
      show: ({ items, flowInstanceId, ...fields }) => ({
        ...fields,
        itemCount: items.length,
        flowInstanceId: flowInstanceId?.toString() ?? null,
      }),
      detail: ({ items }) => ({
        items: items.map((line) => ({
          ...withMaterial(db, line),
          supplierName: db(suppliers).find(line.supplierId)?.name ?? null,
        })),
      }),
      // Once submitted, a requisition can't be removed, only closed after its approval.
      removing: (row) => expectStatus(row, 'DRAFT'),
      actions: {
        submit: (row, call) => submitRequisition(call, row),
        close(row) {
          // An ordered requisition can't be closed. A closed one no longer counts as being on its
          // way in the reorder suggestions.
          expectStatus(row, 'DRAFT', 'APPROVED')
          row.status = 'CLOSED'
        },
      },
    })
    post<number, RequisitionPayload>(
      '/scm/requisition',
      (call) => draftRequisition(call, call.body).id,
      needs('add'),
    )
    put<void, RequisitionPayload>(
      '/scm/requisition/:id',
      ({ id, body }) => {
        // The check comes first because the update replaces all lines with new ones that have no
        // order. A draft has none to lose.
        expectStatus(table.get(id), 'DRAFT')
        table.update(id, contentsOf(db, body))
      },
      needs('edit'),
    )
    // Answers the ids of the new orders. A missing, empty or non-numeric warehouse becomes null,
    // as Number gives NaN or 0 for it.
    post<number[]>(
      '/scm/requisition/:id/to-order',
      (call) =>
        orderRequisition(call, table.get(call.id), Number(call.query.warehouseId) || null).map(
          ({ id }) => id,
        ),
      needs('order'),
    )
  },

  // Counts approved requisitions, including those that returned to APPROVED after an order was
  // removed. Those who may not order see 0.
  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('采购与销售', 'Purchasing & Sales'),
        title: say('待下单的请购单', 'Requisitions to order'),
        count: can('scm:requisition:order')
          ? db(requisitions).rows.filter(({ status }) => status === 'APPROVED').length
          : 0,
        level: 'normal',
        link: '/scm/requisition?status=APPROVED',
      },
    ],
  }),
})
