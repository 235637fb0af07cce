/*
 * Converts a Bom between the server's shape and the one that its form edits. toFields turns number
 * flags into booleans, missing texts into empty strings and amounts into numbers, and gives each
 * line a key. toPayload goes the other way and picks its fields by name, so keys and labels are
 * not sent.
 */
import type { Bom, BomPayload, BomRow } from '@/api/mes/bom'
import { generateRowKey } from '@/composables/useLineItems'
import { materialText } from '@/utils/wms/helpers'

export interface ItemFields {
  /**
   * Tells the lines of the form apart; it is generated anew whenever a Bom is converted.
   */
  key: string
  materialId?: number | null
  materialLabel?: string
  spec?: string | null
  unit?: string | null
  qty: number | null
  lossRate: number | null
  refDes?: string
  remark?: string
}

export interface OperationFields {
  key: string
  seq: number | null
  name: string
  workCenterId?: number | null
  workCenterName?: string
  stdHours: number | null
  pieceRate: number | null
  firstArticle: boolean
}

export interface BomFields extends Pick<BomRow, 'version' | 'ecnNo' | 'ecnStatus'> {
  materialId?: number | null
  materialLabel?: string
  leadDays: number | null
  isDefault: boolean
  remark: string
  items: ItemFields[]
  ops: OperationFields[]
}

/**
 * A missing status counts as under change once there is an ecnNo; without an ecnNo the answer is
 * false.
 */
export const isUnderChange = ({ ecnNo, ecnStatus }: Pick<BomRow, 'ecnNo' | 'ecnStatus'>): boolean =>
  Boolean(ecnNo) && ecnStatus !== 'EFFECTIVE'

export const emptyFields = (): BomFields => ({
  version: 'V1.0',
  leadDays: 0,
  isDefault: true,
  remark: '',
  items: [],
  ops: [],
})

export const newItem = (): ItemFields => ({ key: generateRowKey(), qty: 1, lossRate: 0 })

/**
 * The number follows the highest one in use, with an empty seq counting as 0: 10, null and 25 give
 * 35, and an empty list gives 10.
 */
export const newOperation = (ops: OperationFields[]): OperationFields => ({
  key: generateRowKey(),
  seq: Math.max(0, ...ops.map(({ seq }) => seq || 0)) + 10,
  name: '',
  stdHours: 0,
  pieceRate: null,
  firstArticle: false,
})

/**
 * The spreads come first so that the converted values win over the raw ones. A null pieceRate is
 * kept apart because Number(null) would make it 0.
 */
export const toFields = (bom: Bom): BomFields => ({
  ...bom,
  materialLabel: materialText(bom),
  isDefault: bom.isDefault === 1,
  remark: bom.remark ?? '',
  items: bom.items.map((item) => ({
    ...item,
    key: generateRowKey(),
    materialLabel: materialText(item),
    qty: Number(item.qty),
    lossRate: Number(item.lossRate),
    refDes: item.refDes ?? '',
    remark: item.remark ?? '',
  })),
  ops: bom.ops.map((op) => ({
    ...op,
    key: generateRowKey(),
    stdHours: Number(op.stdHours),
    pieceRate: op.pieceRate == null ? null : Number(op.pieceRate),
    firstArticle: op.firstArticle === 1,
  })),
})

/**
 * materialId, qty, seq and workCenterId must be filled in before the call: the "!" satisfies the
 * compiler but checks nothing at run time. An empty leadDays, lossRate or stdHours is sent as 0,
 * while an empty pieceRate stays null.
 */
export const toPayload = (form: BomFields): BomPayload => ({
  materialId: form.materialId!,
  version: form.version,
  leadDays: form.leadDays ?? 0,
  isDefault: form.isDefault ? 1 : 0,
  remark: form.remark || null,
  items: form.items.map((item) => ({
    materialId: item.materialId!,
    qty: item.qty!,
    lossRate: item.lossRate ?? 0,
    refDes: item.refDes || null,
    remark: item.remark || null,
  })),
  ops: form.ops.map((op) => ({
    seq: op.seq!,
    name: op.name,
    workCenterId: op.workCenterId!,
    stdHours: op.stdHours ?? 0,
    pieceRate: op.pieceRate,
    firstArticle: op.firstArticle,
  })),
})
