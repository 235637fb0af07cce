// The table of purchase contracts, which prices are taken from; `contracts.ts` serves it.
import type { PurchaseContractLinePayload, PurchaseContractRow } from '../../../src/api/scm/contract.ts'
import { actor, madeBy } from '../../access.ts'
import { addDays, day, moment } from '../../clock.ts'
import { round2 } from '../../money.ts'
import { defineTable, type Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'

/**
 * Fields that the stored contract leaves out of the row type; flowInstanceId is declared again
 * below so that it may be null.
 */
type Derived = 'supplierCode' | 'supplierName' | 'orderedAmount' | 'totalAmount' | 'flowInstanceId'

export interface StoredPurchaseContract extends Omit<PurchaseContractRow, Derived> {
  flowInstanceId: number | null
  items: Required<PurchaseContractLinePayload>[]
}

/**
 * Two sample contracts: the framework one is limited by amount, the fixed one by the quantity of
 * each line. Their lines come from the materials whose codes match the pattern.
 */
export const purchaseContracts = defineTable<StoredPurchaseContract>((db) =>
  (
    [
      [1, '主控芯片年度框架合同', 'FRAMEWORK', null, /^MCU-00[123]$/],
      [6, '同步电机采购合同', 'FIXED', 4000, /^MOT-00[12]$/],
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
    flowInstanceId: null,
    items: db(materials)
      .rows.filter(({ code }) => codes.test(code))
      .map(({ id: materialId, refCost }, position) => {
        const terms = { price: round2(refCost!), taxRate: 13, qtyLimit, deliveryDate: null, remark: null }
        // Ids go up in blocks of ten, so the second contract starts at 11. They stay unique while
        // no contract has more than ten lines.
        return { id: index * 10 + position + 1, materialId, ...terms }
      }),
    ...madeBy(actor(db, 'buyer')),
    createTime: moment(-90),
  })),
)

/**
 * Both the first and the last day count, and a contract without an end date stays in force.
 */
export const isInForce = (contract: StoredPurchaseContract, supplierId: number, date: string): boolean =>
  contract.supplierId === supplierId &&
  contract.status === 'ACTIVE' &&
  contract.startDate <= date &&
  (!contract.endDate || date <= contract.endDate)

/** The day to pay by the contract of an order; without one, or its days to pay, the supplier's own count. */
export function dueByContract(db: Database, contractId: number | null, date = day()): string | undefined {
  const days = db(purchaseContracts).find(contractId)?.paymentDays
  // Compares with null so that 0 days is kept and means payment on the date itself.
  return days == null ? undefined : addDays(date, days)
}

/** The framework contract that gives a material its price. */
export function frameworkFor(db: Database, supplierId: number, materialId: number, date = day()) {
  // Fixed contracts never give a price here, and other currencies are left out because default
  // prices are in CNY. If several lines match, the last in table order wins; if none does, the
  // result is undefined and purchasePrice goes on to the supplier's agreement.
  const [found] = db(purchaseContracts)
    .rows.filter(({ contractType, currency }) => contractType === 'FRAMEWORK' && currency === 'CNY')
    .filter((contract) => isInForce(contract, supplierId, date))
    .flatMap(({ id: contractId, items }) => items.map((line) => ({ contractId, line })))
    .filter(({ line }) => line.materialId === materialId)
    .slice(-1)
  return found
}
