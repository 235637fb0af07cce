// Pick waves: the notices of one warehouse, picked in one walk.
import type { Wave, WaveCompletion, WavePickLine, WavePickList, WaveRow } from '../../../src/api/scm/wave.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round4, sumOf } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable, type Database } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { locations } from '../wms/places.ts'
import { confirmPicks, deliveries, pickedQty, suggestPicks, type StoredDelivery } from './deliveryBook.ts'
import { lineMaterial } from './promotions.ts'

/**
 * Only the ids of the notices are stored. The count and total quantity are worked out whenever a
 * wave is shown, so they follow the notices.
 */
interface StoredWave extends Omit<WaveRow, 'deliveryCount' | 'totalQty'> {
  warehouseId: number
  deliveryIds: number[]
}

export const waves = defineTable<StoredWave>()

/**
 * These are the rows of the delivery table themselves: callers set waveNo and picks on them
 * directly.
 */
const noticesOf = (db: Database, wave: StoredWave) => wave.deliveryIds.map((id) => db(deliveries).get(id))
const isPending = ({ status }: StoredDelivery) => status === 'PENDING'
/**
 * Items whose picks add up to less than the quantity wanted. With 10 wanted and picks of 4 and 3,
 * the item is short.
 */
const shortItems = ({ items, picks }: StoredDelivery) =>
  items.filter(({ id, qty }) => pickedQty(picks, id) < qty)

/**
 * Every check comes before the first write, so a refusal uses up no wave number and marks no
 * notice. Ids are freed of duplicates and sorted, [7, 3, 7] becoming [3, 7]; an empty list fails
 * at the first notice.
 */
export function startWave(by: Actor, ids: number[] = []): StoredWave {
  const { db } = by
  const deliveryIds = [...new Set(ids)].toSorted((a, b) => a - b)
  const notices = deliveryIds.map((id) => db(deliveries).get(id))
  if (!notices[0]) throw new Refusal('请选择发货通知', 'Select delivery notices')
  const { warehouseId, warehouseName } = notices[0]
  // A notice carries one waveNo, so it can be in one wave at a time.
  if (notices.some((notice) => !isPending(notice) || notice.waveNo)) {
    throw new Refusal(
      '只能选择未加入批量拣货的待拣货通知',
      'Only unpicked notices outside a wave can join one',
    )
  }
  if (notices.some((notice) => notice.warehouseId !== warehouseId)) {
    throw new Refusal('所选通知的发货仓库不同', 'The notices ship from different warehouses')
  }
  const waveNo = nextNo(db, 'scm_wave')
  // The link is kept on both sides, waveNo on the notice and deliveryIds on the wave; takeOut
  // undoes both.
  for (const notice of notices) notice.waveNo = waveNo
  const unpicked = { status: 'PICKING', pickByName: null, pickTime: null, remark: null } as const
  return db(waves).insert({ waveNo, warehouseId, warehouseName, deliveryIds, ...unpicked, ...madeBy(by) })
}

/**
 * Puts a new array in place of the old one, so a caller looping over notices it fetched earlier is
 * not disturbed.
 */
function takeOut(wave: StoredWave, notice: StoredDelivery): void {
  notice.waveNo = null
  wave.deliveryIds = wave.deliveryIds.filter((id) => id !== notice.id)
}

/** Confirms the suggestions; a notice that lacks stock or needs serial numbers is left to be picked by itself. */
export function completeWave(by: Actor, wave: StoredWave): WaveCompletion {
  const { db, user } = by
  const done: WaveCompletion = { picked: 0, shortage: [], serial: [] }
  // Notices already picked singly or cancelled are passed over, and count in none of the three
  // results.
  for (const notice of noticesOf(db, wave).filter(isPending)) {
    const needsSerials = notice.items.some(({ materialId }) => db(materials).get(materialId).serialEnabled)
    // Shortage is tested first, so a notice that is short and also needs serial numbers is
    // reported only as short.
    if (shortItems(notice).length) done.shortage.push(notice.deliveryNo)
    else if (needsSerials) done.serial.push(notice.deliveryNo)
    else {
      // No material in this branch has serials enabled, hence the null. The step must move the
      // notice on from PENDING, as the loop below takes every notice still pending out of the
      // wave.
      confirmPicks(
        by,
        notice,
        notice.picks.map((pick) => ({ ...pick, serialNos: null })),
      )
      done.picked += 1
    }
  }
  // What is left of them can be picked with others.
  for (const notice of noticesOf(db, wave).filter(isPending)) takeOut(wave, notice)
  // The wave is done even if no notice could be confirmed; those left out are free for another
  // wave.
  Object.assign(wave, { status: 'DONE', pickByName: user.nickname, pickTime: now() })
  return done
}

