import type { EmployeeOption } from '../../../src/api/hr/employee.ts'
import { showUser, users } from '../../access.ts'
import { defineModule } from '../../module.ts'
import { defineTable, type Row } from '../../state.ts'

export interface StoredEmployee extends Row {
  empNo: string
  name: string
  deptId: number | null
  /** The account with which the employee signs in. */
  userId: number | null
}

export const employees = defineTable<StoredEmployee>((db) =>
  db(users)
    .rows.filter(({ supplierId, customerId }) => !supplierId && !customerId)
    .map(({ id, nickname, deptId }) => ({
      empNo: `E${String(id).padStart(3, '0')}`,
      name: nickname,
      deptId,
      userId: id,
    })),
)

export default defineModule({
  name: 'hr',

  routes({ db, get }) {
    get<EmployeeOption[]>('/hr/employee/options', ({ query }) => {
      const keyword = query.keyword?.trim().toLowerCase() ?? ''
      const ids = query.ids?.split(',').map(Number)
      return db(employees)
        .rows.filter(({ empNo, name }) => `${empNo} ${name}`.toLowerCase().includes(keyword))
        .filter(
          ({ id, deptId }) =>
            (!ids || ids.includes(id)) && (!query.deptId || deptId === Number(query.deptId)),
        )
        .slice(0, 50)
        .map(({ id, name, userId }) => {
          const account = db(users).find(userId)
          return { id, name, roleNames: account ? showUser(db, account).roleNames : [] }
        })
    })
  },
})
