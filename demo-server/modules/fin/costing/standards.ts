/*
 * Serves standard cost versions: their heads, their items with unit costs, and the recipe
 * breakdown of made items. A version starts as a draft, is filled by a rollup or by prices set one
 * at a time, and is then released. Edits, rollups, price changes and removal pass through
 * expectDraft, so a released version has to be unreleased before it changes again. Counts and unit
 * costs are worked out from the stored items on each read, never kept beside them.
 */
import type {
  StdCostBreakdown,
  StdCostItem,
  StdCostVersion,
  StdCostVersionPayload,
} from '../../../../src/api/fin/stdCost.ts'
import { NotFound, Refusal } from '../../../answers.ts'
import { period } from '../../../clock.ts'
import { booksBegin } from '../../../history.ts'
import { defineModule, type Call } from '../../../module.ts'
import { toPage } from '../../../resource.ts'
import { materials, matches } from '../../wms/catalogue.ts'
import { materialNames } from '../names.ts'
import { costingMenu } from './menu.ts'
import {
  draftVersion,
  release,
  rollUp,
  setPrice,
  soundHead,
  standardHours,
  standardOf,
  stdCostVersions,
  unitStandard,
  type StoredVersion,
} from './standardBook.ts'

const perms = { read: 'fin:stdCost:list', write: 'fin:stdCost:edit' }

export default defineModule({
  name: 'fin',
  menus: costingMenu({
    id: 7222,
    name: ['标准成本', 'Standard Costs'],
    path: 'std-cost',
    icon: 'AimOutlined',
    perms: perms.read,
    buttons: { [perms.write]: ['维护标准成本', 'Keep standard costs'] },
  }),

  history({ db, on }) {
    // Periods are numbers of the form YYYYMM, so 202506 divided by 100 and floored gives 2025, and
    // next year is 2026.
    const nextYear = Math.floor(period() / 100) + 1
    on(db(booksBegin).date, 'book', 'yuhong', (by) => {
      const head = { name: '现行标准成本', effectivePeriod: period(), remark: '按启用时的存货成本制定' }
      const version = draftVersion(by, { ...head, copyFromId: null })
      rollUp(db, version)
      release(db, version)
    })
    on(-5, 'book', 'accountant', (by) => {
      // January of next year, such as 202601. This version is rolled up but not released, so it
      // stays a draft that can be edited.
      const head = { name: `${nextYear} 年标准成本`, effectivePeriod: nextYear * 100 + 1, remark: null }
      rollUp(db, draftVersion(by, { ...head, copyFromId: null }))
    })
  },

  routes({ db, get, post, put, del, resource }) {
    const [reading, editing] = [{ perm: perms.read }, { perm: perms.write }]
    // Looks the version up and refuses unless it is a draft. The routes that change a head or a
    // price go through here.
    const draft = (id: number) => expectDraft(db(stdCostVersions).get(id))
    resource('/fin/std-cost', stdCostVersions, {
      only: ['list', 'get', 'remove'],
      perms,
      show,
      removing: expectDraft,
      actions: {
        // Answers how many items still have a unit standard of zero after the rollup, so the
        // caller learns what remains without a cost.
        rollup(version) {
          rollUp(db, expectDraft(version))
          return show(version).zeroCount
        },
        release: (version) => release(db, expectDraft(version)),
        // Makes expectDraft accept the version again. The release time goes with the status, so a
        // draft carries none.
        unrelease: (version) => void Object.assign(version, { status: 'DRAFT', releaseTime: null }),
      },
    })
    post<number, StdCostVersionPayload>('/fin/std-cost', (call) => draftVersion(call, call.body).id, editing)
    // The draft check and soundHead both run before Object.assign copies anything, so a refused
    // head leaves the version as it was.
    put<void, StdCostVersionPayload>(
      '/fin/std-cost/:id',
      ({ id, body }) => void Object.assign(draft(id), soundHead(body)),
      editing,
    )
    get('/fin/std-cost/:id/items', (call) => toPage(itemsOf(call), call.query), reading)
    get<StdCostBreakdown>(
      '/fin/std-cost/:id/items/:materialId/breakdown',
      ({ id, params }) => {
        const standard = standardOf(db(stdCostVersions).get(id), Number(params.materialId))
        // An item without a recipe has nothing to break down and answers like a material that the
        // version does not hold.
        if (!standard?.recipe) throw new NotFound()
        const { recipe, ...row } = standard
        return { row, items: recipe.items, ops: recipe.ops }
      },
      reading,
    )
    put<void, { materialId: number; price: number }>(
      '/fin/std-cost/:id/items',
      ({ id, body: { materialId, price } }) => {
        // Number.isFinite also turns away NaN, infinity and numbers sent as text. Zero is a valid
        // price, though show then counts the item in zeroCount.
        if (!(Number.isFinite(price) && price >= 0)) throw new Refusal('标准价无效', 'The price is not valid')
        setPrice(db, draft(id), db(materials).get(materialId).id, price)
      },
      editing,
    )
    // Hands setPrice a null in place of a price; the item itself is not removed here.
    del(
      '/fin/std-cost/:id/items/:materialId',
      ({ id, params }) => setPrice(db, draft(id), Number(params.materialId), null),
      editing,
    )
  },
})

/**
 * Returns its argument so that the check can stand inside a call. Any status other than DRAFT is
 * refused.
 */
function expectDraft(version: StoredVersion): StoredVersion {
  if (version.status !== 'DRAFT') throw new Refusal('已发布的版本不能修改', 'A released version is read-only')
  return version
}

const show = ({ items, ...version }: StoredVersion): StdCostVersion => ({
  ...version,
  itemCount: items.length,
  makeCount: items.filter(({ recipe }) => recipe).length,
  zeroCount: items.filter((item) => !unitStandard(item)).length,
})

/**
 * The make filter follows the mapping because make is derived there from the recipe. The query
 * holds text, so '0' is truthy and selects the items without a recipe, while a missing value keeps
 * both kinds. Made items come first, then the order is by material code.
 */
const itemsOf = ({ db, id, query }: Call): StdCostItem[] =>
  db(stdCostVersions)
    .get(id)
    .items.filter(({ materialId }) => {
      // An item whose material is no longer in the catalogue drops out of the list, although
      // itemCount in show still includes it.
      const material = db(materials).find(materialId)
      return material && matches(material, query.keyword)
    })
    .map((standard) => {
      const { recipe, ...parts } = standard
      return {
        ...parts,
        ...materialNames(db, parts.materialId),
        id: parts.materialId,
        make: recipe ? 1 : 0,
        bomVersion: recipe?.bomVersion,
        stdHours: standardHours(standard),
        unitCost: unitStandard(standard),
      }
    })
    .filter(({ make }) => !query.make || make === Number(query.make))
    .toSorted((a, b) => b.make - a.make || a.materialCode.localeCompare(b.materialCode))
