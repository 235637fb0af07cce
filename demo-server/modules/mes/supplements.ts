// Requests for more material than a work order needs by its bill.
import type {
  Supplement,
  SupplementItem,
  SupplementPayload,
  SupplementRow,
  WoDocPayload,
} from '../../../src/api/mes/wo.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { materialText } from '../../books/stockTables.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { materialNames } from '../wms/stockNames.ts'
import { approver, flow, user } from '../workflow/design.ts'
import { instances, terminate, withdraw } from '../workflow/engine.ts'
import { startApproval } from '../workflow/start.ts'
import { productionGroup } from './menuGroups.ts'
import { expectInProgress, woEnded, workOrders } from './workOrderBook.ts'
import { issueExtraMaterials, materialLineOf, type WoDocInput } from './workOrderDocs.ts'

/**
 * Items hold ids and quantities; showItems adds the names when one request is opened.
 */
interface StoredSupplement extends SupplementRow {
  items: Pick<SupplementItem, 'id' | 'materialId' | 'qty' | 'issuedQty'>[]
}

export const supplements = defineTable<StoredSupplement>()

/**
 * Checks and stores the request, then starts its approval. Where no approval is set up, the
 * request is approved at once in the name of whoever asks.
 */
export function requestSupplement(by: Actor, input: SupplementPayload): StoredSupplement {
  const { db } = by
  const { woId, reason, remark = null, items = [] } = input
  const order = db(workOrders).get(woId)
  expectInProgress(order)
  // The length is checked on its own because every() is true for an empty list.
  if (!reason || !items.length || !items.every(({ qty }) => qty > 0)) {
    throw new Refusal('请填写补料原因和大于 0 的数量', 'Enter a reason and quantities above 0')
  }
  // Several entries for one material become one item, so 2 and 3 make a single 5. issueSupplement
  // depends on this, as it finds the item by its material.
  const materialIds = [...new Set(items.map(({ materialId }) => materialId))]
  const lines = materialIds.map((materialId, index) => {
    materialLineOf(db, order, materialId)
    const qty = sumOf(items, (item) => (item.materialId === materialId ? item.qty : 0))
    // The number is unique within this request only, and also names the item's field in the
    // approval form.
    return { id: index + 1, materialId, qty, issuedQty: 0 }
  })
  const { materialCode: productCode, materialName: productName } = materialNames(db, order.materialId)
  // Stored before the approval starts, because the link in it needs the new id.
  const request = db(supplements).insert({
    suppNo: nextNo(db, 'mes_supplement'),
    woId,
    woNo: order.woNo,
    productCode,
    productName,
    reason,
    remark,
    items: lines,
    totalQty: sumOf(lines, ({ qty }) => qty),
    status: 'APPROVED',
    flowInstanceId: null,
    approveByName: null,
    approveTime: null,
    issueByName: null,
    issueTime: null,
    docNo: null,
    ...madeBy(by),
  })
  // Serves both ways to an approval: with the last person who decided, or with the requester if no
  // flow runs.
  const approve = ({ user: { nickname } }: Actor) =>
    Object.assign(request, { status: 'APPROVED', approveByName: nickname, approveTime: now() })
  const isInFlow = startApproval(db, {
    kind: 'mes_supplement',
    record: request,
    documentNo: request.suppNo,
    link: `/mes/supplement?chatKind=supplement&chatId=${request.id}`,
    userId: by.user.id,
    details: lines.map(({ id, materialId, qty }) => {
      return { field: `item${id}`, label: materialText(db, materialId), type: 'NUMBER', value: qty }
    }),
    // Runs when the flow ends, which can be long after this function has returned, and writes to
    // the same stored row. Any end other than approval or rejection counts as canceled.
    ended({ status }, last) {
      if (status === 'APPROVED') approve(last)
      else request.status = status === 'REJECTED' ? 'REJECTED' : 'CANCELED'
    },
  })
  if (!isInFlow) approve(by)
  return request
}

/** Answers the number of the issue document. */
export function issueSupplement(by: Actor, request: StoredSupplement, input: WoDocInput): string {
  // A partly issued request is still APPROVED, so the rest can be issued later.
  if (request.status !== 'APPROVED')
    throw new Refusal('补料单不是待领料状态', 'The request is not ready to issue')
  const { docNo } = issueExtraMaterials(by, by.db(workOrders).get(request.woId), input)
  for (const { materialId, qty } of input.items) {
    // Entries for the same material add up, as issuedQty grows within the loop. With 5 approved,
    // two entries of 3 fail at the second, since 6 is more than 5.
    const item = request.items.find((each) => each.materialId === materialId)
    if (!item || round4(item.issuedQty + qty) > item.qty) {
      const name = materialText(by.db, materialId)
      throw new Refusal(`${name} 超过了批准的补料数量`, `That is more of ${name} than was approved`)
    }
    item.issuedQty = round4(item.issuedQty + qty)
  }
  // With several issues, these fields tell of the latest one.
  Object.assign(request, { docNo, issueByName: by.user.nickname, issueTime: now() })
  // Done only when all items are complete. If one of two is still waiting, the request stays open.
  if (request.items.every(({ qty, issuedQty }) => issuedQty >= qty)) request.status = 'DONE'
  return docNo
}

