// Sales contracts are drafted, submitted and tied to their orders here; they are signed in `scm/signing`.
import type {
  CollectionPlanPayload,
  SalesContractLine,
  SalesContractLinePayload,
  SalesContractPayload,
  SalesContractRow,
} from '../../../src/api/crm/contract.ts'
import { actor, madeBy, userName, type Actor, type Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, isDate, moment } from '../../clock.ts'
import { ownedBy } from '../../dataScope.ts'
import { round2, round4, spread, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { announce } from '../../signals.ts'
import { atomically, defineState, defineTable, type Database } from '../../state.ts'
import { expectStatus } from '../scm/contracts.ts'
import { editOrder, isApproved, orderedQty, orders, orderSaved, type StoredOrder } from '../scm/orderBook.ts'
import { averagePrice, lineText, wholeShares } from '../scm/orderLines.ts'
import { customers } from '../scm/partners.ts'
import { materialByCode } from '../scm/pricing.ts'
import { lineMaterial } from '../scm/promotions.ts'
import { quotations } from '../scm/quotationBook.ts'
import { listed, priced, startApproval } from '../workflow/start.ts'
import { collectionsOf } from './collections.ts'
import { opportunities } from './tables.ts'

type StoredItem = SalesContractLinePayload & Pick<SalesContractLine, 'id' | 'origPrice' | 'amount'>

export interface StoredSalesContract extends Omit<SalesContractRow, 'customerName'>, Made {
  flowInstanceId?: number | null
  /** None in a contract that was agreed as a lump sum. */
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
      const [id, price] = [index * 10 + position + 1, wholesalePrice3!]
      return { id, materialId, qtyLimit, price, taxRate: 13, amount: round2(price * (qtyLimit ?? 0)) }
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
      amount: sumOf(items, ({ amount }) => amount),
      wholeDiscount: 0,
      remark: null,
      ownerId: db(customers).get(customerId).ownerId,
      items,
      plans: [],
      ...madeBy(actor(db, 'sales')),
      createTime: moment(-45),
    }
  }),
)

ownedBy(salesContracts, ({ ownerId, createBy }) => [ownerId, createBy])

/**
 * Contract lines share one counter, so that an order line can name its contract line by id alone.
 * New ids begin at 101, clear of the 1 to 3 and 11 to 12 of the contracts above.
 */
const lineIds = defineState(() => ({ last: 100 }))

export type SalesContractInput = Partial<SalesContractPayload> &
  Pick<SalesContractPayload, 'name' | 'customerId' | 'items'>

/** It is for fixed quantities and runs for a year from today, unless something else is given. */
export function draftSalesContract(by: Actor, input: SalesContractInput): StoredSalesContract {
  const goods = goodsOf(by.db, input)
  // goodsOf comes first because termsOf compares the sources with its customer and the plans with
  // its amount. The number is drawn after both, so input that either of them refuses uses up no
  // contract number.
  return by.db(salesContracts).insert({
    ...goods,
    ...termsOf(by, input, goods),
    contractNo: nextNo(by.db, 'crm_contract'),
    status: 'DRAFT',
    ...madeBy(by),
  })
}

export function editSalesContract(by: Actor, contract: StoredSalesContract, input: SalesContractInput): void {
  expectStatus(contract, 'DRAFT')
  // A contract made of an order keeps that order's customer, goods and prices, whatever was sent.
  // Otherwise the lines are built anew with new ids, and termsOf then reads the new customer and
  // amount from the contract.
  if (!contract.orderId) Object.assign(contract, goodsOf(by.db, input))
  Object.assign(contract, termsOf(by, input, contract))
}

/** Answers whether it went to approval; else it waits for the company's signature. */
export function submitSalesContract({ db, user }: Actor, contract: StoredSalesContract): boolean {
  expectStatus(contract, 'DRAFT')
  const { name } = db(customers).get(contract.customerId)
  const isSent = startApproval(db, {
    kind: 'crm_contract',
    record: contract,
    documentNo: contract.contractNo,
    link: `/scm/sales-contract?id=${contract.id}`,
    userId: user.id,
    details: [
      { field: 'customerName', label: '客户', type: 'INPUT', value: name },
      ...priced('amount', '合同金额', contract.amount, contract),
      listed(contract.items.map((line) => lineText(db, { ...line, qty: line.qtyLimit }, contract.currency))),
    ],
    // An end other than approval makes it a draft again, which can be edited and submitted anew.
    ended: ({ status }) => (contract.status = status === 'APPROVED' ? 'COMPANY_SIGN' : 'DRAFT'),
  })
  if (!isSent) contract.status = 'COMPANY_SIGN'
  return isSent
}

