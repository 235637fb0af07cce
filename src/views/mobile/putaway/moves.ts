import { nextTick } from 'vue'
import type { LineMaterial, LineTracking } from '@/api/scm/recordTypes'
import type { StockDocLinePayload } from '@/api/wms/doc'
import type { LocationOption } from '@/api/wms/location'
import { listStockSerials, type StockRow } from '@/api/wms/stock'
import { isOff } from '@/composables/useOffer'
import { fillPutawayLocations } from '@/composables/wms/putaway'
import { accepted, refused, type MaterialScan, type ScanResult, type ScanTip } from '@/composables/wms/scan'
import { toNumber } from '@/utils/number'
import { calcAvailableQty, materialText, splitSerials } from '@/utils/wms/helpers'

export interface MoveLine extends LineMaterial, LineTracking, Pick<StockRow, 'batchNo'> {
  key: number
  available: number
  qty: number | null
  toLocationId: number | null
  serials: string[]
  /** The serial numbers held in the source slot, once one has been scanned. */
  serialPool?: string[]
}

export interface Moving {
  warehouseId: number | null
  source?: LocationOption
  lines: MoveLine[]
  current?: MoveLine
  /** The transfer that the last try has not brought to its end; the next one goes on with it. Without an answer it has no id. */
  draft?: { id?: number; content: string }
  /** What was sent without an answer is newer, if it is there. */
  lastTransferId?: number
}

/** What has been entered stays with the stock that is still there; answers whether the moves can be made as they were. */
export function showStock(moving: Moving, rows: StockRow[]): boolean {
  const entered = new Map(moving.lines.map((line) => [line.key, line]))
  const moves = moving.lines.filter(isMove).map((line) => ({ line, qty: toNumber(line.qty) }))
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
    const isAll = line.qty === line.available && !(line.toLocationId && available > line.available)
    const qty = !isSerial && isAll ? available : line.qty
    return Object.assign(line, { available, qty, serialPool: undefined })
  })
  if (moving.current && !moving.lines.includes(moving.current)) moving.current = undefined
  return moves.every(
    ({ line, qty }) => moving.lines.includes(line) && line.qty === qty && qty <= line.available,
  )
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
    if (!line.serials.length) line.toLocationId = null
  }
}

/** Whether something was entered that another source would lose. */
export const isTouched = ({ qty, toLocationId, serialEnabled, available }: MoveLine): boolean =>
  Boolean(toLocationId) || qty !== (serialEnabled === 1 ? 0 : available)

export const isMove = ({ qty, toLocationId }: MoveLine): boolean => Boolean(qty && toLocationId)

/** Answers how many lines have got a target. */
export async function suggestTargets(moving: Moving): Promise<number> {
  const { source, lines } = moving
  const open = lines.filter(({ qty, toLocationId }) => qty && !toLocationId)
  await fillPutawayLocations(() => moving.warehouseId, open, 'toLocationId')
  for (const line of open) if (line.toLocationId === source?.id) line.toLocationId = null
  return open.filter(isMove).length
}

/** For the scans that follow that of the source. */
export function applyScan(moving: Moving, result: ScanResult): ScanTip | Promise<ScanTip> {
  if (result.type === 'material') return selectMaterial(moving, result)
  if (result.type === 'unknown') return addSerial(moving, result.code)
  return setTarget(moving, result.location)
}

async function setTarget({ current, source }: Moving, location: LocationOption): Promise<ScanTip> {
  const { id, code } = location
  if (!current) return refused('mobile.putaway.scanItemFirst')
  if (isOff(location)) return refused('mobile.common.locationOff', { code })
  if (id === source?.id) return refused('mobile.putaway.sameLocation')
  // Also the location that the line has already takes the place of a text that its field couldn't take.
  current.toLocationId = null
  await nextTick()
  current.toLocationId = id
  return { text: `${materialText(current)} → ${code}`, ok: true }
}

function selectMaterial(moving: Moving, { material }: MaterialScan): ScanTip {
  const own = moving.lines.filter(({ materialId }) => materialId === material.id)
  const line = own.find(({ toLocationId }) => !toLocationId) ?? own[0]
  if (!line) return refused('mobile.common.notInLocation', { code: material.code })
  moving.current = line
  const name = materialText(line)
  return accepted(line.serialEnabled === 1 ? 'mobile.common.scanSerial' : 'mobile.putaway.selected', { name })
}

async function addSerial({ warehouseId, source, current: line }: Moving, code: string): Promise<ScanTip> {
  if (line?.serialEnabled !== 1) return refused('mobile.common.unknownCode', { code })
  line.serialPool ??= await listStockSerials({ ...line, warehouseId, locationId: source?.id })
  if (!line.serialPool.includes(code)) return refused('mobile.putaway.serialNotHere', { code })
  if (line.serials.includes(code)) return refused('mobile.common.serialScanned', { code })
  line.qty = line.serials.push(code)
  return accepted('mobile.common.serialAdded', { name: materialText(line), code, n: line.qty })
}
