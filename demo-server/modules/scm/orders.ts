/*
 * Serves purchase and sales orders over HTTP: menu pages, list, single order, status steps, past
 * prices and dashboard counts. Both kinds share the same code, with the kind choosing the path,
 * the permissions and the table. The rules of an order live in the order book; here a request is
 * checked for permission, its order is looked up within the caller's data scope, and the body is
 * stripped of what users may not set. Edits and changes of salesperson are also written to the
 * change log.
 */
import type { Order, OrderPayload, OrderRow } from '../../../src/api/scm/order.ts'
import type { PastPrice } from '../../../src/api/scm/priceList.ts'
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { users } from '../../access.ts'
import type { Text } from '../../answers.ts'
import { logChanges } from '../../changeLog.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Api, type Call, type PageMenu } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { isShort } from '../mes/productionPlans.ts'
import { matches, materials } from '../wms/catalogue.ts'
import { purchasingGroup, sellingGroup } from './menuGroups.ts'
import {
  closeOrder,
  dueLines,
  editOrder,
  isApproved,
  isUnderWay,
  orders,
  placeOrder,
  removeOrder,
  showOrder,
  showOrderRow,
  submitOrder,
  unapproveOrder,
  withdrawOrder,
  type OrderInput,
  type StoredOrder,
} from './orderBook.ts'
import { pricedSide } from './pricing.ts'

const NAMES: Record<OrderKind, Text> = {
  purchase: ['采购订单', 'Purchase Orders'],
  sales: ['销售订单', 'Sales Orders'],
}

/**
 * The button keys are the permissions that the routes ask for. Spreading false adds nothing, so
 * the purchase page gets no reserve button.
 */
function page(kind: OrderKind, id: number, icon: string, roles: string[], readers: string[] = []): PageMenu {
  return {
    id,
    name: NAMES[kind],
    path: kind,
    component: `scm/${kind}/index`,
    icon,
    perms: `scm:${kind}:list`,
    roles,
    readers,
    buttons: {
      [`scm:${kind}:add`]: ['新增', 'Add'],
      [`scm:${kind}:edit`]: ['修改', 'Edit'],
      [`scm:${kind}:remove`]: ['删除', 'Delete'],
      [`scm:${kind}:approve`]: ['审核', 'Approve'],
      [`scm:${kind}:close`]: ['关闭', 'Close'],
      [`scm:${kind}:change`]: ['变更', 'Change'],
      ...(kind === 'sales' && { 'scm:sales:reserve': ['库存预留', 'Reserve stock'] }),
    },
  }
}

/** Whoever receives, ships, takes back, plans or contracts goods needs their orders. */
const READERS: Record<OrderKind, string[]> = {
  purchase: ['scm:purchase:list', 'scm:purchaseIn:add', 'scm:purchaseReturn:add'],
  sales: [
    'scm:sales:list',
    'scm:salesOut:add',
    'scm:salesReturn:add',
    'scm:delivery:add',
    'mes:plan:add',
    'crm:contract:edit',
  ],
}

/**
 * Being under way is not enough: an order without due lines has nothing to receive.
 */
const isReceivable = (order: StoredOrder) => isUnderWay(order) && dueLines(order).length > 0

/**
 * The keys name fields of the shown row, not of the stored order, so the log has names in place of
 * ids. Lines are not listed, and a change to them shows through totalAmount at most. A field added
 * here is logged without further code.
 */
const LOGGED = {
  partnerName: ['往来单位', 'Partner'],
  orderDate: ['订单日期', 'Order date'],
  deliveryDate: ['交货日期', 'Delivery date'],
  warehouseName: ['仓库', 'Warehouse'],
  currency: ['币种', 'Currency'],
  exchangeRate: ['汇率', 'Exchange rate'],
  salesmanName: ['业务员', 'Salesperson'],
  rebateAmount: ['返利抵扣', 'Rebate offset'],
  wholeDiscount: ['整单优惠', 'Order discount'],
  totalAmount: ['价税合计', 'Total'],
  remark: ['备注', 'Remarks'],
} as const satisfies Partial<Record<keyof OrderRow, Text>>

