/*
 * Keeps purchase contracts from draft to closing and ties purchase orders to them. `draftContract`
 * creates them, also for `contractFromOrder`, with `termsOf` checking the input and filling in
 * defaults; `submitContract` then moves a draft on towards signing. What has been ordered is not
 * stored in the contract but summed up from the orders that carry its id. When an order with a
 * contract is saved, `checkOrder` tests it against the contract's limits, and `placeByContract`
 * relies on that refusal to fall back to a plain order.
 */
import type {
  ActivePurchaseContract,
  PurchaseContractLine,
  PurchaseContractLinePayload,
  PurchaseContractOrder,
  PurchaseContractPayload,
  PurchaseContractRow,
} from '../../../src/api/scm/contract.ts'
import type { PurchaseContractStatus } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day, isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { atomically, defineState, type Database } from '../../state.ts'
import { rateOn } from '../fin/currency.ts'
import { approver, flow, head } from '../workflow/design.ts'
import { approveFully, listed, priced, startApproval } from '../workflow/start.ts'
import { purchasingGroup } from './menuGroups.ts'
import {
  isApproved,
  orderedAmount,
  orderedQty,
  orders,
  orderSaved,
  placeOrder,
  showOrderRow,
  type OrderInput,
  type StoredLine,
  type StoredOrder,
} from './orderBook.ts'
import { averagePrice, lineText, suppliedQty, wholeShares } from './orderLines.ts'
import { suppliers } from './partners.ts'
import { lineMaterial } from './promotions.ts'
import {
  frameworkFor,
  isInForce,
  purchaseContracts,
  type StoredPurchaseContract,
} from './purchaseContracts.ts'

export { purchaseContracts }

/**
 * One counter numbers the lines of all contracts, starting with 101. An order line can thus name
 * its contract line by `contractItemId` alone.
 */
const lineIds = defineState(() => ({ last: 100 }))

/**
 * Only the name, the supplier and each item's material and price are required here; `termsOf`
 * supplies the rest.
 */
export interface ContractInput extends Partial<Omit<PurchaseContractPayload, 'items'>> {
  name: string
  supplierId: number
  tenderNo?: string | null
  items: (Partial<PurchaseContractLinePayload> & { materialId: number; price: number })[]
}

/** It runs for a year from today unless dates are given. */
export function draftContract(by: Actor, input: ContractInput): StoredPurchaseContract {
  // `termsOf` comes first in the literal, so input that it refuses uses up no contract number. The
  // source order stays empty here and is filled in by `contractFromOrder`.
  return by.db(purchaseContracts).insert({
    ...termsOf(by.db, input),
    contractNo: nextNo(by.db, 'scm_contract'),
    status: 'DRAFT',
    closeReason: null,
    sourceOrderId: null,
    sourceOrderNo: null,
    tenderNo: input.tenderNo ?? null,
    flowInstanceId: null,
    ...madeBy(by),
  })
}

/** Answers whether it went to approval; else it waits for the company's signature. */
export function submitContract({ db, user }: Actor, contract: StoredPurchaseContract): boolean {
  expectStatus(contract, 'DRAFT')
  const { supplierName, totalAmount, currency } = showContract(db, contract)
  // The approval shows the amount with its exchange rate, so a currency without a rate for today
  // stops the submission before anything has changed.
  const exchangeRate = rateOn(db, currency, day())
  if (!exchangeRate) throw new Refusal(`请先维护 ${currency} 的汇率`, `There is no rate of ${currency} yet`)
  const isSent = startApproval(db, {
    kind: 'scm_contract',
    record: contract,
    documentNo: contract.contractNo,
    link: `/scm/contract?id=${contract.id}`,
    userId: user.id,
    details: [
      { field: 'supplierName', label: '供应商', type: 'INPUT', value: supplierName },
      ...priced('totalAmount', '合同金额', totalAmount, { currency, exchangeRate }),
      listed(contract.items.map((line) => lineText(db, { ...line, qty: line.qtyLimit }, currency))),
    ],
    // Approval leads to the signature, not straight to an active contract. Any other ending
    // returns the contract to draft, where it can be edited and submitted again.
    ended: ({ status }) => (contract.status = status === 'APPROVED' ? 'COMPANY_SIGN' : 'DRAFT'),
  })
  // Without an approval the callback above has nothing to wait for, so the contract takes the same
  // next step at once.
  if (!isSent) contract.status = 'COMPANY_SIGN'
  return isSent
}

