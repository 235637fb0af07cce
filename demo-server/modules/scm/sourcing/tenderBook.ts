// A tender from its draft to the award. The buyer's page and the supplier portal both go through here.
import type {
  Tender,
  TenderAward,
  TenderBid,
  TenderPayload,
  TenderRow,
} from '../../../../src/api/scm/tender.ts'
import { madeBy, type Actor } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { isDate, now, unlessOver } from '../../../clock.ts'
import { notifyPartner, settleMessages } from '../../../messages.ts'
import { round2, round4, sumOf } from '../../../money.ts'
import { nextNo } from '../../../numbers.ts'
import { defineTable, type Database } from '../../../state.ts'
import { draftContract } from '../contracts.ts'
import { suppliers } from '../partners.ts'
import {
  demandLines,
  expectPrice,
  expectStatus,
  nextLineId,
  orderBySupplier,
  UNORDERED,
  withMaterial,
  type Demand,
  type DemandLine,
} from './documents.ts'

export interface BidInput extends Partial<Pick<TenderBid, 'deliveryDays' | 'remark'>> {
  supplierId: number
  items: { tenderItemId: number; price: number; taxRate?: number | null }[]
}

/**
 * What the input may leave out is filled in by `placeBid`. The lines stand in the order of the
 * tender's items, and `awardTender` pairs the two by position.
 */
export interface StoredBid extends Required<BidInput> {
  id: number
  totalAmount: number
  bidTime: string
  items: { tenderItemId: number; price: number; taxRate: number }[]
}

/**
 * The counts and the winner's name are derived in `showTenderRow`, so they can't fall out of step
 * with the bids.
 */
export interface StoredTender extends Omit<TenderRow, 'supplierCount' | 'bidCount' | 'awardSupplierName'> {
  awardSupplierId: number | null
  supplierIds: number[]
  items: DemandLine[]
  bids: StoredBid[]
}

export const tenders = defineTable<StoredTender>()

type TenderInput = Omit<TenderPayload, 'items'> & { items: Demand[] }

/**
 * Shared by drafting and editing, so both keep to the same rules. It only builds the contents and
 * leaves storing them to the caller.
 */
function contentsOf(db: Database, { title, deadline, remark, supplierIds, items }: TenderInput) {
  if (!title?.trim()) throw new Refusal('请填写招标主题', 'Enter the tender subject')
  // The pattern fixes the places of date and time, and the first ten characters must then be a
  // real date: 2030-02-30 has the right shape but is refused.
  if (!/^.{10}[T ]\d\d:\d\d:\d\d$/.test(deadline) || !isDate(deadline.slice(0, 10))) {
    throw new Refusal('投标截止时间无效', 'The bid deadline is not valid')
  }
  if (!supplierIds?.length) throw new Refusal('请选择受邀供应商', 'Select the suppliers to invite')
  // Deadlines are compared as text with `now()`, and a T sorts after a space, so both have to be
  // written the same way. A supplier chosen twice is kept once; otherwise it would be told twice
  // and counted twice.
  return {
    title,
    deadline: deadline.replace('T', ' '),
    remark: remark || null,
    supplierIds: [...new Set(supplierIds)].map((id) => db(suppliers).get(id).id),
    items: demandLines(db, items),
  }
}

export const draftTender = (by: Actor, input: TenderInput): StoredTender =>
  by.db(tenders).insert({
    ...contentsOf(by.db, input),
    tenderNo: nextNo(by.db, 'scm_tender'),
    status: 'DRAFT',
    bids: [],
    openTime: null,
    awardSupplierId: null,
    awardReason: null,
    contractNo: null,
    orderNo: null,
    ...madeBy(by),
  })

/**
 * The contents are checked before anything is assigned, so a refused edit leaves the draft as it
 * was.
 */
export function editTender(db: Database, tender: StoredTender, input: TenderInput): void {
  expectStatus(tender, 'DRAFT')
  Object.assign(tender, contentsOf(db, input))
}

/**
 * At the very second of the deadline bidding is already over.
 */
export const isPastDeadline = ({ deadline }: StoredTender): boolean => deadline <= now()

