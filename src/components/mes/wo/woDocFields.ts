import type { Supplement, WoDocPayload, WoItem, WoPostKind, WorkOrder } from '@/api/mes/wo'
import { generateRowKey } from '@/composables/useLineItems'
import { translate } from '@/utils/i18n'
import { leftToReceive } from '@/utils/mes/wo'
import { round4, sumBy, toNumber } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'

interface WoProgress {
  order: WorkOrder
  /** The scrap that has been received already. */
  scrapIn: number
}

/** What a document is entered for. */
export type WoDocSource =
  { kind: WoPostKind; progress: WoProgress } | { kind: 'supplement'; supplement: Supplement }

export interface WoDocLine extends WoItem {
  key: string
  /** Shown as a guide; the server decides. */
  limit: number
  hint?: string
  qty?: number | null
  slot?: string
  slotLabel?: string
  available?: number
  locationId: number | null
  batchNo: string
  serialNos?: string
  productionDate?: string | null
  expiryDate?: string | null
  costPrice?: number | null
}

export interface WoDocFields {
  warehouseId?: number | null
  bizDate: string
  remark: string
  items: WoDocLine[]
}

export const drawsFromStock = (kind: WoDocSource['kind']): boolean =>
  kind === 'issue' || kind === 'supplement'

export const proposedLines = (source: WoDocSource): WoDocLine[] =>
  limitsOf(source)
    .filter(({ limit }) => limit > 0)
    .map(
      ({
        item: { materialId, materialCode, materialName, unit, batchEnabled, serialEnabled },
        limit,
        hint,
      }) => ({
        key: generateRowKey(),
        materialId,
        materialCode,
        materialName,
        unit,
        batchEnabled,
        serialEnabled,
        limit,
        hint,
        qty: source.kind === 'return' ? undefined : limit,
        locationId: null,
        batchNo: '',
      }),
    )

/** What others have posted meanwhile counts as well. */
export function followLimits(lines: WoDocLine[], source: WoDocSource): void {
  const limits = new Map(limitsOf(source).map(({ item, ...rest }) => [item.materialId, rest]))
  for (const line of lines) Object.assign(line, limits.get(line.materialId))
}

/** What a line forgets when the warehouse changes. */
export const NO_PLACE = {
  slot: undefined,
  slotLabel: undefined,
  available: undefined,
  locationId: null,
  serialNos: undefined,
}

/** For the same material from another slot, or into another location or batch. */
export const splitOff = (line: WoDocLine): WoDocLine => ({
  ...line,
  ...NO_PLACE,
  key: generateRowKey(),
  qty: undefined,
  batchNo: '',
})

/** A line at 0 is one that stays out this time. */
const movedLines = ({ items }: WoDocFields): WoDocLine[] => items.filter(({ qty }) => qty !== 0)

export const toDocPayload = (form: WoDocFields, withCost: boolean): WoDocPayload => ({
  warehouseId: form.warehouseId!,
  bizDate: form.bizDate,
  remark: form.remark || null,
  items: movedLines(form).map((line) => ({
    materialId: line.materialId,
    locationId: line.locationId || null,
    batchNo: line.batchNo || null,
    productionDate: line.productionDate || null,
    expiryDate: line.expiryDate || null,
    qty: line.qty!,
    serialNos: line.serialNos || null,
    costPrice: withCost ? (line.costPrice ?? null) : null,
  })),
})

const rest = (total: unknown, done: unknown) => round4(toNumber(total) - toNumber(done))

/** What may still be posted. */
export function limitsOf(source: WoDocSource): { item: WoItem; limit: number; hint?: string }[] {
  if (source.kind === 'supplement') {
    return source.supplement.items.map((item) => ({ item, limit: rest(item.qty, item.issuedQty) }))
  }
  const {
    kind,
    progress: { order: wo, scrapIn },
  } = source
  if (kind === 'finish') return [{ item: wo, limit: leftToReceive(wo) }]
  if (kind === 'return') return wo.materials.map((item) => ({ item, limit: toNumber(item.issuedQty) }))
  if (kind === 'scrap') {
    const scrapped = sumBy(wo.ops, 'scrapQty', round4)
    const figures = { scrapped: formatQty(scrapped), stored: formatQty(scrapIn) }
    return [{ item: wo, limit: rest(scrapped, scrapIn), hint: translate('mes.woDocForm.scrapHint', figures) }]
  }
  return wo.materials.map((item) => {
    const [extra, issued] = [toNumber(item.supplementQty), toNumber(item.issuedQty)]
    const figures = { req: formatQty(item.requiredQty), supp: formatQty(extra), issued: formatQty(issued) }
    return {
      item,
      limit: rest(toNumber(item.requiredQty) + extra, issued),
      hint: translate(extra ? 'mes.woDocForm.issueHintSupp' : 'mes.woDocForm.issueHint', figures),
    }
  })
}