/** While people pick, nothing that is on the cart already; afterwards all that was picked. */
function pickListOf(db: Database, wave: StoredWave): WavePickList {
  const isListed = (notice: StoredDelivery) =>
    wave.status === 'PICKING' ? isPending(notice) : notice.status !== 'CANCELLED'
  const notices = noticesOf(db, wave).filter(isListed)
  const lines = new Map<string, WavePickLine>()
  for (const { deliveryNo, picks } of notices) {
    for (const { locationId, materialId, batchNo, expiryDate, qty } of picks) {
      // A pick whose location is not found stays on the list, with null for code and zone.
      const { code: locationCode = null, zone = null } = db(locations).find(locationId) ?? {}
      // Picks of the same location code, material and batch share a line. The key also sorts the
      // finished list, which therefore runs by location code first. A merged line keeps the expiry
      // date of its first pick.
      const key = `${locationCode ?? ''}|${materialId}|${batchNo}`
      const place = { locationCode, zone, batchNo, expiryDate }
      const line: WavePickLine = lines.get(key) ?? {
        ...lineMaterial(db, materialId),
        ...place,
        qty: 0,
        sorts: [],
      }
      // Shares are kept per delivery. Picks of 2 and 3 for one delivery and 5 for another give a
      // line of 10, with sorts of 5 and 5.
      const share = line.sorts.find((sort) => sort.deliveryNo === deliveryNo)
      if (share) share.qty = round4(share.qty + qty)
      else line.sorts.push({ deliveryNo, qty })
      // The copy still holds the same sorts array, so the share pushed above is kept.
      lines.set(key, { ...line, qty: round4(line.qty + qty) })
    }
  }
  // Taken from the same filtered notices as the lines, with the quantity wanted beside the
  // quantity the picks cover.
  const shortages = notices.flatMap((notice) =>
    shortItems(notice).map(({ id, materialId, qty }) => {
      const { materialCode, unit } = lineMaterial(db, materialId)
      return {
        deliveryNo: notice.deliveryNo,
        materialCode,
        unit,
        qty,
        suggested: pickedQty(notice.picks, id),
      }
    }),
  )
  return { lines: [...lines].toSorted(([a], [b]) => a.localeCompare(b)).map(([, line]) => line), shortages }
}

export default defineModule({
  name: 'scm',
  codeRules: { scm_wave: codeRule(['批量拣货', 'Pick wave'], 'WV') },
  routes({ db, get, post, del, resource }) {
    const planner = { perm: 'scm:wave:add' }

    // The gate for every route that changes an existing wave. No route sets a wave back to
    // PICKING, so DONE and CANCELLED are final.
    function picking(id: number): StoredWave {
      const wave = db(waves).get(id)
      if (wave.status !== 'PICKING')
        throw new Refusal('批量拣货已完成或已取消', 'The wave is completed or cancelled')
      return wave
    }

    resource('/scm/wave', waves, {
      only: ['list', 'get'],
      perms: 'scm:wave',
      search: ['waveNo'],
      show: (wave) => ({
        ...wave,
        deliveryCount: wave.deliveryIds.length,
        totalQty: sumOf(noticesOf(db, wave), ({ totalQty }) => totalQty),
      }),
      detail: (wave): Pick<Wave, 'deliveries'> => ({
        deliveries: noticesOf(db, wave).map(({ id, deliveryNo, orderNo, customerName, totalQty, status }) => {
          return { id, deliveryNo, orderNo, customerName, totalQty, status }
        }),
      }),
    })
    get<WavePickList>('/scm/wave/:id/pick-list', ({ id }) => pickListOf(db, db(waves).get(id)), {
      perm: 'scm:wave:list',
    })
    post<number, { deliveryIds: number[] }>(
      '/scm/wave',
      (call) => startWave(call, call.body.deliveryIds).id,
      planner,
    )
    post(
      '/scm/wave/:id/resuggest',
      ({ id }) => {
        const notices = noticesOf(db, picking(id)).filter(isPending)
        // Two passes on purpose: all old picks are gone before the first new suggestion, so no
        // later notice still holds its old ones while an earlier one is served. Ids ascend, so the
        // lowest goes first.
        for (const notice of notices) notice.picks = []
        for (const notice of notices) suggestPicks(db, notice)
      },
      planner,
    )
    post(
      '/scm/wave/:id/cancel',
      ({ id }) => {
        const wave = picking(id)
        // The notices lose their number, but deliveryIds stays, so a cancelled wave still shows
        // what it held.
        for (const notice of noticesOf(db, wave)) notice.waveNo = null
        wave.status = 'CANCELLED'
      },
      planner,
    )
    del(
      '/scm/wave/:id/deliveries/:deliveryId',
      ({ id, params }) => {
        const [wave, notice] = [picking(id), db(deliveries).get(params.deliveryId!)]
        // Being pending is not enough: without the membership test, a notice of another wave would
        // lose its number through this one.
        if (!wave.deliveryIds.includes(notice.id) || !isPending(notice)) {
          throw new Refusal('只能移出其中待拣货的通知', 'Only an unpicked notice of the wave can leave it')
        }
        takeOut(wave, notice)
        // Taking out the last notice cancels the wave, so none is left open with nothing to pick.
        if (!wave.deliveryIds.length) wave.status = 'CANCELLED'
      },
      planner,
    )
    post<WaveCompletion>('/scm/wave/:id/complete', (call) => completeWave(call, picking(call.id)), {
      perm: 'scm:wave:pick',
    })
  },
})
