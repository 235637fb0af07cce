import { listOutsourceMaterials, type OutsourceMaterial } from '@/api/scm/outsource'
import type { StockRow } from '@/api/wms/stock'
import { readBeside } from '@/composables/readBeside'
import { generateRowKey } from '@/composables/useLineItems'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { round4, sumBy, toNumber } from '@/utils/number'
import { calcAvailableQty, formatQty, materialText } from '@/utils/wms/helpers'

export interface OutsourceLine {
  key: string
  materialId: number
  materialCode: string
  materialName: string
  batchEnabled: number
  locationId?: number | null
  locationCode?: string | null
  batchNo?: string | null
  max: number
  qty: number | null
}

/** For whoever does something else with the order. */
export const readParts = (orderId: number) =>
  readBeside(translate('scm.outsource.atSupplier'), listOutsourceMaterials(orderId, { silent: true }))

/** What lies at the subcontractor's; below 0 when more was consumed than issued. */
export const balanceOf = ({ issuedQty, returnedQty, consumedQty }: OutsourceMaterial): number =>
  round4(toNumber(issuedQty) - toNumber(returnedQty) - toNumber(consumedQty))

/** What the subcontractor still needs for the whole order. */
export const lackOf = ({ requiredQty, issuedQty, returnedQty }: OutsourceMaterial): number =>
  round4(toNumber(requiredQty) - toNumber(issuedQty) + toNumber(returnedQty))

export function issueLine(row: StockRow): OutsourceLine {
  const max = calcAvailableQty(row)
  return { ...row, key: String(row.id), max, qty: Math.min(1, max) }
}

interface GoodsQty {
  materialCode?: string
  materialName?: string
  qty?: number | null
}

/** What lies at the subcontractor's once these products have come. Two lines of the order may buy the same product. */
function partsAfter(rows: readonly OutsourceMaterial[], coming: readonly GoodsQty[]) {
  return [...new Set(rows.map(({ materialId }) => materialId))].map((id) => {
    const own = rows.filter(({ materialId }) => materialId === id)
    const usage = new Map(own.map(({ productCode, unitQty }) => [productCode, toNumber(unitQty)]))
    const used = sumBy(
      coming,
      ({ materialCode, qty }) => (usage.get(materialCode!) ?? 0) * toNumber(qty),
      round4,
    )
    const issued = sumBy(own, (row) => toNumber(row.issuedQty) - toNumber(row.returnedQty), round4)
    const left = round4(sumBy(own, balanceOf, round4) - used)
    // A part of a unit is what the need was rounded up by.
    return { ...own[0]!, qty: left > 0 && Number.isInteger(issued) ? Math.floor(left) : left }
  })
}

/** What the subcontractor has used up, or will have once these products have come, without having got it. */
export const missingParts = (
  rows: readonly OutsourceMaterial[],
  coming: readonly GoodsQty[] = [],
): GoodsQty[] =>
  partsAfter(rows, coming)
    .filter(({ qty }) => qty < 0)
    .map((part) => ({ ...part, qty: -part.qty }))

/** What nobody needs there, if only these products are still to come: whoever changes or ends the order is told. */
export const unneededParts = (
  rows: readonly OutsourceMaterial[],
  coming: readonly GoodsQty[] = [],
): GoodsQty[] => partsAfter(rows, coming).filter(({ qty }) => qty > 0)

export const partsText = (parts: readonly GoodsQty[]): string =>
  parts.map((part) => joinWords(materialText(part), formatQty(part.qty))).join(translate('scm.order.listSep'))

/** One line for each component of which something is left. */
export function returnLines(rows: readonly OutsourceMaterial[]): OutsourceLine[] {
  const lines = new Map<number, OutsourceLine>()
  for (const row of rows.filter((each) => balanceOf(each) > 0)) {
    const { materialId, materialCode, materialName, batchEnabled } = row
    const max = round4((lines.get(materialId)?.max ?? 0) + balanceOf(row))
    lines.set(materialId, {
      key: generateRowKey(),
      materialId,
      materialCode,
      materialName,
      batchEnabled,
      max,
      qty: max,
    })
  }
  return [...lines.values()]
}
