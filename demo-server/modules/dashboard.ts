import {
  defineModule,
  loadedModules,
  type Call,
  type DashboardFigure,
  type DashboardTodo,
} from '../module.ts'

type Figure = DashboardFigure & { roles: string[] }

/** Shown until the module that owns a figure counts it from its own documents. */
const openingFigures = ({ say }: Call): Figure[] => [
  {
    key: 'sales',
    label: say('本月销售额', 'Sales this month'),
    value: 1_286_450.5,
    previous: 1_153_200,
    kind: 'MONEY',
    link: '/scm/sales',
    roles: ['sales'],
  },
  {
    key: 'purchase',
    label: say('本月采购额', 'Purchases this month'),
    value: 742_180,
    previous: 806_930.4,
    kind: 'MONEY',
    link: '/scm/purchase',
    roles: ['purchaser'],
  },
  {
    key: 'receivable',
    label: say('应收余额', 'Receivables'),
    value: 968_320,
    previous: null,
    kind: 'MONEY',
    link: '/fin/ar',
    roles: ['sales', 'accountant'],
  },
  {
    key: 'payable',
    label: say('应付余额', 'Payables'),
    value: 415_760.8,
    previous: null,
    kind: 'MONEY',
    link: '/fin/ap',
    roles: ['purchaser', 'accountant'],
  },
  {
    key: 'toShip',
    label: say('待发货订单', 'Orders to ship'),
    value: 6,
    previous: null,
    kind: 'COUNT',
    link: '/scm/backorder',
    roles: ['sales', 'warehouse'],
  },
]

export default defineModule({
  name: 'dashboard',

  routes({ db, get }) {
    const parts = (call: Call) => db(loadedModules).map((module) => module.dashboard?.(call) ?? {})

    get<DashboardTodo[]>('/dashboard/todos', (call) =>
      parts(call)
        .flatMap((part) => part.todos ?? [])
        .filter((todo) => todo.count > 0),
    )
    get<DashboardFigure[]>('/dashboard/business', (call) => {
      const counted = parts(call).flatMap((part) => part.figures ?? [])
      const opening = openingFigures(call).filter((figure) => call.hasRole('gm', ...figure.roles))
      return opening
        .map(({ roles: _roles, ...figure }) => counted.find(({ key }) => key === figure.key) ?? figure)
        .concat(counted.filter(({ key }) => !opening.some((figure) => figure.key === key)))
    })
  },
})
