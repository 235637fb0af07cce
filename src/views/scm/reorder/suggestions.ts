/*
 * Prepares reorder suggestions for the buyer's table: the initial order wish, the tests for
 * shortage and for ordering, and the columns. The wishes live with the caller; the columns reach
 * them through wishFor only when a row is exported.
 */
import type { ReorderSuggestion } from '@/api/scm/planning'
import type { TableColumn } from '@/composables/useTable'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'

/** What the buyer makes of a suggestion. */
export interface Wish {
  qty: number | null
  supplierId: number | null
  supplierName: string | null
}

/**
 * A suggested quantity of 0 becomes null, so the buyer starts from an empty input.
 */
export const proposedWish = ({ suggestQty, supplierId, supplierName }: ReorderSuggestion): Wish => ({
  qty: Number(suggestQty) || null,
  supplierId: supplierId ?? null,
  supplierName,
})

/**
 * The reorder point counts if it is above 0, otherwise the safety stock does. With a reorder point
 * of 0 and a safety stock of 20, projected 15 is short, while exactly 20 is not.
 */
export function isShort(row: Pick<ReorderSuggestion, 'projected' | 'reorderPoint' | 'safetyStock'>): boolean {
  const threshold = toNumber(row.reorderPoint) > 0 ? row.reorderPoint : row.safetyStock
  return Number(row.projected) < toNumber(threshold)
}

/**
 * Materials with the supply type MAKE are not bought, so they can't be ordered even when a
 * quantity is suggested.
 */
export const isOrderable = ({ suggestQty, supplyType }: ReorderSuggestion) =>
  Number(suggestQty) > 0 && supplyType !== 'MAKE'

export const nameOf = ({ code, name }: ReorderSuggestion) => joinWords(code, name)

/**
 * The field's name serves as key, data index and translation key alike, so each field passed here
 * needs a text under scm.reorder.
 */
const figure = (field: keyof ReorderSuggestion, width = 100): TableColumn<ReorderSuggestion> => ({
  title: translate(`scm.reorder.${field}`),
  key: field,
  dataIndex: field,
  width,
  align: 'right',
  render: formatQty,
})

/** Where there is room, the material, what is suggested and the buyer's inputs stay in sight while the figures scroll. */
export const reorderColumns = (
  isWide: boolean,
  wishFor: (row: ReorderSuggestion) => Wish,
): TableColumn<ReorderSuggestion>[] => [
  {
    title: translate('scm.reorder.material'),
    key: 'material',
    width: 180,
    fixed: isWide && 'left',
    render: (_, row) => nameOf(row),
    below: ({ spec }) => spec,
    belowTitle: translate('wms.material.code'),
    belowValue: ({ code }) => code,
    // The cell joins code and name, but the export writes the name alone here, since belowValue
    // supplies the code separately.
    exportValue: ({ name }) => name,
  },
  { title: translate('scm.reorder.spec'), dataIndex: 'spec', width: 90, ellipsis: true },
  { title: translate('scm.reorder.unit'), dataIndex: 'unit', width: 50 },
  {
    title: translate('scm.reorder.supplyType'),
    dataIndex: 'supplyType',
    width: 85,
    dict: 'mes_supply_type',
  },
  {
    ...figure('reorderPoint', 140),
    below: ({ safetyStock }) => translate('scm.reorder.safetyStock', { qty: formatQty(safetyStock) }),
    // Exports the plain value instead of the formatted text.
    exportValue: ({ reorderPoint }) => reorderPoint,
  },
  ...(['reorderQty', 'available', 'poOpen', 'woNet', 'soOpen', 'projected'] as const).map((field) =>
    figure(field),
  ),
  { ...figure('suggestQty', 110), fixed: isWide && 'right' },
  {
    title: translate('scm.reorder.orderQty'),
    key: 'orderQty',
    fixed: isWide && 'right',
    width: 120,
    // Reads the wish at export time, so the buyer's latest quantity is written; rows that can't be
    // ordered stay empty.
    exportValue: (row) => (isOrderable(row) ? wishFor(row).qty : null),
  },
  {
    title: translate('scm.reorder.supplier'),
    key: 'supplier',
    fixed: isWide && 'right',
    width: 170,
    exportValue: ({ supplierName }) => supplierName,
  },
]
