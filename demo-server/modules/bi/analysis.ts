// Self-service analysis, what users save of it, and the sync that feeds it.
import type { EtlRun, EtlStatus } from '../../../src/api/bi/etl.ts'
import type { OlapCube, PivotQuery, PivotResult } from '../../../src/api/bi/olap.ts'
import type { BiBoard, BiBoardBody, BiReport, BiReportBody, Shareable } from '../../../src/api/bi/report.ts'
import type { PageResult } from '../../../src/api/client.ts'
import { actor, userName } from '../../access.ts'
import { Forbidden, NotFound, Refusal } from '../../answers.ts'
import { day, monthDay, now } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { isFound } from '../../search.ts'
import { defineTable } from '../../state.ts'
import { cubeOf, pivot, showCubes } from './cubes.ts'
import { etlRuns, lastSync, sync, warehouse } from './facts.ts'

/**
 * The two fields left out depend on who is reading or on the author's present name, so shown()
 * works them out for each answer. Only the author's id is stored.
 */
type Saved<Shown> = Omit<Shown, 'mine' | 'createByName'> & { createBy: number }

/**
 * The position counts: the first entry gets id 1, and the seeded board refers to reports 1 to 4 by
 * id. Reordering these would put other charts on that board.
 */
const SEEDED: [name: string, config: PivotQuery][] = [
  ['近 12 个月销售趋势', { cube: 'SALES', row: 'period', range: 'LAST_12M', chart: 'line' }],
  ['各区域销售额', { cube: 'SALES', row: 'region', measures: ['amount'], range: 'LAST_12M', chart: 'pie' }],
  [
    '业务员业绩',
    {
      cube: 'SALES',
      row: 'salesman',
      measures: ['amount', 'profit', 'margin'],
      range: 'LAST_12M',
      chart: 'table',
    },
  ],
  ['各仓库库存金额', { cube: 'INVENTORY', row: 'warehouse', range: 'ALL', chart: 'bar' }],
]

/**
 * The query is kept as JSON text, as reportOf does for saved ones. Update times run backwards from
 * nine days ago for the first to twelve for the fourth, so a list sorted by newest first keeps the
 * order above.
 */
export const biReports = defineTable<Saved<BiReport>>((db) =>
  SEEDED.map(([name, config], index) => ({
    id: index + 1,
    name,
    dataset: config.cube,
    config: JSON.stringify(config),
    shared: 1,
    remark: null,
    createBy: actor(db, 'admin').user.id,
    updateTime: `${day(-9 - index)} 10:20:00`,
  })),
)

/**
 * Each width goes to the report of the same position: 16 to report 1, 8 to report 2, and 12 each
 * to reports 3 and 4. They add up to 24 twice, which makes two full rows on a 24-column grid.
 */
export const biBoards = defineTable<Saved<BiBoard>>((db) => [
  {
    id: 1,
    name: '销售看板',
    shared: 1,
    remark: '月度经营会议使用',
    createBy: actor(db, 'admin').user.id,
    widgets: JSON.stringify(
      [16, 8, 12, 12].map((span, index) => ({ reportId: index + 1, span, chart: null })),
    ),
  },
])

/**
 * What reports and boards have in common, so that the checks below serve both.
 */
type Owned = Saved<Shareable>

const mayRead = ({ user }: Pick<Call, 'user'>, { shared, createBy }: Owned) =>
  shared === 1 || createBy === user.id

/**
 * A private row of someone else is answered as not found, not as forbidden, so the reply doesn't
 * confirm that it exists. All reads of reports and boards pass through here to gain the two fields
 * that aren't stored.
 */
function shown<Row extends Owned>(call: Call, row: Row) {
  if (!mayRead(call, row)) throw new NotFound()
  return { ...row, mine: row.createBy === call.user.id, createByName: userName(call.db, row.createBy) }
}

/**
 * Sharing gives others the right to read, not to change: only the author gets past this. It hands
 * the row back so that a call can wrap the lookup inside a larger expression.
 */
function own<Row extends Owned>({ user }: Pick<Call, 'user'>, row: Row): Row {
  if (row.createBy !== user.id) throw new Forbidden()
  return row
}