export const bidOf = ({ bids }: StoredTender, supplierId: number): StoredBid | undefined =>
  bids.find((bid) => bid.supplierId === supplierId)

/**
 * Past the deadline missing bids don't matter; before it, every invited supplier must have bid, so
 * that an opening shuts nobody out.
 */
export const canBeOpened = (tender: StoredTender): boolean =>
  tender.status === 'BIDDING' &&
  (isPastDeadline(tender) || tender.supplierIds.every((id) => bidOf(tender, id)))

/** What a supplier may know of: published, with it among the invited. */
export const tendersInviting = (db: Database, supplierId: number): StoredTender[] =>
  db(tenders).rows.filter(({ status, supplierIds }) => status !== 'DRAFT' && supplierIds.includes(supplierId))

export function publishTender(db: Database, tender: StoredTender): void {
  expectStatus(tender, 'DRAFT')
  if (isPastDeadline(tender)) throw new Refusal('投标截止时间已过，请先修改', 'The bid deadline has passed')
  // Set before the messages go out, because `tell` mentions the deadline only while the tender is
  // BIDDING.
  tender.status = 'BIDDING'
  for (const id of tender.supplierIds) tell(db, tender, id, '邀请投标')
}

export function cancelTender(db: Database, tender: StoredTender): void {
  expectStatus(tender, 'DRAFT', 'BIDDING', 'OPENED')
  // Read before the status changes. Nobody has heard of a draft, so its cancelling is told to no
  // one.
  const invited = tender.status === 'DRAFT' ? [] : tender.supplierIds
  tender.status = 'CANCELLED'
  for (const id of invited) tell(db, tender, id, '已取消')
}

/**
 * The message carries the tender number as its `matter`, the same key by which `openBids` settles
 * the messages later.
 */
function tell(db: Database, tender: StoredTender, supplierId: number, what: string): void {
  const { id, tenderNo, title, deadline, status } = tender
  notifyPartner(db, 'supplierId', supplierId, {
    title: `招标 ${tenderNo} ${what}`,
    content: status === 'BIDDING' ? `${title}，投标截止 ${deadline}` : title,
    category: 'REMIND',
    link: `/portal/tender?id=${id}`,
    matter: tenderNo,
  })
}

/** Replaces the supplier's earlier bid. The buyer may enter one that came on paper until the bids are opened. */
export function placeBid({ db, user }: Actor, tender: StoredTender, input: BidInput): void {
  expectStatus(tender, 'BIDDING')
  const { supplierId, deliveryDays = null, remark } = input
  if (!tender.supplierIds.includes(supplierId))
    throw new Refusal('该供应商未受邀', 'The supplier is not invited')
  // Only a user who belongs to a supplier has a `supplierId`, so the buyer isn't held to the
  // deadline.
  if (user.supplierId && isPastDeadline(tender))
    throw new Refusal('投标已截止', 'The bid deadline has passed')
  // Going through the tender's items and not the input gives every bid the same order and ignores
  // lines that belong to no item. Later steps depend on this when they pair by index.
  const items = tender.items.map(({ id }) => {
    const line = input.items?.find(({ tenderItemId }) => tenderItemId === id)
    // The loose comparison catches both null and a missing line or price, but lets a price of 0
    // through to `expectPrice`.
    if (line?.price == null) throw new Refusal('请为每个物料报价', 'Quote a price for every material')
    const taxRate = line.taxRate ?? 13
    expectPrice(line.price, taxRate)
    return { tenderItemId: id, price: round4(line.price), taxRate }
  })
  // Each line is rounded to cents before the total is formed: 3 pieces at 77.7731 come to 233.3193
  // and count as 233.32. The total so equals the sum of the amounts shown per line.
  const amounts = items.map(({ price }, index) => round2(price * tender.items[index]!.qty))
  const bid = { supplierId, deliveryDays, remark: remark || null, items, totalAmount: sumOf(amounts, Number) }
  const earlier = bidOf(tender, supplierId)
  // An earlier bid is overwritten in place and keeps its id and position, so a supplier has at
  // most one bid and `bidOf` finds the current one.
  if (earlier) Object.assign(earlier, bid, { bidTime: now() })
  else tender.bids.push({ ...bid, id: nextLineId(db), bidTime: now() })
}

