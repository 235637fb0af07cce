import { watch } from 'vue'
import { isRefusal } from '@/api/client'
import type { LineMaterial, LineTracking } from '@/api/scm/recordTypes'
import { listLocationOptions, type LocationOption } from '@/api/wms/location'
import { getMaterialByBarcode, listMaterialOptions, type MaterialOption } from '@/api/wms/material'
import { listStockSerials, type SerialSource } from '@/api/wms/stock'
import { listWarehouseOptions } from '@/api/wms/warehouse'
import { cache, SETTINGS_HOLD } from '@/utils/cache'
import { translate } from '@/utils/i18n'
import { round4, sumBy } from '@/utils/number'

export interface LocationScan {
  type: 'location'
  location: LocationOption
}

export interface MaterialScan {
  type: 'material'
  material: Omit<MaterialOption, 'barcode' | 'defaultWarehouseId' | 'defaultLocationId'>
  /** Empty for the base unit's barcode. */
  unit?: string | null
  /** Base units in one scanned unit. */
  ratio: number
}

/** The pages try it as a serial number. */
export interface UnknownScan {
  type: 'unknown'
  code: string
  /** The serial numbers that were held at a place when this one was looked for there. */
  held?: Record<string, string[]>
  /** It is the code of a shelf, maybe in another warehouse, or of goods, but for upper and lower case. */
  isNoSerial?: boolean
}

export type ScanResult = LocationScan | MaterialScan | UnknownScan

export interface ScanTip {
  text: string
  ok: boolean
  /** A refusal after which it is as clear as before to whom and where what follows belongs. */
  isHarmless?: boolean
  /** The next answer to the same shelf settles it. */
  isQuestion?: boolean
  /** It answers this one. */
  shelf?: string
}

export const accepted = (key: string, values = {}): ScanTip => ({ text: translate(key, values), ok: true })
export const refused = (key: string, values = {}): ScanTip => ({ text: translate(key, values), ok: false })
export const ignored = (key: string, values = {}): ScanTip => ({ ...refused(key, values), isHarmless: true })

/** The shelf was scanned without goods before it. */
export const withoutGoods = (key: string, values = {}): ScanTip => ({
  ...ignored(key, values),
  isQuestion: true,
})

/** Whether the goods that wait lie there, after something was missed. The same shelf scanned again says yes. */
export const asked = (code: string, name: string): ScanTip => ({
  ...refused('mobile.common.allHere', { code, name }),
  isQuestion: true,
})

/** A line of the document that is worked on. */
export interface ScanLine extends LineMaterial, LineTracking {
  key: string | number
  serials: string[]
  /** To be counted anew, since something has come or gone: what was in the books when it was counted. */
  outdated?: number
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

/** People scan several codes a second, and all of them would ask the same. */
const RECENTLY = 10_000

/** Looks up what codes stand for in the chosen warehouse. */
export function useScanLookUp(
  warehouseId: () => number | null | undefined,
  lines: () => ScanLine[],
): (code: string) => Promise<ScanResult> {
  const shelves = new Map<number, Promise<LocationOption[]>>()
  /** The same goods are scanned again and again. */
  const goods = new Map<string, Promise<MaterialScan | undefined>>()

  function listShelves(id: number): Promise<LocationOption[]> {
    const request = listLocationOptions(id)
    shelves.set(id, request)
    // The next scan asks again.
    request.catch(() => shelves.get(id) === request && shelves.delete(id))
    return request
  }

  function findGoods(code: string): Promise<MaterialScan | undefined> {
    const known = goods.get(code)
    // One lost answer isn't lost for all that wait for it.
    return known ? known.catch(() => goods.get(code) ?? askFor(code)) : askFor(code)
  }

  function askFor(code: string): Promise<MaterialScan | undefined> {
    const request = findMaterial(code, lines())
    goods.set(code, request)
    request.then(
      (found) => found ?? goods.delete(code),
      () => goods.delete(code),
    )
    return request
  }

  async function isNoSerial(code: string): Promise<boolean> {
    const upper = code.toUpperCase()
    const known = [...(await listAllShelves()), ...(code === upper ? [] : await listMaterialOptions(code))]
    return known.some((each) => each.code.toUpperCase() === upper)
  }

  watch(warehouseId, (id) => id && !shelves.has(id) && void listShelves(id), { immediate: true })

  return async (code) => {
    const id = warehouseId()
    const find = async (list: Promise<LocationOption[]>): Promise<LocationScan | undefined> => {
      const location = (await list).find((each) => each.code === code)
      return location && { type: 'location', location }
    }
    return (
      (id && (await find(shelves.get(id) ?? listShelves(id)))) ||
      (await findGoods(code)) ||
      // Its label may be newer than the list.
      (id && (await find(cache(`wms.newest-shelves:${id}`, () => listShelves(id), RECENTLY)))) || {
        type: 'unknown',
        code,
        isNoSerial: await isNoSerial(code),
      }
    )
  }
}

/** Those that this user may see: that a warehouse refuses its shelves is told only to who chooses it. */
const listAllShelves = (): Promise<LocationOption[]> =>
  cache(
    'wms.all-shelves',
    async () => {
      const warehouses = await listWarehouseOptions()
      const lists = warehouses.map(({ id }) =>
        listLocationOptions(id, { silent: true }).catch((error: unknown) => {
          if (isRefusal(error)) return undefined
          throw error
        }),
      )
      return (await Promise.all(lists)).flatMap((list) => list ?? [])
    },
    SETTINGS_HOLD,
  )

/** Whether a serial number lies there; a promise while that has to be asked. */
export function isHeld(scan: UnknownScan, place: SerialSource): boolean | Promise<void> {
  const { warehouseId, locationId, materialId, batchNo } = place
  const source = { warehouseId, locationId: locationId || null, materialId, batchNo: batchNo || null }
  const key = JSON.stringify(source)
  const held = scan.held?.[key]
  return held ? held.includes(scan.code) : look()

  async function look(): Promise<void> {
    const known = await cache(`wms.serials:${key}`, () => listStockSerials(source), RECENTLY)
    // It may have come since.
    const list = known.includes(scan.code) ? known : await listStockSerials(source)
    scan.held = { ...scan.held, [key]: list }
  }
}

async function findMaterial(code: string, lines: ScanLine[]): Promise<MaterialScan | undefined> {
  const hit = await getMaterialByBarcode(code)
  if (hit?.material) {
    return { type: 'material', material: hit.material, unit: hit.unit, ratio: Number(hit.ratio) || 1 }
  }
  // The label of a material without a barcode holds its code.
  const line = lines.find(({ materialCode }) => materialCode === code)
  const material = line
    ? { ...line, id: line.materialId, code, name: line.materialName }
    : (await listMaterialOptions(code)).find((each) => each.code === code)
  return material && { type: 'material', material, ratio: 1 }
}
