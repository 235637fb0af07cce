/*
 * Handles the issue of consumables to departments, from draft to stock movement and voucher. Input
 * is checked and priced before it is stored as a draft; confirming takes the goods out of stock
 * and books their cost as an expense. Undoing that voucher triggers a listener that returns the
 * goods and reopens the draft. Stock, voucher and status therefore have to change together, and an
 * issue can be edited or deleted only while it is a draft. The ledger adds up confirmed issues by
 * department and material.
 */
import type {
  ConsumableLedgerRow,
  ConsumableUse,
  ConsumableUseLine,
  ConsumableUseLinePayload,
  ConsumableUsePayload,
} from '../../../../src/api/fin/consumable.ts'
import type { ConsumableStatus } from '../../../../src/enums.ts'
import { madeBy, userName, type Actor } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { accountByCode } from '../../../books/accounts.ts'
import { plentiful } from '../../../books/opening.ts'
import { moveStock, pickStock, reverseStock, type StockLine } from '../../../books/stock.ts'
import { materialText, unitCostOf } from '../../../books/stockTables.ts'
import {
  attachVoucher,
  credit,
  debit,
  voucherUndone,
  type StoredVoucher,
  type Vouchered,
} from '../../../books/vouchers.ts'
import { day } from '../../../clock.ts'
import { defineModule, type Call } from '../../../module.ts'
import { round2, round4, sumOf } from '../../../money.ts'
import { codeRule, nextNo } from '../../../numbers.ts'
import { defineTable, type Database, type Row } from '../../../state.ts'
import { materials } from '../../wms/catalogue.ts'
import { checkHead, checkLine, expectDraft } from '../../wms/docBook.ts'
import { locations, warehouses } from '../../wms/places.ts'
import { accountName, checkExpenseAccount, deptName, materialNames } from '../names.ts'
import { assetMenu } from './menu.ts'

/**
 * The wmsDocNo is null while the issue is a draft; confirm sets it, and takeBack needs it to find
 * the movements to reverse. The refUnitCost is fixed when the draft is saved and serves the
 * reference amounts, while the voucher uses the cost that the stock movements report.
 */
interface StoredUse extends Row, Vouchered, ConsumableUsePayload {
  useNo: string
  status: ConsumableStatus
  wmsDocNo: string | null
  items: (ConsumableUseLinePayload & { refUnitCost: number })[]
}

export const consumableUses = defineTable<StoredUse>()

const adding = { perm: 'fin:consumable:add' }

export default defineModule({
  name: 'fin',
  menus: assetMenu({
    id: 7213,
    name: ['易耗品领用', 'Consumables'],
    path: 'consumable',
    icon: 'InboxOutlined',
    perms: 'fin:consumable:list',
    roles: ['accountant', 'gm', 'warehouse'],
    buttons: {
      'fin:consumable:add': ['填写领用单', 'Enter issues'],
      'fin:consumable:confirm': ['确认出库', 'Issue the stock'],
      'fin:consumable:remove': ['删除领用单', 'Delete issues'],
    },
  }),
  codeRules: { fin_consumable: codeRule(['易耗品领用单', 'Consumable issue'], 'CU') },

  listeners: [voucherUndone.listen(takeBack)],

  history({ db, on }) {
    // Both goods are drawn from the default warehouse of the first. With no location or batch
    // given, confirming picks the stock itself.
    const issue = (by: Actor, deptId: number, userId: number, code: string, remark: string) => {
      const goods = plentiful(db, 'LOW_VALUE').slice(0, 2)
      return add(by, {
        deptId,
        userId,
        remark,
        useDate: day(),
        warehouseId: goods[0]!.defaultWarehouseId!,
        expenseAccountId: accountByCode(db, code).id,
        items: goods.map(({ id }) => ({
          materialId: id,
          locationId: null,
          batchNo: null,
          qty: 6,
          remark: null,
        })),
      })
    }
    on(-45, 'make', 'warehouse', (by) => confirm(by, issue(by, 9, 13, '510104', '贴片车间更换防静电用品')))
    on(-12, 'make', 'warehouse', (by) => confirm(by, issue(by, 14, 23, '660207', '实验室使用')))
    on(0, 'open', 'warehouse', (by) => confirm(by, issue(by, 8, 12, '510104', '新员工上岗')))
    // Stays a draft, so that the page has an issue left to confirm.
    on(0, 'make', 'warehouse', (by) => issue(by, 11, 17, '660209', '来料检验岗位补充'))
  },

  routes({ db, get, post, put, resource }) {
    // Fetches an issue and refuses it unless it is still a draft; editing and confirming both go
    // through here.
    const draft = (id: number) => expectUnconfirmed(db(consumableUses).get(id))
    resource('/fin/consumable', consumableUses, {
      only: ['list', 'get', 'remove'],
      perms: 'fin:consumable',
      search: ['useNo', 'remark'],
      show: (use) => show(db, use),
      detail: (use) => ({ items: linesOf(db, use) }),
      removing: expectUnconfirmed,
    })
    post<number, ConsumableUsePayload>('/fin/consumable', (call) => add(call, call.body).id, adding)
    // Both arguments are worked out before anything is assigned, so refused contents leave the
    // draft as it was. Number and status are not among the contents and survive the edit.
    put<void, ConsumableUsePayload>(
      '/fin/consumable/:id',
      ({ id, body }) => void Object.assign(draft(id), soundContents(db, body)),
      adding,
    )
    post('/fin/consumable/:id/confirm', (call) => confirm(call, draft(call.id)), {
      perm: 'fin:consumable:confirm',
    })
    get<ConsumableLedgerRow[]>('/fin/consumable/ledger', ledger, { perm: 'fin:consumable:list' })
  },
})

