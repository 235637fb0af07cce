// Opportunities are opened, moved through their stages and ordered here and nowhere else.
import type { OpportunityItemPayload, OpportunityPayload } from '../../../src/api/crm/opportunity.ts'
import type { OpportunityStage } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, now, unlessOver } from '../../clock.ts'
import { round2, sumOf } from '../../money.ts'
import { nextNo } from '../../numbers.ts'
import { placeOrder, type OrderInput, type StoredOrder } from '../scm/orderBook.ts'
import { customers } from '../scm/partners.ts'
import { materials } from '../wms/catalogue.ts'
import { joinContract } from './contractBook.ts'
import { contacts, opportunities, setProfile, type StoredOpportunity } from './tables.ts'

/**
 * Chance of winning in percent for each stage. The keys also serve as the list of valid stages, so
 * a stage missing here is refused when opening or moving an opportunity.
 */
const PROBABILITY = { INITIAL: 10, NEEDS: 30, PROPOSAL: 50, NEGOTIATION: 80, WON: 100, LOST: 0 }

export type OpportunityInput = Partial<OpportunityPayload> & Pick<OpportunityPayload, 'name' | 'customerId'>

/**
 * Takes anything with a stage, so it can judge a stage that is only being proposed as well as a
 * stored row.
 */
export const isOpen = ({ stage }: { stage: OpportunityStage }): boolean => stage !== 'WON' && stage !== 'LOST'

/**
 * Rounds each line by itself, and the total adds up the rounded lines: 3 at 1.111 counts as 3.33,
 * not 3.333.
 */
export const lineAmount = ({ qty, price }: OpportunityItemPayload): number => round2(qty * price)

export function openOpportunity(by: Actor, input: OpportunityInput): StoredOpportunity {
  const stage = input.stage ?? 'INITIAL'
  // Tests own keys, so inherited names such as toString do not pass as stages. WON and LOST are
  // reached through changeStage only, which records the closing date.
  if (!Object.hasOwn(PROBABILITY, stage) || !isOpen({ stage })) {
    throw new Refusal('新商机只能处于进行中的阶段', 'A new opportunity must be at an open stage')
  }
  // The terms are worked out first, so refused input uses up no number. The history starts with an
  // entry that comes from no stage.
  return by.db(opportunities).insert({
    ...termsOf(by, input, stage),
    oppNo: nextNo(by.db, 'crm_opp'),
    stage,
    stages: [{ fromStage: null, toStage: stage, userName: by.user.nickname, createTime: now() }],
    ...madeBy(by),
  })
}

/**
 * Replaces the terms as a whole instead of merging them: an omitted field falls back to its
 * default, so leaving out the items empties the lines and leaving out the owner makes the editing
 * user the owner. The stage in the input is ignored.
 */
export function editOpportunity(by: Actor, opportunity: StoredOpportunity, input: OpportunityInput): void {
  if (!isOpen(opportunity)) throw new Refusal('已结束的商机不能修改', 'A closed opportunity cannot be edited')
  Object.assign(opportunity, termsOf(by, input, opportunity.stage))
}

/**
 * Moves between stages in any direction, except out of WON. A lost opportunity can therefore be
 * taken up again.
 */
export function changeStage(
  { db, user }: Actor,
  opportunity: StoredOpportunity,
  stage: OpportunityStage,
  lostReason = '',
): void {
  // The old stage is copied before the row changes, since the history entry needs it. All refusals
  // come before the first write and leave the row untouched.
  const { stage: fromStage, customerId } = opportunity
  if (!Object.hasOwn(PROBABILITY, stage)) throw new Refusal('阶段无效', 'There is no such stage')
  if (fromStage === 'WON') throw new Refusal('商机已赢单', 'The opportunity has been won')
  if (fromStage === stage) throw new Refusal('商机已处于该阶段', 'The opportunity is at this stage already')
  if (stage === 'LOST' && !lostReason.trim())
    throw new Refusal('请填写输单原因', 'Please enter the lost reason')

  opportunity.stages.push({ fromStage, toStage: stage, userName: user.nickname, createTime: now() })
  // These fields follow from the stage. Going from NEGOTIATION to LOST sets probability 0, today's
  // date and the trimmed reason; going on to NEEDS sets 30 and clears the other two.
  Object.assign(opportunity, {
    stage,
    probability: PROBABILITY[stage],
    closeDate: isOpen({ stage }) ? null : day(),
    lostReason: stage === 'LOST' ? lostReason.trim() : null,
  })
  // Winning also marks the customer as a closed deal in its CRM profile.
  if (stage === 'WON') setProfile(db, customerId, { stage: 'DEAL' })
}