export function contractFromOrder(by: Actor, order: StoredOrder): StoredSalesContract {
  expectFreeOrder(by.db, order)
  const { partnerId: customerId, currency, exchangeRate } = order
  // What has all come back stays in the order without a quantity.
  const lines = order.items.filter(({ qty }) => qty)
  // Each line's part of the whole order discount, by the same index as `lines`. price is worked
  // out after the discount and origPrice before it: 3 pieces for 590 with a share of 10 take their
  // origPrice from 600.
  const shares = wholeShares({ ...order, items: lines })
  const items = lines.map((line, index) => ({
    id: (by.db(lineIds).last += 1),
    materialId: line.materialId,
    qtyLimit: line.qty,
    price: averagePrice(line, line.amount),
    origPrice: averagePrice(line, round2(line.amount + shares[index]!)),
    taxRate: line.taxRate,
    amount: line.amount,
    deliveryDate: line.deliveryDate,
    remark: line.remark,
  }))
  const name = `${order.partnerName}销售合同`
  const contract = draftSalesContract(by, { name, customerId, currency, exchangeRate, items })
  // The draft was worked out from averaged prices, and goodsOf gave its lines other ids. The
  // order's own amounts and the `items` above replace them, so that the contract agrees with the
  // order to the cent.
  Object.assign(contract, {
    items,
    amount: order.totalAmount,
    wholeDiscount: order.wholeDiscount ?? 0,
    discountAmount: order.discountAmount,
    rebateAmount: order.rebateAmount,
    opportunityId:
      by.db(opportunities).rows.find(({ salesOrderId }) => salesOrderId === order.id)?.id ?? null,
    orderId: order.id,
    orderNo: order.orderNo,
  })
  Object.assign(order, { salesContractId: contract.id, salesContractNo: contract.contractNo })
  // These must be the ids in `items`, which the contract now holds: showSalesContractLines counts
  // what was ordered by them.
  lines.forEach((line, index) => (line.salesContractItemId = items[index]!.id))
  return contract
}

/**
 * The first and last day both count. Dates are compared as text: a missing start date becomes '',
 * which sorts before them, and a missing end date '9', which sorts after years that begin with a
 * 2.
 */
export const isInForce = (contract: StoredSalesContract, customerId: number, date: string): boolean =>
  contract.customerId === customerId &&
  contract.status === 'ACTIVE' &&
  (contract.startDate ?? '') <= date &&
  date <= (contract.endDate ?? '9')

/** What the contract was made of has been ordered by these, perhaps before there was a contract. */
const sourceOrders = (db: Database, { orderId, quotationId, opportunityId }: StoredSalesContract) =>
  [
    orderId,
    db(quotations).find(quotationId)?.orderId,
    db(opportunities).find(opportunityId)?.salesOrderId,
  ].flatMap((id) => db(orders.sales).find(id) ?? [])

/**
 * The contract's own order needs just the same currency. Another must be the same customer's and
 * fall into the term of an ACTIVE contract. One that the contract came from may be older and is
 * judged by the start date instead: ordered on the 1st under a contract from the 2nd, it counts as
 * ordered on the 2nd.
 */
export function holdsFor(db: Database, contract: StoredSalesContract, order: StoredOrder): boolean {
  const { startDate, currency } = contract
  const isOlder = startDate && order.orderDate < startDate && sourceOrders(db, contract).includes(order)
  return (
    currency === order.currency &&
    (contract.orderId === order.id ||
      isInForce(contract, order.partnerId, isOlder ? startDate : order.orderDate))
  )
}

/**
 * Looks both ways, since a contract without lines names its order while the order itself carries
 * no contract.
 */
const isTaken = (db: Database, { id, salesContractId }: StoredOrder): boolean =>
  Boolean(salesContractId) || db(salesContracts).rows.some(({ orderId }) => orderId === id)

/** An order of what a contract came from belongs to that contract, unless it exceeds it: then it stays by itself. */
export function joinContract(by: Actor, order: StoredOrder): void {
  try {
    // join links the order before listeners to orderSaved can refuse it, so the link and the check
    // have to succeed or fail together. Errors other than a Refusal go on to the caller.
    atomically(by.db, () => join(by, order))
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
  }
}

