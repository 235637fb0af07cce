// Bills of materials with their routings: one row per version of a product.
import type { BomItemPayload, BomOperation, BomRow } from '../../../src/api/mes/bom.ts'
import { Refusal } from '../../answers.ts'
import { moment } from '../../clock.ts'
import { round4 } from '../../money.ts'
import { defineTable, type Database, type NewRow } from '../../state.ts'
import { materials, type StoredMaterial } from '../wms/catalogue.ts'
import { workCenters } from './plant.ts'

/**
 * Neither field is stored: showBom numbers the operations by position and looks up the centre's
 * name when a bill is read.
 */
export type StoredOperation = Omit<BomOperation, 'id' | 'workCenterName'>

/**
 * Items and operations are kept inside the row, so updating a version replaces them together.
 */
export interface StoredBom extends Pick<
  BomRow,
  'id' | 'materialId' | 'version' | 'leadDays' | 'isDefault' | 'status' | 'remark' | 'updateTime'
> {
  items: BomItemPayload[]
  ops: StoredOperation[]
}

/**
 * Materials and work centres are named by code here; the table turns the codes into ids. lossRate
 * is a percentage.
 */
type Part = [code: string, qty: number, lossRate?: number, refDes?: string]
type Step = [workCenter: string, name: string, stdHours: number, pieceRate?: number, firstArticle?: number]

interface Design {
  leadDays: number
  parts: Part[]
  steps: Step[]
}

/** A product consists of the assemblies and the packing that carry its code. */
function designOf({ id, code, category, templateId, isTemplate }: StoredMaterial): Design | undefined {
  // Spreads products over the numbered parts of a family by their id: with id 20 and 18 resistors,
  // 20 % 18 + 1 gives RES-003.
  const oneOf = (stem: string, count: number) => `${stem}-${String((id % count) + 1).padStart(3, '0')}`
  if (code.startsWith('PCBA-')) {
    return {
      leadDays: 4,
      parts: [
        ['MCU-001', 1, 0, 'U1'],
        [oneOf('PWR', 3), 1, 0, 'U2'],
        [oneOf('RES', 18), 6, 0.5, 'R1-R6'],
        [oneOf('CAP', 15), 4, 0.5, 'C1-C3, C7'],
        [oneOf('XTL', 4), 1, 0, 'Y1'],
        [oneOf('TRM', 10), 2, 0, 'J1, J2'],
      ],
      steps: [
        ['SMT', '贴片回流', 0.04, undefined, 1],
        ['DIP', '插件焊接', 0.08, 0.6],
      ],
    }
  }
  if (code.startsWith('ASM-')) {
    const parts: Part[] = [
      [oneOf('HSG', 6), 1],
      [oneOf('SCR', 12), 4, 1],
    ]
    return { leadDays: 2, parts, steps: [['ASM', '壳体预装', 0.05, 0.4]] }
  }
  // Templates and whatever else isn't a finished product get no design, and so no bill.
  if (category !== 'FINISHED' || isTemplate) return undefined
  // A variant made from a template shares three common parts, while other products take the
  // assemblies that carry their own code, such as PCBA- followed by it.
  const codes = templateId
    ? ['RLY-001', 'HSG-001', 'TRM-001']
    : ['PCBA', 'ASM', 'BOX', 'MAN'].map((stem) => `${stem}-${code}`)
  return {
    leadDays: 5,
    parts: codes.map((part) => [part, 1]),
    steps: [
      ['ASM', '整机装配', 0.25, 1.8],
      ['TEST', '老化测试', 0.12],
      ['PACK', '包装', 0.05, 0.35],
    ],
  }
}

/**
 * Builds the first rows from the materials and work centres, one enabled default version for each
 * material that has a design.
 */
export const boms = defineTable<StoredBom>((db) => {
  const materialIds = new Map(db(materials).rows.map(({ code, id }) => [code, id]))
  const centerIds = new Map(db(workCenters).rows.map(({ code, id }) => [code, id]))
  return db(materials).rows.flatMap((product): NewRow<StoredBom>[] => {
    const design = designOf(product)
    if (!design) return []
    // The `!` relies on the catalogue holding each code that a design names; a missing one would
    // leave the item without a material id.
    const items = design.parts.map(([code, qty, lossRate = 0, refDes = null]) => {
      return { materialId: materialIds.get(code)!, qty, lossRate, refDes, remark: null }
    })
    // Operations are numbered 10, 20, 30, which leaves room to put one in between.
    const ops = design.steps.map(([center, name, stdHours, pieceRate = null, firstArticle = 0], index) => {
      const workCenterId = centerIds.get(center)!
      return { seq: (index + 1) * 10, name, workCenterId, stdHours, pieceRate, firstArticle }
    })
    const head = { version: 'V1.0', isDefault: 1, status: 1, remark: null }
    const updateTime = moment(-60 - (product.id % 200))
    return [{ ...head, materialId: product.id, leadDays: design.leadDays, updateTime, items, ops }]
  })
})

/** The version that work orders and planning take; a bought material has none. */
export const defaultBomOf = (db: Database, materialId: number): StoredBom | undefined =>
  db(boms).rows.find((bom) => bom.materialId === materialId && bom.isDefault === 1 && bom.status === 1)

/**
 * A quantity of 6 with a loss of 0.5 percent makes 6.03 for one product and 603 for 100. usageOf
 * cuts to 12 significant digits, which drops floating-point noise but keeps small quantities that
 * a fixed number of decimals would lose.
 */
type Usage = Pick<BomItemPayload, 'qty' | 'lossRate'>

/** What one product needs of an item, its loss included: whole, since a few millionths are a bottle for a large order. */
export const usageOf = ({ qty, lossRate }: Usage): number =>
  Number((qty * (1 + (lossRate ?? 0) / 100)).toPrecision(12))

/** What so many of the product need of it. */
export const neededQty = (item: Usage, count: number): number => round4(count * usageOf(item))

/**
 * Clears the mark on the product's other versions, so that at most one is the default. `bom` must
 * be the stored row itself: rows are compared by identity, and with a copy no version would keep
 * the mark.
 */
export function makeDefault(db: Database, bom: StoredBom): void {
  for (const other of db(boms).rows) {
    if (other.materialId === bom.materialId) other.isDefault = other === bom ? 1 : 0
  }
}

/** Answers the version as it is stored; `own` is the bill that is being edited. */
export function checkVersion(db: Database, materialId: number, typed = '', own?: StoredBom): string {
  // Spaces around the version are dropped before comparing, so "V1.0 " clashes with "V1.0".
  const version = typed.trim()
  if (!version) throw new Refusal('请填写版本号', 'Enter the version')
  // Leaving out `own` lets a bill keep its version when it is saved again. Two different products
  // may use the same version.
  if (db(boms).rows.some((bom) => bom !== own && bom.materialId === materialId && bom.version === version)) {
    throw new Refusal(`该产品已有版本 ${version}`, `The product already has a version ${version}`)
  }
  return version
}
