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
  batchNo: string
  serials: string[]
}

type Shelf = Pick<LocationOption, 'id' | 'code'>

export interface Receiving extends ScanWork<ReceivingLine> {
  warehouseId: number | null
  /** Of the goods that are scanned after it. */
  location?: Shelf
  /** Scanned since the last shelf: the next one is theirs. The newest comes last. */
  unplaced: ReceivingLine[]
  /** What was where in the warehouses that were left: they may have been the right ones. */
  left: Record<string, { location?: Shelf; places: Place[] }>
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

/** The order as it is when these goods have been received. */
export const withReceived = (order: Order, lines: ReceivingLine[]): Order => ({
  ...order,
  items: order.items.map((item) => {
    const qty = lineIn({ lines }, { ...item, key: item.id })?.qty
    return { ...item, doneQty: round4(toNumber(item.doneQty) + toNumber(qty)) }
  }),
})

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
  left[`${warehouseId}`] = {
    location,
    places: lines.map(({ locationId, suggestedId }) => ({ locationId, suggestedId })),
  }
  const back = left[`${id}`]
  Object.assign(receiving, { warehouseId: id, location: back?.location })
  lines.forEach((line, index) => Object.assign(line, back?.places[index] ?? NOWHERE))
}

export function onEntry(line: ReceivingLine, field: string, receiving: Receiving): void {
  if (field === 'serials') line.qty = line.serials.length
  // What is counted by hand lies where somebody works.
  if (field === 'qty' && receiving.location && line.qty && !line.locationId) putOn(receiving.location, line)
  if (field !== 'locationId') return
  line.isChosen = Boolean(line.locationId)
  if (line.isChosen) receiving.unplaced = receiving.unplaced.filter((other) => other !== line)
}

/** A tap on a card is as good as its barcode where serial numbers are to follow. */
export function onTap(line: ReceivingLine, receiving: Receiving): void {
  if (line.serialEnabled === 1 && !line.qty) putDown(receiving, line)
}

export function applyScan(receiving: Receiving, result: ScanResult): ScanTip {
  if (result.type === 'material') return receiveMaterial(receiving, result)
  if (result.type === 'unknown') return receiveSerial(receiving, result.code)
  return scanShelf(receiving, result.location)
}

function scanShelf(receiving: Receiving, shelf: LocationOption): ScanTip {
  const { id, code } = shelf
  if (isOff(shelf)) return refused('mobile.common.locationOff', { code })
  // It may belong to the goods that didn't count.
  if (receiving.hasMissed && !receiving.location) return refused('mobile.receive.goodsFirst', { code })
  const { current, unplaced, lines } = receiving
  const isTapped = current?.qty && !current.locationId && current !== unplaced.at(-1)
  const goods = isTapped ? [current] : unplaced.filter(({ qty, serialEnabled }) => qty || serialEnabled === 1)
  const other = goods.find((line) => !isAt(shelf, line))
  if (other) return refusedAt(shelf, other)
  for (const line of lines) line.isChosen = false
  for (const line of goods) putOn(shelf, line)
  receiving.unplaced = unplaced.filter((line) => !goods.includes(line))
  receiving.location = goods.length ? undefined : { id, code }
  if (goods.length) {
    const names = goods.map(materialText).join(translate('mobile.common.listSep'))
    return { text: `${names} → ${code}`, ok: true }
  }
  if (current && !current.qty) putOn(shelf, current)
  return accepted('mobile.common.currentLocationN', { code })
}

const roomOf = ({ qty, limit }: ReceivingLine): number => Math.max(0, round4(limit - toNumber(qty)))

/** A line has one location: what lies on another shelf can't join the goods there. */
const isAt = (shelf: Shelf | undefined, { qty, locationId, isChosen }: ReceivingLine): boolean =>
  !shelf || !qty || !locationId || isChosen || locationId === shelf.id

const putOn = ({ id }: Shelf, line: ReceivingLine) => void (line.locationId = id)

/** Goods lie on the shelf that was scanned before them, and else wait for theirs. */
function putDown(receiving: Receiving, line: ReceivingLine): void {
  const { location, unplaced } = receiving
  if (line.isChosen) return
  if (location) return putOn(location, line)
  if (!line.qty) line.locationId = null
  receiving.unplaced = [...unplaced.filter((other) => other !== line), line]
}

const refusedAt = (shelf: Shelf | undefined, line: ReceivingLine): ScanTip =>
  refused('mobile.receive.otherLocation', { name: materialText(line), code: shelf?.code })

function receiveMaterial(receiving: Receiving, { material, unit, ratio }: MaterialScan): ScanTip {
  const { lines, location } = receiving
  const own = lines.filter(({ materialId }) => materialId === material.id)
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

function receiveSerial({ lines, current: line, warehouseId, location }: Receiving, code: string): ScanTip {
  // It may be a shelf.
  if (!warehouseId) return ignored('wms.common.selectWarehouseFirst')
  if (line?.serialEnabled !== 1) return refused('mobile.common.unknownCode', { code })
  if (lines.some(({ serials }) => serials.includes(code)))
    return ignored('mobile.common.serialScanned', { code })
  if (!isAt(location, line)) return refusedAt(location, line)
  const name = materialText(line)
  if (line.serials.length >= line.limit) return refused('mobile.receive.overQty', { name })
  if (location && !line.locationId) putOn(location, line)
  line.qty = line.serials.push(code)
  return accepted('mobile.common.serialAdded', { name, code, n: line.qty })
}
