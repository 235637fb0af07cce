/*
 * Follows molds and tools through issue, return, repair and scrapping, and counts the shots they
 * make. Routes, work order events and the demo history change the status of an existing tool
 * through `move`, which checks the step against `MOVES`, writes a log entry and sets the new
 * status. While a tool is issued it carries the work order and, if given, the machine; returning
 * it clears both. Reports on a work order add shots to the tool issued to it, and a tool that has
 * reached its design life cannot be issued again.
 */
import type {
  MoldRecord,
  MoldAction,
  MoldActionPayload,
  MoldLogEntry,
  WorkOrderMold,
} from '../../../src/api/mes/mold.ts'
import type { MoldStatus } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, isDate } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { defineTable } from '../../state.ts'
import { materials } from '../wms/catalogue.ts'
import { plantGroup } from './menuGroups.ts'
import { equipment, molds, WORK_CENTER, type StoredMold } from './plant.ts'
import {
  isInProgress,
  woEnded,
  woReported,
  workOrders,
  woStepDue,
  type StoredWoReport,
} from './workOrderBook.ts'

const logs = defineTable<MoldLogEntry & { moldId: number }>()

/**
 * The allowed steps: the statuses a tool may come from, the one it ends in and the permission the
 * route asks for. The keys also become the last part of the route paths. SCRAPPED is in no `from`
 * list, so it is final, and a tool in use has to be returned before it can be repaired or
 * scrapped.
 */
const MOVES: Record<MoldAction, { from: MoldStatus[]; to: MoldStatus; perm: string }> = {
  issue: { from: ['AVAILABLE'], to: 'IN_USE', perm: 'mes:mold:issue' },
  return: { from: ['IN_USE'], to: 'AVAILABLE', perm: 'mes:mold:issue' },
  repair: { from: ['AVAILABLE'], to: 'REPAIR', perm: 'mes:mold:edit' },
  repaired: { from: ['REPAIR'], to: 'AVAILABLE', perm: 'mes:mold:edit' },
  scrap: { from: ['AVAILABLE', 'REPAIR'], to: 'SCRAPPED', perm: 'mes:mold:edit' },
}

/**
 * A tool without a design life never counts as worn. With a life of 50000 and 90 percent, the
 * answer turns true at 45000 shots, since 45000 × 100 = 50000 × 90.
 */
const hasUsed = ({ usedCount, designLife }: MoldRecord, percent: number) =>
  designLife !== null && usedCount * 100 >= designLife * percent

/**
 * Copies the order number and the machine's name from the tool as they are now, so it has to run
 * while the tool is still mounted.
 */
function note(
  by: Actor,
  mold: StoredMold,
  entry: Pick<MoldLogEntry, 'action' | 'logDate' | 'shots' | 'remark'>,
) {
  const equipmentName = by.db(equipment).find(mold.equipmentId)?.name
  by.db(logs).insert({ moldId: mold.id, woNo: mold.woNo, equipmentName, ...entry, ...madeBy(by) })
}

function mount(
  { db }: Actor,
  mold: StoredMold,
  { woId, equipmentId = null }: Partial<MoldActionPayload>,
): void {
  // A missing work order and one that is not in progress get the same refusal. All checks come
  // before the assignment below, so a refused issue leaves the tool unchanged.
  const order = db(workOrders).find(woId)
  if (!order || !isInProgress(order))
    throw new Refusal('请选择已下达或生产中的工单', 'Choose a released or started work order')
  // An empty product list means that the tool fits any product.
  if (mold.productIds.length && !mold.productIds.includes(order.materialId)) {
    throw new Refusal('该工装不适用于工单的产品', 'The tool does not serve the product of that work order')
  }
  if (hasUsed(mold, 100))
    throw new Refusal('该工装已达到设计寿命，不能领用', 'The tool has reached its design life')
  Object.assign(mold, { woId: order.id, woNo: order.woNo, equipmentId })
}

/**
 * Checks no permission itself, only the route does, so listeners and the demo history can call it
 * too.
 */
function move(by: Actor, mold: StoredMold, action: MoldAction, input: Partial<MoldActionPayload> = {}): void {
  const { from, to } = MOVES[action]
  if (!from.includes(mold.status))
    throw new Refusal('工装的状态已变化，请刷新', 'The tool has changed its status; please refresh')
  // Mounting comes before the log entry, so that the entry names the new work order and machine.
  if (action === 'issue') mount(by, mold, input)
  note(by, mold, {
    action: action.toUpperCase(),
    logDate: isDate(input.date) ? input.date : day(),
    remark: input.remark,
  })
  // Cleared only after the log entry is written, which still needs the order the tool comes back
  // from.
  if (action === 'return') Object.assign(mold, { woId: null, woNo: null, equipmentId: null })
  // An empty or missing location keeps the old one.
  Object.assign(mold, { status: to, location: input.location || mold.location })
}

/**
 * Counts shots for a report that names a tool. The tool must be issued to the reported order,
 * which is checked before any count changes. The tool's status stays as it is, even if this takes
 * it past its design life.
 */