/** What a user may say about an order: its source and its gifts are the server's business. */
function entered(body: OrderPayload): OrderInput {
  // Set to undefined on purpose: spread after the body, these keys override whatever the client
  // sent under the same names.
  const serverOwn = { source: undefined, externalNo: undefined, salesmanId: undefined, promotions: undefined }
  // Without items in the body this stays undefined, so an absent list is not turned into an empty
  // one.
  const items = body.items?.map((item) => ({ ...item, gift: false, promotionName: null }))
  return { ...body, ...serverOwn, items }
}

function serveOrders({ db, get, post, put, del }: Api, kind: OrderKind): void {
  const path = `/scm/${kind}/order`
  // Goes through the caller's data scope, so the routes below do not read the order table
  // directly. The id can be given separately for requests that name several.
  const orderOf = (call: Call<unknown>, id = call.id) => seenBy(call)(orders[kind]).get(id)
  const needs = (action: string) => ({ perm: `scm:${kind}:${action}` })

  // Wraps a change in a before and after comparison. The change has to alter the stored order in
  // place, because the second set of facts is read from the same object.
  function logged(call: Call<unknown>, change: (order: StoredOrder) => void): void {
    const order = orderOf(call)
    const facts = () => {
      const row = showOrderRow(db, kind, order)
      return Object.fromEntries(Object.keys(LOGGED).map((key) => [key, row[key as keyof OrderRow]]))
    }
    // Must be read before the change runs; facts builds a new object, so later edits to the order
    // do not reach it.
    const before = facts()
    change(order)
    logChanges(db, { bizType: `scm_${kind}`, bizId: order.id }, before, facts(), call.user, LOGGED)
  }

  get<Order>(`${path}/:id`, (call) => showOrder(db, kind, orderOf(call)), { perm: READERS[kind] })
  post<number, OrderPayload>(path, (call) => placeOrder(call, kind, entered(call.body)).id, needs('add'))
  put<void, OrderPayload>(
    `${path}/:id`,
    (call) => logged(call, (order) => editOrder(call, kind, order, entered(call.body))),
    needs('edit'),
  )
  del(
    `${path}/:ids`,
    (call) => call.ids.forEach((id) => removeOrder(call, kind, orderOf(call, id))),
    needs('remove'),
  )

  // The keys become the last part of the URL. Approving calls submitOrder, which may leave the
  // order waiting in an approval flow instead of approving it at once.
  const steps = {
    approve: submitOrder,
    withdraw: withdrawOrder,
    unapprove: unapproveOrder,
    close: closeOrder,
  }
  for (const [name, step] of Object.entries(steps)) {
    // Closing has a permission of its own; withdrawing and taking back an approval need the same
    // right as approving.
    const right = needs(name === 'close' ? name : 'approve')
    post(`${path}/:id/${name}`, (call) => step(call, kind, orderOf(call)), right)
  }
  // The salesperson has a separate route because entered drops salesmanId from an ordinary save.
  if (kind === 'sales') {
    put<void, { salesmanId: number | null }>(
      `${path}/:id/salesman`,
      (call) => {
        const { salesmanId } = call.body
        // Null or 0 clears the salesperson; any other value is looked up among the users before
        // its id is stored.
        logged(call, (order) => (order.salesmanId = salesmanId ? db(users).get(salesmanId).id : null))
      },
      needs('edit'),
    )
  }
}

/**
 * Registers the list alone, as the routes for single orders come from serveOrders under the same
 * path.
 */
