/*
 * Puts sales contracts on the server, with their menus, numbering, approval process and routes,
 * and with the listeners that keep orders and contracts in step. An order with a contract passes
 * checkOrder when it is saved, which applies the agreed amounts and refuses what the contract does
 * not cover. Its approval then concludes the quotation and opportunity behind the contract.
 * Whichever of the two is removed, the other loses its link to it. The records themselves are made
 * and changed by contractBook.ts for the most part.
 */
import type {
  ActiveSalesContract,
  SalesContractOrder,
  SalesContractPayload,
  SalesContractRow,
} from '../../../src/api/crm/contract.ts'
import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call, type PageMenu } from '../../module.ts'
import { round2 } from '../../money.ts'
import { codeRule } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { workHandedOver } from '../hr/staff.ts'
import { expectStatus } from '../scm/contracts.ts'
import { sellingGroup } from '../scm/menuGroups.ts'
import {
  orderApproved,
  orderedAmount,
  orderRemoved,
  orders,
  orderSaved,
  orderUnapproved,
  showOrderRow,
  totalsOf,
  type StoredOrder,
} from '../scm/orderBook.ts'
import { customerRemoving } from '../scm/partners.ts'
import { noteOrder, orderQuotation, quotations } from '../scm/quotationBook.ts'
import { revokeLinks } from '../scm/signing/signing.ts'
import { approver, flow, head } from '../workflow/design.ts'
import { allocateToPlans, givenUpAmount } from './collections.ts'
import {
  contractFromOrder,
  draftSalesContract,
  editSalesContract,
  expectFreeOrder,
  holdsFor,
  isInForce,
  ordersOfContract,
  salesContracts,
  showSalesContract,
  showSalesContractLines,
  submitSalesContract,
  type StoredSalesContract,
} from './contractBook.ts'
import { contractHistory } from './contractHistory.ts'
import { salesGroup } from './menuGroups.ts'
import { nameOrder } from './opportunityBook.ts'
import { opportunities, opportunityRemoving } from './tables.ts'

/**
 * Runs for an order that has its salesContractId, and must find it in the table, as the sums below
 * are taken over the contract's orders with this one among them. A refusal comes after the order
 * was changed, so the caller has to undo the save.
 */
function checkOrder(db: Database, order: StoredOrder): void {
  const contract = db(salesContracts).get(order.salesContractId!)
  const { contractNo: no, contractType, amount } = contract
  if (!holdsFor(db, contract, order)) {
    throw new Refusal(`合同 ${no} 不适用于该订单`, `Contract ${no} does not hold for this order`)
  }
  order.salesContractNo = no
  // Comes before the sums, which need the final amounts. An order past the draft keeps the amounts
  // it has.
  if (order.status === 'DRAFT') takeAgreedAmounts(contract, order)
  // With 15 agreed and 10 ordered before, 6 more leave -1 and are refused. Lines without a
  // quantity have null here and count as 0, so they do not run out.
  const overdrawn = showSalesContractLines(db, contract).find(({ remainingQty }) => (remainingQty ?? 0) < 0)
  if (overdrawn) {
    const code = overdrawn.materialCode
    throw new Refusal(`${code} 超过合同剩余数量`, `${code} exceeds what remains of the contract`)
  }
  // Quantities limit a fixed contract: its rounded parts may come to a cent more than its amount.
  const ordered = orderedAmount(ordersOfContract(db, contract))
  // A framework contract with an amount of 0 has no ceiling.
  if (contractType === 'FRAMEWORK' && amount && ordered > amount) {
    throw new Refusal(`超过合同 ${no} 的金额`, `The amount of contract ${no} is exceeded`)
  }
}