/**
 * Passes if the contract is in one of the given statuses and throws otherwise, so callers run it
 * before they change anything.
 */
export function expectStatus(
  contract: { contractNo: string; status: string },
  ...statuses: PurchaseContractStatus[]
): void {
  if (statuses.some((status) => status === contract.status)) return
  const no = contract.contractNo
  throw new Refusal(`合同 ${no} 的当前状态不允许此操作`, `The status of contract ${no} does not allow this`)
}

export function showContract(db: Database, contract: StoredPurchaseContract): PurchaseContractRow {
  const { items, flowInstanceId, ...fields } = contract
  const { code, name } = db(suppliers).get(contract.supplierId)
  // Each line is rounded before adding up, and a line without a limit counts as zero. For a fixed
  // contract, 100 pieces at 2.5 and a discount of 10 give a total of 240. Other contracts show
  // null, since their limits are not agreed quantities.
  const agreed = sumOf(items, ({ price, qtyLimit }) => round2(price * (qtyLimit ?? 0)))
  return {
    ...fields,
    flowInstanceId: flowInstanceId?.toString() ?? null,
    supplierCode: code,
    supplierName: name,
    totalAmount: contract.contractType === 'FIXED' ? round2(agreed - contract.wholeDiscount) : null,
    orderedAmount: orderedAmount(ordersOf(db, contract)),
  }
}

export function showContractLines(db: Database, contract: StoredPurchaseContract): PurchaseContractLine[] {
  const placed = ordersOf(db, contract)
  return contract.items.map((item) => {
    // Lines are matched by the contract line's id and not by material, so two contract lines of
    // one material keep separate figures.
    const belongs = (line: StoredLine) => line.contractItemId === item.id
    const lines = placed.flatMap(({ items }) => items.filter(belongs))
    return {
      ...item,
      ...lineMaterial(db, item.materialId),
      orderedQty: orderedQty(placed, belongs),
      receivedQty: sumOf(lines, suppliedQty),
      orderedAmount: orderedAmount(placed, belongs),
    }
  })
}

/**
 * Orders of any status are returned here; the link is the contract's id alone.
 */
const ordersOf = (db: Database, { id }: StoredPurchaseContract) =>
  db(orders.purchase).rows.filter(({ contractId }) => contractId === id)

/**
 * An order that no buyer enters names the contract that its prices come from, as long as that has room for it. An order has one
 * contract, so only that one's lines are named.
 */
export function placeByContract(by: Actor, input: OrderInput): StoredOrder {
  const { db } = by
  // A line is covered if it has no price yet or exactly the contract's price. With a contract
  // price of 12, a line at 12 or without a price is covered, while one at 11.5 is not and keeps
  // its own price outside the contract.
  const covers = input.items.map(({ materialId, price }) => {
    const found = frameworkFor(db, input.partnerId, materialId)
    return price == null || price === found?.line.price ? found : undefined
  })
  // The first covered line decides which contract the order gets.
  const contractId = covers.find(Boolean)?.contractId
  if (!contractId) return placeOrder(by, 'purchase', input)
  const items = input.items.map((item, index) => {
    const line = covers[index]?.contractId === contractId ? covers[index]?.line : undefined
    return { ...item, contractItemId: line?.id ?? null, taxRate: item.taxRate ?? line?.taxRate }
  })
  try {
    // A refusal for lack of room comes from `checkOrder`, which runs when the order is saved. The
    // attempt is therefore atomic, so that no half-placed order remains when the plain one is
    // placed.
    return atomically(db, () => placeOrder(by, 'purchase', { ...input, contractId, items }))
  } catch (error) {
    // Only a refusal leads to an order without the contract, placed from the untouched input.
    // Other errors are passed on.
    if (error instanceof Refusal) return placeOrder(by, 'purchase', input)
    throw error
  }
}

