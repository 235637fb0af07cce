import type { Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { employeeOfUser, type StoredEmployee } from './staff.ts'

/** The employee record of whoever asks; without one the request is refused. */
export function ownEmployee({ db, user }: Actor): StoredEmployee {
  const employee = employeeOfUser(db, user.id)
  if (!employee) throw new Refusal('当前账号没有关联员工档案', 'This account has no employee record')
  return employee
}
