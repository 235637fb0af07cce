/*
 * Turns rows that carry external order numbers into sales orders, one for each number. The route
 * groups the rows, sets aside numbers that a sales order already has, and places the rest through
 * placeExternal inside a single atomically call. A refusal is noted with its row and the next
 * order is still tried, so one run reports on all of them. If any was refused, none is kept.
 */
import type { SalesImportResult } from '../../../src/api/scm/order.ts'
import type { ImportError, ImportRow } from '../../../src/utils/importRows.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { atomically } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { orders, placeOrder } from './orderBook.ts'
import { customers } from './partners.ts'

interface ExternalRow {
  rowNum: number
  data: {
    externalNo: string
    customerCode: string
    orderDate: string
    deliveryDate?: string | null
    materialCode: string
    qty: number
    price?: number | null
    remark?: string | null
    wholeDiscount?: number | null
  }
}

/** The order of one external number; `at` hears which row a refusal would be about. */
function placeExternal(call: Call<unknown>, rows: ExternalRow[], at: (rowNum: number) => void): void {
  const { db } = call
  const first = rows[0]!
  const { externalNo, customerCode, orderDate, deliveryDate } = first.data
  at(first.rowNum)
  const customer = db(customers).rows.find(({ code }) => code === customerCode)
  if (!customer) throw new Refusal(`客户 ${customerCode} 不存在`, `There is no customer ${customerCode}`)
  // The discount may stand on any row of the order, and blank or 0 counts as not given. With
  // blank, 50 and 80 on three rows, 50 is taken and the row with 80 is refused.
  const wholeDiscount = rows.find(({ data }) => data.wholeDiscount)?.data.wholeDiscount
  const items = rows.map(({ rowNum, data }) => {
    // Has to precede the checks, so that a refusal names this row.
    at(rowNum)
    const material = db(materials).rows.find(({ code }) => code === data.materialCode)
    if (!material)
      throw new Refusal(`物料 ${data.materialCode} 不存在`, `There is no material ${data.materialCode}`)
    if (data.customerCode !== customerCode || (data.wholeDiscount && data.wholeDiscount !== wholeDiscount)) {
      throw new Refusal(
        '同一外部单号的客户和整单优惠必须一致',
        'One external No. has one customer and one discount',
      )
    }
    const { qty, price, remark } = data
    return {
      materialId: material.id,
      qty,
      price: price ?? undefined,
      deliveryDate: data.deliveryDate,
      remark,
    }
  })
  // What placeOrder refuses concerns the order as a whole, so it is reported on the first row and
  // not on the last one looked at.
  at(first.rowNum)
  const head = { partnerId: customer.id, externalNo, orderDate, deliveryDate, wholeDiscount }
  placeOrder(call, 'sales', { ...head, items, source: 'IMPORT' })
}

export default defineModule({
  name: 'scm',
  routes({ db, post }) {
    post<SalesImportResult, { rows: ImportRow[] }>(
      '/scm/sales/import',
      (call) => {
        const byNumber = new Map<string, ExternalRow[]>()
        for (const row of call.body.rows as unknown as ExternalRow[]) {
          // Rows of one number need not be next to each other, and each group has at least one
          // row, which placeExternal relies on.
          byNumber.set(row.data.externalNo, [...(byNumber.get(row.data.externalNo) ?? []), row])
        }
        const known = new Set(db(orders.sales).rows.map(({ externalNo }) => externalNo))
        const skipped = [...byNumber.keys()].filter((externalNo) => known.has(externalNo))
        const fresh = [...byNumber].filter(([externalNo]) => !known.has(externalNo))
        const errors: ImportError[] = []

        function placeAll() {
          for (const [, rows] of fresh) {
            let rowNum = 0
            try {
              placeExternal(call, rows, (at) => (rowNum = at))
            } catch (error) {
              // Anything but a refusal is a failure of the program and passes through both catches
              // to the caller.
              if (!(error instanceof Refusal)) throw error
              errors.push({ rowNum, message: call.say(...error.text) })
            }
          }
          // Thrown only after every order was tried, to make atomically give up those that went
          // through.
          if (errors.length) throw new Refusal('导入失败', 'The import failed')
        }

        try {
          atomically(db, placeAll)
        } catch (error) {
          // The refusal has done its work by now; the details are in errors, which lives outside
          // the atomic part.
          if (!(error instanceof Refusal)) throw error
        }
        return { orders: errors.length ? 0 : fresh.length, skipped, errors }
      },
      { perm: 'scm:sales:add' },
    )
  },
})
