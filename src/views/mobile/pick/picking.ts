import type { DeliveryItem, DeliveryNotice, DeliveryPickPayload } from '@/api/scm/delivery'
import type { LineMaterial, LineTracking } from '@/api/scm/recordTypes'
import type { LocationOption } from '@/api/wms/location'
import { listStockSerials } from '@/api/wms/stock'
import {
  accepted,
  placeOf,
  refused,
  shareOut,
  type MaterialScan,
  type ScanResult,
  type ScanTip,
} from '@/composables/wms/scan'
import { translate } from '@/utils/i18n'
import { isRefused, round4, sumBy, toNumber } from '@/utils/number'
import { inWalkingOrder } from '@/utils/scm/lines'
import { formatLocation, formatQty, materialText } from '@/utils/wms/helpers'

export interface PickLine extends LineMaterial, LineTracking, Omit<DeliveryPickPayload, 'serialNos'> {
  key: number
  locationCode: string | null
  picked: number | null
  serials: string[]
  /** The serial numbers held in the slot, once one has been scanned. */
  serialPool?: string[]
}

export interface Picking {
  warehouseId: number
  lines: PickLine[]
  location?: Pick<LocationOption, 'id' | 'code'>
  current?: PickLine
}

export const toPickLines = ({ items, picks }: Pick<DeliveryNotice, 'items' | 'picks'>): PickLine[] =>
  inWalkingOrder(picks).flatMap(({ id, deliveryItemId, locationId, locationCode, batchNo, qty }) => {
    const item = items.find((each) => each.id === deliveryItemId)
    const slot = { key: id, deliveryItemId, locationId, locationCode, batchNo, qty: Number(qty) }
    return item ? { ...item, ...slot, picked: 0, serials: [] } : []
  })

const slotOf = ({ deliveryItemId, locationId, batchNo }: PickLine) =>
  [deliveryItemId, locationId, batchNo].join('|')

/**
 * The office may suggest other slots while somebody picks; answers whether it has. What was taken out of one that is no longer
 * wanted stays in sight, to be put back.
 */
export function followPicks(picking: Picking, delivery: Pick<DeliveryNotice, 'items' | 'picks'>): boolean {
  const now = toPickLines(delivery)
  const wanted = (lines: PickLine[]) => lines.map((line) => `${slotOf(line)} ${line.qty}`).join()
  if (wanted(now) === wanted(picking.lines.filter(({ qty }) => qty))) return false
  const taken = new Map(picking.lines.filter(pickedQty).map((line) => [slotOf(line), line]))
  for (const line of now) {
    const { picked, serials } = taken.get(slotOf(line)) ?? line
    Object.assign(line, { picked, serials })
    taken.delete(slotOf(line))
  }
  picking.lines = [...now, ...[...taken.values()].map((line) => ({ ...line, qty: 0 }))]
  picking.current = undefined
  return true
}

/** The lines of the notice that the suggested slots don't cover. */
export const shortItems = ({ items, picks }: Pick<DeliveryNotice, 'items' | 'picks'>): DeliveryItem[] =>
  items.filter(
    ({ id, qty }) => sumBy(picks, (pick) => (pick.deliveryItemId === id ? pick.qty : 0), round4) < qty,
  )

export const pickedQty = ({ picked }: PickLine): number => round4(toNumber(picked))
const roomOf = (line: PickLine): number => Math.max(0, round4(line.qty - pickedQty(line)))
export const isOpen = (line: PickLine): boolean => isRefused(line) || roomOf(line) > 0

export const toPickPayload = (line: PickLine): DeliveryPickPayload => ({
  deliveryItemId: line.deliveryItemId,
  locationId: line.locationId || null,
  batchNo: line.batchNo || null,
  qty: line.qty,
  serialNos: line.serialEnabled === 1 ? line.serials.join() : null,
})

export function applyScan(picking: Picking, result: ScanResult): ScanTip | Promise<ScanTip> {
  if (result.type === 'material') return pickMaterial(picking, result)
  if (result.type === 'unknown') return pickSerial(picking, result.code)
  const { id, code } = (picking.location = result.location)
  const first = picking.lines.find((line) => isOpen(line) && line.locationId === id)
  if (!first) return refused('mobile.pick.nothingHere', { code })
  picking.current = first
  return accepted('mobile.common.locationN', { code })
}

function pickMaterial(picking: Picking, { material, ratio }: MaterialScan): ScanTip {
  const open = picking.lines.filter((line) => line.materialId === material.id && isOpen(line))
  if (!open.length) return refused('mobile.pick.notNeeded', { code: material.code })
  const place = placeOf(picking)?.id ?? 0
  const here = open.filter(({ locationId }) => (locationId || 0) === place)
  // A pack is of one batch.
  const likeOf = ({ batchNo }: PickLine) => here.filter((line) => (line.batchNo || '') === (batchNo || ''))
  const line = here.find((each) => ratio <= sumBy(likeOf(each), roomOf, round4)) ?? here[0]
  if (!line) {
    const places = new Set(open.map(({ locationCode }) => formatLocation(locationCode)))
    const locations = [...places].join(translate('mobile.common.listSep'))
    return refused('mobile.pick.goTo', { code: material.code, locations })
  }
  picking.current = line
  const name = materialText(line)
  if (line.serialEnabled === 1) return accepted('mobile.common.scanSerial', { name })
  const like = likeOf(line)
  const isTaken = shareOut(like, ratio, roomOf, (each, part) => {
    picking.current = each
    each.picked = round4(pickedQty(each) + part)
  })
  if (!isTaken) return refused('mobile.pick.overQty', { name })
  return accepted('mobile.pick.added', {
    name,
    qty: formatQty(ratio),
    picked: formatQty(sumBy(like, pickedQty, round4)),
    total: formatQty(sumBy(like, 'qty', round4)),
  })
}

async function pickSerial({ warehouseId, lines, current: line }: Picking, code: string): Promise<ScanTip> {
  if (line?.serialEnabled !== 1) return refused('mobile.common.unknownCode', { code })
  line.serialPool ??= await listStockSerials({ ...line, warehouseId })
  if (!line.serialPool.includes(code)) return refused('mobile.pick.serialNotHere', { code })
  if (lines.some(({ serials }) => serials.includes(code)))
    return refused('mobile.common.serialScanned', { code })
  const name = materialText(line)
  if (line.serials.length >= line.qty) return refused('mobile.pick.overQty', { name })
  line.picked = line.serials.push(code)
  return accepted('mobile.pick.serialAdded', { name, code, picked: line.picked, total: line.qty })
}
