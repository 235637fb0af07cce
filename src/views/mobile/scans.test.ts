/*
 * Plays seeded, made-up workers against the scanning rules of the mobile sheets and checks what
 * their lines end up with. The first test gives the same steps to two runs, one whose look-ups are
 * answered at once and one whose answers come late and shuffled, and wants equal results. The
 * other tests stow goods on shelves with failed, wrong or dropped scans, and compare the places on
 * the lines with where the goods were really laid. All chance comes from dice, so the test's name
 * and the user number in a failure message are enough to replay a worker.
 */
import { expect, test, vi } from 'vitest'
import type { DeliveryNotice } from '@/api/scm/delivery'
import type { Order } from '@/api/scm/order'
import type { StockCheck } from '@/api/wms/check'
import { listStockSerials, type StockRow } from '@/api/wms/stock'
import { deferred } from '@/composables/testing'
import type { ScanResult } from '@/composables/wms/scan'
import { scanLog, type ScanRules, type ScanWork } from '@/composables/wms/scanLog'
import * as counting from './check/counting'
import * as picking from './pick/picking'
import * as putaway from './putaway/moves'
import * as receiving from './receive/receiving'
import { codeOf, failingAt, goods, serial, settled, sheetOf, shelf } from './testing'

vi.mock('@/api/wms/stock')
/**
 * S01 to S33, one for each pile and piece that stow can draw; a serial number missing here would
 * be unknown to the mocked stock.
 */
const stocked = [0, 1, 2, 3].flatMap((pile) => [1, 2, 3].map((piece) => `S${pile}${piece}`))
vi.mocked(listStockSerials).mockResolvedValue(['S1', 'S2', 'S3', ...stocked])

const answers: Record<string, ScanResult | null> = {
  M1: goods(1),
  BOX: goods(1, 4),
  M2: goods(2),
  M3: goods(3),
  M9: goods(9),
  A1: shelf(1),
  A2: shelf(2),
  failing: null,
}
/**
 * A code that is listed more often is drawn more often: M1 stands here three times, so goods
 * scanned twice or more are common within twelve steps. S1 to S3 and X have no entry in answers
 * and come back as unknown.
 */
const codes = [...Object.keys(answers), 'M1', 'M1', 'A1', 'A2', 'S1', 'S2', 'S3', 'S3', 'X']
/**
 * Each answer is a fresh copy, so that a run which changes its result can't spoil the next one.
 * The null of failing makes work reject the look-up.
 */
const answerTo = (code: string): ScanResult | null =>
  code in answers ? structuredClone(answers[code]!) : { type: 'unknown', code }

/**
 * Material 1 is on two lines, id 1 at A1 and id 4 at A2, so its code alone doesn't settle which
 * line is meant.
 */
const items = [1, 2, 3, 1].map((materialId, index) => ({
  id: index + 1,
  materialId,
  materialCode: `M${materialId}`,
  serialEnabled: Number(materialId === 2),
  locationId: (index % 2) + 1,
  locationCode: `A${(index % 2) + 1}`,
  qty: 6,
}))
const picks = items.map((item) => ({ ...item, deliveryItemId: item.id }))

interface Sheet {
  start: () => ScanWork
  rules: ScanRules<ScanWork>
  qty: string
  /**
   * Missing where the sheet has no place to edit; work then turns that step into a scan.
   */
  place?: string
}
/**
 * All stock starts at location 7, which is neither of the shelves A1 and A2 that get scanned.
 */
const atSource = items.map((item) => ({ ...item, locationId: 7 })) as unknown as StockRow[]
const sheets = {
  receiving: {
    start: () => receiving.startReceiving({ items } as unknown as Order, { warehouseId: 1 }),
    rules: receiving.receivingRules,
    qty: 'qty',
    place: 'locationId',
  },
  'putting away': {
    start() {
      const moving: putaway.Moving = { lines: [] }
      putaway.showStock(moving, atSource)
      return moving
    },
    rules: putaway.movingRules,
    qty: 'qty',
    place: 'toLocationId',
  },
  picking: {
    start: () => picking.startPicking({ warehouseId: 1, items, picks } as unknown as DeliveryNotice),
    rules: picking.pickingRules,
    qty: 'picked',
  },
  counting: {
    start: () => counting.startCounting({ items } as unknown as StockCheck),
    rules: counting.countingRules,
    qty: 'actualQty',
  },
} as unknown as Record<string, Sheet>

/** Numbers that are the same in every run. */
function dice(seed: number) {
  // The state stays within 32 bits, so its share of 2 ** 32 is below 1 and the result lies between
  // 0 and sides - 1. Seed 1 first becomes 1,103,527,590, about 0.257 of the range, so roll(4)
  // gives 1. With 0 sides the result is 0.
  return (sides: number): number => {
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) >>> 0
    return Math.floor((seed / 2 ** 32) * sides)
  }
}

