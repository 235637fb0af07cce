// How materials are planned: their own rules, what they are used in, and what open work orders need of them.
import type { Bom, BomOption } from '../../../src/api/mes/bom.ts'
import type { MaterialPlan, MaterialPlanDetail, MaterialPlanPayload } from '../../../src/api/mes/material.ts'
import type { KitDemandLine } from '../../../src/api/mes/kit.ts'
import { Refusal } from '../../answers.ts'
import { quantityOf } from '../../books/stockTables.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { defineState, type Database } from '../../state.ts'
import { suppliers } from '../scm/partners.ts'
import { supplierPrices } from '../scm/prices.ts'
import { materials, type StoredMaterial } from '../wms/catalogue.ts'
import { materialNames } from '../wms/stockNames.ts'

const VERSION = 'V1.0'
const BOM_DAYS = 5

const PANEL_PARTS = ['HSG-001', 'RLY-001', 'TRM-001']

/** By material id; most materials follow their bill of materials or their supplier. */
const plans = defineState((db) => {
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
    [idOf('PCBA-THA-110'), { ...automatic, supplyType: 'OUTSOURCE', leadDays: 10 }],
    [idOf('GTW-300'), { ...automatic, leadDays: 12, overIssueRate: 2, fqcRequired: 1, planner: '宋雨' }],
  ])
})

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

interface Component {
  product: StoredMaterial
  material: StoredMaterial
  qty: number
}

/** A product consists of the assemblies and the packing that carry its code, a main board of electronic parts. */
const components = defineState((db): Component[] => {
  const { rows } = db(materials)
  const parts = rows.filter(({ supplierId, category }) => supplierId === 1 && category === 'RAW')
  return rows
    .filter(({ category }) => category === 'FINISHED' || category === 'SEMI')
    .flatMap((product) => {
      const named = rows.filter(({ code }) => code !== product.code && code.endsWith(`-${product.code}`))
      const own = product.templateId ? rows.filter(({ code }) => PANEL_PARTS.includes(code)) : named
      const mounted = product.code.startsWith('PCBA-')
        ? parts.filter(({ id }) => (id * 7 + product.id) % 9 === 0)
        : []
      return [...own, ...mounted].map((material) => ({
        product,
        material,
        qty: own.length ? 1 : (material.id % 4) + 1,
      }))
    })
})

const lossRateOf = (qty: number) => (qty > 1 ? 0.5 : 0)

/** A product has one version, which goes by the product's id; a bought material has none. */
function bomOf(db: Database, materialId: number): Bom | undefined {
  const items = db(components)
    .filter(({ product }) => product.id === materialId)
    .map(({ material: { id }, qty }) => ({
      ...materialNames(db, id),
      materialId: id,
      qty,
      lossRate: lossRateOf(qty),
      refDes: null,
      remark: null,
    }))
  if (!items.length) return undefined
  return {
    ...materialNames(db, materialId),
    id: materialId,
    materialId,
    version: VERSION,
    leadDays: BOM_DAYS,
    isDefault: 1,
    status: 1,
    remark: null,
    itemCount: items.length,
    opCount: 0,
    items,
    ops: [],
  }
}

const openOrders = defineState(() =>
  [
    { productCode: 'THB-200', qty: 120, issued: 0.5, woStatus: 'STARTED', start: -3 },
    { productCode: 'PCBA-GTW-300', qty: 300, issued: 0, woStatus: 'RELEASED', start: 2 },
    { productCode: 'PCBA-DDC-016', qty: 80, issued: 0, woStatus: 'RELEASED', start: 6 },
  ].map((order, index) => ({
    ...order,
    woNo: `WO${day(-5).replaceAll('-', '')}00${index + 1}`,
    planStart: day(order.start),
  })),
)

