/*
 * Takes repair and maintenance orders from PENDING through IN_PROGRESS to DONE and keeps the
 * machine in step. Starting a repair marks the machine as under repair; finishing an order records
 * a stop for the time it took and then either returns the machine to running or renews its last
 * maintenance date. Each step checks the status first, so it cannot be run twice on the same
 * order.
 */
import type {
  MaintenanceOrder,
  MaintenanceOrderPayload,
  MaintenanceOutcome,
} from '../../../src/api/mes/maintenance.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { plantGroup } from './menuGroups.ts'
import { equipment, hoursBetween, maintenanceOrders, stops, type StoredMaintenance } from './plant.ts'

/**
 * Both checks come before `nextNo`, so a refused order takes no number.
 */
function raiseOrder(
  { db }: Actor,
  { equipmentId, type, content, planDate, handler }: MaintenanceOrderPayload,
) {
  if (db(equipment).get(equipmentId).status === 'SCRAPPED')
    throw new Refusal('设备已报废', 'The equipment is scrapped')
  if (!content?.trim()) throw new Refusal('请填写故障现象或保养内容', 'Describe the symptom or the work')
  const orderNo = nextNo(db, 'mes_maintenance')
  return db(maintenanceOrders).insert({
    orderNo,
    equipmentId,
    type,
    content,
    planDate,
    handler,
    status: 'PENDING',
  })
}

/**
 * Also catches a user acting on an outdated page, which is why the message asks for a refresh.
 */
function expectStatus(order: StoredMaintenance, status: StoredMaintenance['status']): void {
  if (order.status !== status)
    throw new Refusal('维修保养单的状态已变化，请刷新', 'The order has changed its status; please refresh')
}

/**
 * `||` lets an empty handler fall back to the nickname of the user who starts the work.
 */
function start({ db, user }: Actor, order: StoredMaintenance, handler?: string | null): void {
  expectStatus(order, 'PENDING')
  Object.assign(order, { status: 'IN_PROGRESS', startTime: now(), handler: handler || user.nickname })
  const machine = db(equipment).get(order.equipmentId)
  // Routine maintenance leaves the machine's status alone, and a machine scrapped since the order
  // was raised stays scrapped.
  if (order.type === 'REPAIR' && machine.status !== 'SCRAPPED') machine.status = 'REPAIR'
}

/**
 * Closes the order, logs the stop and updates the machine, in that order.
 */
function finish(by: Actor, order: StoredMaintenance, { result, cost, handler }: MaintenanceOutcome): void {
  const { db } = by
  expectStatus(order, 'IN_PROGRESS')
  if (!result?.trim()) throw new Refusal('请填写处理结果', 'Enter the result')
  const { id: maintenanceId, orderNo: maintenanceNo, equipmentId, type, content: remark } = order
  // `start` sets the time together with IN_PROGRESS, which was checked above, so it is present.
  // Order and stop share one end time.
  const [startTime, endTime] = [order.startTime!, now()]
  // In whole minutes: 1.5 hours give 90.
  const downtime = Math.round(hoursBetween(startTime, endTime) * 60)
  Object.assign(order, {
    status: 'DONE',
    finishTime: endTime,
    result,
    cost,
    downtime,
    handler: handler || order.handler,
  })
  const reason = type === 'REPAIR' ? 'BREAKDOWN' : 'MAINTAIN'
  // The stop carries the id and number of its order, so it can be traced back to it.
  db(stops).insert({
    equipmentId,
    startTime,
    endTime,
    reason,
    remark,
    maintenanceId,
    maintenanceNo,
    ...madeBy(by),
  })

  const machine = db(equipment).get(equipmentId)
  // Counts other repairs in progress on this machine. The order itself is DONE by now; searched
  // for earlier, it would find itself and the machine would never leave REPAIR.
  const isStillBroken = db(maintenanceOrders).rows.some(
    (other) => other.equipmentId === equipmentId && other.type === 'REPAIR' && other.status === 'IN_PROGRESS',
  )
  // Maintenance restarts the cycle from today. A repair frees the machine only if its status is
  // still REPAIR, so a scrapped one does not come back into use.
  if (type === 'MAINTAIN') machine.lastMaintainDate = day()
  else if (machine.status === 'REPAIR' && !isStillBroken) machine.status = 'RUNNING'
}

