import type { Order } from '@/api/scm/order'
import type { TradeDocLinePayload } from '@/api/scm/trade'
import { isOff } from '@/composables/useOffer'
import { accepted, asked, refused, shareOut, withoutGoods, type ScanTip } from '@/composables/wms/scan'
import { lineIn, type ScanRules, type ScanWork } from '@/composables/wms/scanLog'
import { awaitLocation, isDivided, keptOf, type StowLine } from '@/composables/wms/stowing'
import { translate } from '@/utils/i18n'
import { round4, sumBy, toNumber } from '@/utils/number'
import { calcOpenQty } from '@/utils/scm/lines'
import { formatQty, materialText } from '@/utils/wms/helpers'

interface Place {
  locationId: number | null
  /** What the server has proposed for goods without a location. */
  suggestedId: number | null
  /** It was named before the goods: those that follow lie there, until the next shelf is scanned. */
  isAhead?: boolean
}

export interface ReceivingLine extends StowLine, Place {
  /** The order line's id. */
  key: number
  /** What the order line has open. */
  limit: number
  batchNo: string
}

/** The shelf that goods are put on until the next one is scanned. */
type Here = NonNullable<ScanWork['location']> & {
  /** Nothing was put there since it was scanned. */
  isUnused?: boolean
}

export interface Receiving extends ScanWork<ReceivingLine> {
  warehouseId: number | null
  location?: Here
  /** Whether the first shelf came after its goods, and so does each that follows. Open until one is scanned. */
  isGoodsFirst?: boolean
  /** What was where in the warehouses that were left: they may have been the right ones. */
  left: Record<string, Pick<Receiving, 'location'> & { places: Record<number, Place> }>
}

const NOWHERE: Place = { locationId: null, suggestedId: null, isAhead: false }

