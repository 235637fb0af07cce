// A dealer orders at the prices that the company's own orders would have, and reports its months.
import type { PageResult } from '../../../src/api/client.ts'
import type {
  DealerCatalogItem,
  DealerOrder,
  DealerOrderPayload,
  DealerOrderRow,
  DealerReport,
  DealerReportPayload,
  DealerReportRow,
} from '../../../src/api/scm/dealer.ts'
import { Refusal } from '../../answers.ts'
import { period } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import type { Database } from '../../state.ts'
import { channelReports, fileChannelReport, showChannelReport } from '../scm/channelReports.ts'
import { orders, placeOrder, removeOrder, showOrder, type StoredOrder } from '../scm/orderBook.ts'
import { defaultPrice, priceList } from '../scm/pricing.ts'
import { lineMaterial } from '../scm/promotions.ts'
import { rebateBalance } from '../scm/rebates.ts'
import { materials } from '../wms/catalogue.ts'
import { isShown } from './orderNews.ts'
import { dealerOf, MATERIAL, oneOf, pick } from './partner.ts'

type Caller = Pick<Call, 'db' | 'user' | 'hasRole'>

/** The finished goods that have a price for this dealer; one that has it only from a quantity on has a minimum. */
function catalogOf(db: Database, partnerId: number): DealerCatalogItem[] {
  const goods = db(materials).rows.filter(
    ({ category, status, isTemplate }) => category === 'FINISHED' && status === 1 && !isTemplate,
  )
  return goods.flatMap(({ id: materialId }) => {
    // Price rows of the material are taken whoever they were made for. They only tell at which
    // quantities a price might change; defaultPrice then decides what this dealer pays there.
    const steps = db(priceList).rows.flatMap((row) => (row.materialId === materialId ? row.minQty : []))
    // Quantity 0 is added to learn whether there is a price without a minimum. With prices of 50
    // from 0, 50 from 10 and 45 from 100, the step at 10 drops out as no change, first is 50 from
    // 0 and tiers holds 45 from 100.
    const [first, ...tiers] = [...new Set([0, ...steps])]
      .toSorted((a, b) => a - b)
      .flatMap((minQty) => {
        // A step without a price is left out before neighbours are compared, so each price is
        // measured against the previous quantity that has one.
        const { price } = defaultPrice(db, 'sales', { partnerId, materialId, qty: minQty })
        return price == null ? [] : { minQty, price }
      })
      .filter(({ price }, at, all) => price !== all[at - 1]?.price)
    // No quantity has a price for this dealer, so the product isn't offered, and orderedItems
    // refuses it for the same reason.
    if (!first) return []
    const material = pick(lineMaterial(db, materialId), ['materialCode', 'materialName', 'spec', 'unit'])
    // If the first price starts at 10, minOrderQty is 10. A start at 0 becomes null, meaning that
    // there is no minimum.
    return { ...material, materialId, price: first.price, minOrderQty: first.minQty || null, tiers }
  })
}

/**
 * Rebuilds each line from materialId and qty alone, so a price or gift flag sent along never
 * reaches placeOrder. The catalogue is worked out once for the whole order and decides both what
 * may be ordered and from which quantity.
 */
function orderedItems(db: Database, partnerId: number, { items = [] }: DealerOrderPayload) {
  const catalog = catalogOf(db, partnerId)
  return items.map(({ materialId, qty }) => {
    const offered = catalog.find((item) => item.materialId === materialId)
    if (!offered) throw new Refusal('该产品不可订货', 'The product cannot be ordered')
    const { materialName: name, minOrderQty: least } = offered
    // The minimum applies to each line by itself; two lines of 5 don't make up a minimum of 10.
    // Without a minimum the bound is 0, so negative quantities are refused.
    if (qty < (least ?? 0))
      throw new Refusal(`${name} 至少订购 ${least}`, `Order at least ${least} of ${name}`)
    return { materialId, qty }
  })
}

/**
 * Every order route that lists, shows or deletes starts from this set, so ownership and visibility
 * are settled here. Another dealer's order, or a draft the company keeps for this one, then looks
 * as if it didn't exist.
 */
function ordersOf(call: Caller): StoredOrder[] {
  const own = dealerOf(call)
  return call.db(orders.sales).rows.filter((order) => order.partnerId === own && isShown.sales(order))
}

/**
 * Both the order and its lines are reduced to named fields. A field added to StoredOrder stays
 * inside the company until it is named here.
 */
