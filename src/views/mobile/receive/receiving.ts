import type { Order } from '@/api/scm/order'
import type { TradeDocLinePayload } from '@/api/scm/trade'
import type { LocationOption } from '@/api/wms/location'
import { isOff } from '@/composables/useOffer'
import {
  accepted,
  ignored,
  refused,
  shareOut,
  type MaterialScan,
  type ScanLine,
  type ScanResult,
  type ScanTip,
} from '@/composables/wms/scan'
import { lineIn, type ScanWork } from '@/composables/wms/scanLog'
import { translate } from '@/utils/i18n'
import { round4, sumBy, toNumber } from '@/utils/number'
import { calcOpenQty } from '@/utils/scm/lines'
import { formatQty, materialText } from '@/utils/wms/helpers'

interface Place {
  locationId: number | null
  /** What the server has proposed for goods without a location. */
  suggestedId: number | null
}

export interface ReceivingLine extends ScanLine, Place {
  /** The order line's id. */
  key: number
  /** What the order line has open. */
  limit: number
  qty: number | null
  /** The location was chosen by hand, which counts until the next shelf is scanned. */
  isChosen?: boolean
  /** The location was there before the first serial number, and so is that of all that follow. */
  isAhead?: boolean
  batchNo: string
  serials: string[]
}

type Shelf = Pick<LocationOption, 'id' | 'code'>

export interface Receiving extends ScanWork<ReceivingLine> {
  warehouseId: number | null
  /** Of the goods that are scanned after it. */
  location?: Shelf
  /** Scanned since the last shelf: the next one is theirs. */
  unplaced: number[]
  /** Its card was tapped to say what lies on the next shelf. */
  tapped?: number
  /** What was where in the warehouses that were left: they may have been the right ones. */
  left: Record<string, { location?: Shelf; places: Record<number, Place> }>
}

const NOWHERE: Place = { locationId: null, suggestedId: null }

export const startReceiving = (
  { items }: Pick<Order, 'items'>,
  { warehouseId, location }: Pick<Receiving, 'warehouseId' | 'location'>,
): Receiving => ({
  warehouseId,
  location,
  unplaced: [],
  left: {},
  lines: items.filter(calcOpenQty).map((item) => {
    const limit = calcOpenQty(item)
    return { ...item, ...NOWHERE, key: item.id, limit, qty: 0, batchNo: '', serials: [] }
  }),
})

/** Others receive the same order, and change it. What was entered for goods that nobody awaits any more stays in sight. */
export function followOrder(receiving: Receiving, order: Pick<Order, 'items'>): void {
  const { lines } = startReceiving(order, receiving)
  const gone = receiving.lines.filter((line) => line.qty && !lineIn({ lines }, line))
  const now = lines.map((line) => Object.assign(lineIn(receiving, line) ?? line, { limit: line.limit }))
  receiving.lines = [...now, ...gone.map((line) => ({ ...line, limit: 0 }))]
}

/** These goods are in. */
export function takeBooked(receiving: Receiving, booked: ReceivingLine[]): void {
  for (const { key, qty, serials } of booked) {
    const line = receiving.lines.find((each) => each.key === key)
    if (!line) continue
    line.limit = Math.max(0, round4(line.limit - toNumber(qty)))
    line.serials = line.serials.filter((serial) => !serials.includes(serial))
    const rest = Math.max(0, round4(toNumber(line.qty) - toNumber(qty)))
    line.qty = line.serialEnabled === 1 ? line.serials.length : rest
    if (line.qty) continue
    Object.assign(line, NOWHERE, { batchNo: '', isChosen: false })
    receiving.unplaced = receiving.unplaced.filter((other) => other !== key)
  }
  receiving.lines = receiving.lines.filter(({ limit, qty }) => limit || qty)
  receiving.left = {}
}

export const hasEntries = ({ qty, batchNo, locationId }: ReceivingLine): boolean =>
  Boolean(qty || batchNo || locationId)

