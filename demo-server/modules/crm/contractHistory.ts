/*
 * Gives the demo its past sales contracts by replaying events on earlier days, through the
 * functions that the routes use too. Three are made of completed orders, one is a lump sum tied to
 * a quotation, one goes through approval and one stays a draft. Those that should be running get
 * their status set directly, without signing.
 */
import { actor, type Actor } from '../../access.ts'
import { addDays, day } from '../../clock.ts'
import { spread } from '../../money.ts'
import type { Story } from '../../story.ts'
import { orders } from '../scm/orderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { draftQuotation, submitQuotation } from '../scm/quotationBook.ts'
import { approveFully } from '../workflow/start.ts'
import {
  contractFromOrder,
  draftSalesContract,
  submitSalesContract,
  type StoredSalesContract,
} from './contractBook.ts'

function planInstallments(contract: StoredSalesContract): void {
  const parts = ['首付款', '验收款', '质保金']
  // Splits the amount by the weights 30, 60 and 10. The dates count from signDate, so a contract
  // must have its final one before this runs.
  contract.plans = spread(contract.amount, [30, 60, 10]).map((amount, index) => ({
    planDate: addDays(contract.signDate, [10, 45, 180][index]!),
    amount,
    remark: parts[index]!,
  }))
}

function draft(by: Actor, customerId: number, name: string, wholeDiscount = 0): StoredSalesContract {
  const items = Object.entries({ 'THA-100': 200, 'VAC-025': 120 }).map(([code, qtyLimit]) => {
    const { id: materialId, wholesalePrice3 } = materialByCode(by.db, code)
    return { materialId, qtyLimit, price: wholesalePrice3!, taxRate: 13 }
  })
  const terms = '供方按订单约定的日期送货。\n质保期为交货后十二个月。'
  const contract = draftSalesContract(by, { name, customerId, items, terms, wholeDiscount })
  planInstallments(contract)
  return contract
}

export function contractHistory({ db, on }: Story): void {
  for (const daysAgo of [150, 70, 25]) {
    on(-daysAgo, 'book', 'sales', () => {
      // contractFromOrder marks the order it uses, so the next event finds another one.
      const order = db(orders.sales).rows.findLast(
        (row) => row.status === 'COMPLETED' && row.source === 'MANUAL' && !row.salesContractId,
      )
      if (!order) return
      const contract = contractFromOrder(actor(db, order.salesmanId!), order)
      Object.assign(contract, { status: 'ACTIVE', signDate: order.orderDate, startDate: order.orderDate })
      planInstallments(contract)
    })
  }
  on(-6, 'sell', 'sales', (by) => {
    const contract = draft(by, 4, '换热站改造总价合同')
    const items = contract.items.map((line) => ({ ...line, qty: line.qtyLimit! }))
    const quotation = draftQuotation(by, { customerId: 4, validTo: day(60), items })
    if (submitQuotation(by, quotation)) approveFully(db, quotation)
    // Emptied last, because the quotation above is made from these lines. The amount stays, which
    // leaves a lump sum.
    Object.assign(contract, { status: 'ACTIVE', quotationId: quotation.id, items: [] })
  })
  on(-3, 'sell', 'sales', (by) => {
    const contract = draft(by, 5, '办公楼温控系统供货合同')
    if (submitSalesContract(by, contract)) approveFully(db, contract)
  })
  on(-1, 'sell', 'sales', (by) => draft(by, 6, '二期厂房供货合同', 800))
}
