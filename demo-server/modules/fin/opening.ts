/*
 * Keeps the figures the books start from: a debit and credit for each leaf account, and a quantity
 * and amount for each material. Saving accounts replaces the whole table, while the inventory is
 * one saved record that is laid over quantities worked out from stock movements. Two separate
 * locks apply: any closed period freezes the account balances, and any cost voucher freezes the
 * inventory. The summary and the inventory view set these figures beside bills, stock and ledger
 * so that differences show, but they do not enforce a match.
 */
import type {
  OpeningAccountRow,
  OpeningBalance,
  OpeningBills,
  OpeningStock,
  OpeningStockItem,
  OpeningSummary,
} from '../../../src/api/fin/opening.ts'
import type { ArApKind } from '../../../src/enums.ts'
import { Refusal } from '../../answers.ts'
import { accountFor, accounts, isLeaf } from '../../books/accounts.ts'
import { bills } from '../../books/bills.ts'
import { closedPeriods } from '../../books/periods.ts'
import { movementsOf } from '../../books/stock.ts'
import { changesValue, movements } from '../../books/stockTables.ts'
import { balanceOf, openingBalances, vouchers } from '../../books/vouchers.ts'
import { addDays, firstDayOf, isDate, periodOf } from '../../clock.ts'
import { booksBegin } from '../../history.ts'
import { defineModule } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { byCode, defineState, type Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { stockDocs } from '../wms/docBook.ts'
import { warehouses } from '../wms/places.ts'
import { setupMenu } from './setupMenu.ts'

/**
 * The items describe stock as it stood before the first day of startPeriod.
 */
interface Inventory {
  startPeriod: number
  items: OpeningStockItem[]
}

/**
 * "saved" is absent until an inventory has been stored, which is how the summary tells an unsaved
 * one from an empty one.
 */
const inventory = defineState<{ saved?: Inventory }>(() => ({}))

export default defineModule({
  name: 'fin',
  menus: setupMenu({
    id: 7005,
    name: ['期初余额', 'Opening Balances'],
    path: 'opening',
    component: 'fin/opening/index',
    icon: 'FlagOutlined',
    perms: 'fin:opening:list',
    buttons: { 'fin:opening:edit': ['维护期初', 'Edit opening balances'] },
  }),

  history({ db, on }) {
    on(-420, 'open', 'accountant', () => {
      const startPeriod = db(booksBegin).period
      // The simulated history opens with exactly what the movements give, so book and saved
      // quantities start out equal.
      db(inventory).saved = { startPeriod, items: [...bookStock(db, startPeriod).values()] }
    })
  },

  routes({ db, get, put }) {
    const [reading, editing] = [{ perm: 'fin:opening:list' }, { perm: 'fin:opening:edit' }]

    get<OpeningSummary>('/fin/opening/summary', () => summaryOf(db), reading)
    get<OpeningAccountRow[]>('/fin/opening/accounts', () => accountRows(db), reading)
    put<void, { items: OpeningBalance[] }>(
      '/fin/opening/accounts',
      ({ body }) => saveBalances(db, body.items),
      editing,
    )
    get<OpeningStock>(
      '/fin/opening/stock',
      ({ query }) => showInventory(db, Number(query.startPeriod)),
      reading,
    )
    put<void, Inventory>('/fin/opening/stock', ({ body }) => saveInventory(db, body), editing)
  },
})

/**
 * One closed period is enough, whichever it is, because later balances build on the opening.
 */
export function checkNothingClosed(db: Database): void {
  if (db(closedPeriods).rows.length) {
    throw new Refusal(
      '已有结账的期间，不能修改期初',
      'A period has been closed, so the opening can no longer change',
    )
  }
}

export function checkInventoryOpen(db: Database, startPeriod: number): void {
  if (isCosted(db))
    throw new Refusal('已核算成本，不能修改期初存货', 'Costing has run on the opening inventory')
  // Going through the first day of the period lets isDate reject a missing or impossible period
  // number.
  if (!isDate(firstDayOf(startPeriod))) throw new Refusal('请选择启用期间', 'Select the start period')
}

const isCosted = (db: Database) => db(vouchers).rows.some(({ sourceType }) => sourceType === 'COST')

/** Debit less credit, before any voucher. */
const openingOf = (db: Database, code: string) => balanceOf(db, code, 0)

function accountRows(db: Database): OpeningAccountRow[] {
  return db(accounts)
    .rows.filter(({ id }) => isLeaf(db, id))
    .toSorted(byCode)
    .map(({ id, code, name, category, direction }) => {
      // Leaf accounts without a stored balance are listed with zeros, so the user sees every
      // account that can take one.
      const { debit = 0, credit = 0 } = db(openingBalances).find(id) ?? {}
      return { accountId: id, code, name, category, direction, debit, credit }
    })
}

/**
 * Replaces all balances at once. An account left out of the list loses its opening, so callers
 * must send the full set.
 */
function saveBalances(db: Database, items: OpeningBalance[]): void {
  checkNothingClosed(db)
  const table = db(openingBalances)
  table.remove(table.rows.map(({ id }) => id))
  for (const item of items) {
    const { id, code } = db(accounts).get(item.accountId)
    const [debit, credit] = [round2(item.debit ?? 0), round2(item.credit ?? 0)]
    // The table was emptied above, so finding the id here means that the same account came twice
    // in this list. The negated comparison also refuses values that are not numbers.
    if (!isLeaf(db, id) || table.find(id) || !(debit >= 0 && credit >= 0)) {
      throw new Refusal(`科目 ${code} 的期初无效`, `The opening balance of account ${code} is not valid`)
    }
    table.insert({ id, debit, credit })
  }
  // Any remainder is refused: 500 in debit on one account needs 500 in credit on others to bring
  // the sum to 0.
  if (sumOf(table.rows, ({ debit, credit }) => debit - credit)) {
    throw new Refusal('借方合计与贷方合计不相等', 'Total debit does not equal total credit')
  }
}

/** By material: what the movements before the period leave on hand. */
function bookStock(db: Database, period: number): Map<number, OpeningStockItem> {
  const held = new Map<number, OpeningStockItem>()
  for (const movement of db(movements).rows) {
    // Movements in the start period itself are already outside the opening, hence "greater or
    // equal". Those that do not change the stock value are skipped too.
    if (periodOf(movement.bizDate) >= period || !changesValue(db, movement)) continue
    const { materialId } = movement
    const { qty = 0, amount = 0 } = held.get(materialId) ?? {}
    // Rounding at each step keeps floating point errors from piling up: 0.1 and 0.2 are held as
    // 0.3.
    held.set(materialId, {
      materialId,
      qty: round4(qty + movement.qty),
      amount: round2(amount + movement.costAmount),
    })
  }
  return held
}

function showInventory(db: Database, asked: number): OpeningStock {
  const { saved } = db(inventory)
  // A missing query value arrives as NaN, which is falsy, so the saved period takes over.
  const startPeriod = asked || saved?.startPeriod
  const book = bookStock(db, startPeriod ?? 0)
  // A copy, because the saved items overwrite entries here while bookQty below still needs the
  // untouched figures.
  const items = new Map(book)
  // Saved items count only for the period they were saved for; any other period shows the book
  // figures. Materials without a saved item keep theirs.
  if (saved && saved.startPeriod === startPeriod)
    for (const item of saved.items) items.set(item.materialId, item)

  const rows = [...items.values()].map((item) => {
    const { code, name, spec, unit } = db(materials).get(item.materialId)
    return {
      ...item,
      materialCode: code,
      materialName: name,
      spec,
      unit,
      bookQty: book.get(item.materialId)?.qty ?? null,
    }
  })
  const accountOf = ({ materialId }: OpeningStockItem) =>
    accountFor(db, 'INVENTORY', db(materials).get(materialId).category)
  // Groups stock by the inventory account of each material's category. Two materials worth 300 and
  // 200 on one account give a stockAmount of 500, to be compared with that account's opening
  // balance.
  const checks = [...new Set(rows.map(accountOf))].toSorted(byCode).map(({ id, code, name }) => ({
    accountCode: code,
    accountName: name,
    stockAmount: sumOf(rows, (row) => (accountOf(row).id === id ? row.amount : 0)),
    ledgerAmount: openingOf(db, code),
  }))
  return { startPeriod, locked: isCosted(db), checks, rows }
}

/**
 * The whole list is checked before anything is stored, so a refused one leaves the earlier
 * inventory in place.
 */
function saveInventory(db: Database, { startPeriod, items }: Inventory): void {
  checkInventoryOpen(db, startPeriod)
  const seen = new Set<number>()
  for (const { materialId, qty, amount } of items) {
    const { code } = db(materials).get(materialId)
    if (seen.has(materialId)) throw new Refusal(`物料 ${code} 重复`, `Material ${code} is listed twice`)
    // An amount without a quantity is refused, since no unit cost could come from it. A quantity
    // of 5 with an amount of 0 is accepted.
    if (!(qty >= 0 && amount >= 0) || (!qty && amount)) {
      throw new Refusal(
        `物料 ${code} 的数量或金额无效`,
        `The quantity or amount of material ${code} is not valid`,
      )
    }
    seen.add(materialId)
  }
  db(inventory).saved = { startPeriod, items }
}

function summaryOf(db: Database): OpeningSummary {
  const { rows } = db(openingBalances)
  const { saved } = db(inventory)
  return {
    accounts: {
      count: rows.length,
      debit: sumOf(rows, ({ debit }) => debit),
      credit: sumOf(rows, ({ credit }) => credit),
    },
    stockDocs: db(stockDocs)
      .rows.filter(({ kind, bizType }) => kind === 'in' && bizType === 'OPENING')
      .map(({ id, docNo, warehouseId, items }) => ({
        id,
        docNo,
        warehouseName: db(warehouses).find(warehouseId)?.name ?? '',
        totalQty: sumOf(items, ({ qty }) => qty),
        reversed: !movementsOf(db, docNo).length,
      })),
    stock: {
      saved: Boolean(saved),
      openingPeriod: saved && periodOf(addDays(firstDayOf(saved.startPeriod), -1)),
    },
    bills: { AR: openingBills(db, 'AR'), AP: openingBills(db, 'AP') },
  }
}

/**
 * The opening ledger is debit less credit, so payables come out negative. Turning the sign makes a
 * balance of -800 read 800, comparable with the bill total.
 */
function openingBills(db: Database, kind: ArApKind): OpeningBills {
  const own = db(bills).rows.filter((bill) => bill.kind === kind && bill.sourceType === 'MANUAL')
  const { code } = accountFor(db, kind)
  const balance = openingOf(db, code)
  return {
    count: own.length,
    amount: sumOf(own, ({ amount }) => amount),
    accountCode: code,
    ledger: kind === 'AR' ? balance : -balance,
  }
}
