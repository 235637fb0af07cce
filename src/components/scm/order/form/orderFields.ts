import type { Order, OrderLine, OrderPayload } from '@/api/scm/order'
import type { PastPrice } from '@/api/scm/priceList'
import { BASE_CURRENCY, isForeignCurrency } from '@/composables/fin/useCurrencies'
import { getItemRowKey } from '@/composables/useLineItems'
import type { OrderSource, PriceSource } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { fillIn, filledIn } from '@/utils/fillIn'
import { round4, toNumber } from '@/utils/number'
import type { OrderKind } from '@/utils/scm/kinds'
import { calcLineAmount, calcPartAmount, USUAL_TAX_RATE } from '@/utils/scm/lines'

export interface PackUnit {
  unit: string
  ratio: number
}

/** A line as it is edited: in the unit that the user chose and in the order's currency. */
export interface LineFields {
  key: string
  materialId?: number | null
  materialLabel?: string
  /** The base unit. */
  unit?: string | null
  serialEnabled?: number
  /** The unit that the line came with: it stays on offer even if the material no longer has it. */
  ownUnit?: PackUnit
  unitName: string | null
  unitRatio: number
  unitQty?: number | null
  unitPrice?: number | null
  taxRate?: number | null
  /** Of a price that was looked up. */
  priceSource?: PriceSource | null
  /** In CNY per base unit. */
  listPrice?: number | null
  lastPrice?: PastPrice
  minQty?: number | null
  contractItemId?: number | null
  salesContractItemId?: number | null
  /** What the sales contract still allows, in the base unit. */
  remainingQty?: number | null
  /** The line of the sales contract that this one is a part of: its price has too few decimals for its discount. */
  agreed?: { qty: number; amount: number }
  deliveryDate?: string | null
  /** The delivery date of the contract's line. */
  agreedDate?: string | null
  remark?: string | null
  /** What was read from a document where no material matched. */
  aiText?: string
}

export interface OrderFields {
  id?: number
  source?: OrderSource
  partnerId?: number | null
  partnerName?: string
  orderDate: string
  deliveryDate?: string | null
  warehouseId?: number | null
  warehouseName?: string | null
  currency: string
  /** Empty in the base currency, and while a foreign one has none. */
  exchangeRate?: number | null
  contractId?: number | null
  salesContractId?: number | null
  salesContractNo?: string | null
  rebateAmount?: number | null
  wholeDiscount?: number | null
  remark: string
  items: LineFields[]
}

export const NO_CONTRACT = {
  contractItemId: null,
  salesContractItemId: null,
  remainingQty: null,
  agreed: undefined,
} as const

/** The lines stay, with the terms that they had by the contract. */
export function leaveContract(order: OrderFields): void {
  Object.assign(order, { contractId: null, salesContractId: null })
  for (const line of order.items) Object.assign(line, NO_CONTRACT)
}

/** A stored line, a contract's or one that was read from a document: per base unit. */
export type GivenLine = { [Name in keyof OrderLine]?: OrderLine[Name] | null } & Pick<
  LineFields,
  'remainingQty' | 'agreed' | 'aiText'
>

export type OrderPrefill = Partial<Omit<OrderFields, 'items'>> & { items?: GivenLine[] }

export const emptyOrder = (): OrderFields => ({
  orderDate: getTodayDate(),
  currency: BASE_CURRENCY,
  remark: '',
  items: [],
})

export const emptyLine = (): LineFields => toOrderLine({})

export function toOrderLine(given: GivenLine): LineFields {
  const { materialCode, materialName, qty, price } = given
  const ownRatio = (given.unitName && toNumber(given.unitRatio)) || 1
  // Ten pieces are no number of dozens with four decimals, so they show as pieces.
  const isInPacks = isSameAfter(qty, 1 / ownRatio) && isSameAfter(price, ownRatio)
  const [unitName, ratio] = isInPacks ? [given.unitName, ownRatio] : [null, 1]
  const terms = {
    unitPrice: price == null ? null : round4(price * ratio),
    taxRate: given.taxRate == null ? null : Number(given.taxRate),
  }
  const line: LineFields = {
    key: getItemRowKey(given),
    materialId: given.materialId,
    materialLabel: materialCode ? `${materialCode} ${materialName ?? ''}` : undefined,
    unit: given.unit,
    serialEnabled: given.serialEnabled ?? 0,
    ownUnit: given.unitName ? { unit: given.unitName, ratio: ownRatio } : undefined,
    unitName: unitName || null,
    unitRatio: ratio,
    unitQty: qty == null ? null : round4(qty / ratio),
    // A contract's terms go with it.
    ...(given.contractItemId || given.salesContractItemId ? filledIn(terms) : terms),
    contractItemId: given.contractItemId,
    salesContractItemId: given.salesContractItemId,
    remainingQty: given.remainingQty,
    agreed: given.agreed,
    deliveryDate: given.deliveryDate,
    remark: given.remark,
    aiText: given.aiText,
  }
  fillIn(line, { taxRate: line.taxRate ?? USUAL_TAX_RATE })
  return line
}

/** A line of a contract. */
export function calledOffLine({ orderDate }: OrderFields, given: GivenLine): LineFields {
  const { deliveryDate: agreedDate } = given
  return { ...toOrderLine({ ...given, deliveryDate: dateUnder(orderDate, agreedDate) }), agreedDate }
}