/**
 * `old` holds the contract's present lines when it is edited and is empty for a new one.
 */
function termsOf(db: Database, input: ContractInput, old: StoredPurchaseContract['items'] = []) {
  const { name, supplierId, contractType = 'FRAMEWORK', signDate = day(), startDate = day() } = input
  // The default end makes a full year with both days included: a start on 1 January of a common
  // year ends on 31 December. The default applies to undefined only, so an explicit null remains
  // and means no expiry.
  const { endDate = addDays(startDate, 364) } = input
  if (!name?.trim()) throw new Refusal('请填写合同名称', 'Enter the name of the contract')
  // An end equal to the start is allowed, and a null end skips the check.
  if (!isDate(signDate) || !isDate(startDate) || (endDate && !(isDate(endDate) && endDate >= startDate))) {
    throw new Refusal('到期日期不能早于生效日期', 'The expiry date cannot be before the effective date')
  }
  if (!input.items?.length) throw new Refusal('请至少添加一种物料', 'Add at least one material')
  const items = input.items.map(({ id, materialId, price, taxRate = 13, qtyLimit = null, ...line }) => {
    const { materialCode: code } = lineMaterial(db, materialId)
    // The negated comparison also catches a price that is undefined or not a number, while zero
    // passes. A fixed contract needs a quantity above zero on each line; otherwise the limit may
    // be missing.
    if (!(price >= 0) || (contractType === 'FIXED' && !(Number(qtyLimit) > 0))) {
      throw new Refusal(`${code} 的单价或数量无效`, `The price or quantity of ${code} is not valid`)
    }
    // An id is kept only if the contract already has that line; any other gets a new number. Order
    // lines that point to a kept line stay linked to it after an edit.
    const known = old.find((item) => item.id === id)
    const rest = { deliveryDate: line.deliveryDate ?? null, remark: line.remark ?? null }
    return { id: known?.id ?? (db(lineIds).last += 1), materialId, price, taxRate, qtyLimit, ...rest }
  })
  return {
    name,
    supplierId: db(suppliers).get(supplierId).id,
    contractType,
    signDate,
    startDate,
    endDate,
    currency: input.currency || 'CNY',
    wholeDiscount: input.wholeDiscount ?? 0,
    terms: input.terms ?? null,
    amountLimit: input.amountLimit ?? null,
    paymentDays: input.paymentDays ?? null,
    paymentTerms: input.paymentTerms ?? null,
    remark: input.remark ?? null,
    items,
  }
}

function editContract(db: Database, contract: StoredPurchaseContract, input: ContractInput): void {
  expectStatus(contract, 'DRAFT')
  const { supplierId, contractType, currency, wholeDiscount, amountLimit } = contract
  // For a contract made from an order, the lines stay as they are except for the remark. A line
  // that the input leaves out loses its remark.
  const items = contract.items.map((item) => ({
    ...item,
    remark: input.items?.find(({ id }) => id === item.id)?.remark ?? null,
  }))
  const ofOrder = {
    supplierId,
    contractType,
    currency,
    wholeDiscount,
    amountLimit,
    items,
  }
  // `ofOrder` is spread last, so the order's supplier, currency, discount and lines win over the
  // input. `termsOf` finishes before anything is assigned, and a refusal leaves the contract as it
  // was.
  Object.assign(
    contract,
    termsOf(db, { ...input, ...(contract.sourceOrderId ? ofOrder : {}) }, contract.items),
  )
}