export const startReceiving = (
  { items }: Pick<Order, 'items'>,
  { warehouseId, location }: Pick<Receiving, 'warehouseId' | 'location'>,
): Receiving => ({
  warehouseId,
  location,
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

/** Since these goods were sent, some were taken back, or have got another place. */
export const isCorrected = ({ lines }: Pick<Receiving, 'lines'>, sent: ReceivingLine[]): boolean =>
  sent.some((before) => {
    const line = lineIn({ lines }, before)
    if (!line) return false
    return (
      toNumber(line.qty) < toNumber(before.qty) ||
      before.serials.some((serial) => !line.serials.includes(serial)) ||
      placeOf(line) !== placeOf(before) ||
      line.batchNo !== before.batchNo
    )
  })

/** These goods are in. */
export function takeBooked(receiving: Receiving, booked: ReceivingLine[]): void {
  for (const { key, qty, serials } of booked) {
    const line = receiving.lines.find((each) => each.key === key)
    if (!line) continue
    line.limit = Math.max(0, round4(line.limit - toNumber(qty)))
    line.serials = line.serials.filter((serial) => !serials.includes(serial))
    const rest = Math.max(0, round4(toNumber(line.qty) - toNumber(qty)))
    line.qty = line.serialEnabled === 1 ? line.serials.length : rest
    if (!line.qty) Object.assign(line, NOWHERE, { before: undefined, batchNo: '' })
    // What has come meanwhile still waits for its shelf.
    else if (line.before) Object.assign(line, NOWHERE, { before: { qty: 0, serials: [] } })
  }
  receiving.lines = receiving.lines.filter(({ limit, qty }) => limit || qty)
  receiving.left = {}
}

export const hasEntries = ({ qty, batchNo, locationId }: ReceivingLine): boolean =>
  Boolean(qty || batchNo || locationId)

export const lacksBatch = ({ qty, batchEnabled, batchNo }: ReceivingLine): boolean =>
  Boolean(qty) && batchEnabled === 1 && !batchNo.trim()

/** Some of it has come since its location was named, and may lie elsewhere. */
export const lacksLocation = (line: ReceivingLine): boolean => isDivided(line, line.locationId)

/** Whoever scans shelves may have put it on one that was missed. */
export const findUnsure = ({ lines, missed, isGoodsFirst }: Receiving): ReceivingLine | undefined =>
  lines.find(
    (line) => lacksLocation(line) || (missed && isGoodsFirst !== undefined && line.qty && line.before),
  )

/** Others got their shelf by the scan after them, or it had one in a warehouse that was left. */
export const findUnplaced = ({ lines, isGoodsFirst, left }: Receiving): ReceivingLine | undefined =>
  lines.find(({ key, qty, locationId }) => {
    const hadOne = () => Object.values(left).some(({ places }) => places[key]?.locationId)
    return qty && !locationId && (isGoodsFirst || hadOne())
  })

export const placeOf = ({ locationId, suggestedId }: Place): number | null => locationId || suggestedId

export const toReceiptLine = (line: ReceivingLine): TradeDocLinePayload => ({
  orderItemId: line.key,
  qty: toNumber(line.qty),
  locationId: placeOf(line),
  batchNo: line.batchNo.trim() || null,
  serialNos: line.serialEnabled === 1 ? line.serials.join() : null,
})

export function chooseWarehouse(receiving: Receiving, id: number | null): void {
  const { warehouseId, location, lines, current, left } = receiving
  const places = lines.map(({ key, locationId, suggestedId, isAhead }) => [
    key,
    { locationId, suggestedId, isAhead },
  ])
  left[`${warehouseId}`] = { location, places: Object.fromEntries(places) }
  const back = left[`${id}`]
  Object.assign(receiving, {
    warehouseId: id,
    location: back?.location,
    current: location ? undefined : current,
  })
  for (const line of lines) Object.assign(line, back?.places[line.key] ?? NOWHERE)
}

export const receivingRules: ScanRules<Receiving> = {
  /** The first shelf tells how somebody works: each takes the goods before it, or each those that follow. */
  location(receiving, shelf) {
    const { id, code } = shelf
    const { lines, current, location, missed, isGoodsFirst } = receiving
    receiving.isGoodsFirst ??= false
    if (isOff(shelf)) return refused('mobile.common.locationOff', { code })
    // Of those without a piece, only the last may still get serial numbers.
    const goods = lines.filter((line) => line.before && (line.qty || line === current))
    const isTheirs = isGoodsFirst || (missed && missed.type !== 'location')
    if (!goods.length && !location && isTheirs) {
      if (current?.isAhead && current.qty && current.locationId !== id) {
        receiving.current = undefined
        return refuseAt(shelf, current)
      }
      if (missed?.type === 'material') receiving.missed = { code: '' }
      return withoutGoods('mobile.receive.goodsFirst', { code })
    }
    const name = namesOf(goods)
    if (missed && goods.length && missed.shelf !== code) return asked(code, name)
    const others = goods.filter((line) => line.locationId !== id && lacksLocation(line))
    for (const line of goods) Object.assign(line, others.includes(line) ? keptOf(line) : { locationId: id })
    for (const line of lines)
      Object.assign(line, { before: undefined, isAhead: goods.includes(line) && !line.qty })
    receiving.missed = undefined
    receiving.isGoodsFirst = !location && goods.length > 0
    const isUnused = !goods.length && (id !== location?.id || location.isUnused)
    receiving.location = receiving.isGoodsFirst ? undefined : { id, code, isUnused }
    if (others.length) {
      if (current && others.includes(current)) receiving.current = undefined
      return { ...refuseAt(shelf, ...others), isHarmless: true }
    }
    if (goods.length) return { text: `${name} → ${code}`, ok: true }
    return accepted('mobile.common.currentLocationN', { code })
  },

  material(receiving, { material, unit, ratio }) {
    const { lines, current, isGoodsFirst } = receiving
    // All goods so far have had their shelf, so that what was missed is neither theirs nor that of these.
    if (isGoodsFirst && !lines.some((line) => line.before)) receiving.missed = undefined
    const own = lines
      .filter(({ materialId }) => materialId === material.id)
      // A tap tells which batch it is.
      .toSorted((one, other) => Number(other === current) - Number(one === current))
    const here = own.filter((line) => isHere(receiving, line))
    const first = here.find(roomOf) ?? own.find(roomOf) ?? own[0]
    if (!first) return refused('mobile.receive.notInOrder', { code: material.code })
    const name = materialText(first)
    if (first.serialEnabled === 1) {
      if (!here.includes(first)) return refuseHere(receiving, first)
      receiving.current = first
      putDown(receiving, first)
      return accepted('mobile.common.scanSerial', { name })
    }
    const isTaken = shareOut(here, ratio, roomOf, (line, part) => {
      receiving.current = line
      putDown(receiving, line)
      line.qty = round4(toNumber(line.qty) + part)
      use(receiving)
    })
    const isTooMuch = ratio > sumBy(own, roomOf, round4)
    if (!isTaken)
      return isTooMuch ? refused('mobile.receive.overQty', { name }) : refuseHere(receiving, first)
    const qty = `${formatQty(ratio)} ${first.unit}${ratio === 1 ? '' : ` (1 ${unit})`}`
    return accepted('mobile.receive.added', { name, qty, total: formatQty(sumBy(own, 'qty', round4)) })
  },

  serial(receiving, line, { code }) {
    const name = materialText(line)
    if (!isHere(receiving, line)) return refuseHere(receiving, line)
    if (line.serials.length >= line.limit) return refused('mobile.receive.overQty', { name })
    putDown(receiving, line)
    line.qty = line.serials.push(code)
    use(receiving)
    return accepted('mobile.common.serialAdded', { name, code, n: line.qty })
  },

  onEntry(line, field, receiving) {
    const { location, missed } = receiving
    if (field === 'serials') line.qty = line.serials.length
    if (field === 'locationId') Object.assign(line, { isAhead: Boolean(line.locationId), before: undefined })
    if (field === 'qty') {
      // What is counted by hand lies where somebody works, or waits with what was scanned.
      if (line.qty && location && !missed) line.locationId ??= location.id
      if (line.qty && !line.locationId) line.before ??= { qty: 0, serials: [] }
      else if (toNumber(line.qty) <= toNumber(keptOf(line).qty)) line.before = undefined
    }
    const isPlaced = field === 'qty' || field === 'locationId'
    if (isPlaced && line.qty && line.locationId === location?.id) use(receiving)
  },
}

const roomOf = ({ qty, limit }: ReceivingLine): number => Math.max(0, round4(limit - toNumber(qty)))

/** A line has one location: what lies on another shelf can't join the goods there. */
const isHere = ({ location }: Receiving, { qty, locationId, isAhead }: ReceivingLine): boolean =>
  !location || !qty || !locationId || Boolean(isAhead) || locationId === location.id

function putDown({ location }: Receiving, line: ReceivingLine): void {
  if (line.isAhead) return
  if (location) line.locationId = location.id
  else awaitLocation(line)
}

function use({ location }: Receiving): void {
  if (location) location.isUnused = false
}

const namesOf = (lines: ReceivingLine[]) => lines.map(materialText).join(translate('mobile.common.listSep'))

const refuseAt = (shelf: Receiving['location'], ...lines: ReceivingLine[]) =>
  refused('mobile.receive.otherLocation', { name: namesOf(lines), code: shelf?.code })

function refuseHere(receiving: Receiving, line: ReceivingLine): ScanTip {
  // It lies there, too.
  use(receiving)
  return refuseAt(receiving.location, line)
}
