/*
 * Carries a demand line through its form: an empty or saved line becomes an editable one, and a
 * checked one becomes the payload to save. Two column builders show the material and the quantity
 * of any line type that has the needed fields.
 */
import type { LineMaterial } from '@/api/scm/recordTypes'
import { generateRowKey, getItemRowKey } from '@/composables/useLineItems'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { materialText, qtyText } from '@/utils/wms/helpers'

/** A line of a requisition, an inquiry or a tender while it is being entered. */
export interface DemandLine {
  /**
   * Identifies the row in the form only; the payload leaves it out.
   */
  key: string
  materialId?: number | null
  materialLabel?: string
  unit?: string
  serialEnabled?: number
  qty?: number | null
  requiredDate?: string | null
  supplierId?: number | null
  supplierName?: string | null
  /**
   * Always a text while editing: a saved null becomes '' on the way in, and '' becomes null again
   * in the payload.
   */
  remark: string
}

interface SavedLine extends LineMaterial {
  id: number
  qty: number
  remark: string | null
}

export const emptyDemandLine = (): DemandLine => ({ key: generateRowKey(), remark: '' })

/**
 * The spread has to come first, so that the converted quantity and remark replace the saved
 * values.
 */
export const toDemandLine = (line: SavedLine): DemandLine => ({
  ...line,
  key: getItemRowKey(line),
  materialLabel: materialText(line),
  qty: Number(line.qty),
  remark: line.remark ?? '',
})

/** For a line that the form has checked. */
export const toDemandPayload = ({ materialId, qty, requiredDate, remark }: DemandLine) => ({
  materialId: materialId!,
  qty: qty!,
  requiredDate: requiredDate || null,
  remark: remark || null,
})

export const materialColumn = <Line extends LineMaterial>(title: string): TableColumn<Line> => ({
  title,
  key: 'material',
  width: 240,
  render: (_, line) => materialText(line),
  below: ({ spec }) => spec,
})

export const qtyColumn = <Line extends { qty: number; unit: string }>(
  title = translate('common.field.quantity'),
): TableColumn<Line> => ({
  title,
  key: 'qty',
  width: 140,
  align: 'right',
  render: (_, { qty, unit }) => qtyText(qty, unit),
})
