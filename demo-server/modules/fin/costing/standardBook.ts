// Versions of standard costs: bought parts have a price, made ones are rolled up through their default bill.
import type {
  StdCostBreakdown,
  StdCostParts,
  StdCostVersion,
  StdCostVersionPayload,
} from '../../../../src/api/fin/stdCost.ts'
import { madeBy, type Actor } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { unitCostOf } from '../../../books/stockTables.ts'
import { firstDayOf, isDate, now } from '../../../clock.ts'
import { round4, sumOf } from '../../../money.ts'
import { defineTable, type Database } from '../../../state.ts'
import { boms, defaultBomOf, usageOf } from '../../mes/bomBook.ts'
import { workCenters } from '../../mes/plant.ts'
import { materialNames } from '../names.ts'

export interface Standard extends StdCostParts {
  materialId: number
  /** Only a made part has these. */
  recipe?: Omit<StdCostBreakdown, 'row'> & { bomVersion: string }
}

/**
 * The three counts are left out as they can be derived from the items.
 */
export interface StoredVersion extends Omit<StdCostVersion, 'itemCount' | 'makeCount' | 'zeroCount'> {
  /**
   * The array is frozen and replaced as a whole, never changed in place.
   */
  items: readonly Standard[]
}

export const stdCostVersions = defineTable<StoredVersion>()

export const unitStandard = ({ materialCost, laborCost, overheadCost }: Standard) =>
  round4(materialCost + laborCost + overheadCost)

/**
 * Covers the operations of the part's own bill, not those of the made parts it uses; a bought part
 * gives 0.
 */
export const standardHours = ({ recipe }: Standard) => sumOf(recipe?.ops ?? [], ({ stdHours }) => stdHours)

export const standardOf = ({ items }: StoredVersion, id: number) =>
  items.find((item) => item.materialId === id)

/**
 * A version stays in force until a later one takes over: with releases for January and April,
 * March uses January's. Drafts are ignored.
 */
export const versionFor = (db: Database, period: number): StoredVersion | undefined =>
  db(stdCostVersions)
    .rows.filter(({ status, effectivePeriod }) => status === 'RELEASED' && effectivePeriod <= period)
    .toSorted((a, b) => b.effectivePeriod - a.effectivePeriod)[0]

/**
 * The whole price counts as material, so it passes unsplit into the products that use the part.
 */
const bought = (materialId: number, price: number): Standard => ({
  materialId,
  materialCost: round4(price),
  laborCost: 0,
  overheadCost: 0,
})

/**
 * Returns just these three fields, so that copyFromId and anything else in the request is not
 * stored with the version.
 */
export function soundHead({ name, effectivePeriod, remark }: StdCostVersionPayload) {
  if (!name?.trim() || !isDate(firstDayOf(effectivePeriod))) {
    throw new Refusal('请填写版本名称和生效期间', 'Enter the name and the effective period')
  }
  return { name, effectivePeriod, remark }
}

/** Bought parts begin at the prices of the copied version, else at their present cost. */
export function draftVersion(by: Actor, input: StdCostVersionPayload): StoredVersion {
  const { db } = by
  const copied = input.copyFromId ? db(stdCostVersions).get(input.copyFromId).items : []
  const partIds = db(boms).rows.flatMap(({ items }) => items.map(({ materialId }) => materialId))
  // Parts with a default bill are left out here because their cost comes from the roll-up.
  const parts = new Map(
    [...new Set(partIds)]
      .filter((id) => !defaultBomOf(db, id))
      .map((id) => [id, bought(id, unitCostOf(db, id))]),
  )
  // Comes second so that copied prices win over present costs. Made items are skipped, as they
  // would carry the old roll-up along. The copied objects are shared between versions, which works
  // because a price change builds a new object.
  for (const item of copied) if (!item.recipe) parts.set(item.materialId, item)
  return db(stdCostVersions).insert({
    ...soundHead(input),
    status: 'DRAFT',
    rollupTime: null,
    releaseTime: null,
    items: Object.freeze([...parts.values()]),
    ...madeBy(by),
  })
}

