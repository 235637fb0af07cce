import type { Order } from '@/api/scm/order'
import type { LineMaterial, LineTracking } from '@/api/scm/recordTypes'
import type { TradeDocLinePayload } from '@/api/scm/trade'
import type { LocationOption } from '@/api/wms/location'
import { isOff } from '@/composables/useOffer'
import {
  accepted,
  refused,
  shareOut,
  type MaterialScan,
  type ScanResult,
  type ScanTip,
} from '@/composables/wms/scan'
import { round4, sumBy, toNumber } from '@/utils/number'
import { calcOpenQty } from '@/utils/scm/lines'
import { formatQty, materialText } from '@/utils/wms/helpers'

export interface ReceivingLine extends LineMaterial, LineTracking {
  orderItemId: number
  /** What the order line has open. */
  limit: number
  qty: number | null
  locationId: number | null
  batchNo: string
  serials: string[]
}

export interface Receiving {
  warehouseId: number | null
  lines: ReceivingLine[]
  location?: LocationOption
  current?: ReceivingLine
  /** What was scanned without a location: the next one is for all of it, unless the user has chosen another line than its last. */
  unplaced?: ReceivingLine[]
  /** What went out without an answer, and may be booked. */
  sent?: ReceivingLine[]
}

export const toReceivingLines = ({ items }: Pick<Order, 'items'>): ReceivingLine[] =>
  items.filter(calcOpenQty).map((item) => ({
    ...item,
    orderItemId: item.id,
    limit: calcOpenQty(item),
    qty: 0,
    locationId: null,
    batchNo: '',
    serials: [],
  }))

/**
 * Others receive the same order, and change it: answers whether what is received here is as it was. What was sent without an
 * answer is booked when the order has just that much less open: it leaves the sheet then.
 */
export function followOrder(receiving: Receiving, { items }: Pick<Order, 'items'>): 'same' | 'changed' {
  const open = new Map(items.map((item) => [item.id, calcOpenQty(item)]))
  const openOf = ({ orderItemId }: ReceivingLine) => open.get(orderItemId) ?? 0
  const { sent = [] } = receiving
  const isBooked =
    sent.length > 0 && sent.every((line) => openOf(line) === round4(line.limit - toNumber(line.qty)))
  let isSame = true
  for (const line of receiving.lines) {
    const booked = isBooked && sent.find(({ orderItemId }) => orderItemId === line.orderItemId)
    const expected = booked ? round4(line.limit - toNumber(booked.qty)) : line.limit
    if (line.qty && openOf(line) !== expected) isSame = false
    line.limit = openOf(line)
    if (!booked) continue
    line.serials = line.serials.filter((serial) => !booked.serials.includes(serial))
    const rest = round4(toNumber(line.qty) - toNumber(booked.qty))
    line.qty = line.serialEnabled === 1 ? line.serials.length : Math.max(0, rest)
    if (!line.qty) Object.assign(line, { locationId: null, batchNo: '' })
  }
  if (isBooked) receiving.sent = undefined
  return isSame ? 'same' : 'changed'
}

/** The order has so much less open, and the next goods begin afresh. */
export function takeBooked(receiving: Receiving): void {
  const lines = receiving.lines.map((line) => {
    const limit = round4(line.limit - toNumber(line.qty))
    return { ...line, limit, qty: 0, locationId: null, batchNo: '', serials: [] }
  })
  Object.assign(receiving, {
    lines: lines.filter(({ limit }) => limit),
    current: undefined,
    unplaced: undefined,
    sent: undefined,
  })
}

export const hasEntries = ({ qty, batchNo, locationId }: ReceivingLine): boolean =>
  Boolean(qty || batchNo || locationId)

export const lacksBatch = ({ qty, batchEnabled, batchNo }: ReceivingLine): boolean =>
  Boolean(qty) && batchEnabled === 1 && !batchNo.trim()

/** Locations belong to their warehouse. */
export function changeWarehouse(receiving: Receiving, warehouseId: number | null): void {
  if (warehouseId === receiving.warehouseId) return
  receiving.warehouseId = warehouseId
  receiving.location = undefined
  for (const line of receiving.lines) line.locationId = null
}

export const toReceiptLine = (line: ReceivingLine): TradeDocLinePayload => ({
  orderItemId: line.orderItemId,
  qty: toNumber(line.qty),
  locationId: line.locationId,
  batchNo: line.batchNo.trim() || null,
  serialNos: line.serialEnabled === 1 ? line.serials.join() : null,
})

export function applyScan(receiving: Receiving, result: ScanResult): ScanTip {
  if (result.type === 'material') return receiveMaterial(receiving, result)
  if (result.type === 'unknown') return receiveSerial(receiving, result.code)
  const { id, code } = result.location
  if (isOff(result.location)) return refused('mobile.common.locationOff', { code })
  receiving.location = result.location
  const { current, unplaced = [] } = receiving
  const lines = current && current !== unplaced.at(-1) ? [current] : unplaced
  for (const line of lines) line.locationId = (line.qty && line.locationId) || id
  return accepted('mobile.common.currentLocationN', { code })
}

const roomOf = ({ qty, limit }: ReceivingLine): number => Math.max(0, round4(limit - toNumber(qty)))

/** A line has one location: what is scanned at another one can't join it. */
const isHere = ({ location }: Receiving, { qty, locationId }: ReceivingLine): boolean =>
  !location || locationId === location.id || !(qty || locationId)

const refusedHere = ({ location }: Receiving, name: string): ScanTip =>
  refused('mobile.receive.otherLocation', { name, code: location?.code })

function receiveMaterial(receiving: Receiving, { material, unit, ratio }: MaterialScan): ScanTip {
  const own = receiving.lines.filter(({ materialId }) => materialId === material.id)
  const here = own.filter((line) => isHere(receiving, line))
  const first = here.find(roomOf) ?? own.find(roomOf) ?? own[0]
  if (!first) return refused('mobile.receive.notInOrder', { code: material.code })
  receiving.current = first
  const name = materialText(first)
  const place = (line: ReceivingLine) => (line.locationId ??= receiving.location?.id ?? null)
  if (here.includes(first)) {
    place(first)
    if (first.serialEnabled === 1) return accepted('mobile.common.scanSerial', { name })
  }
  const isTaken = shareOut(here, ratio, roomOf, (line, part) => {
    receiving.current = line
    place(line)
    line.qty = round4(toNumber(line.qty) + part)
  })
  if (!isTaken) {
    const isTooMuch = ratio > sumBy(own, roomOf, round4)
    return isTooMuch ? refused('mobile.receive.overQty', { name }) : refusedHere(receiving, name)
  }
  const scanned = here.slice(0, here.indexOf(receiving.current) + 1)
  receiving.unplaced = scanned.filter((line) => line.qty && !line.locationId)
  const qty = `${formatQty(ratio)} ${first.unit}${ratio === 1 ? '' : ` (1 ${unit})`}`
  return accepted('mobile.receive.added', { name, qty, total: formatQty(sumBy(own, 'qty', round4)) })
}

function receiveSerial(receiving: Receiving, code: string): ScanTip {
  const { lines, current: line } = receiving
  if (line?.serialEnabled !== 1) return refused('mobile.common.unknownCode', { code })
  if (lines.some(({ serials }) => serials.includes(code)))
    return refused('mobile.common.serialScanned', { code })
  const name = materialText(line)
  if (!isHere(receiving, line)) return refusedHere(receiving, name)
  if (line.serials.length >= line.limit) return refused('mobile.receive.overQty', { name })
  line.qty = line.serials.push(code)
  return accepted('mobile.common.serialAdded', { name, code, n: line.qty })
}
