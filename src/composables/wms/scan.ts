import { computed, onScopeDispose, ref, watch, type ComputedRef } from 'vue'
import { isHandled } from '@/api/client'
import type { LineMaterial, LineTracking } from '@/api/scm/recordTypes'
import { listLocationOptions, type LocationOption } from '@/api/wms/location'
import { getMaterialByBarcode, listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { translate } from '@/utils/i18n'
import { isRefused, round4, sumBy } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

export interface MaterialScan {
  type: 'material'
  material: Omit<MaterialOption, 'barcode' | 'defaultWarehouseId' | 'defaultLocationId'>
  /** Empty for the base unit's barcode. */
  unit?: string | null
  /** Base units in one scanned unit. */
  ratio: number
}

export type ScanResult =
  | { type: 'location'; location: LocationOption }
  | MaterialScan
  /** The pages try it as a serial number. */
  | { type: 'unknown'; code: string }

export interface ScanTip {
  text: string
  ok: boolean
}

export const accepted = (key: string, values = {}): ScanTip => ({ text: translate(key, values), ok: true })
export const refused = (key: string, values = {}): ScanTip => ({ text: translate(key, values), ok: false })

/** A line of the document that is worked on. */
export type ScanLine = LineMaterial & LineTracking

interface Whereabouts {
  /** The one that was scanned last. */
  location?: Pick<LocationOption, 'id' | 'code'>
  /** Only the lines there are listed. */
  onlyHere?: boolean
  current?: { locationId?: number | null; locationCode?: string | null }
}

/** Where somebody works: at the scanned location, else at that of the chosen card. */
export const placeOf = ({ location, current }: Whereabouts): Whereabouts['location'] =>
  location ?? (current?.locationId ? { id: current.locationId, code: current.locationCode ?? '' } : undefined)

/** Whoever taps a card of another location has gone there, unless it is only listed to be corrected. */
export function tapLine<Line extends Whereabouts['current']>(
  sheet: Whereabouts & { current?: Line },
  line: Line,
): void {
  sheet.current = line
  if (sheet.location && !sheet.onlyHere) sheet.location = placeOf({ current: line })
}

/** Gives a scanned pack to the lines in their order, as much as each has room for. False where it is too much for all of them. */
export function shareOut<Line>(
  lines: readonly Line[],
  qty: number,
  roomOf: (line: Line) => number,
  give: (line: Line, part: number) => void,
): boolean {
  if (qty > sumBy(lines, roomOf, round4)) return false
  let rest = qty
  for (const line of lines) {
    const part = Math.min(rest, roomOf(line))
    if (part > 0) give(line, part)
    rest = round4(rest - part)
  }
  return true
}

export async function resolveScan(
  code: string,
  locations: LocationOption[] = [],
  lines: ScanLine[] = [],
): Promise<ScanResult> {
  const location = locations.find((each) => each.code === code)
  if (location) return { type: 'location', location }
  const hit = await getMaterialByBarcode(code)
  if (hit?.material) {
    return { type: 'material', material: hit.material, unit: hit.unit, ratio: Number(hit.ratio) || 1 }
  }
  // The label of a material without a barcode holds its code.
  const line = lines.find(({ materialCode }) => materialCode === code)
  const material = line
    ? { ...line, id: line.materialId, code, name: line.materialName }
    : (await listMaterialOptions(code)).find((each) => each.code === code)
  return material ? { type: 'material', material, ratio: 1 } : { type: 'unknown', code }
}

interface ScanQueueOptions {
  /** Scans under way are dropped when it changes, and when their component goes. */
  warehouseId: () => number | null | undefined
  lines: () => ScanLine[]
  apply: (result: ScanResult) => ScanTip | undefined | Promise<ScanTip | undefined>
  show: (tip: ScanTip) => void
}

export interface ScanQueue {
  /** `fill` takes a code that is neither a location's nor a material's: it belongs to a field. */
  scan: (code: string, fill?: (code: string) => ScanTip) => Promise<void>
  /** Runs after the scans made so far, and before those to come. */
  inTurn: <Result>(task: () => Promise<Result>) => Promise<Result>
  /** Forgets the scans that have not been applied yet. */
  dropScans: () => void
  /** Some scan has not been applied yet. */
  waiting: ComputedRef<boolean>
}

/** Looks codes up as they come, but applies them in the order of scanning: a location never overtakes an item. */
export function useScanQueue({ warehouseId, lines, apply, show }: ScanQueueOptions): ScanQueue {
  const unapplied = ref(0)
  let round = 0
  let last: Promise<unknown> = Promise.resolve()
  let locations: Promise<LocationOption[]> | undefined

  function loadLocations(): Promise<LocationOption[]> {
    const id = warehouseId()
    if (!id) return Promise.resolve([])
    if (locations) return locations
    const request = (locations = listLocationOptions(id))
    // The next scan asks again.
    request.catch(() => locations === request && (locations = undefined))
    return request
  }

  function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    const outcome = last.then(task)
    last = outcome.catch(() => undefined)
    return outcome
  }

  async function scan(code: string, fill?: (code: string) => ScanTip): Promise<void> {
    const scannedIn = round
    const lookUp = loadLocations().then((known) => resolveScan(code, known, lines()))
    // It may fail before its turn, which tells.
    lookUp.catch(() => undefined)
    unapplied.value++
    await inTurn(async () => {
      try {
        const result = await lookUp
        if (scannedIn !== round) return
        // It would be counted into a number that isn't one.
        const unread = lines().find(isRefused)
        if (unread) return show(refused('mobile.common.mendFirst', { code, name: materialText(unread) }))
        const tip = await (fill && result.type === 'unknown' ? fill(code) : apply(result))
        if (tip && scannedIn === round) show(tip)
      } finally {
        if (scannedIn === round) unapplied.value--
      }
    }).catch((error: unknown) => {
      if (!isHandled(error)) console.error(error)
      if (scannedIn === round) show(refused('mobile.common.notCounted', { code }))
    })
  }

  function dropScans(): void {
    round++
    unapplied.value = 0
    last = Promise.resolve()
  }

  watch(
    warehouseId,
    () => {
      dropScans()
      locations = undefined
      void loadLocations()
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(dropScans)

  return { scan, inTurn, dropScans, waiting: computed(() => unapplied.value > 0) }
}
