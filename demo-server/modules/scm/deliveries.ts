import type {
  DeliveryNotice,
  DeliveryPayload,
  DeliveryPickPayload,
  DeliveryRow,
} from '../../../src/api/scm/delivery.ts'
import type { Actor } from '../../access.ts'
import { outgoing, plentiful } from '../../books/opening.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { codeRule } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { locations, warehouseIds } from '../wms/places.ts'
import {
  announceDelivery,
  confirmPicks,
  deliveries,
  suggestPicks,
  type StoredDelivery,
} from './deliveryBook.ts'
import { approveOrder, placeOrder } from './orderBook.ts'

function showLines(db: Database, { items, picks }: StoredDelivery): Pick<DeliveryNotice, 'items' | 'picks'> {
  return {
    items: items.map((item) => {
      const { code, name, spec, unit, batchEnabled, serialEnabled } = db(materials).get(item.materialId)
      return { ...item, materialCode: code, materialName: name, spec, unit, batchEnabled, serialEnabled }
    }),
    picks: picks.map(({ serials, ...pick }, index) => ({
      ...pick,
      id: index + 1,
      locationCode: db(locations).find(pick.locationId)?.code ?? null,
      serialNos: serials.join() || null,
    })),
  }
}

/** A small order that waits to be picked. */
function orderForPicking(by: Actor, partnerId: number): void {
  const warehouseId = warehouseIds.finished
  const products = plentiful(by.db, 'FINISHED').filter((_, index) => index % 5 === partnerId)
  const wanted = products.slice(0, 3).map(({ id }, index) => ({ materialId: id, qty: 2 + index }))
  for (const { materialId, qty } of wanted) outgoing(by, materialId, qty, warehouseId)
  const order = placeOrder(by, 'sales', { partnerId, warehouseId, items: wanted, promotions: 'none' })
  approveOrder(by, 'sales', order)
  const items = order.items.map(({ id, qty }) => ({ orderItemId: id, qty, remark: null }))
  announceDelivery(by, { orderId: order.id, warehouseId, shipDate: day(2), remark: null, items })
}

export default defineModule({
  name: 'scm',
  codeRules: { scm_delivery: codeRule(['发货通知', 'Delivery notice'], 'DN') },
  history({ on }) {
    for (const partnerId of [1, 2, 4]) on(-1, 'close', 'sales', (by) => orderForPicking(by, partnerId))
  },
  routes({ db, post, resource }) {
    const picker = { perm: 'scm:delivery:pick' }
    resource<StoredDelivery, DeliveryRow>('/scm/delivery', deliveries, {
      only: ['list', 'get'],
      perms: { read: ['scm:delivery:list', picker.perm], write: 'scm:delivery:add' },
      search: ['deliveryNo', 'orderNo', 'customerName'],
      show: ({ items: _items, picks: _picks, ...row }) => row,
      detail: (notice) => showLines(db, notice),
    })
    post<number, DeliveryPayload>('/scm/delivery', (call) => announceDelivery(call, call.body).id, {
      perm: 'scm:delivery:add',
    })
    post('/scm/delivery/:id/suggest', ({ id }) => suggestPicks(db, db(deliveries).get(id)), picker)
    post<void, { picks: DeliveryPickPayload[] }>(
      '/scm/delivery/:id/pick',
      (call) => confirmPicks(call, db(deliveries).get(call.id), call.body.picks),
      picker,
    )
  },
})
