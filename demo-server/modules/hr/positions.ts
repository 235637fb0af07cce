/*
 * Serves the positions of the hr module, adding to the generic resource a derived employee count,
 * values for a new row and two barriers to deletion: the employees checked here, and what
 * listeners to positionRemoving refuse.
 */
import type { Position, PositionOption } from '../../../src/api/hr/position.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import { announce } from '../../signals.ts'
import { bySort } from '../../state.ts'
import { staffGroup } from './menuGroups.ts'
import { employees, positionRemoving, positions } from './staff.ts'

export default defineModule({
  name: 'hr',
  tenants: true,
  menus: {
    '/hr': [
      staffGroup({
        id: 8011,
        name: ['职位管理', 'Positions'],
        path: 'position',
        component: 'hr/position/index',
        icon: 'ClusterOutlined',
        perms: 'hr:position:list',
        roles: ['hr'],
        buttons: {
          'hr:position:add': ['新增职位', 'Add positions'],
          'hr:position:edit': ['修改职位', 'Edit positions'],
          'hr:position:remove': ['删除职位', 'Delete positions'],
        },
      }),
    ],
  },

  routes({ db, resource }) {
    resource('/hr/position', positions, {
      perms: 'hr:position',
      labels: { code: ['职位编码', 'The position code'], name: ['职位名称', 'The position name'] },
      required: ['code', 'name'],
      unique: ['code'],
      search: ['code', 'name'],
      sort: bySort,
      show: (row): Position => ({
        ...row,
        employeeCount: db(employees).rows.filter(
          ({ positionId, status }) => positionId === row.id && status !== 'LEFT',
        ).length,
      }),
      option: ({ id, name, grade }): PositionOption => ({ id, name, grade }),
      check(values, old, { user }) {
        // Runs for a new position only, and the tenant comes from the signed-in user whatever the
        // request says.
        if (!old) Object.assign(values, { status: 1, tenantId: user.tenantId })
      },
      removing(position, call) {
        // Former employees block as well, unlike in employeeCount: a position whose one holder has
        // LEFT shows 0 and still cannot be deleted.
        if (db(employees).rows.some(({ positionId }) => positionId === position.id)) {
          throw new Refusal('该职位下有员工，不能删除', 'Employees hold this position')
        }
        // Comes before the row goes, so that a listener can still object by throwing, as the one
        // in recruiting does.
        announce(call, positionRemoving, position)
      },
    })
  },
})