/**
 * Borrows the draft check of the warehouse documents by presenting the issue in their shape, and
 * returns the issue so that the call can be chained.
 */
function expectUnconfirmed(use: StoredUse): StoredUse {
  expectDraft({ status: use.status, docNo: use.useNo })
  return use
}

/**
 * The lines are dropped and replaced by totals. Amounts are rounded per line before adding: two
 * lines of 6 at 1.2345 give 7.41 each and 14.82 together, not 14.81.
 */
const show = (db: Database, { items, ...use }: StoredUse): ConsumableUse => ({
  ...use,
  deptName: deptName(db, use.deptId) ?? '',
  userName: userName(db, use.userId) || null,
  warehouseName: db(warehouses).find(use.warehouseId)?.name ?? '',
  expenseAccountName: accountName(db, use.expenseAccountId),
  totalQty: sumOf(items, ({ qty }) => qty),
  refAmount: sumOf(items, ({ qty, refUnitCost }) => round2(qty * refUnitCost)),
})

/**
 * The id is the line's position, counted from 1; it is not stored and can change when the draft is
 * edited.
 */
const linesOf = (db: Database, { items }: StoredUse): ConsumableUseLine[] =>
  items.map((item, index) => ({
    ...item,
    ...materialNames(db, item.materialId),
    id: index + 1,
    locationName: db(locations).find(item.locationId)?.code ?? null,
  }))

function soundContents(db: Database, input: ConsumableUsePayload) {
  // Picks the fields by name, so that a request cannot set others such as status or useNo.
  const { deptId, userId, useDate, warehouseId, expenseAccountId, remark, items } = input
  checkHead(db, useDate, warehouseId)
  checkExpenseAccount(db, expenseAccountId)
  if (!deptName(db, deptId)) throw new Refusal('请选择领用部门', 'Choose the department')
  if (!items?.length) throw new Refusal('请至少添加一行明细', 'Add at least one line')
  for (const item of items) checkLine(db, item)
  // The cost is put after the spread and replaces one sent with the line. Saving a draft again
  // prices it anew.
  const priced = items.map((item) => ({ ...item, refUnitCost: round4(unitCostOf(db, item.materialId)) }))
  return { deptId, userId, useDate, warehouseId, expenseAccountId, remark, items: priced }
}

/**
 * The contents are checked before the number is drawn, so a refused form does not use one up.
 */
const add = (by: Actor, input: ConsumableUsePayload): StoredUse =>
  by.db(consumableUses).insert({
    ...soundContents(by.db, input),
    useNo: nextNo(by.db, 'fin_consumable'),
    status: 'DRAFT',
    wmsDocNo: null,
    ...madeBy(by),
  })

