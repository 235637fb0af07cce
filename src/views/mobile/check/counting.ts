import type { StockCheck, StockCheckLine, StockCheckPayload } from '@/api/wms/check'
import { accepted, ignored, type MaterialScan, type ScanLine } from '@/composables/wms/scan'
import type { ScanRules, ScanWork } from '@/composables/wms/scanLog'
import type { Versions } from '@/utils/mergeEdits'
import { isRefused, round4, toNumber } from '@/utils/number'
import { isFrozen, slotKey, toLinePayload, type MovedLine } from '@/composables/wms/stockCheck'
import { formatQty, materialText, splitSerials } from '@/utils/wms/helpers'

export interface CountLine extends ScanLine, Omit<StockCheckLine, 'batchNo' | keyof ScanLine> {
  batchNo: string
  bookQty: number
  serials: string[]
  /** A gain found by a scan, which the server doesn't know yet. */
  added: boolean
  /** The count as the server has it. */
  saved: string
  /** Its count was begun here, and not gone on with: the same figure may come out. */
  begun: boolean
}

export interface Counting extends ScanWork<CountLine> {
  /** Only the lines of the location are listed. */
  onlyHere: boolean
  /** Where somebody counts: there, or at the place of a card that was tapped. */
  place?: Counting['location']
}

export const startCounting = ({ items }: StockCheck, where: Partial<Counting> = {}): Counting => ({
  onlyHere: true,
  ...where,
  lines: items.map(toCountLine),
})

export function toCountLine(line: StockCheckLine): CountLine {
  const countLine = {
    ...line,
    key: slotKey(line),
    batchNo: line.batchNo ?? '',
    bookQty: toNumber(line.bookQty),
    actualQty: line.actualQty == null ? null : Number(line.actualQty),
    serials: splitSerials(line.serialNos),
    added: false,
    saved: '',
    begun: false,
  }
  markSaved(countLine)
  return countLine
}

/** Null while the line is not counted. */
export function countedQty({ serialEnabled, serials, actualQty }: CountLine): number | null {
  if (serialEnabled !== 1) return actualQty ?? null
  return serials.length || actualQty != null ? serials.length : null
}

export function differs(line: CountLine): boolean {
  const qty = countedQty(line)
  return qty !== null && round4(qty) !== line.bookQty
}

const countText = (line: CountLine) => `${countedQty(line)} ${line.serials.join()}`
export const isTouched = (line: CountLine): boolean => line.begun || countText(line) !== line.saved
export const markSaved = (line: CountLine): void =>
  void Object.assign(line, { saved: countText(line), begun: false, outdated: undefined })

/** What is scanned next on these lines is the first of a new count. */
export function countAnew(counting: Counting, moved: MovedLine[]): void {
  const books = new Map(moved.map((line) => [slotKey(line), line]))
  for (const line of counting.lines) {
    const { bookQty, bookBefore } = books.get(slotOf(line)) ?? {}
    if (bookBefore !== undefined) Object.assign(line, { bookQty, outdated: bookBefore })
  }
  // Another batch would go on.
  if (counting.current?.outdated === undefined) counting.current = undefined
}

/** A scan adds to what was counted, or begins its count. */
function goOn(line: CountLine): void {
  if (line.outdated === undefined && countedQty(line) !== null) return
  if (line.actualQty) line.actualQty = 0
  Object.assign(line, { serials: [], begun: true, outdated: undefined })
}

export const lacksBatch = ({ added, batchEnabled, batchNo }: CountLine): boolean =>
  added && batchEnabled === 1 && !batchNo.trim()

/** What can't be saved as it stands: a missing batch, or what is no quantity. */
export const isFaulty = (line: CountLine): boolean =>
  lacksBatch(line) || (line.actualQty != null && round4(Math.abs(line.actualQty)) !== line.actualQty)

export const listedLines = ({ lines, location, onlyHere }: Counting): CountLine[] =>
  location && onlyHere ? lines.filter((line) => line.locationId === location.id || isRefused(line)) : lines

