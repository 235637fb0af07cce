import type { Project, ProjectOption } from '../../../src/api/pm/project.ts'
import { actor } from '../../access.ts'
import { defineModule } from '../../module.ts'
import { defineTable } from '../../state.ts'

export type StoredProject = Pick<
  Project,
  'id' | 'code' | 'name' | 'type' | 'status' | 'customerId' | 'managerId'
>

export const projects = defineTable<StoredProject>((db) => {
  const managerId = actor(db, 'weiran').user.id
  return [
    {
      code: 'PJ-001',
      name: '园区楼宇温控改造',
      type: 'ENGINEERING',
      status: 'FINISHED',
      customerId: 1,
      managerId,
    },
    {
      code: 'PJ-002',
      name: '精装公寓智能家居交付',
      type: 'DELIVERY',
      status: 'ACTIVE',
      customerId: 2,
      managerId,
    },
    { code: 'PJ-003', name: '新一代智能网关研发', type: 'RD', status: 'ACTIVE', customerId: null, managerId },
    {
      code: 'PJ-004',
      name: '装配线效率提升',
      type: 'INTERNAL',
      status: 'PLANNING',
      customerId: null,
      managerId,
    },
  ]
})

export default defineModule({
  name: 'pm',

  routes({ db, get }) {
    get<ProjectOption[]>('/pm/project/options', ({ query, user }) => {
      const isMine = ({ managerId, status }: StoredProject) =>
        managerId === user.id && status !== 'FINISHED' && status !== 'CLOSED'
      return db(projects)
        .rows.filter((project) => query.mine !== 'true' || isMine(project))
        .map(({ id, code, name, status }) => ({ id, code, name, status }))
    })
  },
})