/** A draft takes the prices that were signed. */
function join(by: Actor, order: StoredOrder): void {
  const { db } = by
  const contract = db(salesContracts).rows.find(
    (row) => !row.orderId && sourceOrders(db, row).includes(order) && holdsFor(db, row, order),
  )
  if (!contract || isTaken(db, order)) return
  const { id: salesContractId, contractNo: salesContractNo } = contract
  // A lump sum has no lines to tie to and no prices to give, so just the contract takes note of
  // the order.
  if (!contract.items.length) {
    Object.assign(contract, { orderId: order.id, orderNo: order.orderNo })
    return
  }
  const items = order.items.map((line) => {
    const isSame = ({ materialId }: { materialId: number }) => materialId === line.materialId
    const agreed = contract.items.filter(isSame)
    // Lines of the same material are paired by position, and surplus ones share the last agreed
    // line. With 280 and 240 agreed for one material, three order lines in a draft get 280, 240
    // and 240. A material that the contract lacks stays as it is, without a link.
    const own = agreed[order.items.filter(isSame).indexOf(line)] ?? agreed.at(-1)
    if (!own) return line
    const { price, taxRate } = order.status === 'DRAFT' ? own : line
    return { ...line, price, taxRate, salesContractItemId: own.id }
  })
  if (order.status === 'DRAFT') editOrder(by, 'sales', order, { ...order, items, salesContractId })
  else {
    // The link must stand before the announcement: checkOrder in contracts.ts reads
    // salesContractId and counts the quantities tied to the contract.
    Object.assign(order, { items, salesContractId, salesContractNo })
    announce(by, orderSaved, { kind: 'sales', order })
  }
}

/** When a contract comes into force. */
export const joinEarlierOrders = (by: Actor, contract: StoredSalesContract): void =>
  sourceOrders(by.db, contract).forEach((order) => joinContract(by, order))

export function expectFreeOrder(db: Database, order: StoredOrder): void {
  if (isTaken(db, order) || !isApproved(order)) {
    throw new Refusal('订单未审核，或已关联合同', 'The order is not approved, or has a contract already')
  }
}

/**
 * An order belongs to the contract by either end of the link. `db` may be a narrowed view, as for
 * the order list in contracts.ts, and the answer is then limited to it.
 */
export const ordersOfContract = (db: Database, contract: StoredSalesContract): StoredOrder[] =>
  db(orders.sales).rows.filter(
    ({ id, salesContractId }) => salesContractId === contract.id || id === contract.orderId,
  )

export function showSalesContract(db: Database, contract: StoredSalesContract): SalesContractRow {
  const { items: _items, plans: _plans, flowInstanceId: _flow, ...fields } = contract
  const opportunity = db(opportunities).find(contract.opportunityId)
  return {
    ...fields,
    customerName: db(customers).get(contract.customerId).name,
    opportunityName: opportunity ? `${opportunity.oppNo} ${opportunity.name}` : null,
    quoteNo: db(quotations).find(contract.quotationId)?.quoteNo ?? null,
    ownerName: userName(db, contract.ownerId) || null,
    // A discount leaves nothing to collect.
    receivedAmount: sumOf(
      collectionsOf(db, ordersOfContract(db, contract)),
      ({ amountFc, discountFc }) => amountFc + discountFc,
    ),
  }
}

/** What remains of each line is what these orders have left. */
export const showSalesContractLines = (
  db: Database,
  contract: StoredSalesContract,
  placed = ordersOfContract(db, contract),
): SalesContractLine[] =>
  contract.items.map((item) => ({
    ...item,
    ...lineMaterial(db, item.materialId),
    remainingQty:
      item.qtyLimit == null
        ? null
        : round4(item.qtyLimit - orderedQty(placed, (line) => line.salesContractItemId === item.id)),
  }))

