/*
 * Keeps the inspection plans and finds the one that applies to a lot. Seeds, new plans and edits
 * all pass through soundPlan, which checks them and gives their items ids before they are stored.
 * The match route asks planFor for a plan and sampleFor for the sample it implies. Item ids come
 * from one counter shared by all plans, so an id identifies an item without its plan.
 */
import type {
  InspectionLot,
  InspectionPlanDetail,
  InspectionPlanItem,
  InspectionPlanMatch,
  InspectionPlanPayload,
} from '../../../src/api/qms/plan.ts'
import type { InspectionType } from '../../../src/enums.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { defineState, defineTable, type Database } from '../../state.ts'
import { materials, namesOfMaterial } from '../wms/catalogue.ts'
import { planSeeds } from './planSeeds.ts'
import { isAqlSampling, sampleFor } from './sampling.ts'

/**
 * Holds the last id given out; soundPlan raises it before use, so the first item gets 1.
 */
const itemIds = defineState(() => ({ last: 0 }))

/**
 * A seed that breaks a rule throws while the table is being built.
 */
export const plans = defineTable<InspectionPlanDetail>((db) =>
  planSeeds(db).map((plan) => soundPlan(db, plan)),
)

/** The newest enabled plan for the material, else for its category. */
export function planFor(db: Database, { type, materialId }: Omit<InspectionLot, 'lotQty'>) {
  const { category } = db(materials).get(materialId)
  const enabled = db(plans).rows.filter(({ status, inspType }) => status === 1 && inspType === type)
  // A plan for the material wins over a newer one for its category. In both searches the last row
  // wins, so row order decides between enabled plans of the same scope.
  return (
    enabled.findLast((plan) => plan.materialId === materialId) ??
    enabled.findLast((plan) => !plan.materialId && plan.materialCategory === category)
  )
}

/** An item that keeps its name and method keeps its id, and with it its drafts and its control chart. */
function soundPlan(db: Database, input: InspectionPlanPayload, before: InspectionPlanItem[] = []) {
  if (!input.name?.trim()) throw new Refusal('请填写方案名称', 'Enter the plan name')
  if (!db(materials).find(input.materialId) && !input.materialCategory) {
    throw new Refusal('请选择物料或物料分类', 'Select a material or a category')
  }
  // AQL needs a value and a level found in the sampling tables, and FIXED needs a quantity other
  // than zero. FULL needs nothing.
  if (
    input.samplingMode === 'AQL' ? !isAqlSampling(input) : input.samplingMode === 'FIXED' && !input.fixedQty
  ) {
    throw new Refusal('抽样参数无效', 'The sampling is not valid')
  }
  // Each old item can pass on its id once. With two old items of the same name and method and
  // three new ones, the first two take the old ids and the third gets a new number.
  const unused = new Set(before)
  const items = (input.items ?? []).map((item) => {
    const { name, method, lowerLimit, upperLimit } = item
    // A missing limit counts as infinite, so one-sided items pass, and so do equal limits.
    if ((lowerLimit ?? -Infinity) > (upperLimit ?? Infinity)) {
      throw new Refusal(
        `「${name}」的下限不能大于上限`,
        `The lower limit of "${name}" is above its upper limit`,
      )
    }
    const same = [...unused].find((old) => old.name === name && old.method === method)
    if (same) unused.delete(same)
    // The id is set after the spread and so replaces any id sent with the item. The flag is stored
    // as 0 or 1.
    return { ...item, id: same?.id ?? (db(itemIds).last += 1), critical: Number(Boolean(item.critical)) }
  })
  return { ...input, items }
}

export default defineModule({
  name: 'qms',
  menus: {
    '/qms': [
      {
        id: 12001,
        name: ['检验方案', 'Inspection Plans'],
        path: 'plan',
        component: 'qms/plan/index',
        icon: 'ProfileOutlined',
        perms: 'qms:plan:list',
        roles: ['quality'],
        buttons: {
          'qms:plan:add': ['新增', 'Add'],
          'qms:plan:edit': ['编辑', 'Edit'],
          'qms:plan:remove': ['删除', 'Delete'],
        },
      },
    ],
  },

  routes({ db, get, post, put, resource }) {
    get<InspectionPlanMatch>(
      '/qms/plan/match',
      ({ query }) => {
        const plan = planFor(db, { type: query.type as InspectionType, materialId: Number(query.materialId) })
        const lotQty = Number(query.lotQty) || 0
        // Without a plan the whole lot is inspected and no defect is accepted. A missing or
        // unreadable lot quantity counts as 0.
        return plan ? { plan, ...sampleFor(plan, lotQty) } : { plan: null, sampleQty: lotQty, acceptQty: 0 }
      },
      { perm: ['mes:qc:add', 'mes:qc:edit', 'qms:plan:list'] },
    )
    resource('/qms/plan', plans, {
      perms: 'qms:plan',
      only: ['list', 'get', 'remove'],
      search: ['name', 'materialCode', 'materialName'],
      filters: { type: ({ inspType }, type) => inspType === type },
      // Lists show the number of items in place of the items themselves; the detail below adds
      // them back.
      show: ({ items, ...plan }: InspectionPlanDetail) => ({
        ...plan,
        ...(plan.materialId ? namesOfMaterial(db, plan.materialId) : {}),
        itemCount: items.length,
      }),
      detail: ({ items }) => ({ items }),
    })
    post<number, InspectionPlanPayload>('/qms/plan', ({ body }) => db(plans).insert(soundPlan(db, body)).id, {
      perm: 'qms:plan:add',
    })
    // The stored items are read before the update so that unchanged ones can hand on their ids.
    put<void, InspectionPlanPayload>(
      '/qms/plan/:id',
      ({ id, body }) => void db(plans).update(id, soundPlan(db, body, db(plans).get(id).items)),
      { perm: 'qms:plan:edit' },
    )
  },
})
