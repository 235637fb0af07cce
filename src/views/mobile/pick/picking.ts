/*
 * Turns the suggested picks of a delivery notice into lines and books scans on them. startPicking
 * builds the lines, and followPicks rebuilds them when the suggestion changes, carrying over what
 * was entered. The rules share the picking object: a shelf scan or a tap sets its location, a
 * material scan then looks for open lines there, and a serial number goes to the line it is
 * handed. Room is derived from the wanted and picked quantities and is not stored, so both must
 * stay up to date.
 */
import type { DeliveryItem, DeliveryNotice, DeliveryPickPayload } from '@/api/scm/delivery'
import { accepted, ignored, isHeld, refused, shareOut, type ScanLine } from '@/composables/wms/scan'
import { lineIn, type ScanRules, type ScanWork } from '@/composables/wms/scanLog'
import { translate } from '@/utils/i18n'
import { isRefused, round4, sumBy, toNumber } from '@/utils/number'
import { inWalkingOrder } from '@/utils/scm/lines'
import { formatLocation, formatQty, materialText } from '@/utils/wms/helpers'

export interface PickLine extends ScanLine, Omit<DeliveryPickPayload, 'serialNos'> {
  locationCode: string | null
  picked: number | null
  serials: string[]
}

export interface Picking extends ScanWork<PickLine> {
  warehouseId: number
}

type Notice = Pick<DeliveryNotice, 'items' | 'picks' | 'warehouseId'>

export const startPicking = ({ items, picks, warehouseId }: Notice): Picking => {
  const keys = new Set<string>()
  /** The office may suggest anew while somebody picks: the ids change then, and the slots needn't. */
  function keyOf({ deliveryItemId, locationId, batchNo }: DeliveryPickPayload): string {
    // Two equal slots still need different keys: with item 5 at location 7 and no batch, the first
    // gets "5|7|" and the second "5|7||".
    let key = [deliveryItemId, locationId || '', batchNo || ''].join('|')
    while (keys.has(key)) key += '|'
    keys.add(key)
    return key
  }
  const lines = inWalkingOrder(picks).flatMap((pick) => {
    const { deliveryItemId, locationId, locationCode, batchNo } = pick
    const item = items.find((each) => each.id === deliveryItemId)
    const slot = {
      key: keyOf(pick),
      deliveryItemId,
      locationId,
      locationCode,
      batchNo,
      qty: Number(pick.qty),
    }
    // The slot is spread after the item so that its own qty wins over that of the whole item. A
    // pick whose item is not in the notice gives no line.
    return item ? { ...item, ...slot, picked: 0, serials: [] } : []
  })
  return { warehouseId, lines }
}

/** The office has suggested anew: what was picked stays with its slot, and is to be put back where none is wanted. */
export function followPicks(picking: Picking, notice: Notice): void {
  const { lines } = startPicking(notice)
  // A line that vanished without anything picked is dropped, as nobody has to put it back.
  const gone = picking.lines.filter((line) => pickedQty(line) && !lineIn({ lines }, line))
  // Fresh lines start at 0 picked, so the entries must come from the old line. The wanted quantity
  // is the new one.
  const now = lines.map((line) => ({ ...line, ...entriesOf(lineIn(picking, line) ?? line) }))
  // With qty 0 such a line has no room, so further scans cannot add to it, while its picked
  // quantity stays visible.
  picking.lines = [...now, ...gone.map((line) => ({ ...line, qty: 0 }))]
}
const entriesOf = ({ picked, serials }: PickLine) => ({ picked, serials })

/** The lines of the notice that the suggested slots don't cover. */
export const shortItems = ({ items, picks }: Pick<DeliveryNotice, 'items' | 'picks'>): DeliveryItem[] =>
  items.filter(
    ({ id, qty }) => sumBy(picks, (pick) => (pick.deliveryItemId === id ? pick.qty : 0), round4) < qty,
  )

