/*
 * Puts delivery notices on the web and keeps them in step with their sales orders. Requests find
 * the notice among those the caller may see and hand it to the delivery book, which checks and
 * changes it. Listeners work the other way: when a sales order is saved or closed or goods are
 * posted out, the open notices are cut to what can still be shipped. The dashboard counts the
 * notices that wait for picking or for shipping.
 */
import type {
  DeliveryNotice,
  DeliveryPackage,
  DeliveryPackagePayload,
  DeliveryPayload,
  DeliveryPickPayload,
  DeliveryRow,
} from '../../../src/api/scm/delivery.ts'
import type { Actor } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { locations } from '../wms/places.ts'
import {
  announceDelivery,
  cancelNotice,
  confirmPicks,
  coverNotices,
  deliveries,
  fitNotices,
  openNotices,
  packBox,
  shipNotice,
  suggestPicks,
  type StoredDelivery,
} from './deliveryBook.ts'
import { orderClosed, orders, orderSaved, orderUnapproved, type OrderNews } from './orderBook.ts'
import { lineMaterial } from './promotions.ts'
import { tradePosted } from './tradeBook.ts'

/**
 * Picks are stored without an id, so the one shown is just the position and may mean another pick
 * once the picks are replaced. Serials are stored as a list and shown as one comma-separated text,
 * or null when there are none.
 */
function showLines(db: Database, { items, picks }: StoredDelivery): Pick<DeliveryNotice, 'items' | 'picks'> {
  return {
    items: items.map((item) => ({ ...item, ...lineMaterial(db, item.materialId) })),
    picks: picks.map(({ serials, ...pick }, index) => ({
      ...pick,
      id: index + 1,
      locationCode: db(locations).find(pick.locationId)?.code ?? null,
      serialNos: serials.join() || null,
    })),
  }
}

/**
 * The sequence number is the present position and moves up when an earlier box is deleted; the
 * box's id does not change.
 */
const showBoxes = (db: Database, notice: StoredDelivery): DeliveryPackage[] =>
  notice.boxes.map((box, index) => ({
    ...box,
    seq: index + 1,
    items: box.items.map((item) => {
      // The line is sure to be found, because fitPicks empties the boxes whenever a notice loses
      // quantity or lines.
      const { id, materialId } = notice.items.find((line) => line.id === item.deliveryItemId)!
      // The id is set last, so that nothing spread in before it can take its place.
      return { ...item, ...lineMaterial(db, materialId), id }
    }),
  }))

const followOrder = ({ db }: Actor, { kind, order }: OrderNews) => kind === 'sales' && fitNotices(db, order)

export default defineModule({
  name: 'scm',
  codeRules: { scm_delivery: codeRule(['发货通知', 'Delivery notice'], 'DN') },
  listeners: [
    tradePosted.listen(({ db }, { doc, order }) => {
      if (doc.kind !== 'salesOut') return
      // Covering comes before fitting. Take 20 ordered, three notices of 5 and 12 handed over:
      // fitted first, the later pending notice would be cancelled whole, although it is the due
      // one that the goods have covered.
      coverNotices(db, doc)
      fitNotices(db, order)
    }),
    orderSaved.listen(followOrder),
    orderClosed.listen(followOrder),
    orderUnapproved.listen(({ db }, { kind, order }) => {
      // Gives false for a purchase order and undefined when no notice is open; both let the
      // approval be withdrawn.
      const notice = kind === 'sales' && openNotices(db).find(({ orderId }) => orderId === order.id)
      if (!notice) return
      const no = notice.deliveryNo
      throw new Refusal(`请先取消发货通知 ${no}`, `Cancel delivery notice ${no} first`)
    }),
  ],

  routes({ db, get, post, put, del, resource }) {
    const may = (action: string) => ({ perm: `scm:delivery:${action}` })
    const read = ['scm:delivery:list', 'scm:delivery:pick']
    // Looks only among the notices the caller may see, which depends on their orders.
    const noticeOf = (call: Call<unknown>) => seenBy(call)(deliveries).get(call.id)

    function boxOf(call: Call<unknown>) {
      // The box is sought within the notice of the same address, so a box id from another notice
      // does not lead there. Ids in the address are text and need converting.
      const box = noticeOf(call).boxes.find(({ id }) => id === Number(call.params.boxId))
      if (!box) throw new NotFound()
      return box
    }

    resource<StoredDelivery, DeliveryRow>('/scm/delivery', deliveries, {
      only: ['list', 'get'],
      perms: { read, write: 'scm:delivery:add' },
      search: ['deliveryNo', 'orderNo', 'customerName'],
      // List rows leave out lines, picks and boxes. The detail view brings lines and picks, and
      // the boxes have their own route.
      show: ({ items: _items, picks: _picks, boxes: _boxes, ...row }) => row,
      detail: (notice) => showLines(db, notice),
    })
    post<number, DeliveryPayload>(
      '/scm/delivery',
      (call) => {
        // The result is dropped on purpose: the lookup goes through the caller's own view, whereas
        // announceDelivery reads the order from the whole table.
        seenBy(call)(orders.sales).get(call.body.orderId)
        return announceDelivery(call, call.body).id
      },
      may('add'),
    )
    post('/scm/delivery/:id/cancel', (call) => cancelNotice(db, noticeOf(call)), may('add'))
    post('/scm/delivery/:id/suggest', (call) => suggestPicks(db, noticeOf(call)), may('pick'))
    post<void, { picks: DeliveryPickPayload[] }>(
      '/scm/delivery/:id/pick',
      (call) => confirmPicks(call, noticeOf(call), call.body.picks),
      may('pick'),
    )
    // Shipping posts a sales document, so it asks for the right to add those and not for one of
    // the delivery rights.
    post<number>(
      '/scm/delivery/:id/ship',
      (call) => shipNotice(call, noticeOf(call), call.query.bizDate ?? '').id,
      {
        perm: 'scm:salesOut:add',
      },
    )

    const boxes = '/scm/delivery/:id/packages'
    get<DeliveryPackage[]>(boxes, (call) => showBoxes(db, noticeOf(call)), { perm: read })
    post<void, DeliveryPackagePayload>(boxes, (call) => packBox(noticeOf(call), call.body), may('pack'))
    put<void, DeliveryPackagePayload>(
      `${boxes}/:boxId`,
      (call) => packBox(noticeOf(call), call.body, boxOf(call)),
      may('pack'),
    )
    del(
      `${boxes}/:boxId`,
      (call) => {
        const [notice, box] = [noticeOf(call), boxOf(call)]
        notice.boxes = notice.boxes.filter((other) => other !== box)
      },
      may('pack'),
    )
  },

  dashboard(call) {
    const { can, say } = call
    // Without both rights the count is 0, and the entries themselves stay.
    const mayPick = can('scm:delivery:list') && can('scm:delivery:pick')
    const waiting = (status: string, title: string) => ({
      module: say('采购与销售', 'Purchasing & Sales'),
      title,
      count: mayPick ? openNotices(seenBy(call)).filter((row) => row.status === status).length : 0,
      level: 'normal' as const,
      link: `/scm/delivery?status=${status}`,
    })
    return {
      todos: [
        waiting('PENDING', say('待拣货的发货通知', 'Delivery notices to pick')),
        waiting('PICKED', say('待出库的发货通知', 'Delivery notices to ship')),
      ],
    }
  },
})