function contractFromOrder(by: Actor, order: StoredOrder): StoredPurchaseContract {
  // An order belongs to one contract at most, so one that already has a contract cannot be the
  // source of another.
  if (order.contractId || !isApproved(order)) {
    throw new Refusal('订单未审核，或已关联合同', 'The order is not approved, or has a contract already')
  }
  // What has all come back stays in the order without a quantity.
  const lines = order.items.filter(({ qty }) => qty)
  // The order's discount goes into the contract as `wholeDiscount`, which `showContract` subtracts
  // from the lines. Each line's share is therefore added back to its amount first: an amount of 95
  // with a share of 5 is priced from 100.
  const shares = wholeShares({ ...order, items: lines })
  const contract = draftContract(by, {
    name: `${order.partnerName}采购合同`,
    supplierId: order.partnerId,
    contractType: 'FIXED',
    currency: order.currency,
    wholeDiscount: order.wholeDiscount ?? 0,
    items: lines.map((line, index) => {
      const price = averagePrice(line, round2(line.amount + shares[index]!))
      // The spread also brings the order line's own id, but a new contract has no earlier lines to
      // match it, so `termsOf` assigns a new one.
      return { ...line, price, qtyLimit: line.qty }
    }),
  })
  // The link is kept on both sides. On the contract it limits later edits and exempts this order
  // from the date check in `checkOrder`.
  Object.assign(contract, { sourceOrderId: order.id, sourceOrderNo: order.orderNo })
  Object.assign(order, { contractId: contract.id, contractNo: contract.contractNo })
  // `termsOf` keeps the order of the items, so positions match. This must use the filtered
  // `lines`, as the order may have more.
  lines.forEach((line, index) => (line.contractItemId = contract.items[index]!.id))
  return contract
}

/**
 * Clears the order and its lines together, so that no line names a contract line that is gone.
 */
function releaseOrder(order: StoredOrder): void {
  Object.assign(order, { contractId: null, contractNo: null })
  for (const line of order.items) line.contractItemId = null
}

/**
 * Runs for orders with a contract only, which is why `contractId` can be taken as set. The totals
 * are read from the order table with the saved order among them, so its quantities are not added
 * again.
 */
function checkOrder(db: Database, order: StoredOrder): void {
  const contract = db(purchaseContracts).get(order.contractId!)
  const { contractNo: no, amountLimit } = contract
  // The order that a contract was made of is older than the contract.
  const holds =
    contract.sourceOrderId === order.id
      ? contract.supplierId === order.partnerId
      : isInForce(contract, order.partnerId, order.orderDate)
  // The currencies must agree because the amounts below are compared with the contract's limit
  // without conversion.
  if (!holds || contract.currency !== order.currency) {
    throw new Refusal(`合同 ${no} 不适用于该订单`, `Contract ${no} does not hold for this order`)
  }
  // Callers such as `placeByContract` pass only the contract's id; its number is filled in here.
  order.contractNo = no
  const placed = ordersOf(db, contract)
  for (const { id, materialId, qtyLimit } of contract.items) {
    // No limit means any quantity, and reaching the limit exactly is allowed. With a limit of 100,
    // orders of 60 and 40 pass, while 60 and 41 are refused.
    if (qtyLimit == null || orderedQty(placed, (line) => line.contractItemId === id) <= qtyLimit) continue
    const { materialCode: code } = lineMaterial(db, materialId)
    throw new Refusal(
      `${code} 超过合同数量上限 ${qtyLimit}`,
      `${code} exceeds the contract's limit of ${qtyLimit}`,
    )
  }
  // The same holds for the amount: null is unlimited, and only going above it is refused.
  if (amountLimit != null && orderedAmount(placed) > amountLimit) {
    throw new Refusal(`超过合同金额上限 ${amountLimit}`, `The contract's limit of ${amountLimit} is exceeded`)
  }
}

const needs = (action: string) => ({ perm: `scm:contract:${action}` })