export const pickedQty = ({ picked }: PickLine): number => round4(toNumber(picked))
/**
 * Never negative: a line with 5 picked of 4 would otherwise take 1 away from the room of the other
 * lines it is summed with.
 */
const roomOf = (line: PickLine): number => Math.max(0, round4(line.qty - pickedQty(line)))
export const isOpen = (line: PickLine): boolean => isRefused(line) || roomOf(line) > 0

export const toPickPayload = (line: PickLine): DeliveryPickPayload => ({
  deliveryItemId: line.deliveryItemId,
  locationId: line.locationId || null,
  batchNo: line.batchNo || null,
  qty: line.qty,
  serialNos: line.serialEnabled === 1 ? line.serials.join() : null,
})

export const pickingRules: ScanRules<Picking> = {
  location(picking, location) {
    // The place is noted even if nothing is to be picked there. A material scanned next is then
    // refused with the locations where it is wanted, and is not booked on the shelf visited
    // before.
    Object.assign(picking, { location, missed: undefined })
    const { id, code } = location
    const first = picking.lines.find((line) => isOpen(line) && line.locationId === id)
    if (!first) return ignored('mobile.pick.nothingHere', { code })
    picking.current = first
    return accepted('mobile.common.locationN', { code })
  },

  material(picking, { material, ratio }) {
    const open = picking.lines.filter((line) => line.materialId === material.id && isOpen(line))
    if (!open.length) return refused('mobile.pick.notNeeded', { code: material.code })
    // Without a location the place is 0, which matches the lines that have none themselves.
    const place = picking.location?.id ?? 0
    const here = open.filter(({ locationId }) => (locationId || 0) === place)
    // A pack is of one batch.
    const likeOf = ({ batchNo }: PickLine) => here.filter((line) => (line.batchNo || '') === (batchNo || ''))
    // The first line whose batch has room for the whole pack wins. With rooms of 30 in A, 40 in B
    // and 70 in A, a pack of 50 goes to A, which has 100. If no batch can take it, the first line
    // here serves for the refusal.
    const line = here.find((each) => ratio <= sumBy(likeOf(each), roomOf, round4)) ?? here[0]
    if (!line) {
      const places = new Set(open.map(({ locationCode }) => formatLocation(locationCode)))
      const locations = [...places].join(translate('mobile.common.listSep'))
      return refused('mobile.pick.goTo', { code: material.code, locations })
    }
    const name = materialText(line)
    // For goods with serial numbers the material code just selects the line. Its ratio is not
    // counted, because the quantity comes from the serial numbers.
    if (line.serialEnabled === 1) {
      picking.current = line
      return accepted('mobile.common.scanSerial', { name })
    }
    const like = likeOf(line)
    // One pack may be spread over several lines of the batch, and the last line that gets a part
    // becomes the current one.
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
  },

  serial({ warehouseId }, line, scan) {
    const { code } = scan
    // The line knows its location but not its warehouse, so that is added for the check. While the
    // answer is still a promise it is handed back before anything is entered.
    const isThere = isHeld(scan, { ...line, warehouseId })
    if (isThere instanceof Promise) return isThere
    if (!isThere) return refused('mobile.pick.serialNotHere', { code })
    const name = materialText(line)
    if (line.serials.length >= line.qty) return refused('mobile.pick.overQty', { name })
    // push returns the new length, which keeps picked equal to the number of serial numbers.
    line.picked = line.serials.push(code)
    return accepted('mobile.pick.serialAdded', { name, code, picked: line.picked, total: line.qty })
  },

  onEntry(line, field) {
    if (field === 'serials') line.picked = line.serials.length
  },

  /** Whoever taps a card has gone there. */
  onTap({ locationId: id, locationCode }, picking) {
    // Goods without a location clear the place, so that scans after the tap match lines without
    // one.
    Object.assign(picking, {
      location: id ? { id, code: locationCode ?? '' } : undefined,
      missed: undefined,
    })
  },
}
