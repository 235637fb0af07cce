import { StockDocStatus, StockInType, StockOutType } from '@/enums'
import { zonedDate, type DateInput } from '@/utils/date'
import { joinWords } from '@/utils/format'
import { currentLocale, translate } from '@/utils/i18n'
import { formatDecimal, round4, toNumber } from '@/utils/number'

export type StockDocKind = 'in' | 'out' | 'transfer'

interface StockDocTexts {
  label: string
  warehouseLabel: string
  /** Transfers have neither a business type nor a category. */
  typeLabel?: string
  categoryLabel?: string
}

type StockDocKindInfo = Readonly<StockDocTexts & { typeDict?: string; categoryDict?: string }>

export const STOCK_DOC_KINDS: Readonly<Record<StockDocKind, StockDocKindInfo>> = {
  in: describeKind({
    label: 'wms.doc.kind.in',
    typeLabel: 'wms.doc.kind.inType',
    typeDict: 'wms_in_type',
    categoryLabel: 'wms.doc.inCategory',
    categoryDict: 'wms_in_category',
    warehouseLabel: 'wms.doc.kind.inWarehouse',
  }),
  out: describeKind({
    label: 'wms.doc.kind.out',
    typeLabel: 'wms.doc.kind.outType',
    typeDict: 'wms_out_type',
    categoryLabel: 'wms.doc.outCategory',
    categoryDict: 'wms_out_category',
    warehouseLabel: 'wms.doc.kind.outWarehouse',
  }),
  transfer: describeKind({
    label: 'wms.doc.kind.transfer',
    warehouseLabel: 'wms.doc.kind.fromWarehouse',
  }),
}

/** The business types that may be chosen by hand. */
export const MANUAL_STOCK_DOC_TYPES: Readonly<Record<StockDocKind, readonly string[]>> = {
  in: [StockInType.OTHER, StockInType.CONSIGN_IN],
  out: [StockOutType.OTHER, StockOutType.SCRAP],
  transfer: [],
}

/** Which business document makes the stock documents of every other type. */
export const STOCK_DOC_TYPE_SOURCES: Readonly<Record<StockDocKind, Readonly<Record<string, string>>>> = {
  in: {
    [StockInType.PURCHASE]: 'purchaseIn',
    [StockInType.PRODUCTION]: 'woFinish',
    [StockInType.SALES_RETURN]: 'salesReturn',
    [StockInType.PRODUCTION_RETURN]: 'woReturn',
    [StockInType.OUTSOURCE_RETURN]: 'outsourceReturn',
    [StockInType.SCRAP_IN]: 'woScrap',
    [StockInType.OPENING]: 'opening',
    [StockInType.ASSEMBLY]: 'assembly',
  },
  out: {
    [StockOutType.SALES]: 'salesOut',
    [StockOutType.PRODUCTION]: 'woIssue',
    [StockOutType.PURCHASE_RETURN]: 'purchaseReturn',
    [StockOutType.PROJECT]: 'project',
    [StockOutType.OUTSOURCE]: 'outsourceIssue',
    [StockOutType.SERVICE]: 'service',
    [StockOutType.CONSIGN]: 'consign',
    [StockOutType.CONSUME]: 'consume',
    [StockOutType.ASSEMBLY]: 'assembly',
  },
  transfer: {},
}

export interface StockDocTypeOption {
  value: string
  label: string
  disabled?: true
  /** Where documents of a type that can't be chosen come from. */
  hint?: string
}

export function buildStockDocTypeOptions(
  kind: StockDocKind,
  dictOptions: readonly { value: string; label: string }[] = [],
): StockDocTypeOption[] {
  return dictOptions.map(({ value, label }) => {
    if (MANUAL_STOCK_DOC_TYPES[kind].includes(value)) return { value, label }
    const source = STOCK_DOC_TYPE_SOURCES[kind][value] ?? 'business'
    return { value, label, disabled: true, hint: translate(`wms.doc.typeSource.${source}`) }
  })
}

/** The dictionary that a document's category comes from; most types have none. */
export function getStockDocCategoryDict(kind: StockDocKind, type?: string | null): string | undefined {
  if (kind === 'in' && type === StockInType.OTHER) return STOCK_DOC_KINDS.in.categoryDict
  if (kind === 'out' && (type === StockOutType.OTHER || type === StockOutType.SCRAP)) {
    return STOCK_DOC_KINDS.out.categoryDict
  }
  return undefined
}

/** Complete, entered by hand, and neither a reversal nor reversed. */
export function isReversibleStockDoc(doc: {
  status?: string | null
  sourceNo?: string | null
  redOf?: number | null
  reversed?: number | null
}): boolean {
  return doc.status === StockDocStatus.DONE && !doc.sourceNo && !doc.redOf && doc.reversed !== 1
}

type Quantity = number | string | null | undefined

export function calcAvailableQty({ qty, frozenQty }: { qty?: Quantity; frozenQty?: Quantity }): number {
  return round4(toNumber(qty) - toNumber(frozenQty))
}

export function formatQty(value: Quantity): string {
  return formatDecimal(value, 4, currentLocale())
}

/** What one product needs of a part: six decimals, since it is multiplied by thousands. */
export const formatUsage = (value: Quantity): string => formatDecimal(value, 6, currentLocale())

export const qtyText = (qty: Quantity, unit?: string | null): string =>
  `${formatQty(qty)} ${unit ?? ''}`.trim()

export function getQtyClass(value: Quantity): 'qty-negative' | undefined {
  return Number(value) < 0 ? 'qty-negative' : undefined
}

interface MaterialNames {
  materialCode?: string | null
  materialName?: string | null
}

export const materialText = ({ materialCode, materialName }: MaterialNames): string =>
  joinWords(materialCode, materialName)

/** In one line, for printouts. */
export const describeMaterial = (line: MaterialNames & { spec?: string | null }): string =>
  joinWords(line.materialCode, line.materialName, line.spec)

export function formatLocation(code: string | null | undefined): string {
  return code || translate('wms.common.unspecified')
}

/** Serial numbers travel as one text with commas between them. */
export function splitSerials(text: unknown): string[] {
  return String(text ?? '')
    .split(/[,，;；\s]+/)
    .filter(Boolean)
}

export const formatSerials = (text: unknown): string => splitSerials(text).join(', ')

export function joinSerials(serials: readonly string[] | null | undefined): string | undefined {
  return serials?.join() || undefined
}

/** From when until when a batch keeps; nothing for one that always does. */
export const formatShelfLife = (batch: { productionDate?: string | null; expiryDate?: string | null }) =>
  batch.expiryDate && `${batch.productionDate || '?'} ~ ${batch.expiryDate}`

const EXPIRES_SOON = 30

export function getExpiryTag(expiryDate: DateInput): { color: string; text: string } | null {
  if (!expiryDate) return null
  const days = zonedDate(expiryDate).diff(zonedDate().startOf('day'), 'day')
  if (days < 0) return { color: 'red', text: translate('wms.common.expired') }
  if (days > EXPIRES_SOON) return null
  return { color: 'orange', text: translate('wms.common.expireInDays', { days }) }
}

/** The texts are looked up when they are read: this file may be loaded before the message tables. */
function describeKind({ typeDict, categoryDict, ...keys }: StockDocKindInfo): StockDocKindInfo {
  const texts = Object.entries(keys).map(([name, key]) => [
    name,
    { enumerable: true, get: () => translate(key) },
  ])
  return Object.defineProperties({ typeDict, categoryDict } as StockDocKindInfo, Object.fromEntries(texts))
}