export const lacksBatch = ({ qty, batchEnabled, batchNo }: ReceivingLine): boolean =>
  Boolean(qty) && batchEnabled === 1 && !batchNo.trim()

export const placeOf = ({ locationId, suggestedId }: Place): number | null => locationId || suggestedId

export const toReceiptLine = (line: ReceivingLine): TradeDocLinePayload => ({
  orderItemId: line.key,
  qty: toNumber(line.qty),
  locationId: placeOf(line),
  batchNo: line.batchNo.trim() || null,
  serialNos: line.serialEnabled === 1 ? line.serials.join() : null,
})

export function chooseWarehouse(receiving: Receiving, id: number | null): void {
  const { warehouseId, location, lines, left } = receiving
  const places = lines.map(({ key, locationId, suggestedId }) => [key, { locationId, suggestedId }])
  left[`${warehouseId}`] = { location, places: Object.fromEntries(places) }
  const back = left[`${id}`]
  Object.assign(receiving, { warehouseId: id, location: back?.location, isLost: false })
  for (const line of lines) Object.assign(line, back?.places[line.key] ?? NOWHERE)
}

export function onEntry(line: ReceivingLine, field: string, receiving: Receiving): void {
  if (field === 'serials') line.qty = line.serials.length
  // What is counted by hand lies where somebody works.
  if (field === 'qty' && receiving.location && line.qty && !line.locationId) putOn(receiving.location, line)
  if (field !== 'locationId') return
  line.isChosen = Boolean(line.locationId)
  if (line.isChosen) receiving.unplaced = receiving.unplaced.filter((key) => key !== line.key)
}

/** A tap on a card is as good as its barcode where serial numbers are to follow. */
export function onTap(line: ReceivingLine, receiving: Receiving): void {
  const { unplaced, hasMissed, missed } = receiving
  const isClear = !hasMissed && !missed?.length
  const isBesideOthers = isClear && unplaced.length > 0 && !line.locationId
  if (isBesideOthers || (line.serialEnabled === 1 && !line.qty)) putDown(receiving, line)
  // Who only corrects a card of what waits, or counts by hand beside it, means all of it.
  receiving.tapped = isClear && receiving.unplaced.includes(line.key) ? undefined : line.key
}

export function applyScan(receiving: Receiving, result: ScanResult): ScanTip {
  if (result.type === 'material') return receiveMaterial(receiving, result)
  if (result.type === 'unknown') return receiveSerial(receiving, result.code)
  return scanShelf(receiving, result.location)
}

function scanShelf(receiving: Receiving, shelf: LocationOption): ScanTip {
  const { id, code } = shelf
  if (isOff(shelf)) return refused('mobile.common.locationOff', { code })
  const { current, unplaced, lines, tapped } = receiving
  const waiting = lines.filter(
    ({ key, qty, serialEnabled }) => unplaced.includes(key) && (qty || serialEnabled === 1),
  )
  // It may belong to the goods that didn't count. Those that did would be counted twice if they were scanned again.
  if ((receiving.hasMissed || receiving.missed?.length) && !receiving.location)
    return refused(`mobile.receive.${waiting.length ? 'tapGoods' : 'goodsFirst'}`, { code })
  const isTapped =
    current?.qty && current.key === tapped && (!current.locationId || unplaced.includes(current.key))
  const goods = isTapped ? [current] : waiting
  const others = goods.filter((line) => !isAt(shelf, line))
  if (others.length) {
    // Those that follow needn't wait for them.
    receiving.unplaced = unplaced.filter((key) => !others.some((line) => line.key === key))
    return refusedAt(shelf, ...others)
  }
  // Scanned twice, it is still that of its goods alone.
  if (!goods.length && !receiving.location && current?.qty && current.locationId === id)
    return { text: `${materialText(current)} → ${code}`, ok: true }
  for (const line of lines) line.isChosen = false
  for (const line of goods) putOn(shelf, line)
  receiving.unplaced = goods.length ? unplaced.filter((key) => !goods.some((line) => line.key === key)) : []
  receiving.location = goods.length ? undefined : { id, code }
  Object.assign(receiving, { tapped: undefined, missed: [] })
  if (goods.length) return { text: `${namesOf(goods)} → ${code}`, ok: true }
  if (current && !current.qty) putOn(shelf, current)
  return accepted('mobile.common.currentLocationN', { code })
}