/** All that a contract made of an order takes from that order. */
function goodsOf(db: Database, input: SalesContractInput) {
  const { contractType = 'FIXED' } = input
  const isFixed = contractType === 'FIXED'
  const currency = input.currency || 'CNY'
  // CNY has the rate 1 whatever was sent. For another currency a missing rate becomes NaN, which
  // the negated comparison below refuses just as it does 0.
  const exchangeRate = currency === 'CNY' ? 1 : Number(input.exchangeRate)
  if (!(exchangeRate > 0)) throw new Refusal(`请填写 ${currency} 的汇率`, `Enter the rate of ${currency}`)
  if (!input.items?.length) throw new Refusal('请至少添加一种物料', 'Add at least one material')

  // Line amounts before the discount. Framework lines have no quantity, so they count as 0 and
  // just their price and tax rate are checked. A fixed line without a quantity is refused, as
  // Number(null) is 0.
  const gross = input.items.map(({ materialId, qtyLimit, price, taxRate }) => {
    const { materialCode: code } = lineMaterial(db, materialId)
    if (price >= 0 && taxRate >= 0 && taxRate <= 100 && (!isFixed || Number(qtyLimit) > 0)) {
      return isFixed ? round2(qtyLimit! * price) : 0
    }
    throw new Refusal(`${code} 的单价或数量无效`, `The price or quantity of ${code} is not valid`)
  })
  // A framework contract ignores the discount and takes its amount as given. Without one the
  // amount is 0, which checkOrder in contracts.ts reads as no ceiling.
  const wholeDiscount = isFixed ? round2(input.wholeDiscount ?? 0) : 0
  const amount = round2(isFixed ? sumOf(gross, Number) - wholeDiscount : (input.amount ?? 0))
  if (!(wholeDiscount >= 0 && amount >= 0)) {
    throw new Refusal('合同金额或整单优惠无效', 'The amount or the whole order discount is not valid')
  }

  const shares = spread(wholeDiscount, gross)
  const items = input.items.map((line, index): StoredItem => {
    // 15,000 at 411 come to 6,165,000, and less 25 to 6,164,975. The price becomes 410.9983, which
    // times 15,000 is 6,164,974.5, so the amount is stored and must not be derived from the price.
    // A line without a share keeps its price as entered; this also spares framework lines a
    // division by their missing quantity.
    const net = round2(gross[index]! - shares[index]!)
    return {
      id: (db(lineIds).last += 1),
      materialId: line.materialId,
      qtyLimit: isFixed ? line.qtyLimit : null,
      price: shares[index] ? round4(net / line.qtyLimit!) : line.price,
      origPrice: line.price,
      taxRate: line.taxRate,
      amount: net,
      deliveryDate: line.deliveryDate || null,
      remark: line.remark || null,
    }
  })
  const customerId = db(customers).get(input.customerId).id
  return { customerId, contractType, currency, exchangeRate, wholeDiscount, amount, items }
}

function termsOf(
  { db, user }: Actor,
  input: SalesContractInput,
  { customerId, amount }: Pick<StoredSalesContract, 'customerId' | 'amount'>,
) {
  // The defaults replace undefined but not null: a startDate of null stays, and the contract then
  // has no first day.
  const { name, signDate = day(), startDate = day(), opportunityId = null, quotationId = null } = input
  const { endDate = addDays(day(), 364) } = input
  if (!name?.trim()) throw new Refusal('请输入合同名称', 'Please enter the contract name')
  if (!isDate(signDate) || !isDate(endDate) || (startDate && !(isDate(startDate) && startDate <= endDate))) {
    throw new Refusal('结束日期不能早于开始日期', 'The end date cannot be before the start date')
  }
  const sources = [
    opportunityId && db(opportunities).get(opportunityId),
    quotationId && db(quotations).get(quotationId),
  ]
  // customerId is the one goodsOf found or, for a contract made of an order, the one it already
  // has. A source that was not given is passed over.
  if (sources.some((source) => source && source.customerId !== customerId)) {
    throw new Refusal('商机或报价单不属于该客户', "The opportunity or quotation is another customer's")
  }
  const plans = (input.plans ?? []).map((plan) => ({
    planDate: plan.planDate,
    amount: round2(plan.amount),
    remark: plan.remark || null,
  }))
  if (plans.some((plan) => !isDate(plan.planDate) || !(plan.amount > 0))) {
    throw new Refusal('请填写每期的日期和金额', 'Each installment needs a date and an amount')
  }
  // The plans may cover less than the amount or exactly all of it. A contract with an amount of 0
  // can have no plans, since an installment must be above 0.
  if (sumOf(plans, (plan) => plan.amount) > amount) {
    throw new Refusal('回款计划合计超过合同金额', 'The collection plan exceeds the contract amount')
  }
  return {
    name,
    signDate,
    startDate,
    endDate,
    opportunityId,
    quotationId,
    plans,
    companyName: input.companyName || null,
    terms: input.terms || null,
    remark: input.remark || null,
    ownerId: input.ownerId ?? user.id,
  }
}