export function openBids(db: Database, tender: StoredTender): void {
  expectStatus(tender, 'BIDDING')
  if (!canBeOpened(tender)) {
    throw new Refusal('未到截止时间，且仍有供应商未投标', 'The deadline has not passed and bids are missing')
  }
  // `openTime` is what lifts the seal in `showTenderParts`, and the new status stops further bids.
  Object.assign(tender, { status: 'OPENED', openTime: now() })
  settleMessages(db, tender.tenderNo)
}

/**
 * The order or contract is made first and the tender marked as awarded after it, so a refusal on
 * the way, such as a missing warehouse, leaves it OPENED.
 */
export function awardTender(by: Actor, tender: StoredTender, award: TenderAward): void {
  expectStatus(tender, 'OPENED')
  const { supplierId, target, warehouseId } = award
  const bid = bidOf(tender, supplierId)
  if (!bid) throw new Refusal('该供应商没有投标', 'The supplier has not bid')
  // `UNORDERED` is spread last so that it overrides whatever the line holds in the same fields.
  const purchases = tender.items.map((line, index) => {
    return { ...bid.items[index]!, supplierId, leadDays: bid.deliveryDays, line: { ...line, ...UNORDERED } }
  })
  if (target === 'ORDER') {
    if (!warehouseId) throw new Refusal('请选择仓库', 'Select a warehouse')
    const head = { source: 'TENDER', remark: `招标 ${tender.tenderNo}`, warehouseId } as const
    // All purchases name the one winner, so grouping by supplier yields a single order and the
    // first is taken.
    tender.orderNo = orderBySupplier(by, head, purchases)[0]!.orderNo
  } else if (target === 'CONTRACT') {
    // The tendered quantity becomes the contract's limit for each material, at the price and tax
    // rate of the bid.
    tender.contractNo = draftContract(by, {
      name: tender.title,
      supplierId,
      contractType: 'FIXED',
      tenderNo: tender.tenderNo,
      startDate: award.startDate || undefined,
      endDate: award.endDate || undefined,
      items: purchases.map(({ line: { materialId, qty, requiredDate, remark }, price, taxRate }) => {
        return { materialId, price, taxRate, remark, qtyLimit: qty, deliveryDate: unlessOver(requiredDate) }
      }),
    }).contractNo
  }
  Object.assign(tender, { status: 'AWARDED', awardSupplierId: supplierId, awardReason: award.reason || null })
  // Told are those who bid, winner and losers alike. Invited suppliers that never bid hear
  // nothing.
  for (const { supplierId: id } of tender.bids)
    tell(by.db, tender, id, id === supplierId ? '已中标' : '未中标')
}

export function showTenderRow(db: Database, tender: StoredTender): TenderRow {
  const { items: _items, bids, supplierIds, awardSupplierId, ...fields } = tender
  // No winner yet gives null and not an error, as the lookup is by `find`.
  const awardSupplierName = db(suppliers).find(awardSupplierId)?.name ?? null
  return { ...fields, awardSupplierName, supplierCount: supplierIds.length, bidCount: bids.length }
}

/**
 * Spread in place of the bid until there is an `openTime`. A tender cancelled while bidding never
 * gets one, so its bids stay sealed for good.
 */
const SEALED = { totalAmount: null, deliveryDays: null, remark: null, items: [] }

/** Until the opening the buyer learns who has bid, and nothing of what. */
export const showTenderParts = (
  db: Database,
  tender: StoredTender,
): Pick<Tender, 'suppliers' | 'items' | 'bids'> => ({
  items: tender.items.map((line) => withMaterial(db, line)),
  suppliers: tender.supplierIds.map((id) => {
    // `bid` says only whether the supplier has bid, which may be known before the opening.
    const { code, name } = db(suppliers).get(id)
    return { id, supplierId: id, supplierCode: code, supplierName: name, bid: Boolean(bidOf(tender, id)) }
  }),
  bids: tender.bids.map((bid) => ({
    ...(tender.openTime ? bid : SEALED),
    id: bid.id,
    supplierId: bid.supplierId,
    supplierName: db(suppliers).get(bid.supplierId).name,
  })),
})
