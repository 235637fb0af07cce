import type { StockDocLinePayload } from '@/api/wms/doc'
import type { StockRow } from '@/api/wms/stock'
import { isOff } from '@/composables/useOffer'
import { accepted, asked, ignored, isHeld, refused, withoutGoods } from '@/composables/wms/scan'
import type { ScanRules, ScanWork } from '@/composables/wms/scanLog'
import { awaitLocation, isDivided, keptOf, type Held, type StowLine } from '@/composables/wms/stowing'
import { round4, toNumber } from '@/utils/number'
import { calcAvailableQty, formatQty, materialText, splitSerials } from '@/utils/wms/helpers'

/** What lies in one slot of the source. */
export interface MoveLine extends StowLine, Pick<StockRow, 'warehouseId' | 'locationId' | 'batchNo'> {
  key: number
  available: number
  toLocationId: number | null
  /** What the server has proposed for goods without a target. */
  suggestedId?: number | null
  /** The part that its card showed when it was tapped: a quantity that is typed then may be meant for the next target. */
  stowed?: number
  /** How many targets were scanned. */
  scans?: number
}

export interface Moving extends ScanWork<MoveLine> {
  /** The current goods have their shelf, so that the next one is that of others. */
  isStowed?: boolean
}

/** What has been entered stays with the stock that is still there. */
export function showStock(moving: Moving, rows: StockRow[]): void {
  const entered = new Map(moving.lines.map((line) => [line.key, line]))
  moving.lines = rows.flatMap((row) => {
    const available = calcAvailableQty(row)
    if (available <= 0) return []
    const isSerial = row.serialEnabled === 1
    const line = entered.get(row.id)
    if (!line) {
      const qty = isSerial ? 0 : available
      return { ...row, key: row.id, available, qty, toLocationId: null, serials: [] }
    }
    // Who has named a target has carried what was there, and not what has come since.
    const isAll = line.qty === line.available && !(targetOf(line) && available > line.available)
    return Object.assign(line, { available, qty: !isSerial && isAll ? available : line.qty })
  })
  if (moving.current && !moving.lines.includes(moving.current)) moving.current = undefined
}

/** What a transfer has moved is no longer to be put away. */
export function takeOut(moving: Moving, moved: StockDocLinePayload[]): void {
  for (const line of moving.lines) {
    const item = moved.find(
      ({ materialId, batchNo }) => materialId === line.materialId && (batchNo || '') === (line.batchNo || ''),
    )
    if (!item) continue
    const gone = splitSerials(item.serialNos)
    line.serials = line.serials.filter((serial) => !gone.includes(serial))
    line.qty = line.serialEnabled === 1 ? line.serials.length : line.available
    if (line.before || !line.serials.length) Object.assign(line, { toLocationId: null, suggestedId: null })
  }
}

export const targetOf = ({ toLocationId, suggestedId }: MoveLine): number | null =>
  toLocationId || suggestedId || null

/** Whether something was entered that another source would lose. */
export const isTouched = (line: MoveLine): boolean =>
  Boolean(targetOf(line)) || line.qty !== (line.serialEnabled === 1 ? 0 : line.available)

export const isMove = (line: MoveLine): boolean => Boolean(line.qty && targetOf(line))

/** Some of it was counted after the target was scanned, and may lie elsewhere. */
export const lacksTarget = (line: MoveLine): boolean =>
  isDivided(line, line.toLocationId) && keptOf(line).qty !== line.qty

/** What stays on its shelf when the next one is scanned. Nothing does when the whole stock goes on: the first was a mistake. */
function stayOf(line: MoveLine): Held {
  const { available, qty, before, stowed } = line
  const kept = keptOf(line)
  const rest = round4(available - toNumber(qty))
  // Its shelf seemed to get all, and what was typed since is for the next one. More serial numbers may have come.
  if (kept.qty === available && rest >= 0) return { ...kept, qty: rest }
  return before ? kept : { ...kept, qty: stowed ?? qty }
}

export const movingRules: ScanRules<Moving> = {
  /** A shelf takes the goods that were scanned or tapped right before it. */
  location(moving, location) {
    const { id, code } = location
    const { current, isStowed } = moving
    if (!current || isStowed) return withoutGoods('mobile.putaway.scanItemFirst')
    if (isOff(location)) return ignored('mobile.common.locationOff', { code })
    if (id === current.locationId) return ignored('mobile.putaway.sameLocation')
    const name = materialText(current)
    const stay = stayOf(current)
    // It would be booked here, too.
    if (current.toLocationId && current.toLocationId !== id && stay.qty) {
      Object.assign(current, stay, { before: undefined })
      moving.current = undefined
      return refused('mobile.putaway.otherTarget', { name, code, qty: formatQty(stay.qty) })
    }
    // Scanned again, it counts.
    if (moving.missed && moving.missed.shelf !== code) return asked(code, name)
    const scans = (current.scans ?? 0) + 1
    Object.assign(current, { toLocationId: id, suggestedId: null, scans, before: undefined })
    moving.isStowed = true
    clear(moving)
    return { text: `${name} → ${code}`, ok: true }
  },

  material(moving, { material }) {
    const own = moving.lines.filter(({ materialId }) => materialId === material.id)
    const isOpen = ({ toLocationId }: MoveLine) => !toLocationId
    // A tap tells which batch it is.
    const last = own.find((each) => each === moving.current)
    const line = (moving.isStowed ? undefined : last) ?? own.find(isOpen) ?? last ?? own[0]
    if (!line) return refused('mobile.common.notInLocation', { code: material.code })
    Object.assign(moving, { current: line, isStowed: false })
    clear(moving)
    // More of it may follow, for another shelf.
    if (line.toLocationId) awaitLocation(line)
    const name = materialText(line)
    return accepted(line.serialEnabled === 1 ? 'mobile.common.scanSerial' : 'mobile.putaway.selected', {
      name,
    })
  },

  serial(moving, line, scan) {
    const { code } = scan
    const isHere = isHeld(scan, line)
    if (isHere instanceof Promise) return isHere
    if (!isHere) return refused('mobile.putaway.serialNotHere', { code })
    awaitLocation(line)
    moving.isStowed = false
    line.qty = line.serials.push(code)
    return accepted('mobile.common.serialAdded', { name: materialText(line), code, n: line.qty })
  },

  onEntry(line, field) {
    if (field === 'serials') line.qty = line.serials.length
    if (field === 'toLocationId') Object.assign(line, { before: undefined, stowed: undefined })
  },

  onTap(line, moving) {
    moving.isStowed = false
    // Whoever taps an empty or red field is still typing.
    if (!Number.isFinite(line.qty)) return
    const isPart = line.serialEnabled !== 1 && line.qty !== line.available
    line.stowed = isPart ? line.qty! : undefined
  },
}

/** What was missed matters only to goods that wait. */
function clear(moving: Moving): void {
  if (!moving.lines.some(({ before }) => before)) moving.missed = undefined
}