function serveList({ db, resource }: Api, kind: OrderKind): void {
  resource(`/scm/${kind}/order`, orders[kind], {
    only: ['list'],
    perms: { read: READERS[kind], write: `scm:${kind}:edit` },
    date: 'orderDate',
    show: (order) => showOrderRow(db, kind, order),
    filters: {
      // Finds orders by their goods: one line whose material matches is enough. The stored order
      // is fetched by id to get at its lines.
      keyword: ({ id }, text) =>
        db(orders[kind])
          .get(id)
          .items.some(({ materialId }) => matches(db(materials).get(materialId), text)),
      // Ignores case, and spaces around the search text, but needs the whole number.
      exactOrderNo: ({ orderNo }, text) => orderNo.toLowerCase() === text.trim().toLowerCase(),
      // Any value other than 'true' leaves the list unfiltered, so 'false' does not ask for the
      // opposite.
      receivable: ({ id }, value) => value !== 'true' || isReceivable(db(orders[kind]).get(id)),
      short: ({ id }, value) => value !== 'true' || isShort(db, db(orders[kind]).get(id)),
    },
  })
}

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      // The warehouse sends a subcontractor the parts from there.
      purchasingGroup(page('purchase', 5001, 'ShoppingCartOutlined', ['purchaser', 'gm'], ['warehouse'])),
      sellingGroup(page('sales', 5002, 'ShoppingOutlined', ['sales', 'gm'])),
    ],
  },
  codeRules: { scm_purchase: codeRule(NAMES.purchase, 'PO'), scm_sales: codeRule(NAMES.sales, 'SO') },

  records: {
    scm_purchase: ['/scm/purchase/order', 'scm:purchase:edit'],
    scm_sales: ['/scm/sales/order', 'scm:sales:edit'],
  },
  routes(api) {
    const { get } = api
    for (const kind of ['purchase', 'sales'] as const) {
      serveList(api, kind)
      serveOrders(api, kind)
    }

    // Answers what a partner paid or charged for a material before, newest first, with the higher
    // id leading among orders of one day. The limit counts lines, so an order with the material on
    // two lines uses up two places. A limit that is missing, 0 or not a number becomes 10.
    get<PastPrice[]>('/scm/price-list/history', (call) => {
      const { query } = call
      return seenBy(call)(orders[pricedSide(call)])
        .rows.filter((order) => order.partnerId === Number(query.partnerId) && isApproved(order))
        .toSorted((a, b) => b.orderDate.localeCompare(a.orderDate) || b.id - a.id)
        .flatMap(({ items, currency, orderDate }) =>
          items
            .filter(({ materialId, gift }) => materialId === Number(query.materialId) && !gift)
            .map(({ price, taxRate }) => ({ price, taxRate, currency, orderDate })),
        )
        .slice(0, Number(query.limit) || 10)
    })
  },

  dashboard(call) {
    const { can, say } = call
    const seen = seenBy(call)
    // Counts within the user's data scope. Without the approval right the entry stays but its
    // count is 0.
    const drafts = (kind: OrderKind, title: string) => ({
      module: say('采购与销售', 'Purchasing & Sales'),
      title,
      count: can(`scm:${kind}:approve`)
        ? seen(orders[kind]).rows.filter(({ status }) => status === 'DRAFT').length
        : 0,
      level: 'normal' as const,
      link: `/scm/${kind}?status=DRAFT`,
    })
    // The right to receive does not imply the right to see the order list, so users without the
    // latter are sent to the mobile receiving page.
    const toReceive = {
      module: say('采购与销售', 'Purchasing & Sales'),
      title: say('待收货的采购订单', 'Purchase orders to receive'),
      count: can('scm:purchaseIn:add') ? seen(orders.purchase).rows.filter(isReceivable).length : 0,
      level: 'normal' as const,
      link: can('scm:purchase:list') ? '/scm/purchase?receivable=1' : '/m/receive',
    }
    return {
      todos: [
        drafts('purchase', say('待审核的采购订单', 'Purchase orders to review')),
        drafts('sales', say('待审核的销售订单', 'Sales orders to review')),
        toReceive,
      ],
    }
  },
})
