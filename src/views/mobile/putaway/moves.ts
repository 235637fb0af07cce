import type { StockDocLinePayload } from '@/api/wms/doc'
import type { StockRow } from '@/api/wms/stock'
import { isOff } from '@/composables/useOffer'
import {
  accepted,
  ignored,
  isHeld,
  refused,
  type LocationScan,
  type MaterialScan,
  type ScanLine,
  type ScanResult,
  type ScanTip,
  type UnknownScan,
} from '@/composables/wms/scan'
import type { ScanWork } from '@/composables/wms/scanLog'
import { translate } from '@/utils/i18n'
import { calcAvailableQty, materialText, splitSerials } from '@/utils/wms/helpers'

/** What lies in one slot of the source. */
export interface MoveLine extends ScanLine, Pick<StockRow, 'warehouseId' | 'locationId' | 'batchNo'> {
  key: number
  available: number
  qty: number | null
  toLocationId: number | null
  /** What the server has proposed for goods without a target. */
  suggestedId?: number | null
  /** How many targets were scanned. */
  scans?: number
  serials: string[]
  /** Those that were there when the target was named. */
  placed?: string[]
}

export type Moving = ScanWork<MoveLine>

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
    if (!line.serials.length) Object.assign(line, { toLocationId: null, suggestedId: null, placed: [] })
  }
}

export const targetOf = ({ toLocationId, suggestedId }: MoveLine): number | null =>
  toLocationId || suggestedId || null

/** Whether something was entered that another source would lose. */
export const isTouched = (line: MoveLine): boolean =>
  Boolean(targetOf(line)) || line.qty !== (line.serialEnabled === 1 ? 0 : line.available)

export const isMove = (line: MoveLine): boolean => Boolean(line.qty && targetOf(line))

/** Of these serial numbers, some were scanned after the target and may lie elsewhere. */
export const lacksTarget = ({ serials, placed = [] }: MoveLine): boolean =>
  placed.length > 0 && serials.some((serial) => !placed.includes(serial))

export function onEntry(line: MoveLine, field: string): void {
  if (field === 'serials') line.qty = line.serials.length
  if (field === 'toLocationId') line.placed = [...line.serials]
}

export function applyScan(moving: Moving, result: ScanResult): ScanTip | Promise<void> {
  if (result.type === 'material') return selectMaterial(moving, result)
  if (result.type === 'unknown') return addSerial(moving, result)
  return scanTarget(moving, result)
}

function scanTarget(moving: Moving, { location }: LocationScan): ScanTip {
  const { id, code } = location
  const { current } = moving
  if (!current) return refused('mobile.putaway.scanItemFirst')
  if (isOff(location)) return refused('mobile.common.locationOff', { code })
  if (id === current.locationId) return refused('mobile.putaway.sameLocation')
  const { serials, placed = [], toLocationId, scans = 0 } = current
  const there = serials.filter((serial) => placed.includes(serial))
  if (toLocationId && toLocationId !== id && there.length && there.length < serials.length) {
    // A transfer's line has one target.
    Object.assign(current, { serials: there, qty: there.length })
    moving.current = undefined
    const rest = serials.filter((serial) => !there.includes(serial)).join(translate('mobile.common.listSep'))
    return refused('mobile.putaway.otherTarget', { name: materialText(current), serials: rest })
  }
  Object.assign(current, { toLocationId: id, suggestedId: null, scans: scans + 1, placed: [...serials] })
  return { text: `${materialText(current)} → ${code}`, ok: true }
}

function selectMaterial(moving: Moving, { material }: MaterialScan): ScanTip {
  const own = moving.lines.filter(({ materialId }) => materialId === material.id)
  const isOpen = ({ toLocationId }: MoveLine) => !toLocationId
  // A tap tells which batch it is.
  const tapped = own.find((each) => each === moving.current && isOpen(each))
  const line = tapped ?? own.find(isOpen) ?? own[0]
  if (!line) return refused('mobile.common.notInLocation', { code: material.code })
  moving.current = line
  const name = materialText(line)
  return accepted(line.serialEnabled === 1 ? 'mobile.common.scanSerial' : 'mobile.putaway.selected', { name })
}

function addSerial({ current: line }: Moving, scan: UnknownScan): ScanTip | Promise<void> {
  const { code } = scan
  if (line?.serialEnabled !== 1) return refused('mobile.common.unknownCode', { code })
  const isHere = isHeld(scan, line)
  if (isHere instanceof Promise) return isHere
  if (!isHere) return refused('mobile.putaway.serialNotHere', { code })
  if (line.serials.includes(code)) return ignored('mobile.common.serialScanned', { code })
  line.qty = line.serials.push(code)
  return accepted('mobile.common.serialAdded', { name: materialText(line), code, n: line.qty })
}
