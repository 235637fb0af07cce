import type { StockCheckLine } from '@/api/wms/check'
import type { MaterialOption } from '@/api/wms/material'
import type { MaterialSelectEvent } from '@/components/wms/MaterialSelect.vue'
import { getItemRowKey } from '@/composables/useLineItems'
import { countDifference, slotKey } from '@/composables/wms/stockCheck'
import { isTypedSince, noteTyped } from '@/utils/typedSince'
import { splitSerials } from '@/utils/wms/helpers'

export interface FormLine extends Partial<StockCheckLine> {
  key: string
  bookQty: number | null
  /** What was in the books when it was counted: the goods may have moved since. */
  countedBook: number | null
  actualQty: number | null
  /** Added by hand, for a gain that has no book line. */
  manual?: boolean
  /** What the books held of its material when that was chosen by hand, by slots. */
  chosenBooks?: Record<string, number>
  materialLabel?: string
}

export const toFormLine = (line: Partial<StockCheckLine>): FormLine => ({
  ...line,
  key: getItemRowKey(line),
  locationId: line.locationId || null,
  bookQty: line.bookQty ?? null,
  countedBook: line.bookQty ?? null,
  actualQty: line.actualQty ?? null,
})

/** Where nobody could read the books of a line added by hand, they count as empty: whatever is there is told. */
export const bookWhenCounted = (line: FormLine): number | null =>
  line.countedBook ?? (line.manual ? (line.chosenBooks?.[slotKey(line)] ?? 0) : null)

/** Elsewhere the books hold something else. */
export function changeSlot(
  line: FormLine,
  slot: Pick<FormLine, 'locationId' | 'locationCode'> | Pick<FormLine, 'batchNo'>,
): void {
  Object.assign(line, slot, { bookQty: null, countedBook: null })
}

/** A line added by hand has none until the server has told its book quantity. */
export const differenceOf = (line: FormLine): number | null =>
  line.bookQty == null ? null : countDifference(line)

/** The slots of the snapshot that have no line yet. */
export function missingLines(lines: FormLine[], snapshot: StockCheckLine[]): FormLine[] {
  const taken = new Set(lines.map(slotKey))
  return snapshot.filter((line) => !taken.has(slotKey(line))).map(toFormLine)
}

/** Answers how many lines it has filled. */
export function fillWithBook(lines: FormLine[]): number {
  const open = lines.filter(
    (line) => line.actualQty == null && line.bookQty != null && line.serialEnabled !== 1,
  )
  for (const line of open) line.actualQty = line.countedBook = line.bookQty
  return open.length
}

export function noteCount(line: FormLine): void {
  line.countedBook = line.bookQty
  noteTyped(line, 'actualQty')
}

export function countSerials(line: FormLine, serialNos: string | undefined): void {
  line.serialNos = serialNos
  line.actualQty = splitSerials(serialNos).length
  noteCount(line)
}

/** Only what was entered for another material goes with it. */
export function takeMaterial(
  line: FormLine,
  material: MaterialOption & Pick<MaterialSelectEvent, 'label' | 'chosenAt'>,
): void {
  if (line.materialCode === material.code) return
  const isMeant = (field: keyof FormLine) =>
    material.serialEnabled !== 1 && (!line.materialCode || isTypedSince(line, field, material.chosenAt))
  const { id, label, code, name, spec, unit, batchEnabled, serialEnabled } = material
  Object.assign(line, {
    materialId: id,
    materialLabel: label,
    materialCode: code,
    materialName: name,
    spec,
    unit,
    batchEnabled,
    serialEnabled,
    batchNo: batchEnabled === 1 ? line.batchNo : null,
    serialNos: null,
    actualQty: isMeant('actualQty') ? line.actualQty : null,
    costPrice: isMeant('costPrice') ? line.costPrice : null,
    avgCost: null,
    bookQty: null,
    countedBook: null,
  })
}
