import type {
  ActivePurchaseContract,
  PurchaseContractLinePayload,
  PurchaseContractRow,
} from '../../../src/api/scm/contract.ts'
import { actor, madeBy } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, moment } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { defineTable, type Database } from '../../state.ts'
import { orderedQty, orders, orderSaved, type StoredOrder } from './orderBook.ts'
import { materialByCode } from './pricing.ts'
import { lineMaterial } from './promotions.ts'

type Derived = 'supplierCode' | 'supplierName' | 'orderedAmount' | 'totalAmount' | 'flowInstanceId'

export interface StoredPurchaseContract extends Omit<PurchaseContractRow, Derived> {
  items: Required<PurchaseContractLinePayload>[]
}

export const purchaseContracts = defineTable<StoredPurchaseContract>((db) =>
  (
    [
      [1, '主控芯片年度框架合同', 'FRAMEWORK', null, ['MCU-001', 'MCU-002', 'MCU-003']],
      [6, '同步电机采购合同', 'FIXED', 4000, ['MOT-001', 'MOT-002']],
    ] as const
  ).map(([supplierId, name, contractType, qtyLimit, codes], index) => ({
    contractNo: `PC${day(-90).replaceAll('-', '')}000${index + 1}`,
    name,
    supplierId,
    contractType,
    status: 'ACTIVE',
    signDate: day(-90),
    startDate: day(-90),
    endDate: day(275),
    currency: 'CNY',
    wholeDiscount: 0,
    terms: null,
    amountLimit: qtyLimit ? null : 600_000,
    paymentDays: null,
    paymentTerms: null,
    remark: null,
    closeReason: null,
    sourceOrderId: null,
    sourceOrderNo: null,
    tenderNo: null,
    items: codes.map((code, position) => {
      const { id: materialId, refCost } = materialByCode(db, code)
      const terms = { price: round2(refCost!), taxRate: 13, qtyLimit, deliveryDate: null, remark: null }
      return { id: index * 10 + position + 1, materialId, ...terms }
    }),
    ...madeBy(actor(db, 'buyer')),
    createTime: moment(-90),
  })),
)

const isInForce = (contract: StoredPurchaseContract, supplierId: number, date: string) =>
  contract.supplierId === supplierId &&
  contract.status === 'ACTIVE' &&
  contract.startDate <= date &&
  date <= contract.endDate

function checkOrder(db: Database, order: StoredOrder): void {
  const contract = db(purchaseContracts).get(order.contractId!)
  const { contractNo: no, amountLimit } = contract
  if (!isInForce(contract, order.partnerId, order.orderDate) || contract.currency !== order.currency) {
    throw new Refusal(`合同 ${no} 不适用于该订单`, `Contract ${no} does not hold for this order`)
  }
  order.contractNo = no
  const placed = db(orders.purchase).rows.filter(({ contractId }) => contractId === contract.id)
  for (const { id, materialId, qtyLimit } of contract.items) {
    if (qtyLimit == null || orderedQty(placed, (line) => line.contractItemId === id) <= qtyLimit) continue
    const { materialCode: code } = lineMaterial(db, materialId)
    throw new Refusal(
      `${code} 超过合同数量上限 ${qtyLimit}`,
      `${code} exceeds the contract's limit of ${qtyLimit}`,
    )
  }
  if (amountLimit != null && sumOf(placed, ({ totalAmount }) => totalAmount) > amountLimit) {
    throw new Refusal(`超过合同金额上限 ${amountLimit}`, `The contract's limit of ${amountLimit} is exceeded`)
  }
}

export default defineModule({
  name: 'scm',
  listeners: [orderSaved.listen(({ db }, { order }) => order.contractId && checkOrder(db, order))],
  routes({ db, get }) {
    get<ActivePurchaseContract[]>(
      '/scm/contract/active',
      ({ query }) => {
        const others = db(orders.purchase).rows.filter(({ id }) => id !== Number(query.excludeOrderId))
        return db(purchaseContracts)
          .rows.filter((contract) => isInForce(contract, Number(query.supplierId), query.date || day()))
          .map(({ id, contractNo, name, endDate, currency, items }) => ({
            id,
            contractNo,
            name,
            endDate,
            currency,
            items: items.map((item) => ({
              ...item,
              ...lineMaterial(db, item.materialId),
              orderedQty: orderedQty(others, (line) => line.contractItemId === item.id),
            })),
          }))
      },
      { perm: ['scm:purchase:add', 'scm:purchase:edit'] },
    )
  },
})