/** Orders without a result are still open. */
const PAST: [
  daysAgo: number,
  equipmentId: number,
  type: StoredMaintenance['type'],
  content: string,
  result?: string,
  cost?: number,
][] = [
  [40, 3, 'MAINTAIN', '季度保养：校准扭力，润滑导轨', '扭力已校准', 260],
  [26, 2, 'MAINTAIN', '月度保养：清理锡渣，检查链爪', '更换 6 个链爪', 180],
  [17, 1, 'REPAIR', '3 号贴装头抛料率偏高', '更换吸嘴和真空滤芯', 640],
  [12, 1, 'MAINTAIN', '月度保养：清洁相机，润滑丝杆', '各项检查正常', 120],
  [1, 6, 'REPAIR', 'X 轴伺服报警，无法复位'],
  [0, 5, 'MAINTAIN', '定期保养：更换切刀，清洁贴标头'],
]

export default defineModule({
  name: 'mes',
  codeRules: { mes_maintenance: codeRule(['维修保养单', 'Maintenance order'], 'MT') },
  menus: {
    '/mes': [
      plantGroup({
        id: 6303,
        name: ['维修保养', 'Maintenance'],
        path: 'maintenance',
        component: 'mes/maintenance/index',
        icon: 'ToolOutlined',
        perms: 'mes:maintain:list',
        roles: ['workshop'],
        buttons: {
          'mes:maintain:add': ['新增维修保养单', 'Add maintenance orders'],
          'mes:maintain:handle': ['处理维修保养单', 'Start and finish maintenance orders'],
          'mes:maintain:remove': ['删除维修保养单', 'Delete maintenance orders'],
        },
      }),
    ],
  },

  history({ on, after }) {
    for (const [daysAgo, equipmentId, type, content, result, cost] of PAST) {
      on(-daysAgo, 'open', 'dengjun', (by) => {
        const order = raiseOrder(by, { equipmentId, type, content, planDate: day(), handler: '白杨' })
        // The order raised today stays PENDING. Yesterday's is started but has no result, so it
        // remains IN_PROGRESS and its machine under repair.
        if (daysAgo) start(by, order, order.handler)
        if (result) after(0, 'buy', 'dengjun', (later) => finish(later, order, { result, cost }))
      })
    }
  },

  routes({ db, post, resource }) {
    resource<StoredMaintenance, MaintenanceOrder>('/mes/maintenance', maintenanceOrders, {
      perms: 'mes:maintain',
      only: ['list', 'remove'],
      search: ['orderNo', 'equipmentCode', 'equipmentName', 'content'],
      // Code and name are looked up on each read, so a renamed machine appears under its new name.
      show(order): MaintenanceOrder {
        const { code, name } = db(equipment).get(order.equipmentId)
        return { ...order, equipmentCode: code, equipmentName: name }
      },
      // Once started, an order may have changed the machine's status or left a stop, so only
      // pending ones can be deleted.
      removing: (order) => expectStatus(order, 'PENDING'),
    })

    // Starting and finishing share one permission, separate from the one for raising orders.
    const handling = { perm: 'mes:maintain:handle' }
    post<number, MaintenanceOrderPayload>('/mes/maintenance', (call) => raiseOrder(call, call.body).id, {
      perm: 'mes:maintain:add',
    })
    post<void, MaintenanceOutcome>(
      '/mes/maintenance/:id/start',
      (call) => start(call, db(maintenanceOrders).get(call.id), call.body.handler),
      handling,
    )
    post<void, MaintenanceOutcome>(
      '/mes/maintenance/:id/finish',
      (call) => finish(call, db(maintenanceOrders).get(call.id), call.body),
      handling,
    )
  },
})