function headOf({ name, shared, remark }: BiBoardBody | BiReportBody) {
  // Trimming serves only to refuse a blank name. The name is stored as typed, and spaces count
  // towards the 64.
  if (!name?.trim() || name.length > 64)
    throw new Refusal('请输入不超过 64 个字的名称', 'Enter a name of up to 64 characters')
  // Shared is brought down to 1 or 0 because mayRead compares it with exactly 1. An empty remark
  // becomes null.
  return { name, shared: shared ? 1 : 0, remark: remark || null }
}

function reportOf(body: BiReportBody) {
  // Called only for its refusal: a query with an unknown dataset, dimension or date must not be
  // saved, as it would fail each time the report is opened.
  cubeOf(body.config)
  // The cube's key is stored beside the JSON so that the list can filter by dataset without
  // parsing each config.
  return {
    ...headOf(body),
    dataset: body.config.cube,
    config: JSON.stringify(body.config),
    updateTime: now(),
  }
}

/**
 * A board sent without widgets is stored with an empty list, so the text can always be parsed.
 */
const boardOf = (body: BiBoardBody) => ({ ...headOf(body), widgets: JSON.stringify(body.widgets ?? []) })

/**
 * The roles that get the analysis, report and dashboard pages; the sync page names its own.
 */
const ANALYSTS = ['gm', 'accountant']

/**
 * The button permissions in these menus are the same strings that the writing routes below ask
 * for, so a change to one must be made in both places.
 */