function bookShots(by: Actor, report: StoredWoReport): void {
  if (!report.moldId) return
  const mold = by.db(molds).get(report.moldId)
  if (mold.woId !== report.woId)
    throw new Refusal(
      `工装 ${mold.code} 没有领用到该工单`,
      `Tool ${mold.code} is not issued to this work order`,
    )
  // Scrap takes shots as well, and a partly filled shot is a whole one: 95 good and 6 scrapped
  // pieces from 4 cavities are 101 / 4 = 25.25, so 26 shots.
  const shots = Math.ceil((report.goodQty + report.scrapQty) / mold.cavities)
  mold.usedCount += shots
  Object.assign(report, { moldCode: mold.code, shots })
  note(by, mold, { action: 'USE', logDate: report.reportDate, shots, remark: report.opName })
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      plantGroup({
        id: 6305,
        name: ['模具工装', 'Molds & Tools'],
        path: 'mold',
        component: 'mes/mold/index',
        icon: 'BlockOutlined',
        perms: 'mes:mold:list',
        roles: ['workshop'],
        buttons: {
          'mes:mold:add': ['新增工装', 'Add tools'],
          'mes:mold:edit': ['修改、送修和报废工装', 'Edit, repair and scrap tools'],
          'mes:mold:issue': ['领用和归还工装', 'Issue and return tools'],
          'mes:mold:remove': ['删除工装', 'Delete tools'],
        },
      }),
    ],
  },

  listeners: [
    woReported.listen(bookShots),
    woEnded.listen((by, order) => {
      // A tool returned earlier has no `woId` any more and is passed over.
      for (const mold of by.db(molds).rows)
        if (mold.woId === order.id) move(by, mold, 'return', { remark: '工单结束，自动归还' })
    }),
    // In the past, the soldering carrier went to whichever order reached its line while it was free.
    woStepDue.listen((by, { order, report }) => {
      if (report?.equipmentId !== WORK_CENTER.DIP) return
      const carrier = by.db(molds).get(1)
      if (carrier.status === 'AVAILABLE')
        move(by, carrier, 'issue', { woId: order.id, equipmentId: report.equipmentId })
      // Asked again after the issue above, so it holds for a carrier just mounted as well as for
      // one already on this order. If the carrier is busy elsewhere, the report stays without a
      // tool, and `bookShots` skips reports like that.
      if (carrier.woId === order.id) report.moldId = carrier.id
    }),
  ],

  history({ db, on }) {
    on(-2, 'plan', 'dengjun', (by) =>
      move(by, db(molds).get(4), 'repair', { remark: '已到设计寿命，送厂翻新' }),
    )
  },

  routes({ db, get, post, resource }) {
    resource<StoredMold, MoldRecord>('/mes/mold', molds, {
      perms: 'mes:mold',
      labels: { code: ['编码', 'Code'], name: ['名称', 'Name'], cavities: ['穴数', 'Cavities'] },
      required: ['code', 'name', 'cavities'],
      unique: ['code'],
      search: ['code', 'name', 'spec'],
      sort: (a, b) => a.id - b.id,
      // A product that no longer exists is shown by its id, such as `#12`.
      show: (mold): MoldRecord => ({
        ...mold,
        equipmentName: db(equipment).find(mold.equipmentId)?.name,
        productNames: mold.productIds.map((id) => db(materials).find(id)?.name ?? `#${id}`).join('、'),
      }),
      filters: { warn: (mold) => mold.status !== 'SCRAPPED' && hasUsed(mold, mold.warnRatio) },
      // On an edit the status comes from the stored tool, so a form cannot bypass `move`. A new
      // tool starts available and on no order, whatever the form sends.
      check(values, old) {
        if (old?.status === 'SCRAPPED')
          throw new Refusal('已报废的工装不能修改', 'A scrapped tool cannot be changed')
        // Shots may have been booked since the form read the count.
        if (old) Object.assign(values, { usedCount: old.usedCount, status: old.status })
        else Object.assign(values, { status: 'AVAILABLE', woId: null, woNo: null, equipmentId: null })
      },
      removing({ status }) {
        if (status === 'IN_USE') throw new Refusal('使用中的工装不能删除', 'A tool in use cannot be deleted')
      },
      // The log entries go with their tool; their ids are collected first and then removed in one
      // call.
      removed: (mold) =>
        db(logs).remove(db(logs).rows.flatMap(({ id, moldId }) => (moldId === mold.id ? id : []))),
    })

    get<MoldLogEntry[]>(
      '/mes/mold/:id/logs',
      ({ id }) =>
        db(logs)
          .rows.filter(({ moldId }) => moldId === id)
          .toReversed(),
      { perm: 'mes:mold:list' },
    )
    // Shows what is mounted now: a returned tool has lost its `woId` and is no longer listed.
    get<WorkOrderMold[]>('/mes/mold/by-wo/:id', ({ id }) => db(molds).rows.filter(({ woId }) => woId === id))
    // One route per entry of `MOVES`, so a new action there gets its route and permission here.
    for (const [action, { perm }] of Object.entries(MOVES)) {
      post<void, MoldActionPayload>(
        `/mes/mold/:id/${action}`,
        (call) => move(call, db(molds).get(call.id), action as MoldAction, call.body),
        { perm },
      )
    }
  },
})
