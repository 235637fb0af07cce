// Fourteen months of orders. Most are carried out within two weeks; a few are closed short, and the newest still wait.
import type { OrderKind } from '../../../src/utils/scm/kinds.ts'
import { actor, type Actor } from '../../access.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { announce } from '../../signals.ts'
import type { Story } from '../../story.ts'
import { materials, type StoredMaterial } from '../wms/catalogue.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveFully } from '../workflow/start.ts'
import {
  closeOrder,
  isUnderWay,
  orderFallsDue,
  placeOrder,
  submitOrder,
  type OrderInput,
  type StoredOrder,
} from './orderBook.ts'
import { customers } from './partners.ts'

/** Those who come back most often stand here more than once. */
const REGULAR_CUSTOMERS = [1, 1, 1, 2, 2, 3, 3, 4, 5, 5, 7, 8, 9, 9, 9, 10, 11, 12, 14, 17, 18, 19, 21, 22]
/**
 * Their orders are in EUR, free of tax and without a whole discount. Both numbers must also stand
 * among the regular customers, or no order would be made for them.
 */
const EURO_CUSTOMERS = [10, 22]
/** The turn from which orders are larger: nobody's first look at the company should show a fall. */
const GROWING_SINCE = 129
/** Its order goes out today. On the first days of a month there is little else to compare with the month before. */
const LARGEST_TURN = 137
/**
 * Taken in turn, not by chance: turn 2 goes to supplier 6, turn 5 to supplier 7, and supplier 1
 * gets three turns in nine.
 */
const REGULAR_SUPPLIERS = [1, 3, 6, 1, 4, 7, 1, 5, 2]

/**
 * Draws two to four times and drops repeats, so an order never lists a material twice but may end
 * up with fewer lines than draws.
 */
const someOf = ({ pick, between }: Story, goods: StoredMaterial[]) => [
  ...new Set(Array.from({ length: between(2, 4) }, () => pick(goods))),
]

function salesOrder(story: Story, turn: number): OrderInput {
  const { db, pick, between } = story
  const goods = db(materials).rows.filter(
    ({ category, isTemplate }) => category === 'FINISHED' && !isTemplate,
  )
  const partnerId = pick(REGULAR_CUSTOMERS)
  const isExport = EURO_CUSTOMERS.includes(partnerId)
  // The largest turn also lies past GROWING_SINCE, so it has to be tested first. Pieces with
  // serial numbers must stay whole, which the steps of 15 ensure: 15 × 1.6 is 24.
  const growth = turn === LARGEST_TURN ? 5 : turn >= GROWING_SINCE ? 1.6 : 1
  return {
    partnerId,
    deliveryDate: day(between(7, 14)),
    warehouseId: warehouseIds.finished,
    currency: isExport ? 'EUR' : 'CNY',
    wholeDiscount: turn % 9 === 4 && !isExport ? 100 : null,
    source: db(customers).get(partnerId).channel === 'DEALER' && turn % 2 ? 'DEALER' : 'MANUAL',
    items: someOf(story, goods).map(({ id, serialEnabled }) => ({
      materialId: id,
      qty: growth * (serialEnabled ? between(1, 4) * 15 : between(2, 8) * 120),
      taxRate: isExport ? 0 : 13,
    })),
  }
}

function purchaseOrder(story: Story, turn: number): OrderInput {
  const { db, between } = story
  const partnerId = REGULAR_SUPPLIERS[turn % REGULAR_SUPPLIERS.length]!
  const goods = db(materials).rows.filter(({ supplierId }) => supplierId === partnerId)
  return {
    partnerId,
    deliveryDate: day(between(11, 16)),
    warehouseId: warehouseIds.raw,
    wholeDiscount: turn % 11 === 5 ? 20 : null,
    items: someOf(story, goods).map(({ id, reorderQty, units }) => ({
      materialId: id,
      qty: reorderQty! * between(1, 2),
      unitName: units[0]?.unit,
    })),
  }
}

/**
 * Submits and approves the order straight away, then schedules what happens to it. The turn alone
 * decides between one delivery, two deliveries and an early close.
 */
function carryOut({ after, between }: Story, by: Actor, kind: OrderKind, order: StoredOrder, turn: number) {
  submitOrder(by, kind, order)
  approveFully(by.db, order)
  const stage = kind === 'sales' ? 'sell' : 'buy'
  // Whether the order is under way is asked when the day comes, not when it is planned, so an
  // order closed in between is left alone.
  const later = (days: number, who: string, act: (by: Actor) => void) =>
    after(days, stage, who, (then) => isUnderWay(order) && act(then))
  const fallDue = (days: number, share: number) =>
    later(days, 'warehouse', (then) => announce(then, orderFallsDue, { kind, order, share }))

  // Three turns in four fall due in one go.
  if (turn % 4) return fallDue(between(6, 13), 1)
  fallDue(between(3, 6), 0.5)
  // Turns 12, 40, 68 and so on are closed after 30 days with only the half share announced. All of
  // them divide by 4, or they would have returned above.
  if (turn % 28 === 12) later(30, by.user.username, (then) => closeOrder(then, kind, order))
  else fallDue(between(16, 24), 1)
}

export default defineModule({
  name: 'scm',
  history(story) {
    const { db, every, on } = story
    const bySalesperson = ({ partnerId }: OrderInput) => actor(db, db(customers).get(partnerId).ownerId!)

    every(3, 'sell', 'sales', (_, turn) => {
      // The input comes first because the customer drawn in it decides who places the order: the
      // owner of that customer, not the user the event is scheduled for.
      const input = salesOrder(story, turn)
      const by = bySalesperson(input)
      carryOut(story, by, 'sales', placeOrder(by, 'sales', input), turn)
    })
    every(4, 'buy', 'buyer', (by, turn) => {
      carryOut(story, by, 'purchase', placeOrder(by, 'purchase', purchaseOrder(story, turn)), turn)
    })

    // Submitted without approveFully or carryOut, so it is left waiting for approval. Turn 2
    // brings no discount.
    on(-1, 'buy', 'buyer', (by) =>
      submitOrder(by, 'purchase', placeOrder(by, 'purchase', purchaseOrder(story, 2))),
    )
    // Placed but not submitted. Turn 5 meets turn % 11 === 5, which takes 20 off.
    on(0, 'buy', 'buyer', (by) => placeOrder(by, 'purchase', purchaseOrder(story, 5)))
    on(-1, 'sell', 'sales', (by) => {
      const external = { source: 'IMPORT', externalNo: `EC${day().replaceAll('-', '')}017` } as const
      // The spread order matters: external has to follow salesOrder to replace its source with
      // IMPORT.
      placeOrder(by, 'sales', { ...salesOrder(story, 0), ...external, promotions: 'none' })
    })
    // Turn 4 meets turn % 9 === 4, so 100 is taken off unless the customer drawn pays in EUR.
    on(0, 'sell', 'sales', (by) => placeOrder(by, 'sales', salesOrder(story, 4)))
  },
})
