/*
 * Serves the bills of materials: listing, reading, saving, enabling, choosing the default and
 * removing versions. Rows are stored with ids, and names, counts and the engineering change are
 * added each time one is shown. Saving runs its checks before it writes, so a refused bill leaves
 * the table as it was. A version that belongs to an engineering change is locked against editing,
 * enabling and becoming the default, except that the new version of a draft change may still be
 * edited.
 */
import type { Bom, BomOption, BomPayload, BomRow } from '../../../src/api/mes/bom.ts'
import { Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { materialNames } from '../wms/stockNames.ts'
import { boms, checkVersion, defaultBomOf, makeDefault, type StoredBom } from './bomBook.ts'
import { changeMaking, changeReplacing, ecns } from './ecns.ts'
import { engineeringGroup } from './menuGroups.ts'
import { workCenters } from './plant.ts'
import { workOrders } from './workOrderBook.ts'

/**
 * ecnNo names the change that makes this version or else the one that replaces it, but ecnStatus
 * is filled just for the first kind.
 */
function showRow(db: Database, bom: StoredBom): BomRow {
  const { items, ops, ...head } = bom
  const change = changeMaking(db, bom)
  return {
    ...head,
    ...materialNames(db, bom.materialId),
    itemCount: items.length,
    opCount: ops.length,
    ecnNo: (change ?? changeReplacing(db, bom))?.ecnNo ?? null,
    // Without a status it can't be edited, as a draft's new version can.
    ecnStatus: change?.status ?? null,
  }
}

/**
 * childBomId leads on to the component's own default bill; it is null for a part that has none.
 */
const showBom = (db: Database, bom: StoredBom): Bom => ({
  ...showRow(db, bom),
  items: bom.items.map((item) => ({
    ...item,
    ...materialNames(db, item.materialId),
    childBomId: defaultBomOf(db, item.materialId)?.id ?? null,
  })),
  ops: bom.ops.map((op, index) => ({
    ...op,
    id: index + 1,
    workCenterName: db(workCenters).find(op.workCenterId)?.name ?? '',
  })),
})

/** Through any version, since each may become the default. */
const holds = (db: Database, assemblyId: number, partId: number): boolean =>
  assemblyId === partId ||
  db(boms).rows.some(
    (bom) => bom.materialId === assemblyId && bom.items.some((item) => holds(db, item.materialId, partId)),
  )

/**
 * The rows are compared by identity, so the same material in two lines is refused even if the
 * lines are equal.
 */
function checkContents(db: Database, { materialId, items, ops }: BomPayload): void {
  if (!items?.length) throw new Refusal('请至少添加一个子件', 'Add at least one component')
  for (const item of items) {
    const { code } = db(materials).get(item.materialId)
    // Written as a negation so that a missing quantity or NaN is refused as well.
    if (!(item.qty > 0)) throw new Refusal(`${code} 的用量必须大于 0`, `${code} needs a quantity above 0`)
    if (items.some((other) => other !== item && other.materialId === item.materialId)) {
      throw new Refusal(`子件 ${code} 重复`, `${code} is listed twice`)
    }
    // `holds` walks down the stored bills without a loop guard of its own, so it relies on them
    // being free of cycles. This refusal keeps them so: if A contains B, B can't take A as a
    // component.
    if (holds(db, item.materialId, materialId)) {
      throw new Refusal(`${code} 是该产品本身或包含该产品`, `${code} is the product itself or contains it`)
    }
  }
  for (const op of ops) {
    db(workCenters).get(op.workCenterId)
    // Numbers must be at least 1 and unique within the routing, since save sorts by them.
    if (!(op.seq >= 1) || ops.some((other) => other !== op && other.seq === op.seq)) {
      throw new Refusal('工序号不能为空或重复', 'Each operation needs a number of its own')
    }
  }
}

/**
 * Adds a version, or changes `old` if it is given. The answer is the row's id.
 */
function save(db: Database, body: BomPayload, old?: StoredBom): number {
  const { materialId, leadDays, remark, items } = body
  const change = old && changeMaking(db, old)
  // A draft change's new version passes as long as it stays with its product. In other cases
  // expectNoChange decides, and it lets a bill through that no change touches.
  if (old && (change?.status !== 'DRAFT' || materialId !== old.materialId)) expectNoChange(db, old)
  const version = checkVersion(db, db(materials).get(materialId).id, body.version, old)
  checkContents(db, body)
  const ops = body.ops
    .map((op) => ({ ...op, firstArticle: op.firstArticle ? 1 : 0 }))
    .toSorted((a, b) => a.seq - b.seq)
  // The default mark is written as 0 and set again below if asked for, so that makeDefault alone
  // hands it out. The status isn't taken from the body: a new version starts enabled, an old one
  // keeps its own.
  const values = { materialId, version, leadDays, remark, items, ops, isDefault: 0, updateTime: now() }
  const bom = old ? db(boms).update(old.id, values) : db(boms).insert({ ...values, status: 1 })
  // The new version of an engineering change doesn't become the default by being saved, whatever
  // the body asks for.
  if (body.isDefault === 1 && !change) makeDefault(db, bom)
  return bom.id
}

/**
 * Answers the same row, so that callers can check and go on in one expression.
 */
function expectNoChange(db: Database, bom: StoredBom): StoredBom {
  const no = (changeMaking(db, bom) ?? changeReplacing(db, bom))?.ecnNo
  if (no) throw new Refusal(`该版本正在工程变更 ${no} 中`, `This version is part of engineering change ${no}`)
  return bom
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      engineeringGroup({
        id: 6001,
        name: ['BOM 与工艺', 'BOMs & Routings'],
        path: 'bom',
        component: 'mes/bom/index',
        icon: 'ApartmentOutlined',
        perms: 'mes:bom:list',
        roles: ['planner'],
        buttons: {
          'mes:bom:add': ['新增 BOM', 'Add BOMs'],
          'mes:bom:edit': ['修改 BOM', 'Edit BOMs'],
          'mes:bom:remove': ['删除 BOM', 'Delete BOMs'],
        },
      }),
    ],
  },

  routes({ db, get, post, put, resource }) {
    const editing = { perm: 'mes:bom:edit' }
    resource('/mes/bom', boms, {
      only: ['list', 'remove'],
      perms: 'mes:bom',
      readers: ['mes:ecn:add', 'mes:ecn:edit'],
      search: ['materialCode', 'materialName'],
      // The material's code and name, which the search uses, aren't stored in the bill; showRow
      // adds them.
      show: (bom: StoredBom) => showRow(db, bom),
      // Work orders and engineering changes keep just the id of a bill, so removing one in use
      // would leave them pointing at nothing.
      removing({ id }) {
        const isUsed =
          db(workOrders).rows.some(({ bomId }) => bomId === id) ||
          db(ecns).rows.some(({ fromBomId, toBomId }) => fromBomId === id || toBomId === id)
        if (isUsed)
          throw new Refusal(
            '该版本已被工单或工程变更引用',
            'Work orders or engineering changes refer to this version',
          )
      },
    })
    // Work orders and assembly documents read these, too.
    get<Bom>('/mes/bom/:id', ({ id }) => showBom(db, db(boms).get(id)))
    // Offers the enabled versions alone, the default marked among them.
    get<BomOption[]>('/mes/bom/material/:id', (call) =>
      db(boms)
        .rows.filter(({ materialId, status }) => materialId === call.id && status === 1)
        .map(({ id, version, isDefault }) => ({ id, version, isDefault })),
    )
    post<number, BomPayload>('/mes/bom', ({ body }) => save(db, body), { perm: 'mes:bom:add' })
    put<number, BomPayload>('/mes/bom/:id', ({ id, body }) => save(db, body, db(boms).get(id)), editing)
    put<void, { status: number }>(
      '/mes/bom/:id/status',
      ({ id, body }) => {
        // Disabling leaves the default mark in place, but defaultBomOf asks for both, so planning
        // no longer finds the version until it is enabled again.
        expectNoChange(db, db(boms).get(id)).status = body.status ? 1 : 0
      },
      editing,
    )
    put(
      '/mes/bom/:id/default',
      ({ id }) => {
        const bom = expectNoChange(db, db(boms).get(id))
        // defaultBomOf skips disabled versions, so making one the default would leave the product
        // without a usable bill.
        if (bom.status !== 1) throw new Refusal('请先启用该版本', 'Enable this version first')
        makeDefault(db, bom)
      },
      editing,
    )
  },
})