/** Null takes the part out. */
export function setPrice(
  db: Database,
  version: StoredVersion,
  materialId: number,
  price: number | null,
): void {
  if (defaultBomOf(db, materialId)) {
    throw new Refusal('自制件的标准成本由卷算得出', 'The standard cost of a made part is rolled up')
  }
  const others = version.items.filter((item) => item.materialId !== materialId)
  version.items = Object.freeze(price === null ? others : [...others, bought(materialId, price)])
  // Clearing the time makes release refuse until the costs have been rolled up with the new price.
  version.rollupTime = null
}

export function rollUp(db: Database, version: StoredVersion): void {
  // Earlier roll-up results are dropped and worked out afresh; prices entered by hand are all that
  // carries over.
  const prices = new Map(version.items.filter(({ recipe }) => !recipe).map((item) => [item.materialId, item]))
  const done = new Map<number, Standard>()
  function standard(id: number): Standard {
    // A default bill goes before a stored price, and a part with neither counts as 0. Each result
    // is kept, so a part used in many products is worked out once. It is stored only after its own
    // parts are done, so the bills must not lead back to themselves.
    if (!done.has(id)) done.set(id, made(db, id, standard) ?? prices.get(id) ?? bought(id, 0))
    return done.get(id)!
  }
  for (const id of prices.keys()) standard(id)
  // A material may have several bills; the default one is used, and repeated visits find the
  // result in done.
  for (const { materialId } of db(boms).rows) if (defaultBomOf(db, materialId)) standard(materialId)
  Object.assign(version, { items: Object.freeze([...done.values()]), rollupTime: now() })
}

export function release(db: Database, version: StoredVersion): void {
  if (!version.rollupTime) throw new Refusal('请先进行成本卷算', 'Roll the costs up first')
  // versionFor returns the latest version up to this period, so equal periods mean one has already
  // been released for exactly this period. This keeps its choice unambiguous.
  if (versionFor(db, version.effectivePeriod)?.effectivePeriod === version.effectivePeriod) {
    throw new Refusal('该生效期间已有发布的版本', 'A version has been released for this period')
  }
  Object.assign(version, { status: 'RELEASED', releaseTime: now() })
}

/**
 * Calls back into the roll-up for each component, which takes the calculation down through all
 * levels of the bill. Undefined tells the caller to fall back on a price.
 */
function made(db: Database, id: number, standard: (id: number) => Standard): Standard | undefined {
  const bom = defaultBomOf(db, id)
  if (!bom) return undefined
  const items = bom.items.map((item) => {
    const part = standard(item.materialId)
    // A component enters at its full standard, so a made part's labor and overhead become material
    // cost one level up. With 10 material, 2 labor and 1 overhead it costs 13, and using 2 of it
    // adds 26.
    const [unitQty, unitCost] = [usageOf(item), unitStandard(part)]
    return {
      materialId: item.materialId,
      ...materialNames(db, item.materialId),
      make: part.recipe ? 1 : 0,
      qty: item.qty,
      lossRate: item.lossRate ?? 0,
      unitQty,
      unitCost,
      amount: round4(unitQty * unitCost),
    }
  })
  const ops = bom.ops.map(({ seq, name, workCenterId, stdHours }) => {
    // An operation whose work center is not found keeps its hours but costs 0.
    const { name: workCenterName, laborRate = 0, overheadRate = 0 } = db(workCenters).find(workCenterId) ?? {}
    // Rounded per operation, so the totals equal the sum of the amounts shown: 0.5 hours at a rate
    // of 40 give 20.
    const [labor, overhead] = [round4(stdHours * laborRate), round4(stdHours * overheadRate)]
    return { seq, name, workCenterName, stdHours, laborRate, labor, overheadRate, overhead }
  })
  return {
    materialId: id,
    materialCost: sumOf(items, ({ amount }) => amount),
    laborCost: sumOf(ops, ({ labor }) => labor),
    overheadCost: sumOf(ops, ({ overhead }) => overhead),
    recipe: { bomVersion: bom.version, items, ops },
  }
}