function planOf(db: Database, material: StoredMaterial): MaterialPlan & MaterialPlanPayload {
  const plan = db(plans).get(material.id) ?? automatic
  const isMade = db(components).some(({ product }) => product.id === material.id)
  const price = db(supplierPrices).rows.find(({ materialId }) => materialId === material.id)
  return {
    ...plan,
    id: material.id,
    effectiveSupplyType: plan.supplyType ?? (isMade ? 'MAKE' : 'BUY'),
    bomLeadDays: isMade ? BOM_DAYS : null,
    supplierLeadDays: price?.leadDays ?? null,
    substituteCount: plan.substitutes.length,
  }
}

function detailOf(db: Database, material: StoredMaterial): MaterialPlanDetail {
  const { code, name, spec, unit, category, barcode, safetyStock, supplierId } = material
  const plan = planOf(db, material)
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
    bomVersion: plan.bomLeadDays === null ? null : VERSION,
    supplierName: db(suppliers).find(supplierId)?.name ?? null,
    whereUsed: db(components)
      .filter((line) => line.material.id === material.id)
      .map(({ product, qty }) => ({
        bomId: product.id,
        productCode: product.code,
        productName: product.name,
        version: VERSION,
        isDefault: 1,
        bomStatus: 1,
        qty,
        lossRate: lossRateOf(qty),
      })),
    substitutes: plan.substitutes.map((line, index) => {
      const substitute = db(materials).get(line.substituteId)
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

function demandOf(db: Database, materialId: number): KitDemandLine[] {
  let free = quantityOf(db, materialId)
  return db(openOrders).flatMap(({ woNo, woStatus, productCode, qty, issued, planStart }, index) => {
    const line = db(components).find(
      ({ product, material }) => product.code === productCode && material.id === materialId,
    )
    if (!line) return []
    const requiredQty = qty * line.qty
    const issuedQty = Math.round(requiredQty * issued)
    const toIssueQty = requiredQty - issuedQty
    const allocatedQty = Math.min(free, toIssueQty)
    free -= allocatedQty
    return {
      woMaterialId: index + 1,
      woNo,
      woStatus,
      productCode,
      productName: line.product.name,
      planStart,
      requiredQty,
      issuedQty,
      toIssueQty,
      allocatedQty,
      shortageQty: toIssueQty - allocatedQty,
    }
  })
}

/** What a subcontractor needs for one piece; nothing for a material that isn't outsourced. */
export const outsourcedParts = (db: Database, productId: number): { materialId: number; qty: number }[] =>
  db(plans).get(productId)?.supplyType === 'OUTSOURCE'
    ? db(components)
        .filter(({ product }) => product.id === productId)
        .map(({ material, qty }) => ({ materialId: material.id, qty }))
    : []

export default defineModule({
  name: 'mes',
  routes({ db, get, put }) {
    get<MaterialPlan[]>('/mes/material/plans', ({ query }) =>
      (query.ids ?? '').split(',').flatMap((id) => {
        const material = db(materials).find(id)
        return material ? planOf(db, material) : []
      }),
    )
    get<MaterialPlanDetail>('/mes/material/:id', ({ id }) => detailOf(db, db(materials).get(id)))
    put<void, MaterialPlanPayload>(
      '/mes/material/:id/plan',
      ({ id, body }) => {
        if (body.substitutes.some(({ substituteId }) => substituteId === id)) {
          throw new Refusal('替代料不能是物料本身', 'A material cannot be its own substitute')
        }
        db(plans).set(db(materials).get(id).id, body)
      },
      { perm: 'mes:material:edit' },
    )
    get<BomOption[]>('/mes/bom/material/:id', ({ id }) =>
      bomOf(db, id) ? [{ id, version: VERSION, isDefault: 1 }] : [],
    )
    get<Bom>('/mes/bom/:id', ({ id }) => {
      const bom = bomOf(db, id)
      if (!bom) throw new Refusal('BOM 不存在', 'This bill of materials does not exist')
      return bom
    })
    get<KitDemandLine[]>('/mes/kit/materials/:id', ({ id }) => demandOf(db, id), { perm: 'mes:kit:list' })
  },
})