/** Somebody works twelve steps; the server answers at once, or late and in any order. */
async function work({ start, rules, qty, place }: Sheet, seed: number, isSlow: boolean) {
  // The steps and the timing of the answers draw from separate dice. The slow run draws more often
  // for its timing, and with shared dice it would soon take other steps than the fast one.
  const roll = dice(seed)
  const chance = dice(seed + 7)
  const tips: string[] = []
  const log = scanLog(start(), rules, ({ text }) => tips.push(text))
  const due: (() => void)[] = []
  const answerOne = async () => {
    // Takes one waiting answer at random. When none is waiting, splice returns an empty list and
    // nothing is called.
    due.splice(chance(due.length), 1)[0]?.()
    await settled()
  }
  for (let step = 0; step < 12; step++) {
    // Line, kind and code are drawn in each step, even if the step doesn't use them all, so that
    // what follows doesn't depend on the kind.
    const line = log.work.value.lines[roll(4)]!
    const kind = roll(10)
    const code = codes[roll(codes.length)]!
    // Each step types another number, 1.00 to 1.11, and places run from 10 to 21, so an edit that
    // a late answer overwrites shows in the comparison.
    if (kind === 0) Object.assign(line, { [qty]: step / 100 + 1 })
    else if (kind === 1 && place) Object.assign(line, { [place]: step + 10 })
    else if (kind === 2) log.tap(line)
    else {
      const answer = deferred<ScanResult>()
      const found = answerTo(code)
      // Not awaited, because the answer comes further down or some steps later.
      void log.scan(code, answer.promise)
      due.push(() =>
        found ? answer.resolve(found) : answer.reject(Object.assign(new Error(), { handled: true })),
      )
    }
    // The fast run has at most one answer waiting; the slow one lets about one step in three bring
    // an answer.
    if (!isSlow || chance(3) === 0) await answerOne()
  }
  // Both runs must have all their answers before they can be compared.
  while (due.length) await answerOne()
  return { lines: log.work.value.lines, current: log.work.value.current, tips }
}

test.each(Object.keys(sheets))('late answers in any order change nothing about %s', async (name) => {
  for (let user = 1; user <= 400; user++) {
    const [fast, slow] = [await work(sheets[name]!, user, false), await work(sheets[name]!, user, true)]
    expect(slow, `user ${user}`).toEqual(fast)
  }
})

const articles = [1, 2, 3, 4, 5, 6, 7, 8].map((id) => ({
  id,
  materialId: id,
  qty: 99,
  frozenQty: 0,
  serialEnabled: Number(id === 2),
}))

/**
 * Has the fields of both sheets, so that stow can read either without knowing which one it got.
 */
type StowLine = receiving.ReceivingLine & putaway.MoveLine

function openStow(isMoving: boolean) {
  const moving: putaway.Moving = { lines: [] }
  putaway.showStock(moving, articles as unknown as StockRow[])
  const order = { items: articles } as unknown as Order
  const sheet = isMoving
    ? sheetOf(moving, putaway.movingRules)
    : sheetOf(receiving.startReceiving(order, { warehouseId: 1 }), receiving.receivingRules)
  return sheet as unknown as ReturnType<typeof sheetOf<ScanWork<StowLine>>>
}

/** Somebody stows four piles, each on its shelf; some codes fail, and others are wrong. Answers what is where, and what is booked. */
async function stow(
  way: 'received' | 'received shelf by shelf' | 'put away',
  isAttentive: boolean,
  seed: number,
) {
  const roll = dice(seed * 7919)
  const isMoving = way === 'put away'
  let isShelfFirst = way === 'received shelf by shelf'
  const { scan, lines, work } = openStow(isMoving)
  const truth: Record<string, number> = {}
  for (let pile = 0; pile < 4; pile++) {
    // An attentive worker gives each pile its own shelf and its own two articles: pile 1 lies on
    // shelf 2 and holds nothing but 3 and 4. The careless one may spread an article over several
    // shelves.
    const at = isAttentive ? pile + 1 : 1 + roll(4)
    const things: ScanResult[] = []
    for (let left = 1 + roll(3); left > 0; left--) {
      // Who reads the tips has learnt that an article can have only one shelf.
      const id = isAttentive ? pile * 2 + 1 + roll(2) : 1 + roll(8)
      things.push(goods(id))
      // The serial number follows its article directly and names pile and piece, so no two pieces
      // share one.
      if (id === 2) things.push(serial(`S${pile}${left}`))
      if (isMoving) things.push(shelf(at))
      // A stock that is put away goes as a whole.
      truth[`${id}@${at}`] = isMoving && id !== 2 ? 99 : (truth[`${id}@${at}`] ?? 0) + 1
    }
    // Received goods get one shelf label for each pile, before or after them, while goods put away
    // got theirs after each article above.
    if (!isMoving) things.splice(isShelfFirst ? 0 : things.length, 0, shelf(at))
    for (const thing of things) {
      // A stray code that truth knows nothing of. It is left out while the current line takes
      // serial numbers.
      if (roll(10) === 0 && work.value.current?.serialEnabled !== 1) await scan(serial('X'))
      let [isOk] = roll(10) ? await scan(thing) : await scan(failingAt(codeOf(thing)))
      // A careless worker doesn't try again, so whatever was refused is simply overlooked.
      for (let tries = isAttentive ? 3 : 0; !isOk && tries > 0; tries--) {
        // A repeated scan needs its context again: the shelf if that comes first, and the article
        // before a serial number.
        if (isShelfFirst && thing.type !== 'location') await scan(shelf(at))
        if (thing.type === 'unknown') await scan(goods(2))
        ;[isOk] = await scan(thing)
      }
      // Who is told to scan the goods first does so from then on.
      if (isAttentive && isShelfFirst && !isOk) {
        // The loop also visits what is pushed while it runs, so the refused code gets another turn
        // in this pile, and later piles have their shelf last.
        isShelfFirst = false
        things.push(thing)
      }
    }
  }
  const booked: Record<string, number> = {}
  for (const line of lines()) {
    const place = isMoving ? line.toLocationId : line.locationId
    // A line that its sheet would stop for want of a place counts as not booked.
    const isStopped = isMoving ? putaway.lacksTarget(line) : receiving.lacksLocation(line)
    if (line.qty && place && !isStopped) booked[`${line.materialId}@${place}`] = line.qty
  }
  return { truth, booked }
}