export const countingRules: ScanRules<Counting> = {
  location(counting, location) {
    Object.assign(counting, { location, place: location, current: undefined, missed: undefined })
    return accepted('mobile.check.locationLines', { code: location.code, n: listedLines(counting).length })
  },

  material(counting, scan) {
    const { lines, current, place, missed } = counting
    const { code, id } = scan.material
    const fits = (line: CountLine) => line.materialId === id && (line.locationId || 0) === (place?.id ?? 0)
    // What is no gain where nothing has a shelf may be one elsewhere.
    if (missed && (place || lines.some(({ locationId }) => locationId)))
      return ignored('mobile.common.locationAgain', { code })
    const found = lines.filter(fits)
    const line =
      found.find((each) => each === current) ??
      found.find(({ outdated }) => outdated !== undefined) ??
      found[0] ??
      addGain(lines, scan, place)
    counting.current = line
    const name = materialText(line)
    if (line.serialEnabled === 1) return accepted('mobile.common.scanSerial', { name })
    goOn(line)
    line.actualQty = round4(toNumber(line.actualQty) + scan.ratio)
    const values = { name, qty: formatQty(scan.ratio), actual: formatQty(line.actualQty) }
    return accepted(line.added ? 'mobile.check.addedGain' : 'mobile.check.added', values)
  },

  serial({ lines }, line, { code }) {
    goOn(line)
    // It may have come from a line that is still to be counted anew.
    const other = lines.find(({ serials }) => serials.includes(code))
    if (other)
      Object.assign(other, { actualQty: 0, serials: other.serials.filter((serial) => serial !== code) })
    const n = line.serials.push(code)
    return accepted('mobile.check.serialAdded', { name: materialText(line), code, n })
  },

  onEntry(line, field) {
    if (field === 'batchNo') return
    // Whose last piece turns out to be gone is counted, too.
    if (field === 'serials' && line.outdated !== undefined) line.actualQty ??= 0
    Object.assign(line, { begun: countedQty(line) !== null, outdated: undefined })
  },

  /** Whoever taps a card has gone there, unless it is only listed to be corrected. */
  onTap({ locationId: id, locationCode }, counting) {
    const { location, onlyHere } = counting
    if (location && onlyHere && location.id !== id) return
    counting.missed = undefined
    if (location && onlyHere) return
    counting.place = id ? { id, code: locationCode ?? '' } : undefined
    if (location) counting.location = counting.place
  },
}

/** Of a line that the office has taken out of the count. */
const REMOVED = ''

/** By their slots. */
type CountTexts = Record<string, string>

export const slotOf = (line: CountLine) => slotKey({ ...line, batchNo: line.batchNo.trim() })
const savedLines = ({ items }: StockCheck) => new Map(items.map((item) => [slotKey(item), toCountLine(item)]))

/** What has become of the counts that this counter has changed: others may have counted the same. */
export function countVersions(latest: StockCheck, lines: CountLine[]): Versions<CountTexts> {
  const saved = savedLines(latest)
  const texts = (read: (line: CountLine) => string) =>
    Object.fromEntries(lines.filter(isTouched).map((line) => [slotOf(line), read(line)]))
  return {
    // The same figure counted anew stands against another one, too.
    before: texts((line) => (countText(line) === line.saved ? 'anew' : line.saved)),
    own: texts(countText),
    now: texts((line) => saved.get(slotOf(line))?.saved ?? (line.added ? line.saved : REMOVED)),
  }
}

/** The counter has seen what others have saved, and takes what stands in `texts`. */
export function followOthers(latest: StockCheck, counting: Counting, texts: CountTexts): void {
  const { lines } = counting
  const saved = savedLines(latest)
  for (const line of lines.filter(isTouched)) {
    const slot = slotOf(line)
    const theirs = saved.get(slot)
    if (texts[slot] === countText(line)) line.saved = theirs?.saved ?? REMOVED
    else if (theirs) Object.assign(line, theirs, { key: line.key })
    else {
      lines.splice(lines.indexOf(line), 1)
      // The next scan would be counted into it.
      if (counting.current === line) counting.current = undefined
    }
  }
}

/** The count as the server has it now, with this counter's lines changed: others may have saved theirs meanwhile. */
export function mergeCounts(latest: StockCheck, lines: CountLine[]): StockCheckPayload {
  const items = new Map(latest.items.map((line) => [slotKey(line), toLinePayload(line)]))
  for (const line of lines.filter(isTouched)) {
    const own = { ...line, batchNo: line.batchNo.trim() }
    const key = slotOf(line)
    const serialNos = line.serialEnabled === 1 ? line.serials.join() : null
    items.set(key, toLinePayload({ ...(items.get(key) ?? own), actualQty: countedQty(line), serialNos }))
  }
  const { warehouseId, bizDate, remark } = latest
  return { warehouseId, bizDate, remark, freeze: isFrozen(latest), items: [...items.values()] }
}

function addGain(lines: CountLine[], { material }: MaterialScan, location?: Counting['location']): CountLine {
  const {
    id: materialId,
    code: materialCode,
    name: materialName,
    spec,
    unit,
    batchEnabled,
    serialEnabled,
  } = material
  const line = toCountLine({
    ...toLinePayload({ materialId, locationId: location?.id }),
    materialCode,
    materialName,
    spec,
    unit,
    batchEnabled,
    serialEnabled,
    locationCode: location?.code ?? null,
    bookQty: 0,
  })
  // Its batch, and with it its slot, is still to be typed.
  const gain = { ...line, key: `gain ${line.key}`, added: true }
  lines.push(gain)
  return gain
}
