import type { Order, OrderLine } from '@/api/scm/order'
import type { TradeDoc, TradeDocPayload } from '@/api/scm/trade'
import { isForeignCurrency } from '@/composables/fin/useCurrencies'
import { generateRowKey } from '@/composables/useLineItems'
import { OrderSource, OrderStatus } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { filledIn } from '@/utils/fillIn'
import { TRADE_DOC_KINDS, type TradeDocKind } from '@/utils/scm/kinds'
import { toNumber } from '@/utils/number'
import { partsOf, priceGiving } from '@/utils/scm/openPart'
import { stockSlotKey, stockSlotLabel } from '@/utils/scm/stockSlots'
import {
  calcLineAmount,
  calcNetDoneQty,
  calcOpenQty,
  calcPartAmount,
  createTradeLine,
  type TradeLine,
} from '@/utils/scm/lines'

export interface TradeFormLine extends TradeLine {
  key: string
  orderItemId?: number
  materialCode?: string
  materialName?: string
  spec?: string
  /** What the order line has open, or what can go back. */
  limit?: number
  /** The part of the order line that this one takes its amount from. */
  ordered?: { qty: number; amount: number }
  productionDate?: string | null
  expiryDate?: string | null
  gift?: boolean
  giftQty?: number
  promotionName?: string
}

export interface TradeForm {
  orderId?: number | null
  /** The receipt or delivery that a return takes its lines from. */
  sourceDocId?: number | null
  partnerId?: number | null
  partnerLabel?: string
  salesmanId?: number | null
  warehouseId?: number | null
  bizDate: string
  remark: string
  replenish: boolean
  wholeDiscount?: number | null
  items: TradeFormLine[]
}

export const emptyTradeForm = (): TradeForm => ({
  bizDate: getTodayDate(),
  remark: '',
  replenish: false,
  items: [],
})

export const newTradeLine = (values?: Partial<TradeFormLine>): TradeFormLine => ({
  ...filledIn(createTradeLine()),
  ...values,
  key: generateRowKey(),
})

export const NO_SLOT = {
  locationId: null,
  slot: undefined,
  slotLabel: undefined,
  available: undefined,
  serialNos: undefined,
} as const

/** Goods that come in keep the serial numbers that were read off them. */
export function moveToWarehouse(
  kind: TradeDocKind,
  form: TradeForm,
  warehouseId: number | null,
  lineWarehouse: boolean,
): void {
  if (warehouseId === form.warehouseId) return
  const place = TRADE_DOC_KINDS[kind].fromStock ? NO_SLOT : { locationId: null }
  form.warehouseId = warehouseId
  for (const line of form.items) if (!lineWarehouse || !line.warehouseId) Object.assign(line, place)
}

/** The same goods once more, for another location or batch. */
export const splitOf = (line: TradeFormLine): TradeFormLine =>
  newTradeLine({
    ...line,
    ...NO_SLOT,
    qty: undefined,
    batchNo: undefined,
    productionDate: undefined,
    expiryDate: undefined,
  })

export const tradeLineAmount = ({ ordered, qty, price }: TradeFormLine): number =>
  ordered ? calcPartAmount(ordered, qty) : calcLineAmount(qty, price)

/** A changed order's line may hold two prices; what goes back then has that of one piece. */
export const tradeLinePrice = ({ ordered, price }: TradeFormLine): number =>
  ordered?.qty ? priceGiving(ordered, price) : toNumber(price)

/** A line at 0 is one that stays out this time. */
export const movedLines = ({ items }: TradeForm): TradeFormLine[] =>
  items.filter(({ qty }) => toNumber(qty) > 0)

export function linesFromOrder(kind: TradeDocKind, order: Order, source?: TradeDoc): TradeFormLine[] {
  const { returns, fromStock } = TRADE_DOC_KINDS[kind]
  const limitOf = returns ? calcNetDoneQty : calcOpenQty

  function lineOf(item: OrderLine | undefined, values?: Partial<TradeFormLine>) {
    const limit = item ? limitOf(item) : 0
    if (!item || limit <= 0) return []
    const { materialId, materialCode, materialName, spec, unit, batchEnabled, serialEnabled } = item
    return newTradeLine({
      orderItemId: item.id,
      materialId,
      materialCode,
      materialName,
      spec,
      unit,
      batchEnabled,
      serialEnabled,
      price: Number(item.price),
      limit,
      // What a return gives back is worth what was done; anything else shares what the order line has left.
      ordered: partsOf(item)[returns ? 'done' : 'open'],
      qty: returns ? undefined : limit,
      ...values,
    })
  }

  if (!source) return order.items.flatMap((item) => lineOf(item))
  const byId = new Map(order.items.map((item) => [item.id, item]))
  return source.items.flatMap(({ orderItemId, price, batchNo, locationId, locationCode }) =>
    lineOf(byId.get(orderItemId), {
      batchNo: batchNo ?? undefined,
      // What goes back lies where the receipt has put it, beside good lots of the same material.
      ...(fromStock && {
        locationId,
        slot: stockSlotKey({ locationId, batchNo }),
        slotLabel: stockSlotLabel({ locationCode, batchNo }),
      }),
      // A document's prices are in the base currency, while the form shows the order's.
      ...(!isForeignCurrency(order.currency) && { price: Number(price) }),
    }),
  )
}

/** The server ships nothing more for the others. */
export const mayReplenish = ({ source, status }: Order): boolean =>
  source !== OrderSource.DIRECT && status !== OrderStatus.CLOSED

export function toTradePayload(kind: TradeDocKind, form: TradeForm, lineWarehouse: boolean): TradeDocPayload {
  const ifDirect = <T>(value: T | undefined) => (form.orderId ? null : (value ?? null))
  return {
    orderId: form.orderId ?? null,
    partnerId: ifDirect(form.partnerId),
    salesmanId: kind === 'salesOut' ? ifDirect(form.salesmanId) : null,
    warehouseId: form.warehouseId!,
    bizDate: form.bizDate,
    remark: form.remark,
    replenish: form.orderId && TRADE_DOC_KINDS[kind].returns ? Number(form.replenish) : null,
    wholeDiscount: ifDirect(form.wholeDiscount || null),
    items: movedLines(form).map((line) => ({
      orderItemId: form.orderId ? line.orderItemId! : null,
      materialId: ifDirect(line.materialId),
      price: ifDirect(line.price),
      taxRate: ifDirect(line.taxRate ?? 0),
      warehouseId: (lineWarehouse && line.warehouseId) || null,
      locationId: line.locationId || null,
      batchNo: line.batchNo?.trim() || null,
      productionDate: line.productionDate || null,
      expiryDate: line.expiryDate || null,
      qty: line.qty!,
      serialNos: line.serialNos || null,
      gift: ifDirect(line.gift || null),
    })),
  }
}
