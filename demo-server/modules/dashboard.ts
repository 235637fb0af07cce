import {
  defineModule,
  loadedModules,
  type Call,
  type DashboardFigure,
  type DashboardTodo,
} from '../module.ts'

/** The figures' places on the home page, whichever module counts them. */
const PLACES: DashboardFigure['key'][] = ['sales', 'purchase', 'receivable', 'payable', 'toShip', 'wip']

export default defineModule({
  name: 'dashboard',

  routes({ db, get }) {
    const parts = (call: Call) => db(loadedModules).map((module) => module.dashboard?.(call) ?? {})

    get<DashboardTodo[]>('/dashboard/todos', (call) =>
      parts(call)
        .flatMap((part) => part.todos ?? [])
        .filter((todo) => todo.count > 0),
    )
    get<DashboardFigure[]>('/dashboard/business', (call) =>
      parts(call)
        .flatMap((part) => part.figures ?? [])
        .toSorted((one, other) => PLACES.indexOf(one.key) - PLACES.indexOf(other.key)),
    )
  },
})