/**
 * The two states in which a request can still be canceled.
 */
const isOpen = ({ status }: StoredSupplement) => status === 'APPROVING' || status === 'APPROVED'

/**
 * Serves the requester who takes it back as well as the end of the work order.
 */
function cancel(by: Actor, request: StoredSupplement, reason: string): void {
  if (request.status === 'APPROVING') {
    // The requester withdraws their own flow; anyone else, such as the person ending the work
    // order, terminates it.
    const stop = request.createBy === by.user.id ? withdraw : terminate
    stop(by.db, by.db(instances).get(request.flowInstanceId!), by.user, reason)
  }
  // Set here as well because a request that is already approved has no running flow to end.
  request.status = 'CANCELED'
}

const showItems = (db: Database, { items }: StoredSupplement): Pick<Supplement, 'items'> => ({
  items: items.map((item) => ({ ...item, ...materialNames(db, item.materialId) })),
})

/**
 * The process key, the code rule and the kind given to startApproval share one name and must
 * change together. The process variables are fields of the stored request.
 */
export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      productionGroup({
        id: 6202,
        name: ['补料申请', 'Material Supplements'],
        path: 'supplement',
        component: 'mes/supplement/index',
        icon: 'FormOutlined',
        perms: 'mes:supplement:list',
        roles: ['planner', 'workshop', 'warehouse'],
        buttons: {
          'mes:supplement:add': ['申请补料', 'Request supplements'],
          'mes:supplement:issue': ['补料发料', 'Issue supplements'],
        },
      }),
    ],
  },
  codeRules: { mes_supplement: codeRule(['补料申请', 'Material supplement'], 'BL') },
  processes: [
    {
      key: 'mes_supplement',
      name: '补料审批',
      category: 'PRODUCTION',
      icon: 'FormOutlined',
      document: '补料申请',
      perm: 'mes:supplement:list',
      variables: [
        { field: 'woNo', label: '工单', type: 'INPUT' },
        { field: 'productName', label: '产品', type: 'INPUT' },
        { field: 'reason', label: '补料原因', type: 'SELECT', dictType: 'mes_supplement_reason' },
        { field: 'totalQty', label: '补料数量', type: 'NUMBER' },
        { field: 'remark', label: '说明', type: 'TEXTAREA' },
      ],
      flow: flow(approver('生产负责人审批', user('zhengkai'))),
    },
  ],
  listeners: [
    woEnded.listen((by, { id }) => {
      // Rejected, canceled and completed requests stay as they are. One that is partly issued is
      // canceled too, and keeps its issued quantities.
      const left = by.db(supplements).rows.filter((request) => request.woId === id && isOpen(request))
      for (const request of left) cancel(by, request, '工单已结束')
    }),
  ],

  // Counts the same status that the link filters by, and shows 0 to users who can't issue.
  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('生产制造', 'Manufacturing'),
        title: say('待发料的补料申请', 'Supplements to issue'),
        count: can('mes:supplement:issue')
          ? db(supplements).rows.filter(({ status }) => status === 'APPROVED').length
          : 0,
        level: 'warning',
        link: '/mes/supplement?status=APPROVED',
      },
    ],
  }),

  routes({ db, resource, post }) {
    const asking = { perm: 'mes:supplement:add' }
    resource('/mes/supplement', supplements, {
      only: ['list', 'get'],
      perms: 'mes:supplement',
      search: ['suppNo', 'woNo', 'productCode', 'productName'],
      // The list leaves the items out; they are taken off here only so that the rest can be
      // returned.
      show: ({ items: _items, ...head }): SupplementRow => head,
      // Opening one request adds the items again, with their names.
      detail: (request) => showItems(db, request),
    })
    post<number, SupplementPayload>(
      '/mes/supplement',
      (call) => requestSupplement(call, call.body).id,
      asking,
    )
    post(
      '/mes/supplement/:id/cancel',
      (call) => {
        const request = db(supplements).get(call.id)
        // The permission to request isn't enough: only the person who made the request may take it
        // back.
        if (request.createBy !== call.user.id) throw new Forbidden()
        if (!isOpen(request)) throw new Refusal('补料单已结束，不能撤回', 'The request has already ended')
        cancel(call, request, '撤回补料申请')
      },
      asking,
    )
    // Issuing has a permission apart from asking, so the two can lie with different people.
    post<string, WoDocPayload>(
      '/mes/supplement/:id/issue',
      (call) => issueSupplement(call, db(supplements).get(call.id), call.body),
      { perm: 'mes:supplement:issue' },
    )
  },
})