export default defineModule({
  name: 'bi',
  menus: {
    '/bi': [
      {
        id: 11002,
        name: ['自助数据分析', 'Self-service Data Analysis'],
        path: 'olap',
        component: 'bi/olap/index',
        icon: 'TableOutlined',
        perms: 'bi:olap:list',
        roles: ANALYSTS,
      },
      {
        id: 11003,
        name: ['自定义报表', 'Custom Reports'],
        path: 'report',
        component: 'bi/report/index',
        icon: 'FileTextOutlined',
        perms: 'bi:report:list',
        roles: ANALYSTS,
        buttons: {
          'bi:report:add': ['新增', 'Add'],
          'bi:report:edit': ['编辑', 'Edit'],
          'bi:report:remove': ['删除', 'Delete'],
        },
      },
      {
        id: 11004,
        name: ['自定义仪表盘', 'Custom Dashboards'],
        path: 'board',
        component: 'bi/board/index',
        icon: 'AppstoreOutlined',
        perms: 'bi:board:list',
        roles: ANALYSTS,
        buttons: {
          'bi:board:add': ['新增', 'Add'],
          'bi:board:edit': ['编辑', 'Edit'],
          'bi:board:remove': ['删除', 'Delete'],
        },
      },
      {
        id: 11006,
        name: ['分析数据同步', 'Analytics Data Sync'],
        path: 'etl',
        component: 'bi/etl/index',
        icon: 'DatabaseOutlined',
        perms: 'bi:etl:list',
        roles: ['gm'],
        buttons: { 'bi:etl:run': ['立即同步', 'Sync now'] },
      },
    ],
  },

  // The Set keeps a date that occurs twice from being passed twice.
  history({ on }) {
    // One run stands for all nights: it also takes the snapshots of the last two month ends.
    on(
      0,
      'close',
      'admin',
      (by) => void sync(by, 'SCHEDULE', [...new Set([monthDay(-2, 31), monthDay(-1, 31), day()])]),
    )
  },

  routes({ db, get, post, put, del }) {
    // The cubes, the pivot and the reading of reports serve all three pages, so these routes name
    // the permissions of all three.
    const analysing = { perm: ['bi:olap:list', 'bi:report:list', 'bi:board:list'] }
    get<OlapCube[]>('/bi/olap/cubes', ({ say }) => showCubes(say), analysing)
    // The whole call is passed along as the actor, because the pivot covers only the facts that
    // this user may see.
    post<PivotResult, PivotQuery>('/bi/olap/pivot', (call) => pivot(call, call.body), analysing)

    get<BiReport[]>(
      '/bi/report',
      (call) => {
        // Rows must be filtered by mayRead before shown() gets them: it throws on a private row,
        // and one such row would fail the entire list. Update times are year-first text, so
        // comparing them as strings puts the newest first.
        const { keyword, cube } = call.query
        return db(biReports)
          .rows.filter(
            (row) => mayRead(call, row) && isFound(keyword, row.name) && (!cube || row.dataset === cube),
          )
          .map((row) => shown(call, row))
          .toSorted((a, b) => b.updateTime.localeCompare(a.updateTime))
      },
      analysing,
    )
    get<BiReport>('/bi/report/:id', (call) => shown(call, db(biReports).get(call.id)), analysing)
    // The author is taken from the signed-in user, not from the body, and is written after the
    // checked fields.
    post<number, BiReportBody>(
      '/bi/report',
      ({ body, user }) => db(biReports).insert({ ...reportOf(body), createBy: user.id }).id,
      { perm: 'bi:report:add' },
    )
    // Ownership is checked first, then the body, and only then is the stored row changed in place.
    // A refusal at either point leaves it untouched. The id and author aren't among the fields
    // that reportOf returns, so they survive an edit.
    put<void, BiReportBody>(
      '/bi/report/:id',
      (call) => void Object.assign(own(call, db(biReports).get(call.id)), reportOf(call.body)),
      { perm: 'bi:report:edit' },
    )
    // own() runs while the argument is being built, so a foreign report throws before anything is
    // removed.
    del('/bi/report/:id', (call) => db(biReports).remove([own(call, db(biReports).get(call.id)).id]), {
      perm: 'bi:report:remove',
    })

    const viewing = { perm: 'bi:board:list' }
    // Goes by the same rule as the reports: filter by mayRead first, as shown() would throw. Rows
    // stay in table order, since boardOf keeps no update time to sort by.
    get<BiBoard[]>(
      '/bi/board',
      (call) =>
        db(biBoards)
          .rows.filter((row) => mayRead(call, row))
          .map((row) => shown(call, row)),
      viewing,
    )
    get<BiBoard>('/bi/board/:id', (call) => shown(call, db(biBoards).get(call.id)), viewing)
    post<number, BiBoardBody>(
      '/bi/board',
      ({ body, user }) => db(biBoards).insert({ ...boardOf(body), createBy: user.id }).id,
      { perm: 'bi:board:add' },
    )
    // The body replaces the whole board: leaving out the widgets empties it instead of keeping the
    // earlier ones.
    put<void, BiBoardBody>(
      '/bi/board/:id',
      (call) => void Object.assign(own(call, db(biBoards).get(call.id)), boardOf(call.body)),
      { perm: 'bi:board:edit' },
    )
    del('/bi/board/:id', (call) => db(biBoards).remove([own(call, db(biBoards).get(call.id)).id]), {
      perm: 'bi:board:remove',
    })

    const watching = { perm: 'bi:etl:list' }
    // Each fact set is reported with its number of facts. Snapshots counts distinct dates in the
    // stock facts, so 40 materials taken on 3 days count as 3, not 120.
    get<EtlStatus>(
      '/bi/etl/status',
      () => ({
        ...Object.fromEntries(Object.entries(db(warehouse)).map(([set, facts]) => [set, facts.length])),
        running: false,
        lastSuccess: lastSync(db),
        snapshots: new Set(db(warehouse).inventory.map(({ date }) => date)).size,
      }),
      watching,
    )
    // Runs are turned round before they are cut into pages, so the first page starts with the
    // latest one added. The filter has already made a copy, so the table itself keeps its order.
    get<PageResult<EtlRun>>(
      '/bi/etl/logs',
      ({ query }) =>
        toPage(
          db(etlRuns)
            .rows.filter(({ status }) => !query.status || status === query.status)
            .toReversed(),
          query,
        ),
      watching,
    )
    // Passes no dates, unlike the run in the history above, and answers with the record of the
    // run.
    post<EtlRun>('/bi/etl/run', (call) => sync(call, 'MANUAL'), { perm: 'bi:etl:run' })
  },
})