/** A line's price has too few decimals for its discount, so its amount is a part of what was signed. */
function takeAgreedAmounts({ items }: StoredSalesContract, order: StoredOrder): void {
  for (const line of order.items) {
    const agreed = items.find(({ id }) => id === line.salesContractItemId)
    // Of 15,000 signed for 6,164,975, an order of 5,000 gets 2,054,991.67. Three such orders come
    // to 6,164,975.01, the extra cent that checkOrder lets pass. Lines without an agreed quantity
    // keep the amount they have.
    if (agreed?.qtyLimit) line.amount = round2((agreed.amount * line.qty) / agreed.qtyLimit)
  }
  Object.assign(order, totalsOf(order.items))
}

/**
 * For a contract without lines, which can name one order and no more. The order itself is not
 * marked; isTaken and ordersOfContract find the link from the contract's side. Unlike holdsFor,
 * this does not look at the contract's dates.
 */
function attachOrder(contract: StoredSalesContract, order: StoredOrder): void {
  expectStatus(contract, 'ACTIVE')
  const { contractNo: no, customerId, currency } = contract
  if (contract.items.length || contract.orderId) {
    throw new Refusal(`合同 ${no} 已有明细或销售订单`, `Contract ${no} has lines or an order already`)
  }
  if (order.partnerId !== customerId || order.currency !== currency) {
    throw new Refusal(`合同 ${no} 不适用于该订单`, `Contract ${no} does not hold for this order`)
  }
  Object.assign(contract, { orderId: order.id, orderNo: order.orderNo })
}

/** What the contract came from is ordered with it, and must not be ordered again. */
function concludeSources(by: Actor, order: StoredOrder): void {
  const { quotationId, opportunityId } = by.db(salesContracts).get(order.salesContractId!)
  const quotation = by.db(quotations).find(quotationId)
  // A quotation in another status is left alone, so one that has been concluded is not noted
  // twice.
  if (quotation?.status === 'APPROVED') noteOrder(by, quotation, order)
  nameOrder(by.db(opportunities).find(opportunityId), order)
}

/**
 * The lines are released with the order, as their ids mean nothing without the contract.
 */
function releaseOrder(order: StoredOrder): void {
  Object.assign(order, { salesContractId: null, salesContractNo: null })
  for (const line of order.items) line.salesContractItemId = null
}

/**
 * `names` picks the contracts that stand in the way, and the first one found is given in the
 * message. For an order that loses its approval, both ends of the link must match: that holds for
 * a contract made of the order, but not for one it was merely placed under.
 */
function refuseIfNamed(db: Database, names: (contract: StoredSalesContract) => unknown): void {
  const no = db(salesContracts).rows.find(names)?.contractNo
  if (no) throw new Refusal(`已被销售合同 ${no} 引用`, `Sales contract ${no} refers to it`)
}

const needs = (action: string) => ({ perm: `crm:contract:${action}` })

/**
 * Shared by the two menu entries below, which differ in id, path and component. The crm:contract
 * buttons match the permissions that `needs` builds for the routes.
 */
const page = {
  name: ['销售合同', 'Sales Contracts'],
  icon: 'FileProtectOutlined',
  perms: 'crm:contract:list',
  roles: ['sales', 'gm'],
  buttons: {
    'crm:contract:add': ['新增', 'Add'],
    'crm:contract:edit': ['修改', 'Edit'],
    'crm:contract:remove': ['删除', 'Delete'],
    'scm:salesContract:sign': ['我方签署', 'Sign'],
    'scm:salesContract:invite': ['签署链接', 'Signing links'],
    'scm:salesContract:edit': ['撤回修改', 'Withdraw and edit'],
  },
} satisfies Partial<PageMenu>