function showToDealer(db: Database, stored: StoredOrder): DealerOrder {
  const order = showOrder(db, 'sales', stored)
  return {
    ...pick(order, ['id', 'orderNo', 'orderDate', 'deliveryDate', 'status', 'totalQty', 'totalAmount']),
    ...pick(order, ['currency', 'exchangeRate', 'rebateAmount', 'wholeDiscount', 'discountAmount']),
    ...pick(order, ['remark', 'source', 'createTime', 'createByName', 'approveTime']),
    items: order.items.map((line) =>
      pick(line, [...MATERIAL, 'qty', 'price', 'origPrice', 'amount', 'gift', 'promotionName', 'doneQty']),
    ),
  }
}

/**
 * Periods are numbers such as 202405, so subtracting them puts the latest month first.
 */
function reportsOf(call: Caller): DealerReport[] {
  const own = dealerOf(call)
  return call
    .db(channelReports)
    .rows.filter(({ customerId }) => customerId === own)
    .map((report) => showChannelReport(call.db, report))
    .toSorted((a, b) => b.period - a.period)
}

/**
 * List rows leave out the lines; the routes for a single order or report return them.
 */
const withoutItems = <T extends { items: unknown }>({ items: _items, ...row }: T) => row

export default defineModule({
  name: 'dealer',
  partners: true,
  menus: {
    '/dealer': [
      {
        id: 16001,
        name: ['在线订货', 'Online Ordering'],
        path: 'order',
        component: 'dealer/order/index',
        icon: 'ShoppingCartOutlined',
        perms: 'dealer:order:list',
        roles: ['dealer'],
        buttons: { 'dealer:order:add': ['订货与撤销', 'Place and withdraw orders'] },
      },
      {
        id: 16002,
        name: ['库存销量上报', 'Stock & Sales Reports'],
        path: 'report',
        component: 'dealer/report/index',
        icon: 'BarChartOutlined',
        perms: 'dealer:report:list',
        roles: ['dealer'],
        buttons: { 'dealer:report:edit': ['上报', 'Report'] },
      },
    ],
  },

  routes({ db, get, post, put, del }) {
    const [reading, ordering] = [{ perm: 'dealer:order:list' }, { perm: 'dealer:order:add' }]

    get<DealerCatalogItem[]>(
      '/dealer/catalog',
      (call) =>
        catalogOf(db, dealerOf(call)).filter(({ materialCode, materialName }) =>
          isFound(call.query.keyword, materialCode, materialName),
        ),
      { perm: ['dealer:order:list', 'dealer:report:list'] },
    )
    get<number>('/dealer/rebate/balance', (call) => rebateBalance(db, dealerOf(call)), reading)

    get<PageResult<DealerOrderRow>>(
      '/dealer/order',
      (call) => {
        // Reversed before paging so that the first page holds the orders added last. Only the
        // records of the requested page are then converted for the dealer.
        const { records, total } = toPage(ordersOf(call).toReversed(), call.query)
        return { records: records.map((order) => withoutItems(showToDealer(db, order))), total }
      },
      reading,
    )
    get<DealerOrder>('/dealer/order/:id', (call) => showToDealer(db, oneOf(ordersOf(call), call.id)), reading)
    post<number, DealerOrderPayload>(
      '/dealer/order',
      (call) => {
        const partnerId = dealerOf(call)
        // These three fields are all that the dealer decides about the order besides its lines. A
        // partnerId, source or discount in the body is dropped here, and partnerId comes from the
        // account instead.
        const terms = pick(call.body, ['deliveryDate', 'remark', 'rebateAmount'])
        const items = orderedItems(db, partnerId, call.body)
        return placeOrder(call, 'sales', { ...terms, partnerId, items, source: 'DEALER' }).id
      },
      ordering,
    )
    // oneOf answers not found before removeOrder is reached, so an id from another dealer changes
    // nothing.
    del('/dealer/order/:id', (call) => removeOrder(call, 'sales', oneOf(ordersOf(call), call.id)), ordering)

    get<PageResult<DealerReportRow>>(
      '/dealer/report',
      (call) => toPage(reportsOf(call).map(withoutItems), call.query),
      { perm: 'dealer:report:list' },
    )
    get<DealerReport>('/dealer/report/:id', (call) => oneOf(reportsOf(call), call.id), {
      perm: 'dealer:report:list',
    })
    put<void, DealerReportPayload>(
      '/dealer/report/:month',
      (call) => {
        const month = call.params.month!
        // The month has to be four digits of year and two of month: 202412 fits, 202413 and 202400
        // don't. Checking the form first makes the comparison with period() one between numbers of
        // equal length.
        if (!/^\d{4}(0[1-9]|1[0-2])$/.test(month) || Number(month) > period()) {
          throw new Refusal('只能上报本月及以前的月份', 'Only this month and earlier ones can be reported')
        }
        for (const { materialId } of call.body.items ?? []) db(materials).get(materialId)
        fileChannelReport(call, dealerOf(call), Number(month), call.body)
      },
      { perm: 'dealer:report:edit' },
    )
  },
})