export default defineModule({
  name: 'scm',
  menus: {
    '/scm': [
      purchasingGroup({
        id: 5060,
        name: ['采购合同', 'Purchase Contracts'],
        path: 'contract',
        component: 'scm/contract/index',
        icon: 'FileProtectOutlined',
        perms: 'scm:contract:list',
        roles: ['purchaser', 'gm'],
        buttons: {
          'scm:contract:add': ['新增', 'Add'],
          'scm:contract:edit': ['修改', 'Edit'],
          'scm:contract:remove': ['删除', 'Delete'],
          'scm:contract:approve': ['提交', 'Submit'],
          'scm:contract:close': ['关闭', 'Close'],
          'scm:contract:sign': ['我方签署', 'Sign'],
          'scm:contract:invite': ['签署链接', 'Signing links'],
        },
      }),
    ],
  },
  codeRules: { scm_contract: codeRule(['采购合同', 'Purchase contract'], 'PC') },
  records: { scm_contract: ['/scm/contract', 'scm:contract:edit'] },
  processes: [
    {
      key: 'scm_contract',
      name: '采购合同审批',
      category: 'PURCHASE',
      icon: 'FileProtectOutlined',
      document: '采购合同',
      perm: 'scm:contract:list',
      variables: [
        { field: 'name', label: '合同名称', type: 'INPUT' },
        { field: 'startDate', label: '生效日期', type: 'DATE' },
        { field: 'amountLimit', label: '金额上限', type: 'NUMBER' },
      ],
      flow: flow(approver('采购主管审批', head())),
    },
  ],
  listeners: [orderSaved.listen(({ db }, { order }) => order.contractId && checkOrder(db, order))],

  history({ db, on }) {
    const renew = (by: Actor, id: number, name: string) => {
      const { supplierId, contractType, items, endDate } = db(purchaseContracts).get(id)
      const terms = '供方按订单约定的日期送货。\n质保期为验收合格后十二个月。'
      // The renewal starts the day after the old contract ends. No end date is passed on, so
      // `termsOf` sets one a year later.
      const startDate = addDays(endDate, 1)
      return draftContract(by, { name, supplierId, contractType, items, startDate, terms, paymentDays: 30 })
    }
    on(-4, 'buy', 'buyer', (by) => {
      const contract = renew(by, 1, '主控芯片框架续签合同')
      submitContract(by, contract)
      // Only this renewal is submitted and approved; the one below stays a draft.
      approveFully(db, contract)
    })
    on(-1, 'buy', 'buyer', (by) => renew(by, 2, '同步电机增补合同'))
  },

  routes({ db, get, post, put, resource }) {
    const contracts = db(purchaseContracts)
    // Creating and editing have routes of their own further down, since they go through `termsOf`.
    resource<StoredPurchaseContract, PurchaseContractRow>('/scm/contract', purchaseContracts, {
      only: ['list', 'get', 'remove'],
      perms: 'scm:contract',
      search: ['contractNo', 'name', 'supplierName'],
      show: (contract) => showContract(db, contract),
      detail: (contract) => ({ items: showContractLines(db, contract) }),
      removing: (contract) => expectStatus(contract, 'DRAFT'),
      // A draft made from an order is linked to that order, so removing the contract has to free
      // it for another one. The lookup needs only the contract's id and works after the row has
      // gone.
      removed: (contract) => ordersOf(db, contract).forEach(releaseOrder),
    })
    get<PurchaseContractOrder[]>(
      '/scm/contract/:id/orders',
      ({ id }) => ordersOf(db, contracts.get(id)).map((order) => showOrderRow(db, 'purchase', order)),
      needs('list'),
    )
    post<number, PurchaseContractPayload>(
      '/scm/contract',
      (call) => draftContract(call, { ...call.body, tenderNo: null }).id,
      needs('add'),
    )
    put<void, PurchaseContractPayload>(
      '/scm/contract/:id',
      ({ id, body }) => editContract(db, contracts.get(id), body),
      needs('edit'),
    )
    post<number>(
      '/scm/contract/from-order/:id',
      (call) => contractFromOrder(call, db(orders.purchase).get(call.id)).id,
      needs('add'),
    )
    post<boolean>(
      '/scm/contract/:id/submit',
      (call) => submitContract(call, contracts.get(call.id)),
      needs('approve'),
    )
    post<void, { reason?: string }>(
      '/scm/contract/:id/close',
      ({ id, body }) => {
        // Only an active contract can be closed, and a reason of blanks is refused. Orders already
        // placed keep their link.
        expectStatus(contracts.get(id), 'ACTIVE')
        if (!body.reason?.trim()) throw new Refusal('请填写关闭原因', 'Enter the reason')
        contracts.update(id, { status: 'CLOSED', closeReason: body.reason })
      },
      needs('close'),
    )
    get<ActivePurchaseContract[]>(
      '/scm/contract/active',
      ({ query }) => {
        // While an order is being edited, its own quantities must not count as used up. Without
        // `excludeOrderId` the comparison is with NaN, which no id equals, so all orders count.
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