const roomOf = ({ qty, limit }: ReceivingLine): number => Math.max(0, round4(limit - toNumber(qty)))

/** A line has one location: what lies on another shelf can't join the goods there. */
const isAt = (shelf: Shelf | undefined, { qty, locationId, isChosen }: ReceivingLine): boolean =>
  !shelf || !qty || !locationId || isChosen || locationId === shelf.id

const putOn = ({ id }: Shelf, line: ReceivingLine) =>
  void Object.assign(line, { locationId: id, isAhead: !line.qty })

/** Goods lie on the shelf that was scanned before them, and else wait for theirs. */
function putDown(receiving: Receiving, line: ReceivingLine): void {
  const { location, unplaced } = receiving
  if (line.isChosen) return
  if (location) return putOn(location, line)
  if (!line.qty) line.locationId = null
  receiving.unplaced = [...unplaced.filter((key) => key !== line.key), line.key]
}

const namesOf = (lines: ReceivingLine[]) => lines.map(materialText).join(translate('mobile.common.listSep'))

const refusedAt = (shelf: Shelf | undefined, ...lines: ReceivingLine[]): ScanTip =>
  refused('mobile.receive.otherLocation', { name: namesOf(lines), code: shelf?.code })

function receiveMaterial(receiving: Receiving, { material, unit, ratio }: MaterialScan): ScanTip {
  const { lines, current, location, isLost } = receiving
  if (isLost && location) return refused('mobile.common.locationAgain', { code: material.code })
  const own = lines
    .filter(({ materialId }) => materialId === material.id)
    // A tap tells which batch it is.
    .toSorted((one, other) => Number(other === current) - Number(one === current))
  const here = own.filter((line) => isAt(location, line))
  const first = here.find(roomOf) ?? own.find(roomOf) ?? own[0]
  if (!first) return refused('mobile.receive.notInOrder', { code: material.code })
  const name = materialText(first)
  if (first.serialEnabled === 1 && here.includes(first)) {
    receiving.current = first
    putDown(receiving, first)
    return accepted('mobile.common.scanSerial', { name })
  }
  const isTaken = shareOut(here, ratio, roomOf, (line, part) => {
    receiving.current = line
    putDown(receiving, line)
    line.qty = round4(toNumber(line.qty) + part)
  })
  if (!isTaken) {
    const isTooMuch = ratio > sumBy(own, roomOf, round4)
    return isTooMuch ? refused('mobile.receive.overQty', { name }) : refusedAt(location, first)
  }
  const qty = `${formatQty(ratio)} ${first.unit}${ratio === 1 ? '' : ` (1 ${unit})`}`
  return accepted('mobile.receive.added', { name, qty, total: formatQty(sumBy(own, 'qty', round4)) })
}

function receiveSerial(receiving: Receiving, code: string): ScanTip {
  const { lines, current: line, warehouseId, location, isLost } = receiving
  // It may be a shelf.
  if (!warehouseId) return ignored('wms.common.selectWarehouseFirst')
  if (line?.serialEnabled !== 1) return refused('mobile.common.unknownCode', { code })
  if (lines.some(({ serials }) => serials.includes(code)))
    return ignored('mobile.common.serialScanned', { code })
  if (isLost && location) return refused('mobile.common.locationAgain', { code })
  if (!isAt(location, line)) return refusedAt(location, line)
  const name = materialText(line)
  if (line.serials.length >= line.limit) return refused('mobile.receive.overQty', { name })
  if (!line.locationId || !line.isAhead) putDown(receiving, line)
  line.qty = line.serials.push(code)
  return accepted('mobile.common.serialAdded', { name, code, n: line.qty })
}