export default defineModule({
  name: 'crm',
  menus: {
    '/crm': [salesGroup({ ...page, id: 9004, path: 'contract', component: 'crm/contract/index' })],
    '/scm': [
      sellingGroup({ ...page, id: 5061, path: 'sales-contract', component: 'scm/salesContract/index' }),
    ],
  },
  codeRules: { crm_contract: codeRule(['销售合同', 'Sales contract'], 'SC') },
  processes: [
    {
      key: 'crm_contract',
      name: '销售合同审批',
      category: 'SALES',
      icon: 'FileProtectOutlined',
      document: '销售合同',
      perm: 'crm:contract:list',
      variables: [
        { field: 'name', label: '合同名称', type: 'INPUT' },
        { field: 'currency', label: '币种', type: 'INPUT' },
        { field: 'amount', label: '合同金额', type: 'NUMBER' },
        { field: 'endDate', label: '结束日期', type: 'DATE' },
      ],
      flow: flow(approver('销售主管审批', head())),
    },
  ],
  listeners: [
    orderSaved.listen(({ db }, { order }) => order.salesContractId && checkOrder(db, order)),
    orderApproved.listen((by, { order }) => order.salesContractId && concludeSources(by, order)),
    orderUnapproved.listen(({ db }, { order }) =>
      refuseIfNamed(db, ({ id, orderId }) => id === order.salesContractId && orderId === order.id),
    ),
    orderRemoved.listen(({ db }, { kind, order }) => {
      // Orders of other kinds have a table of their own, so their ids may coincide with those of
      // sales orders. Once orderId is gone, editSalesContract treats the goods of a draft as its
      // own and lets them be edited.
      const contract = kind === 'sales' && db(salesContracts).rows.find(({ orderId }) => orderId === order.id)
      if (contract) Object.assign(contract, { orderId: null, orderNo: null })
    }),
    customerRemoving.listen(({ db }, { id, name }) => {
      // A contract in whatever status counts, closed ones included.
      if (!db(salesContracts).rows.some(({ customerId }) => customerId === id)) return
      throw new Refusal(
        `「${name}」已有销售合同，只能停用`,
        `"${name}" has sales contracts and can only be disabled`,
      )
    }),
    opportunityRemoving.listen(({ db }, { id }) => refuseIfNamed(db, (row) => row.opportunityId === id)),
    workHandedOver.listen(({ db }, { fromUserId, toUserId }) => {
      // Just the owner changes. The creator stays, and ownedBy in contractBook.ts names both.
      for (const row of db(salesContracts).rows) if (row.ownerId === fromUserId) row.ownerId = toUserId
    }),
  ],
  history: contractHistory,

  dashboard(call) {
    const { can, say } = call
    const count = seenBy(call)(salesContracts).rows.filter(({ status }) => status === 'COMPANY_SIGN').length
    // Counts what the user can see, but shows it just to those who may sign.
    if (!count || !can('scm:salesContract:sign')) return {}
    const title = say('待我方签署的销售合同', 'Sales contracts to sign')
    const link = '/crm/contract?status=COMPANY_SIGN'
    return { todos: [{ module: say('客户', 'CRM'), title, count, level: 'normal', link }] }
  },

  routes({ db, get, post, put, resource }) {
    // A contract outside the caller's data scope is not found here, so the routes that use this
    // need no owner check of their own.
    const contractOf = (call: Call<unknown>) => seenBy(call)(salesContracts).get(call.id)
    resource<StoredSalesContract, SalesContractRow>('/crm/contract', salesContracts, {
      only: ['list', 'get', 'remove'],
      perms: 'crm:contract',
      search: ['contractNo', 'name', 'customerName'],
      show: (contract) => showSalesContract(db, contract),
      // Adds to the row what showSalesContract leaves out. The installments are measured against
      // the amount less what was given up, so goods that were returned and refunded do not leave
      // one open.
      detail: (contract) => ({
        items: showSalesContractLines(db, contract),
        plans: allocateToPlans(
          contract.plans,
          showSalesContract(db, contract).receivedAmount ?? 0,
          contract.amount - givenUpAmount(contract, ordersOfContract(db, contract)),
        ),
      }),
      removing: (contract) => expectStatus(contract, 'DRAFT'),
      // A draft has an order if it was made of one, and that order becomes free for another
      // contract. The removed record still carries the ids that ordersOfContract needs.
      removed: (contract) => ordersOfContract(db, contract).forEach(releaseOrder),
    })
    get<SalesContractOrder[]>(
      '/crm/contract/:id/orders',
      (call) =>
        ordersOfContract(seenBy(call), contractOf(call)).map((order) => showOrderRow(db, 'sales', order)),
      needs('list'),
    )
    get<ActiveSalesContract[]>(
      '/crm/contract/active',
      ({ query }) =>
        db(salesContracts)
          .rows.filter(
            (row) => row.items.length && isInForce(row, Number(query.customerId), query.date || day()),
          )
          .map((contract) => {
            const { id, contractNo, name, currency, exchangeRate, contractType } = contract
            // The order being edited must not count against itself: with 15 agreed and 10 in that
            // order, the form has to offer 15 and not 5. Without excludeOrderId the comparison is
            // with NaN, and no order is left out.
            const others = ordersOfContract(db, contract).filter(
              (row) => row.id !== Number(query.excludeOrderId),
            )
            const items = showSalesContractLines(db, contract, others)
            return { id, contractNo, name, currency, exchangeRate, contractType, items }
          }),
      { perm: ['scm:sales:add', 'scm:sales:edit'] },
    )
    post<number, SalesContractPayload>(
      '/crm/contract',
      (call) => draftSalesContract(call, call.body).id,
      needs('add'),
    )
    post<number>(
      '/crm/contract/from-order/:id',
      (call) => contractFromOrder(call, seenBy(call)(orders.sales).get(call.id)).id,
      needs('add'),
    )
    put<void, SalesContractPayload>(
      '/crm/contract/:id',
      (call) => editSalesContract(call, contractOf(call), call.body),
      needs('edit'),
    )

    // Makes a POST route for an action on one contract, with the edit permission. What `act`
    // returns is handed on as the result.
    const step = (path: string, act: (contract: StoredSalesContract, call: Call) => unknown) =>
      post(`/crm/contract/:id/${path}`, (call) => act(contractOf(call), call), needs('edit'))

    step('submit', (contract, call) => submitSalesContract(call, contract))
    step('order/:orderId', (contract, call) => {
      const order = seenBy(call)(orders.sales).get(Number(call.params.orderId))
      // Checks the order's side, that it is approved and has no contract; attachOrder checks the
      // contract's side.
      expectFreeOrder(db, order)
      attachOrder(contract, order)
    })
    step('to-order', (contract, call) => {
      // The edit permission of the step does not cover this, as it creates an order too.
      if (!call.can('scm:sales:add')) throw new Refusal('无权新增销售订单', 'You may not add sales orders')
      if (!contract.quotationId) throw new Refusal('合同未关联报价单', 'The contract has no quotation')
      const warehouseId = Number(call.query.warehouseId) || null
      const order = orderQuotation(call, db(quotations).get(contract.quotationId), { warehouseId })
      // orderQuotation may have joined the two already: an order under a contract with lines
      // carries salesContractId, and a lump sum carries orderId. Attaching again would then be
      // refused. If neither is set, attachOrder links them, or refuses a contract that has lines.
      if (contract.orderId !== order.id && order.salesContractId !== contract.id) attachOrder(contract, order)
      return order.id
    })
    step('complete', (contract) => {
      expectStatus(contract, 'ACTIVE')
      contract.status = 'COMPLETED'
    })
    step('terminate', (contract, { query }) => {
      expectStatus(contract, 'ACTIVE')
      if (!query.reason?.trim()) throw new Refusal('请填写终止原因', 'Please enter the termination reason')
      Object.assign(contract, { status: 'TERMINATED', terminateReason: query.reason })
    })
    step('close', (contract) => {
      // Drafts are left out, as they can be edited or deleted. The links are revoked as well, so
      // that a paper sent out before can no longer be opened for signing.
      expectStatus(contract, 'COMPANY_SIGN', 'PARTY_SIGN', 'ACTIVE')
      revokeLinks(db, 'sales', contract)
      contract.status = 'CLOSED'
    })
  },
})