/** What was entered over a contract's date stays as it is. */
export function moveAgreedDates({ orderDate, items }: OrderFields, before: string): void {
  for (const line of items) {
    const { agreedDate, deliveryDate } = line
    if (!agreedDate) continue
    if ((deliveryDate || null) === dateUnder(before, agreedDate))
      line.deliveryDate = dateUnder(orderDate, agreedDate)
    else line.agreedDate = null
  }
}

/** A contract's date that is over was another order's. */
const dateUnder = (orderDate: string, agreedDate?: string | null): string | null =>
  !agreedDate || agreedDate < orderDate ? null : agreedDate

/** Whether a stored figure can be told in another unit and comes back as it was. */
const isSameAfter = (value: number | null | undefined, factor: number): boolean =>
  value == null || round4(round4(value * factor) / factor) === round4(value)

export const baseQty = (line: LineFields): number => round4(toNumber(line.unitQty) * line.unitRatio)

export const basePrice = ({ unitPrice, unitRatio }: LineFields): number | null =>
  unitPrice == null ? null : round4(unitPrice / unitRatio)

/** What the sales contract still allows in the line's unit. It is rounded down, since any more would be refused. */
export const mostQty = ({ remainingQty, unitRatio }: LineFields): number | undefined =>
  remainingQty == null ? undefined : Math.floor(round4((remainingQty / unitRatio) * 10000)) / 10000

/** The line's price as it will be stored: only that of the base unit is, and it has no more than four decimals. */
export const keptPrice = (line: LineFields): number => round4(toNumber(basePrice(line)) * line.unitRatio)

/** Of what is sent, so that the record agrees with the form. */
export const lineAmount = (line: LineFields): number =>
  line.agreed ? calcPartAmount(line.agreed, baseQty(line)) : calcLineAmount(baseQty(line), basePrice(line))

/** CNY for one unit of the order's currency; null while that isn't known. */
export const rateOf = ({ currency, exchangeRate }: OrderFields): number | null =>
  isForeignCurrency(currency) ? exchangeRate || null : 1

/** A price in CNY per base unit as the line would show it; null while the order has no rate. */
export function toLinePrice(order: OrderFields, line: LineFields, price: number): number | null {
  const rate = rateOf(order)
  return rate && round4((price * line.unitRatio) / rate)
}

/** The line's price in CNY per base unit; NaN without a price or a rate. */
export const yuanPrice = (order: OrderFields, line: LineFields): number =>
  (basePrice(line) ?? Number.NaN) * (rateOf(order) ?? Number.NaN)

/** The server works promotions and discounts in at every save, so they come out here; a contract's prices stay. */
export function orderFields(order: Order): OrderFields {
  const entered = order.salesContractId
    ? order.items.map((line) => ({
        ...line,
        agreed: { qty: toNumber(line.qty), amount: toNumber(line.amount) },
      }))
    : order.items
        .filter(({ gift }) => !gift)
        .map((line) => ({ ...line, price: line.origPrice ?? line.price }))
  return {
    id: order.id,
    source: order.source,
    partnerId: order.partnerId,
    partnerName: order.partnerName,
    orderDate: order.orderDate,
    deliveryDate: order.deliveryDate,
    warehouseId: order.warehouseId,
    warehouseName: order.warehouseName,
    currency: order.currency || BASE_CURRENCY,
    exchangeRate: isForeignCurrency(order.currency) ? toNumber(order.exchangeRate) || null : null,
    contractId: order.contractId,
    salesContractId: order.salesContractId,
    salesContractNo: order.salesContractNo,
    rebateAmount: toNumber(order.rebateAmount) || null,
    wholeDiscount: toNumber(order.wholeDiscount) || null,
    remark: order.remark ?? '',
    items: entered.map(toOrderLine),
  }
}

export function prefilledFields({ items = [], ...head }: OrderPrefill): Partial<OrderFields> {
  return {
    ...Object.fromEntries(Object.entries(head).filter(([, value]) => value != null)),
    items: items.map(toOrderLine),
  }
}

export function orderPayload(kind: OrderKind, order: OrderFields): OrderPayload {
  return {
    partnerId: order.partnerId!,
    orderDate: order.orderDate,
    deliveryDate: order.deliveryDate || null,
    warehouseId: order.warehouseId ?? null,
    currency: order.currency || BASE_CURRENCY,
    exchangeRate: rateOf(order)!,
    contractId: order.contractId ?? null,
    salesContractId: order.salesContractId ?? null,
    rebateAmount: (kind === 'sales' && order.rebateAmount) || null,
    wholeDiscount: order.wholeDiscount || null,
    remark: order.remark,
    items: order.items.map((line) => ({
      materialId: line.materialId!,
      salesContractItemId: (order.salesContractId && line.salesContractItemId) || null,
      contractItemId: line.contractItemId ?? null,
      qty: baseQty(line),
      price: basePrice(line)!,
      unitName: line.unitName,
      unitRatio: line.unitName ? line.unitRatio : null,
      taxRate: line.taxRate ?? 0,
      deliveryDate: line.deliveryDate || null,
      remark: line.remark || null,
    })),
  }
}
