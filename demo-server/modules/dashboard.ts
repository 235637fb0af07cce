import { leadsTo, mayUse, pagesOf } from '../access.ts'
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
  tenants: true,

  routes({ db, get }) {
    const parts = (call: Call) =>
      db(loadedModules)
        .filter((module) => mayUse(call.user, module))
        .map((module) => module.dashboard?.(call) ?? {})

    get<DashboardTodo[]>('/dashboard/todos', (call) => {
      // A role may keep the rights of a page that was taken from it.
      const pages = pagesOf(db, call.user)
      return parts(call)
        .flatMap((part) => part.todos ?? [])
        .filter(({ count, link }) => count > 0 && leadsTo(pages, link))
    })
    get<DashboardFigure[]>('/dashboard/business', (call) => {
      const pages = pagesOf(db, call.user)
      return parts(call)
        .flatMap((part) => part.figures ?? [])
        .map(({ link, ...figure }) => (link && leadsTo(pages, link) ? { ...figure, link } : figure))
        .toSorted((one, other) => PLACES.indexOf(one.key) - PLACES.indexOf(other.key))
    })
  },
})