test.each(['received', 'received shelf by shelf', 'put away'] as const)(
  'goods that are %s are booked nowhere but where they lie, whatever is overlooked',
  async (way) => {
    for (let user = 1; user <= 300; user++) {
      const { truth, booked } = await stow(way, false, user)
      // Careless work may book too little at a place but not too much; careful work has to match
      // exactly.
      for (const [place, qty] of Object.entries(booked))
        expect(truth[place] ?? 0, `user ${user}: ${place}`).toBeGreaterThanOrEqual(qty)
      const careful = await stow(way, true, user)
      expect(careful.booked, `careful user ${user}`).toEqual(careful.truth)
    }
  },
)

test.each(['each shelf before its goods', 'each shelf after them'])(
  "no pile is received on its neighbour's shelf because the first or last label was not read: %s",
  async (way) => {
    for (let user = 1; user <= 200; user++) {
      const roll = dice(user * 7919)
      const { scan, lines, work } = openStow(false)
      const codes: ScanResult[] = [1, 2, 3, 4].flatMap((at) => {
        // Of material 2 there are serial numbers.
        const pile = (at < 3 && roll(2) ? [at + 2, at + 6] : [at + 2]).map((id) => goods(id))
        return way.includes('before') ? [shelf(at), ...pile] : [...pile, shelf(at)]
      })
      // Loses the last or the first code: with shelves first that is article 6 or the label of
      // shelf 1.
      if (roll(2)) codes.pop()
      else codes.shift()
      expect(await scan(...codes)).not.toContain(false)
      const receipt = work.value as unknown as receiving.Receiving
      const isStopped = Boolean(receipt.location?.isUnused || receiving.findUnplaced(receipt))
      // Undoes the numbering of the piles: article 7 may lie on 7 - 6 = 1, while 7 - 2 = 5 is no
      // shelf here.
      const isRight = lines().every(
        ({ materialId, qty, locationId }) => !qty || [materialId - 2, materialId - 6].includes(locationId!),
      )
      // A missing label may leave goods without a place, provided that the sheet notices it.
      expect(isStopped || isRight, `user ${user}`).toBe(true)
    }
  },
)

test.each(['received', 'put away'])(
  'nothing is %s elsewhere by who scans a refused shelf again instead of its goods',
  async (way) => {
    for (let user = 1; user <= 300; user++) {
      const roll = dice(user * 7919)
      const { scan, lines } = openStow(way === 'put away')
      const placeOf = ({ locationId, toLocationId }: StowLine) => toLocationId ?? locationId
      const scanned = async (thing: ScanResult) =>
        (await scan(roll(10) ? thing : failingAt(codeOf(thing)))).every(Boolean)
      // Of material 2 there are serial numbers.
      for (const id of [1, 3, 4, 5, 6]) {
        // A function, so that each look reads the line as it is by then.
        const line = () => lines().find(({ materialId }) => materialId === id)!
        for (let look = 0; look < 5 && placeOf(line()) !== id; look++) {
          // Some are not read, of which the scanner says nothing.
          if (id === 1 || roll(10)) await scanned(goods(id))
          // Repeats only the shelf, up to five times. If the goods weren't read, that shelf must
          // not go to the previous article, and since article and shelf share a number, a wrong
          // place is easy to tell.
          for (let tries = 0; tries < 5 && !(await scanned(shelf(id))); tries++);
        }
      }
      for (const line of lines())
        expect([undefined, null, line.materialId], `user ${user}`).toContain(placeOf(line))
    }
  },
)
