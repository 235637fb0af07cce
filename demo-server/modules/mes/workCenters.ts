/*
 * Serves the work centres through the generic resource routes, with their menu entry and
 * permissions, and adds one calculated figure. Removal is guarded by a search through the
 * operations of bills of materials and work orders and through the equipment, since these refer to
 * a work centre by its id. The labour rate reference reads the work reports instead and changes
 * nothing, so it can be asked for at any time.
 */
import type { WorkCenterOption } from '../../../src/api/mes/workCenter.ts'
import { Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { boms } from './bomBook.ts'
import { plantGroup } from './menuGroups.ts'
import { equipment, workCenters } from './plant.ts'
import { woReports, workOrders } from './workOrderBook.ts'

export default defineModule({
  name: 'mes',
  menus: {
    '/mes': [
      plantGroup({
        id: 6301,
        name: ['工作中心', 'Work Centers'],
        path: 'work-center',
        component: 'mes/work-center/index',
        icon: 'ClusterOutlined',
        perms: 'mes:wc:list',
        roles: ['planner', 'workshop'],
        buttons: {
          'mes:wc:add': ['新增工作中心', 'Add work centers'],
          'mes:wc:edit': ['修改工作中心', 'Edit work centers'],
          'mes:wc:remove': ['删除工作中心', 'Delete work centers'],
        },
      }),
    ],
  },

  routes({ db, get, resource }) {
    resource('/mes/work-center', workCenters, {
      perms: 'mes:wc',
      labels: { code: ['编码', 'Code'], name: ['名称', 'Name'], workDays: ['工作日', 'Working days'] },
      required: ['code', 'name', 'workDays'],
      unique: ['code'],
      search: ['code', 'name'],
      sort: (a, b) => a.id - b.id,
      option: ({ id, code, name }): WorkCenterOption => ({ id, code, name }),
      check(values, old) {
        // Fills in status 1 on a new record that brings none; an edit leaves the status alone.
        if (!old) values.status ??= 1
      },
      removing({ id, name }) {
        // Work orders of every status are searched, so finished ones also keep their work centre
        // from being deleted. The type argument admits null, for rows without a work centre.
        const operations = [...db(boms).rows, ...db(workOrders).rows].flatMap<{
          workCenterId: number | null
        }>(({ ops }) => ops)
        if ([...operations, ...db(equipment).rows].some(({ workCenterId }) => workCenterId === id)) {
          throw new Refusal(
            `工作中心「${name}」已被工艺路线、工单或设备使用，不能删除`,
            `Work center "${name}" is used by routings, work orders or equipment`,
          )
        }
      },
    })

    /** What a reported hour has cost in the last 90 days. */
    get<number | null>(
      '/mes/work-center/labor-rate-reference',
      () => {
        // Dates are compared as text, and the day 90 days ago still counts.
        const recent = db(woReports).rows.filter(({ reportDate }) => reportDate >= day(-90))
        const hours = sumOf(recent, (report) => report.hours)
        // Weighted by hours: 2 hours costing 60 and 8 hours costing 320 give 380 / 10 = 38, not
        // the plain average of 35. With no hours the answer is null, which avoids a division by
        // zero.
        return hours ? round2(sumOf(recent, ({ laborCost }) => laborCost) / hours) : null
      },
      { perm: 'mes:wc:list' },
    )
  },
})