/** A line that names neither location nor batch takes the oldest stock. */
function slotsOf(db: Database, warehouseId: number, line: ConsumableUseLinePayload): StockLine[] {
  // A line that names a place or batch is passed on whole, without comparing quantities here.
  if (line.locationId || line.batchNo) return [{ ...line, warehouseId }]
  const picks = pickStock(db, { ...line, warehouseId })
  // Picks may fall short of the line: for 6 wanted, 4 and 2 will do, but 4 and 1 are refused.
  if (sumOf(picks, ({ qty }) => qty) >= line.qty) return picks
  const name = materialText(db, line.materialId)
  throw new Refusal(`${name} 库存不足`, `There is not enough of ${name}`)
}

/**
 * Expects a draft and does not check it itself; the route does so through draft.
 */
function confirm(by: Actor, use: StoredUse): void {
  const { db } = by
  const { useNo: sourceNo, useDate: bizDate, deptId } = use
  const docNo = nextNo(db, 'wms_out')
  // All lines share one document number, so that takeBack can reverse them together. Quantities
  // are negated because goods leave the stock, and the costs come back negative too.
  const moved = use.items.flatMap((line) =>
    moveStock(
      by,
      { bizType: 'OUT', docBizType: 'CONSUME', docNo, sourceNo, bizDate },
      slotsOf(db, use.warehouseId, line).map((slot) => ({ ...slot, qty: -slot.qty })),
    ),
  )
  Object.assign(use, { status: 'CONFIRMED', wmsDocNo: docNo })
  const cost = -sumOf(moved, ({ costAmount }) => costAmount)
  // Goods that cost nothing are still issued, but there is no amount to book. Such an issue has no
  // voucher through which takeBack could reopen it.
  if (!cost) return
  // One debit for the whole cost stands against a credit per movement: movements of -12 and -8
  // give a debit of 20 and credits of 12 and 8, so the voucher balances. The material's category
  // decides which inventory account is credited.
  attachVoucher(by, use, {
    sourceType: 'EXPENSE',
    sourceNo,
    voucherDate: bizDate,
    summary: `${deptName(db, deptId)}领用易耗品`,
    entries: [
      debit(use.expenseAccountId, cost, { deptId }),
      ...moved.map(({ materialId, costAmount }) =>
        credit(['INVENTORY', db(materials).get(materialId).category], -costAmount),
      ),
    ],
  })
}

/** Issued by mistake: the goods are back in stock, and the draft can be corrected. */
function takeBack(by: Actor, { id }: StoredVoucher): void {
  // The listener also hears of vouchers that belong to no issue, and those are passed over.
  const use = by.db(consumableUses).rows.find(({ voucherId }) => voucherId === id)
  if (!use) return
  // The stock has to be reversed first, since the next step clears the document number it goes by.
  reverseStock(by, use.wmsDocNo!)
  Object.assign(use, { status: 'DRAFT', wmsDocNo: null })
}

function ledger({ db, query }: Call): ConsumableLedgerRow[] {
  // Dates are compared as text: an empty begin date comes before all dates and 9999 after those of
  // this century. Both ends of the range are included.
  const { beginDate = '', endDate = '9999', deptId: wanted } = query
  const rows = new Map<string, ConsumableLedgerRow>()
  for (const { status, useDate, deptId, items } of db(consumableUses).rows) {
    if (status !== 'CONFIRMED' || useDate < beginDate || useDate > endDate) continue
    if (wanted && deptId !== Number(wanted)) continue
    for (const { materialId, qty, refUnitCost } of items) {
      // Department and material together form the key, so two issues of 6 of the same material to
      // one department become a single row of 12.
      const before = rows.get(`${deptId}-${materialId}`)
      rows.set(`${deptId}-${materialId}`, {
        deptId,
        deptName: deptName(db, deptId) ?? '',
        materialId,
        ...materialNames(db, materialId),
        qty: round4(qty + (before?.qty ?? 0)),
        refAmount: round2(qty * refUnitCost + (before?.refAmount ?? 0)),
      })
    }
  }
  // The sort is stable, so within a department the materials keep the order in which they first
  // appeared.
  return [...rows.values()].toSorted((a, b) => a.deptId - b.deptId)
}
