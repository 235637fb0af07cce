import { userName } from '../../access.ts'
import { day, moment } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { nextNo } from '../../numbers.ts'
import { toPage } from '../../resource.ts'
import { defineTable, type Row } from '../../state.ts'

interface Task extends Row {
  taskId: string
  processInstanceId: string
  processName: string
  documentNo: string
  taskName: string
  startUserId: number
  assigneeId: number
  createTime: string
}

const tasks = defineTable<Task>((db) =>
  (
    [
      ['采购申请审批', 'PR', 9, -1],
      ['销售订单审批', 'SO', 5, -1],
      ['费用报销审批', 'BX', 24, -2],
      ['请假审批', '', 28, -3],
    ] as const
  ).flatMap(([processName, prefix, startUserId, days], index) => {
    const documentNo = prefix && nextNo(db, prefix, day(days))
    return [1, 2].map((assigneeId) => ({
      taskId: `task-${assigneeId}${index + 1}`,
      processInstanceId: `flow-${index + 1}`,
      processName,
      documentNo,
      taskName: '部门负责人审批',
      startUserId,
      assigneeId,
      createTime: moment(days, `1${index}:24:00`),
    }))
  }),
)

export default defineModule({
  name: 'workflow',

  routes({ db, get }) {
    get('/workflow/task/todo', ({ user, query }) => {
      const mine = db(tasks).rows.filter((task) => task.assigneeId === user.id)
      const shown = mine.map((task) => ({ ...task, startUserName: userName(db, task.startUserId) }))
      return toPage(
        shown.toSorted((a, b) => b.createTime.localeCompare(a.createTime)),
        query,
      )
    })
  },

  dashboard: ({ db, user, say }) => ({
    todos: [
      {
        module: 'workflow',
        title: say('待我审批', 'Waiting for my approval'),
        count: db(tasks).rows.filter((task) => task.assigneeId === user.id).length,
        level: 'warning',
        link: '/workflow/todo',
      },
    ],
  }),
})
