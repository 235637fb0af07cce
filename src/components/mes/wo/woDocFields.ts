/*
 * Turns a work order's progress or a supplement into the lines that a stock document starts with,
 * and the edited lines into what is sent. limitsOf works out how much of each item may still be
 * posted; proposedLines builds lines from the limits above 0, and followLimits applies fresh
 * limits to lines already on the form. Throughout, an undefined quantity is one still to be
 * entered, while 0 takes the line out of both the proposal and the payload.
 */
import type { Supplement, WoDocPayload, WoItem, WoPostKind, WorkOrder } from '@/api/mes/wo'
import { generateRowKey } from '@/composables/useLineItems'
import { translate } from '@/utils/i18n'
import { arrivedQty, leftToReceive, unusedQty } from '@/utils/mes/wo'
import { round4, sumBy, toNumber } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'

export interface WoProgress {
  order: WorkOrder
  /** The scrap that has been received already. */
  scrapIn: number
}

/** What a document is entered for. */
export type WoDocSource = WoPosting | { kind: 'supplement'; supplement: Supplement }

export interface WoPosting {
  kind: WoPostKind
  progress: WoProgress
  /** Of a return before the order ends with so many finished pieces: it proposes what these haven't taken. */
  endsWith?: number
}

export interface WoDocLine extends WoItem {
  /**
   * Identifies the line itself, since splitting gives several lines the same material.
   */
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

/**
 * The first filter drops what is used up or overdrawn, such as 12.5 issued of 12. The last one
 * drops a proposal of exactly 0, but keeps lines whose quantity is undefined.
 */
export const proposedLines = (source: WoDocSource): WoDocLine[] =>
  limitsOf(source)
    .filter(({ limit }) => limit > 0)
    .map(
      ({
        item: { materialId, materialCode, materialName, unit, batchEnabled, serialEnabled },
        limit,
        hint,
      }): WoDocLine => ({
        key: generateRowKey(),
        materialId,
        materialCode,
        materialName,
        unit,
        batchEnabled,
        serialEnabled,
        limit,
        hint,
        qty: proposedQty(source, materialId, limit),
        locationId: null,
        batchNo: '',
      }),
    )
    .filter(isMoved)

/** Nothing where the user knows more. */
function proposedQty(source: WoDocSource, materialId: number, limit: number): number | undefined {
  // A 0 becomes undefined here; otherwise the last filter of proposedLines would remove the line
  // and leave nothing to enter a quantity in.
  if (source.kind === 'finish') return arrivedQty(source.progress.order) || undefined
  if (source.kind !== 'return') return limit
  const { progress, endsWith: finishedQty } = source
  // Found for certain, because limitsOf takes the lines of a return from these same materials.
  const material = progress.order.materials.find((each) => each.materialId === materialId)!
  // The planned end replaces the order's own finished quantity in a copy. The check is for
  // undefined because an order may also end with 0 finished pieces.
  return finishedQty === undefined ? undefined : unusedQty({ ...progress.order, finishedQty }, material)
}

/** What others have posted meanwhile counts as well. */
export function followLimits(lines: WoDocLine[], source: WoDocSource): void {
  const limits = new Map(limitsOf(source).map(({ item, ...rest }) => [item.materialId, rest]))
  // Changes the lines in place and touches only limit and hint, so entered quantities stay. A line
  // whose material is no longer in the source keeps its last limit.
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
const isMoved = ({ qty }: WoDocLine): boolean => qty !== 0

/**
 * The caller has to make sure of the warehouse and the quantities first: an undefined one passes
 * through unchanged. Empty text becomes null, but a cost price of 0 is kept, which is why it uses
 * ?? and not ||.
 */
export const toDocPayload = (form: WoDocFields, withCost: boolean): WoDocPayload => ({
  warehouseId: form.warehouseId!,
  bizDate: form.bizDate,
  remark: form.remark || null,
  items: form.items.filter(isMoved).map((line) => ({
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

/**
 * Rounding removes the noise of binary fractions: 0.3 - 0.1 gives 0.2 and not 0.19999999999999998.
 * The result is negative when more was done than planned.
 */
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
  // What is received is the order's own product, so the order serves as the item.
  if (kind === 'finish') return [{ item: wo, limit: leftToReceive(wo) }]
  // Orders are closed without them, too.
  if (kind === 'return')
    return (wo.materials ?? []).map((item) => ({ item, limit: toNumber(item.issuedQty) }))
  if (kind === 'scrap') {
    // Rounded as it adds up, so that 0.1 and 0.2 make 0.3 and the rest reaches exactly 0 once all
    // is received.
    const scrapped = sumBy(wo.ops, 'scrapQty', round4)
    const figures = { scrapped: formatQty(scrapped), stored: formatQty(scrapIn) }
    return [{ item: wo, limit: rest(scrapped, scrapIn), hint: translate('mes.woDocForm.scrapHint', figures) }]
  }
  // Supplements raise the need: 10 required and 2 extra with 6 issued leave 6.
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
