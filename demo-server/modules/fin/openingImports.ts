/*
 * Imports opening stock and opening bills from sheet rows. Each route first checks that the
 * opening may still change, then hands importAll a reader and a booker. The reader turns the cells
 * of one row into an input and throws a Refusal when it cannot; the booker runs once, with all the
 * inputs, after every row has been read. Errors of all rows are therefore reported together, and a
 * sheet with one bad row books nothing.
 */
import type { ArApKind } from '../../../src/enums.ts'
import type { ImportError, ImportResult, ImportRow } from '../../../src/utils/importRows.ts'
import { Refusal } from '../../answers.ts'
import { raiseBill, type BillInput } from '../../books/bills.ts'
import { moveStock, type StockLine } from '../../books/stock.ts'
import { addDays, firstDayOf, isDate } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { customers, suppliers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { locations, warehouses } from '../wms/places.ts'
import { checkInventoryOpen, checkNothingClosed } from './opening.ts'

type Sheet = { rows: ImportRow[] }
type Cells = ImportRow['data']

export default defineModule({
  name: 'fin',
  routes({ db, post }) {
    const editing = { perm: 'fin:opening:edit' }

    post<ImportResult, Sheet>(
      '/fin/opening/stock-in/import',
      (call) => {
        const startPeriod = Number(call.query.startPeriod)
        checkInventoryOpen(db, startPeriod)
        // Stock is dated the day before the start period, so that the opening inventory counts it
        // as held before that period.
        const bizDate = addDays(firstDayOf(startPeriod), -1)
        return importAll(call, stockLineOf, (lines) => {
          // Each warehouse gets a document of its own: five lines spread over two warehouses make
          // two numbers and two stock moves.
          for (const warehouseId of new Set(lines.map((line) => line.warehouseId))) {
            const here = lines.filter((line) => line.warehouseId === warehouseId)
            const docNo = nextNo(db, 'wms_in', bizDate)
            moveStock(call, { bizType: 'IN', docBizType: 'OPENING', docNo, bizDate }, here)
          }
        })
      },
      editing,
    )

    for (const kind of ['AR', 'AP'] as const) {
      post<ImportResult, Sheet>(
        `/fin/opening/bills/${kind}/import`,
        (call) => {
          checkNothingClosed(db)
          // The reader here ignores the database it is passed and uses the one from routes, while
          // the kind comes from the loop.
          return importAll(
            call,
            (_, cells) => billOf(db, kind, cells),
            (inputs) => inputs.forEach((input) => raiseBill(call, input)),
          )
        },
        editing,
      )
    }
  },
})

/** Books nothing unless every row can be read. */
function importAll<Item>(
  { db, body, say }: Call<Sheet>,
  read: (db: Database, cells: Cells) => Item,
  book: (items: Item[]) => void,
): ImportResult {
  const items: Item[] = []
  const errors: ImportError[] = []
  for (const { rowNum, data } of body.rows) {
    try {
      items.push(read(db, data))
    } catch (error) {
      // Only a Refusal describes a bad row. Anything else is a failure of the program and must not
      // be shown as an error in the sheet.
      if (!(error instanceof Refusal)) throw error
      errors.push({ rowNum, message: say(...error.text) })
    }
  }
  if (errors.length) return { imported: 0, errors }
  book(items)
  return { imported: items.length, errors }
}

/**
 * Looks through all codes before any name, so a row whose code matches wins over an earlier one
 * that merely has that name. The match is exact.
 */
function named<Row extends { code: string; name?: string | null }>(
  rows: readonly Row[],
  text: unknown,
  zh: string,
  en: string,
): Row {
  const found = rows.find(({ code }) => code === text) ?? rows.find(({ name }) => name === text)
  if (!found) throw new Refusal(`${zh}「${text}」不存在`, `There is no ${en} "${text}"`)
  return found
}

/**
 * Missing cells become null, while a 0 is kept as "0".
 */
const textOf = (cell: unknown) => (cell == null ? null : String(cell))

function stockLineOf(db: Database, cells: Cells): StockLine {
  const warehouseId = named(db(warehouses).rows, cells.warehouse, '仓库', 'warehouse').id
  // Locations are narrowed to the chosen warehouse, so a code that also exists in another one
  // cannot be picked.
  const here = db(locations).rows.filter((location) => location.warehouseId === warehouseId)
  const material = named(db(materials).rows, cells.materialCode, '物料', 'material')
  // An empty cost falls back to the material's reference cost and then to 0. A cost of 0 in the
  // sheet is kept, since only null and undefined fall through.
  const [qty, cost] = [Number(cells.qty), Number(cells.costPrice ?? material.refCost ?? 0)]
  // Serial numbers may be split by spaces, commas or semicolons, in either width: "A1, A2;A3"
  // gives three. Empty pieces are dropped.
  const serials =
    textOf(cells.serialNos)
      ?.split(/[\s,，;；]+/)
      .filter(Boolean) ?? []
  // Written as a negation so that text which is not a number is refused too.
  if (!(qty > 0)) throw new Refusal('数量必须大于 0', 'The quantity must be above 0')
  if (!(cost >= 0)) throw new Refusal('成本单价不能小于 0', 'The unit cost cannot be negative')
  if (material.batchEnabled && !cells.batchNo) throw new Refusal('请填写批次号', 'Enter the batch number')
  // Distinct numbers are counted, so A1, A1, A2 with a quantity of 3 gives 2 and is refused. A
  // fractional quantity can never match.
  if (material.serialEnabled && new Set(serials).size !== qty) {
    throw new Refusal('序列号个数与数量不一致', 'The serial numbers do not match the quantity')
  }
  return {
    warehouseId,
    locationId: cells.location ? named(here, cells.location, '库位', 'location').id : null,
    materialId: material.id,
    qty,
    cost,
    serials,
    batchNo: textOf(cells.batchNo),
    productionDate: textOf(cells.productionDate),
    expiryDate: textOf(cells.expiryDate),
  }
}

function billOf(
  db: Database,
  kind: ArApKind,
  { partner, billDate, dueDate, amount, remark }: Cells,
): BillInput {
  const { id: partnerId } =
    kind === 'AR'
      ? named(db(customers).rows, partner, '客户', 'customer')
      : named(db(suppliers).rows, partner, '供应商', 'supplier')
  if (!isDate(billDate)) throw new Refusal('单据日期无效', 'The date is not valid')
  // Refuses zero as well as text that is not a number. Negative amounts pass and are booked as
  // they stand.
  if (!Number(amount)) throw new Refusal('金额不能为 0', 'The amount must not be 0')
  return {
    kind,
    partnerId,
    sourceType: 'MANUAL',
    billDate,
    dueDate: textOf(dueDate),
    amount: Number(amount),
    remark: textOf(remark),
  }
}
