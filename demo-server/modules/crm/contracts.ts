import type {
  ActiveSalesContract,
  CollectionPlanPayload,
  SalesContractLinePayload,
  SalesContractRow,
} from '../../../src/api/crm/contract.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, round4, sumOf } from '../../money.ts'
import { defineTable, type Database } from '../../state.ts'
import { orderedQty, orders, orderSaved, type StoredOrder } from '../scm/orderBook.ts'
import { customers } from '../scm/partners.ts'
import { materialByCode } from '../scm/pricing.ts'
import { lineMaterial } from '../scm/promotions.ts'

type StoredItem = SalesContractLinePayload & { id: number }

export interface StoredSalesContract extends Omit<SalesContractRow, 'customerName'> {
  items: StoredItem[]
  plans: CollectionPlanPayload[]
}

export const salesContracts = defineTable<StoredSalesContract>((db) =>
  (
    [
      [1, '温控器年度框架合同', 'FRAMEWORK', null, ['THA-100', 'THA-110', 'VAC-025']],
      [3, '园区楼宇改造供货合同', 'FIXED', 300, ['SEN-T01', 'RLM-404']],
    ] as const
  ).map(([customerId, name, contractType, qtyLimit, codes], index) => {
    const items = codes.map((code, position) => {
      const { id: materialId, wholesalePrice3 } = materialByCode(db, code)
      return { id: index * 10 + position + 1, materialId, qtyLimit, price: wholesalePrice3!, taxRate: 13 }
    })
    return {
      contractNo: `SC${day(-45).replaceAll('-', '')}000${index + 1}`,
      name,
      customerId,
      contractType,
      status: 'ACTIVE',
      opportunityId: null,
      quotationId: null,
      signDate: day(-45),
      startDate: day(-45),
      endDate: day(320),
      currency: 'CNY',
      exchangeRate: 1,
      amount: sumOf(items, ({ price }) => price * (qtyLimit ?? 0)),
      wholeDiscount: 0,
      remark: null,
      ownerId: db(customers).get(customerId).ownerId,
      items,
      plans: [],
    }
  }),
)

const isInForce = (contract: StoredSalesContract, customerId: number, date: string) =>
  contract.customerId === customerId &&
  contract.status === 'ACTIVE' &&
  (contract.startDate ?? '') <= date &&
  date <= (contract.endDate ?? '9')

const remainingQty = ({ id, qtyLimit }: StoredItem, placed: StoredOrder[]) =>
  qtyLimit == null ? null : round4(qtyLimit - orderedQty(placed, (line) => line.salesContractItemId === id))

function checkOrder(db: Database, order: StoredOrder): void {
  const contract = db(salesContracts).get(order.salesContractId!)
  const { contractNo: no } = contract
  if (!isInForce(contract, order.partnerId, order.orderDate) || contract.currency !== order.currency) {
    throw new Refusal(`合同 ${no} 不适用于该订单`, `Contract ${no} does not hold for this order`)
  }
  order.salesContractNo = no
  const placed = db(orders.sales).rows.filter(({ salesContractId }) => salesContractId === contract.id)
  const overdrawn = contract.items.find((item) => (remainingQty(item, placed) ?? 0) < 0)
  if (overdrawn) {
    const { materialCode: code } = lineMaterial(db, overdrawn.materialId)
    throw new Refusal(`${code} 超过合同剩余数量`, `${code} exceeds what remains of the contract`)
  }
  if (contract.amount && sumOf(placed, ({ totalAmount }) => totalAmount) > contract.amount) {
    throw new Refusal(`超过合同 ${no} 的金额`, `The amount of contract ${no} is exceeded`)
  }
}

export default defineModule({
  name: 'crm',
  listeners: [orderSaved.listen(({ db }, { order }) => order.salesContractId && checkOrder(db, order))],
  routes({ db, get }) {
    get<ActiveSalesContract[]>(
      '/crm/contract/active',
      ({ query }) => {
        const others = db(orders.sales).rows.filter(({ id }) => id !== Number(query.excludeOrderId))
        return db(salesContracts)
          .rows.filter((contract) => isInForce(contract, Number(query.customerId), query.date || day()))
          .map(({ id, contractNo, name, currency, exchangeRate, contractType, items }) => ({
            id,
            contractNo,
            name,
            currency,
            exchangeRate,
            contractType,
            items: items.map((item) => ({
              ...item,
              ...lineMaterial(db, item.materialId),
              amount: round2(item.price * (item.qtyLimit ?? 0)),
              remainingQty: remainingQty(item, others),
            })),
          }))
      },
      { perm: ['scm:sales:add', 'scm:sales:edit'] },
    )
  },
})
