// Shipments follow a sales delivery from the hand-over to the carrier until the customer signs.
import type {
  ShipmentAction,
  ShipmentEvent,
  ShipmentPayload,
  ShipmentRow,
  ShipmentTrack,
} from '../../../src/api/scm/shipment.ts'
import type { ShipmentStatus } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { raiseBill } from '../../books/bills.ts'
import { checkPeriodOpen } from '../../books/periods.ts'
import { day, isDate, now } from '../../clock.ts'
import { partOf, seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { orderTraced } from './orderTrace.ts'
import { suppliers } from './partners.ts'
import { tradeDocs } from './tradeBook.ts'

/**
 * The carrier's code and name are looked up when a row is shown, so only the supplier's id is
 * stored.
 */
export interface StoredShipment extends Omit<ShipmentRow, 'carrierSupplierCode' | 'carrierSupplierName'> {
  customerId: number
  tracks: ShipmentTrack[]
}

export const shipments = defineTable<StoredShipment>()

// A shipment is seen by those who can see its sales delivery.
partOf(shipments, ({ tradeDocId }, seen) => seen(tradeDocs).find(tradeDocId))

/** `note` stands in the timeline when nothing is said; an event without one needs its text. */
const EVENTS: Record<ShipmentAction, { from: ShipmentStatus[]; to?: ShipmentStatus; note?: string }> = {
  ship: { from: ['PENDING', 'EXCEPTION'], to: 'SHIPPED', note: '已交承运商发运' },
  track: { from: ['SHIPPED', 'EXCEPTION'] },
  exception: { from: ['SHIPPED'], to: 'EXCEPTION' },
  sign: { from: ['SHIPPED', 'EXCEPTION'], to: 'SIGNED', note: '客户已签收' },
}

export function prepareShipment(by: Actor, input: ShipmentPayload): StoredShipment {
  const { db } = by
  // A delivery outside the caller's data scope is not found and gets the same refusal as a wrong
  // document kind.
  const doc = seenBy(by)(tradeDocs).find(input.tradeDocId)
  if (doc?.kind !== 'salesOut') throw new Refusal('请选择销售出库单', 'Select a sales delivery')
  const shipment = db(shipments).insert({
    ...termsOf(db, input),
    shipNo: nextNo(db, 'scm_shipment'),
    status: 'PENDING',
    tradeDocId: doc.id,
    tradeDocNo: doc.docNo,
    orderNo: doc.orderNo,
    customerId: doc.partnerId,
    customerName: doc.partnerName,
    freightBillId: null,
    shipDate: null,
    shipByName: null,
    signDate: null,
    signByName: null,
    tracks: [],
    ...madeBy(by),
  })
  // The first entry is added after the insert and carries the PENDING status.
  addTrack(by, shipment, '发运单已创建')
  return shipment
}

export function recordEvent(
  by: Actor,
  shipment: StoredShipment,
  action: ShipmentAction,
  { date = day(), trackingNo, content }: Partial<ShipmentEvent> = {},
): void {
  // An action without `to` keeps the current status, so tracking a shipment with an exception
  // leaves it in EXCEPTION.
  const { from, to = shipment.status, note } = EVENTS[action]
  // Blank content counts as none. Shipping and signing then use their standard note, while `track`
  // and `exception` have none and are refused below.
  const text = content?.trim() || note
  if (!from.includes(shipment.status)) {
    const { shipNo } = shipment
    throw new Refusal(
      `发运单 ${shipNo} 的当前状态不能执行该操作`,
      `The status of ${shipNo} does not allow this`,
    )
  }
  if (!text) throw new Refusal('请填写说明', 'Enter a description')
  if (!isDate(date)) throw new Refusal('请选择日期', 'Select the date')
  if (action === 'ship') {
    // Shipping again after an exception replaces the tracking number, as the parcel may travel
    // under a new one. Only the carrier SELF may go without.
    shipment.trackingNo = trackingNo?.trim() || null
    if (!shipment.trackingNo && shipment.carrier !== 'SELF') {
      throw new Refusal('请填写运单号', 'Enter the tracking number')
    }
    // `??=` keeps the date and the name of the first hand-over when it is shipped again.
    shipment.shipDate ??= date
    shipment.shipByName ??= by.user.nickname
    billFreight(by, shipment, date)
  }
  if (action === 'sign') {
    // The date is set by now: signing needs SHIPPED or EXCEPTION, and both can only be reached
    // through `ship`. Signing on the day of shipping is allowed.
    if (date < shipment.shipDate!)
      throw new Refusal('签收日期不能早于发货日期', 'It was not shipped by that date')
    Object.assign(shipment, { signDate: date, signByName: by.user.nickname })
  }
  // The status has to change before the entry is added, because `addTrack` copies the shipment's
  // status into it.
  shipment.status = to
  addTrack(by, shipment, text)
}

function editShipment(by: Actor, shipment: StoredShipment, input: ShipmentPayload): void {
  if (shipment.status === 'SIGNED')
    throw new Refusal('已签收的发运单不能修改', 'A signed shipment cannot be edited')
  const { freight, carrierSupplierId, freightBillId } = shipment
  // Once the freight is billed, its amount and supplier are put back over the new terms, so that
  // the shipment keeps matching its bill. Without a bill the last argument is null, which
  // `Object.assign` ignores.
  Object.assign(shipment, termsOf(by.db, input), freightBillId && { freight, carrierSupplierId })
  // Freight or a supplier entered after shipping is billed now, with today's date. A pending
  // shipment waits until it is shipped.
  if (shipment.status !== 'PENDING') billFreight(by, shipment, day())
}

function termsOf(db: Database, input: ShipmentPayload): Omit<ShipmentPayload, 'tradeDocId'> {
  const { carrier, freight = null } = input
  if (!carrier) throw new Refusal('请选择承运商', 'Select a carrier')
  // A freight of null counts as 0 here and passes.
  if (Number(freight) < 0) throw new Refusal('运费不能为负数', 'The freight cannot be negative')
  return {
    carrier,
    freight,
    carrierSupplierId: input.carrierSupplierId ? db(suppliers).get(input.carrierSupplierId).id : null,
    trackingNo: input.trackingNo || null,
    receiver: input.receiver || null,
    phone: input.phone || null,
    address: input.address || null,
    remark: input.remark || null,
  }
}

/**
 * The newest entry stands first. The id is taken from the length before the insert, so the first
 * entry is 1 and the ids fall from top to bottom.
 */
function addTrack({ user }: Actor, { tracks, status }: StoredShipment, content: string): void {
  tracks.unshift({ id: tracks.length + 1, status, content, trackTime: now(), createByName: user.nickname })
}

/**
 * Raises the payable bill for the freight, at most once per shipment.
 */
function billFreight(by: Actor, shipment: StoredShipment, billDate: string): void {
  const { id: sourceId, shipNo: sourceNo, freight: amount, carrierSupplierId: partnerId } = shipment
  // The stored bill id makes a second call do nothing, which matters as both shipping again and
  // editing come through here. With no freight, a freight of 0 or no supplier there is nobody or
  // nothing to bill.
  if (shipment.freightBillId || !amount || !partnerId) return
  // Checked before the bill is raised, so a closed period leaves no bill behind.
  checkPeriodOpen(by.db, billDate)
  const bill = { partnerId, amount, billDate, sourceId, sourceNo, shares: [{ account: 'FREIGHT' as const }] }
  shipment.freightBillId = raiseBill(by, { ...bill, kind: 'AP', sourceType: 'SHIPMENT' }).id
}

export default defineModule({
  name: 'scm',
  codeRules: { scm_shipment: codeRule(['发运单', 'Shipment'], 'SH') },
  listeners: [
    orderTraced.listen(({ db }, { kind, order, trace }) => {
      if (kind !== 'sales') return
      // Matched by order number, so an order delivered in several parts lists the shipments of all
      // of them.
      trace.shipments = db(shipments)
        .rows.filter(({ orderNo }) => orderNo === order.orderNo)
        .map(({ id, shipNo, tradeDocNo, carrier, trackingNo, status }) => {
          return { id, shipNo, tradeDocNo, carrier, trackingNo, status }
        })
    }),
  ],

  routes({ db, post, put, resource }) {
    resource<StoredShipment, ShipmentRow>('/scm/shipment', shipments, {
      only: ['list', 'get', 'remove'],
      perms: 'scm:shipment',
      search: ['shipNo', 'trackingNo', 'tradeDocNo', 'orderNo', 'customerName'],
      // The timeline is left out of list rows and returned by `detail` only. Without a supplier,
      // code and name are null.
      show({ tracks: _tracks, ...row }) {
        const { code = null, name = null } = db(suppliers).find(row.carrierSupplierId) ?? {}
        return { ...row, carrierSupplierCode: code, carrierSupplierName: name }
      },
      detail: ({ tracks }) => ({ tracks }),
      // Freight is billed only from shipping on and no action leads back to PENDING, so a shipment
      // that can be deleted has no freight bill.
      removing({ status }) {
        if (status !== 'PENDING') throw new Refusal('已发运的发运单不能删除', 'The shipment is on its way')
      },
    })
    post<number, ShipmentPayload>('/scm/shipment', (call) => prepareShipment(call, call.body).id, {
      perm: 'scm:shipment:add',
    })
    put<void, ShipmentPayload>(
      '/scm/shipment/:id',
      (call) => editShipment(call, seenBy(call)(shipments).get(call.id), call.body),
      { perm: 'scm:shipment:edit' },
    )
    // Each key of `EVENTS` gets its own route, so an action added there can be called without
    // further code, under the same permission.
    for (const action of Object.keys(EVENTS) as ShipmentAction[]) {
      post<void, ShipmentEvent>(
        `/scm/shipment/:id/${action}`,
        (call) => recordEvent(call, seenBy(call)(shipments).get(call.id), action, call.body),
        { perm: 'scm:shipment:track' },
      )
    }
  },

  // Without the permission the card is still returned, with a count of 0.
  dashboard: (call) => ({
    todos: [
      {
        module: call.say('采购与销售', 'Purchasing & Sales'),
        title: call.say('运输异常的发运单', 'Shipments with an exception'),
        count: call.can('scm:shipment:track')
          ? seenBy(call)(shipments).rows.filter((row) => row.status === 'EXCEPTION').length
          : 0,
        level: 'danger',
        link: '/scm/shipment?status=EXCEPTION',
      },
    ],
  }),
})
