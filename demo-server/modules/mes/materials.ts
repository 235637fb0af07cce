// How materials are planned: their own rules, and what they are used in.
import type { MaterialPlan, MaterialPlanDetail, MaterialPlanPayload } from '../../../src/api/mes/material.ts'
import { Refusal } from '../../answers.ts'
import { quantityOf } from '../../books/stockTables.ts'
import { defineModule } from '../../module.ts'
import { defineState, type Database } from '../../state.ts'
import { suppliers } from '../scm/partners.ts'
import { supplierPrices } from '../scm/prices.ts'
import { materials, type StoredMaterial } from '../wms/catalogue.ts'
import { boms, defaultBomOf, usageOf, type StoredBom } from './bomBook.ts'

/** By material id; most materials follow their bill of materials or their supplier. */
const plans = defineState((db) => {
  // The callback reads `automatic`, a const declared further down, so it must not run before this
  // module has finished loading. Every code looked up here has to exist among the materials, or
  // reading `.id` fails.
  const idOf = (code: string) => db(materials).rows.find((row) => row.code === code)!.id
  return new Map<number, MaterialPlanPayload>([
    [
      idOf('MCU-001'),
      {
        ...automatic,
        minLot: 1000,
        lotMultiple: 1000,
        planner: '宋雨',
        substitutes: [{ substituteId: idOf('MCU-002'), ratio: 1, priority: 1, remark: '需更换固件' }],
      },
    ],
    [
      idOf('TRM-003'),
      {
        ...automatic,
        substitutes: [{ substituteId: idOf('TRM-001'), ratio: 2, priority: 1, remark: '两只 2 位端子拼接' }],
      },
    ],
    [idOf('PCBA-THA-110'), { ...automatic, supplyType: 'OUTSOURCE', leadDays: 10 }],
    [idOf('GTW-300'), { ...automatic, leadDays: 12, overIssueRate: 2, fqcRequired: 1, planner: '宋雨' }],
  ])
})

/**
 * What holds for a material without rules of its own. A null leaves the value to be derived, as
 * `planOf` does for the supply type. Plans that spread this object without naming substitutes
 * share its one empty array, so a list must be replaced, not pushed to.
 */
const automatic: MaterialPlanPayload = {
  supplyType: null,
  leadDays: null,
  minLot: null,
  lotMultiple: null,
  overIssueRate: 0,
  fqcRequired: 0,
  planner: null,
  substitutes: [],
}

/**
 * Joins the stored or automatic plan with what the material's bill of materials and prices say.
 * The derived fields come after the spread, so a field of the same name in a stored plan cannot
 * override them. Without a supply type of its own, a material with a default bill is made, and one
 * without is bought.
 */
export function planOf(db: Database, materialId: number): MaterialPlan & MaterialPlanPayload {
  const plan = db(plans).get(materialId) ?? automatic
  const bom = defaultBomOf(db, materialId)
  // The first price row of the material decides; lead days of further suppliers are not compared.
  const price = db(supplierPrices).rows.find((row) => row.materialId === materialId)
  return {
    ...plan,
    id: materialId,
    effectiveSupplyType: plan.supplyType ?? (bom ? 'MAKE' : 'BUY'),
    bomLeadDays: bom?.leadDays ?? null,
    supplierLeadDays: price?.leadDays ?? null,
    substituteCount: plan.substitutes.length,
  }
}

/**
 * Builds on `planOf` and replaces its `substitutes` with lines that carry names and stock.
 * `whereUsed` scans all bills of materials whatever their status, and a bill that lists the
 * material twice gives two entries.
 */
function detailOf(db: Database, material: StoredMaterial): MaterialPlanDetail {
  const { code, name, spec, unit, category, barcode, safetyStock, supplierId } = material
  const plan = planOf(db, material.id)
  return {
    ...plan,
    code,
    name,
    spec,
    unit,
    category,
    barcode,
    safetyStock,
    onHandQty: quantityOf(db, material.id),
    bomVersion: defaultBomOf(db, material.id)?.version ?? null,
    supplierName: db(suppliers).find(supplierId)?.name ?? null,
    whereUsed: db(boms).rows.flatMap(({ id: bomId, materialId, version, isDefault, status, items }) =>
      items
        .filter((item) => item.materialId === material.id)
        .map(({ qty, lossRate }) => {
          const { code: productCode, name: productName } = db(materials).get(materialId)
          return { bomId, productCode, productName, version, isDefault, bomStatus: status, qty, lossRate }
        }),
    ),
    substitutes: plan.substitutes.map((line, index) => {
      const substitute = db(materials).get(line.substituteId)
      // The id is just the position in the list, counted from 1, so it shifts when the list is
      // reordered.
      return {
        ...line,
        id: index + 1,
        substituteCode: substitute.code,
        substituteName: substitute.name,
        onHandQty: quantityOf(db, substitute.id),
        unit: substitute.unit,
      }
    }),
  }
}

/**
 * One material and how much of it a single product takes. `partsOf` returns each material once,
 * while `outsourcedParts` repeats a material if the bill of materials does.
 */
export interface Part {
  materialId: number
  /** For one product. */
  unitQty: number
}

/** What a work order draws: a phantom's own parts stand in its place. */
export function partsOf(db: Database, bom: StoredBom): Part[] {
  // Keyed by material, so a part used directly and again inside a phantom ends up as one line with
  // the summed quantity.
  const totals = new Map<number, number>()
  for (const item of bom.items) {
    const { materialId } = item
    const unitQty = usageOf(item)
    // Only a plan set to PHANTOM is opened up, and only if it has a default bill of materials;
    // otherwise the material itself is drawn.
    const inner = db(plans).get(materialId)?.supplyType === 'PHANTOM' && defaultBomOf(db, materialId)
    for (const part of inner ? partsOf(db, inner) : [{ materialId, unitQty: 1 }]) {
      // With 2 phantoms per product and 3 screws in each phantom, this adds 2 × 3 = 6 screws. An
      // ordinary part counts as 1 of itself, so its own usage is added unchanged.
      totals.set(part.materialId, (totals.get(part.materialId) ?? 0) + unitQty * part.unitQty)
    }
  }
  return [...totals].map(([materialId, unitQty]) => ({ materialId, unitQty }))
}

/** What a subcontractor needs; nothing for a material that isn't outsourced. */
export const outsourcedParts = (db: Database, productId: number): Part[] =>
  db(plans).get(productId)?.supplyType === 'OUTSOURCE'
    ? (defaultBomOf(db, productId)?.items ?? []).map((item) => ({
        materialId: item.materialId,
        unitQty: usageOf(item),
      }))
    : []

export default defineModule({
  name: 'mes',
  routes({ db, get, put }) {
    get<MaterialPlan[]>('/mes/material/plans', ({ query }) =>
      (query.ids ?? '').split(',').flatMap((id) => {
        // An id without a material drops out of the answer, as `flatMap` flattens the empty array
        // away.
        const material = db(materials).find(id)
        return material ? planOf(db, material.id) : []
      }),
    )
    get<MaterialPlanDetail>('/mes/material/:id', ({ id }) => detailOf(db, db(materials).get(id)))
    put<void, MaterialPlanPayload>(
      '/mes/material/:id/plan',
      ({ id, body }) => {
        if (body.substitutes.some(({ substituteId }) => substituteId === id)) {
          throw new Refusal('替代料不能是物料本身', 'A material cannot be its own substitute')
        }
        // The body replaces the whole earlier plan; nothing is merged, so the client has to send
        // each field it wants to keep.
        db(plans).set(db(materials).get(id).id, body)
      },
      { perm: 'mes:material:edit' },
    )
  },
})
