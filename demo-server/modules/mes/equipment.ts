/*
 * Keeps the equipment list and works out when each machine is next due for maintenance. The due
 * date is derived from the cycle and the last maintenance on each read, and the list, its
 * `dueDays` filter and the dashboard count all use the same calculation. Production reports get
 * the machine's name from here, and a machine that other records point to cannot be deleted.
 */
import type { Equipment, EquipmentOption } from '../../../src/api/mes/equipment.ts'
import { Refusal } from '../../answers.ts'
import { addDays, day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { plantGroup } from './menuGroups.ts'
import { equipment, maintenanceOrders, stops, workCenters, type StoredEquipment } from './plant.ts'
import { woReported, woReports } from './workOrderBook.ts'

/**
 * Null means that the machine has no maintenance cycle. A cycle of 30 days and a last maintenance
 * on 1 May give 31 May; with a cycle but no date to count from, the machine is due today.
 */
function nextMaintainDate({
  maintainCycleDays,
  lastMaintainDate,
  purchaseDate,
}: StoredEquipment): string | null {
  const since = lastMaintainDate ?? purchaseDate
  if (!maintainCycleDays) return null
  return since ? addDays(since, maintainCycleDays) : day()
}

/**
 * The dates are compared as strings, which needs a format that sorts by time. Overdue machines
 * count too, and scrapped ones do not.
 */
export function isDueWithin(machine: StoredEquipment, days: number): boolean {
  const next = nextMaintainDate(machine)
  return machine.status !== 'SCRAPPED' && next !== null && next <= day(days)
}

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      plantGroup({
        id: 6302,
        name: ['设备台账', 'Equipment'],
        path: 'equipment',
        component: 'mes/equipment/index',
        icon: 'DesktopOutlined',
        perms: 'mes:equipment:list',
        roles: ['workshop'],
        buttons: {
          'mes:equipment:add': ['新增设备', 'Add equipment'],
          'mes:equipment:edit': ['修改设备', 'Edit equipment'],
          'mes:equipment:remove': ['删除设备', 'Delete equipment'],
        },
      }),
    ],
  },

  listeners: [
    woReported.listen(({ db }, report) => {
      // Writes the name into the report itself, so the report keeps it when the machine is renamed
      // later.
      if (report.equipmentId) report.equipmentName = db(equipment).get(report.equipmentId).name
    }),
  ],

  dashboard: ({ db, can, say }) => ({
    todos: can('mes:equipment:list')
      ? [
          {
            module: say('生产制造', 'Manufacturing'),
            title: say('设备保养到期', 'Equipment due for maintenance'),
            count: db(equipment).rows.filter((machine) => isDueWithin(machine, 0)).length,
            level: 'warning',
            link: '/mes/equipment?dueDays=0',
          },
        ]
      : [],
  }),

  routes({ db, get, resource }) {
    resource('/mes/equipment', equipment, {
      perms: 'mes:equipment',
      labels: { code: ['设备编码', 'Equipment code'], name: ['设备名称', 'Equipment name'] },
      required: ['code', 'name'],
      unique: ['code'],
      search: ['code', 'name'],
      sort: (a, b) => a.id - b.id,
      show: (machine): Equipment => ({
        ...machine,
        workCenterName: db(workCenters).find(machine.workCenterId)?.name,
        nextMaintainDate: nextMaintainDate(machine),
      }),
      filters: { dueDays: (machine, days) => isDueWithin(machine, Number(days)) },
      removing({ id, name }) {
        const records = [...db(maintenanceOrders).rows, ...db(stops).rows, ...db(woReports).rows]
        // A maintenance order, stop or production report refers to the machine by id and would be
        // left pointing to nothing.
        if (records.some(({ equipmentId }) => equipmentId === id)) {
          throw new Refusal(
            `设备「${name}」已有维修、停机或报工记录，不能删除`,
            `Equipment "${name}" has maintenance orders, stops or production reports`,
          )
        }
      },
    })

    get<EquipmentOption[]>('/mes/equipment/options', () =>
      db(equipment).rows.map(({ id, code, name, workCenterId, status }) => {
        // Scrapped machines stay among the options with status 0, so existing records can still
        // show them.
        return { id, code, name, workCenterId, status: status === 'SCRAPPED' ? 0 : 1 }
      }),
    )
  },
})
