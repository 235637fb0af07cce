import type { WorkCenter, WorkCenterOption } from '../../../src/api/mes/workCenter.ts'
import { defineModule } from '../../module.ts'
import { defineTable } from '../../state.ts'

const seeds: [code: string, name: string, laborRate: number, overheadRate: number, resources: number][] = [
  ['SMT', '贴片线', 42, 65, 2],
  ['DIP', '插件焊接线', 36, 28, 4],
  ['ASM', '总装线', 35, 22, 6],
  ['TEST', '老化测试区', 38, 30, 3],
  ['PACK', '包装线', 30, 12, 3],
]

export const workCenters = defineTable<WorkCenter>(() =>
  seeds.map(([code, name, laborRate, overheadRate, resources]) => {
    return {
      code,
      name,
      laborRate,
      overheadRate,
      resources,
      dailyHours: 8,
      workDays: '1,2,3,4,5',
      remark: null,
      status: 1,
    }
  }),
)

export default defineModule({
  name: 'mes',

  routes({ db, get }) {
    get<WorkCenterOption[]>('/mes/work-center/options', () =>
      db(workCenters)
        .rows.filter(({ status }) => status === 1)
        .map(({ id, code, name }) => ({ id, code, name })),
    )
  },
})