/** The order is a draft at the agreed prices, which no promotion lowers again. */
export function orderOpportunity(
  by: Actor,
  opportunity: StoredOpportunity,
  { warehouseId, deliveryDate }: Pick<OrderInput, 'warehouseId' | 'deliveryDate'> = {},
): StoredOrder {
  // An opportunity gives one order at a time. The stored number blocks a second, until removal of
  // the order clears it through the listener in opportunities.ts.
  const { stage, salesOrderNo, customerId, ownerId, expectedDate, items, name } = opportunity
  if (stage !== 'WON') throw new Refusal('赢单后才能生成销售订单', 'Only a won opportunity can be ordered')
  if (salesOrderNo) throw new Refusal(`已生成销售订单 ${salesOrderNo}`, `Sales order ${salesOrderNo} exists`)
  if (!items.length) throw new Refusal('商机没有产品明细', 'The opportunity has no product lines')

  // A delivery date from the caller comes first; an empty one falls back to the expected date as
  // unlessOver lets it through. The opportunity's owner becomes the salesman.
  const order = placeOrder(by, 'sales', {
    partnerId: customerId,
    warehouseId,
    deliveryDate: deliveryDate || unlessOver(expectedDate),
    salesmanId: ownerId,
    remark: name,
    items,
    source: 'CRM',
  })
  nameOrder(opportunity, order)
  joinContract(by, order)
  return order
}

/** The first order that came of it is its own; there is no second. */
export function nameOrder(opportunity: StoredOpportunity | undefined, { id, orderNo }: StoredOrder): void {
  // An order that is already named stays, so a later one from another quotation does not replace
  // it.
  if (opportunity && !opportunity.salesOrderId) {
    Object.assign(opportunity, { salesOrderId: id, salesOrderNo: orderNo })
  }
}

/**
 * Checks and completes the input for both opening and editing. The stage comes from the caller
 * because it only decides the default probability here.
 */
function termsOf({ db, user }: Actor, input: OpportunityInput, stage: OpportunityStage) {
  const { id: customerId } = db(customers).get(input.customerId)
  const { name, contactId = null } = input
  if (!name?.trim()) throw new Refusal('请输入商机名称', 'Please enter the opportunity name')
  if (contactId && db(contacts).get(contactId).customerId !== customerId) {
    throw new Refusal('联系人不属于该客户', 'The contact belongs to another customer')
  }
  // The condition is written positively so that a missing or non-numeric quantity or price fails
  // too. A tax rate of 0 is kept; only an absent one becomes 13.
  const items = (input.items ?? []).map(({ materialId, qty, price, taxRate }) => {
    const { code } = db(materials).get(materialId)
    if (qty > 0 && price >= 0) return { materialId, qty, price, taxRate: taxRate ?? 13 }
    throw new Refusal(`${code} 的数量或单价无效`, `The quantity or price of ${code} is not valid`)
  })
  // Lines take precedence over a typed amount: 2 at 100 and 1 at 50.5 give 250.5 whatever the
  // input says. Without lines the typed amount stands, or null.
  return {
    name,
    customerId,
    contactId,
    items,
    amount: items.length ? sumOf(items, lineAmount) : (input.amount ?? null),
    probability: input.probability ?? PROBABILITY[stage],
    expectedDate: input.expectedDate || null,
    source: input.source ?? null,
    campaignId: input.campaignId ?? null,
    ownerId: input.ownerId ?? user.id,
    remark: input.remark ?? null,
  }
}
