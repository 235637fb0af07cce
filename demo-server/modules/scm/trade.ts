/*
 * Gives the four kinds of trade document their menu pages, number rules and the same three routes:
 * a list, one document and posting. All of them live in one table, so each route is bound to a
 * kind and checks it. Reading goes through the caller's data scope; posting first looks up the
 * order in that scope and then hands over to postTradeDoc, which does the work.
 */
import type { TradeDoc, TradeDocPayload } from '../../../src/api/scm/trade.ts'
import type { TradeDocKind } from '../../../src/utils/scm/kinds.ts'
import { NotFound, type Text } from '../../answers.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Api, type Call, type PageMenu } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { purchasingGroup, sellingGroup } from './menuGroups.ts'
import { orders } from './orderBook.ts'
import { postTradeDoc, tradeDocs, TRADES, type StoredTradeDoc } from './tradeBook.ts'

const NAMES: Record<TradeDocKind, Text> = {
  purchaseIn: ['采购入库', 'Purchase Receipts'],
  purchaseReturn: ['采购退货', 'Purchase Returns'],
  salesOut: ['销售出库', 'Sales Deliveries'],
  salesReturn: ['销售退货', 'Sales Returns'],
}

const page = (kind: TradeDocKind, id: number, path: string, icon: string, role: string): PageMenu => ({
  id,
  name: NAMES[kind],
  path,
  component: `scm/${kind}/index`,
  icon,
  perms: `scm:${kind}:list`,
  roles: [role, 'warehouse', 'gm'],
  buttons: { [`scm:${kind}:add`]: ['新增', 'Add'] },
})

/** A return begins with its receipt or delivery, and so does a shipment. */
const OTHER_READERS: Partial<Record<TradeDocKind, string[]>> = {
  purchaseIn: ['scm:purchaseReturn:add'],
  salesOut: ['scm:salesReturn:add', 'scm:shipment:add'],
}

function isWanted(doc: StoredTradeDoc, query: Call['query']): boolean {
  const { docNo, orderNo, beginDate, endDate } = query
  // A line may come from another warehouse than the head, so the filter matches either.
  const warehouseIds = [doc.warehouseId, ...doc.items.map(({ warehouseId }) => warehouseId)]
  // Empty filters let everything pass. Dates compare as text, and a missing end date becomes '9',
  // which sorts after any date of this century.
  return (
    isFound(docNo, doc.docNo) &&
    isFound(orderNo, doc.orderNo) &&
    (['orderId', 'partnerId'] as const).every((key) => !query[key] || doc[key] === Number(query[key])) &&
    (!query.warehouseId || warehouseIds.includes(Number(query.warehouseId))) &&
    doc.bizDate >= (beginDate || '') &&
    doc.bizDate <= (endDate || '9')
  )
}

function serve({ get, post }: Api, kind: TradeDocKind): void {
  // Holders of any one of these permissions may read, so someone who can only enter returns can
  // still find the receipt or delivery to start from.
  const reading = { perm: [`scm:${kind}:list`, ...(OTHER_READERS[kind] ?? [])] }
  get(
    `/scm/${kind}`,
    (call) => {
      const found = seenBy(call)(tradeDocs).rows.filter(
        (doc) => doc.kind === kind && isWanted(doc, call.query),
      )
      // Rows are kept in the order of posting, so turning them round puts the newest first, before
      // the page is cut.
      const { records, total } = toPage(found.toReversed(), call.query)
      // The list sends heads without lines; the lines come with the single document.
      return { records: records.map(({ items: _items, ...head }) => head), total }
    },
    reading,
  )
  get<TradeDoc>(
    `/scm/${kind}/:id`,
    (call) => {
      const doc = seenBy(call)(tradeDocs).get(call.id)
      // The id may belong to another kind, whose permission the caller might lack, so it counts as
      // not found.
      if (doc.kind !== kind) throw new NotFound()
      return doc
    },
    reading,
  )
  post<TradeDoc, TradeDocPayload>(
    `/scm/${kind}`,
    (call) => {
      const { orderId } = call.body
      // The result is not used. The lookup is there to fail for an order outside the caller's
      // scope, since postTradeDoc reads orders without one.
      if (orderId) seenBy(call)(orders[TRADES[kind].orderKind]).get(orderId)
      return postTradeDoc(call, kind, call.body)
    },
    { perm: `scm:${kind}:add` },
  )
}

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      purchasingGroup(
        page('purchaseIn', 5003, 'purchase-in', 'ImportOutlined', 'purchaser'),
        page('purchaseReturn', 5004, 'purchase-return', 'RollbackOutlined', 'purchaser'),
      ),
      sellingGroup(
        page('salesOut', 5005, 'sales-out', 'ExportOutlined', 'sales'),
        page('salesReturn', 5006, 'sales-return', 'RollbackOutlined', 'sales'),
      ),
    ],
  },
  codeRules: {
    scm_purchaseIn: codeRule(NAMES.purchaseIn, 'PI'),
    scm_purchaseReturn: codeRule(NAMES.purchaseReturn, 'PT'),
    scm_salesOut: codeRule(NAMES.salesOut, 'SD'),
    scm_salesReturn: codeRule(NAMES.salesReturn, 'SR'),
  },

  routes(api) {
    for (const kind of Object.keys(TRADES) as TradeDocKind[]) serve(api, kind)
  },
})
