// Forecast, priority classes, idle stock and alerts.
import type {
  AbcAnalysis,
  AbcRow,
  AlertMetric,
  AlertRule,
  AlertRuleBody,
  DecisionAlert,
  SalesForecast,
  SlowMovingItem,
} from '../../../src/api/bi/decision.ts'
import { Refusal, type Text } from '../../answers.ts'
import { movements } from '../../books/stockTables.ts'
import { day, monthDay, period } from '../../clock.ts'
import { booksBegin } from '../../history.ts'
import { defineModule, type Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import { defineTable, type Database } from '../../state.ts'
import { alertAnalysisAsked } from '../ai/reports.ts'
import { groupRows } from '../fin/stockAge.ts'
import { materials } from '../wms/catalogue.ts'
import { inMonth, keyFigures } from './cockpit.ts'
import { latestSnapshot, total, warehouse, type Fact } from './facts.ts'
import { daysBetween, percentOf } from './tradeLines.ts'

/** The straight line of least squares through the last twelve whole months, from the first with sales. */
function forecast({ db, query, say }: Call): SalesForecast {
  const facts = db(warehouse).sales.filter(({ dims }) => !query.category || dims.category === query.category)
  const history = Array.from({ length: 13 }, (_, index) => period(index - 12)).map((month) => ({
    period: month,
    amount: total(inMonth(facts, month), 'amount'),
  }))
  const amounts = history
    .slice(
      history.findIndex(({ amount }) => amount),
      -1,
    )
    .map(({ amount }) => amount)
  const middle = (amounts.length - 1) / 2
  const mean = sumOf(amounts, (amount) => amount) / (amounts.length || 1)
  const spreadOfMonths = amounts.reduce((sum, _, month) => sum + (month - middle) ** 2, 0)
  const slope =
    amounts.reduce((sum, amount, month) => sum + (month - middle) * (amount - mean), 0) /
    (spreadOfMonths || 1)
  return {
    method: say('线性趋势（最小二乘法）', 'linear trend (least squares)'),
    slope: round2(slope),
    history,
    forecast: Array.from({ length: Math.min(Number(query.months) || 3, 12) }, (_, ahead) => ({
      period: period(ahead),
      amount: round2(Math.max(0, mean + slope * (amounts.length + ahead - middle))),
    })),
  }
}

const byMaterial = (db: Database, facts: Fact[]) =>
  [...groupRows(facts, ({ dims }) => dims.material as number)].flatMap(([materialId, own]) => {
    const material = db(materials).find(materialId)
    if (!material) return []
    const { code, name, category = null, unit } = material
    return { own, figures: { materialId, code, name, category, unit, qty: total(own, 'qty') } }
  })

function abc({ db, say }: Call): AbcAnalysis {
  const since = monthDay(-11, 1)
  const ranked = byMaterial(
    db,
    db(warehouse).sales.filter(({ date }) => date >= since),
  )
    .map(({ own, figures }) => ({ ...figures, value: total(own, 'cost') }))
    .filter(({ value }) => value > 0)
    .toSorted((a, b) => b.value - a.value)
  const whole = sumOf(ranked, ({ value }) => value)
  const shareOf = (value: number) => percentOf(value, whole) ?? 0
  let reached = 0
  const rows = ranked.map((row, rank): AbcRow => {
    const cumulative = shareOf((reached += row.value))
    return {
      ...row,
      share: shareOf(row.value),
      cumulative,
      class: cumulative <= 70 || !rank ? 'A' : cumulative <= 90 ? 'B' : 'C',
    }
  })
  const summary = (['A', 'B', 'C'] as const).map((name) => {
    const own = rows.filter((row) => row.class === name)
    const value = sumOf(own, (row) => row.value)
    return { class: name, count: own.length, value, share: shareOf(value) }
  })
  return { basis: say('销售成本', 'cost of sales'), summary, rows }
}

/** What never went out has been idle since it first came in. */
function slowMoving(db: Database, days: number): SlowMovingItem[] {
  const moved = groupRows(
    db(movements).rows.filter(({ bizType }) => bizType !== 'TRANSFER'),
    ({ materialId }) => materialId,
  )
  return byMaterial(db, latestSnapshot(db(warehouse).inventory))
    .map(({ own, figures }) => {
      const history = (moved.get(figures.materialId) ?? []).toSorted((a, b) =>
        a.bizDate.localeCompare(b.bizDate),
      )
      const lastOut = history.findLast(({ qty }) => qty < 0)?.bizDate ?? null
      const idleDays = daysBetween(lastOut ?? history[0]?.bizDate ?? db(booksBegin).date, day())
      return { ...figures, amount: total(own, 'amount'), lastOut, idleDays }
    })
    .filter(({ qty, idleDays }) => qty > 0 && idleDays >= days)
    .toSorted((a, b) => b.amount - a.amount)
}

const [YUAN, PERCENT, COUNT]: [Text, Text, Text] = [
  ['元', 'CNY'],
  ['%', '%'],
  ['张', ''],
]

const METRICS = {
  arOverdue: [['逾期应收金额', 'Overdue receivables'], YUAN],
  apBalance: [['应付余额', 'Payables'], YUAN],
  monthSales: [['本月销售额', 'Sales this month'], YUAN],
  monthSalesMom: [['本月销售额环比', 'Sales against last month'], PERCENT],
  monthMargin: [['本月毛利率', 'Margin this month'], PERCENT],
  slowStock: [['呆滞库存金额（90 天）', 'Stock idle for 90 days'], YUAN],
  lateWorkOrders: [['延期工单数', 'Late work orders'], COUNT],
  overdueTickets: [['超时服务工单数', 'Overdue service tickets'], COUNT],
} satisfies Record<string, [label: Text, unit: Text]>
type Metric = keyof typeof METRICS

const COMPARISONS: Record<
  AlertRule['operator'],
  [sign: string, (value: number, threshold: number) => boolean]
> = {
  GT: ['>', (value, threshold) => value > threshold],
  GE: ['≥', (value, threshold) => value >= threshold],
  LT: ['<', (value, threshold) => value < threshold],
  LE: ['≤', (value, threshold) => value <= threshold],
}

const SEEDED: [
  name: string,
  Metric,
  AlertRule['operator'],
  threshold: number,
  AlertRule['level'],
  remark: string,
][] = [
  ['应收逾期过多', 'arOverdue', 'GT', 50_000, 'DANGER', '逐户对账并安排催收'],
  ['毛利率偏低', 'monthMargin', 'LT', 20, 'WARN', '复核售价与促销折扣'],
  ['销售明显下滑', 'monthSalesMom', 'LT', -20, 'WARN', '回访重点客户，跟进在谈商机'],
  ['呆滞库存偏高', 'slowStock', 'GT', 100_000, 'INFO', '评估替代使用、退货或折价处理'],
  ['工单延期', 'lateWorkOrders', 'GT', 0, 'WARN', '检查缺料与产能，调整排程'],
  ['服务工单超时', 'overdueTickets', 'GE', 3, 'INFO', '改派或加派工程师'],
]

export const alertRules = defineTable<AlertRule>(() =>
  SEEDED.map(([name, metric, operator, threshold, level, remark], index) => ({
    id: index + 1,
    name,
    metric,
    operator,
    threshold,
    level,
    remark,
    enabled: 1,
  })),
)

function showMetric(key: string, say: Call['say']): AlertMetric {
  const [label, unit]: [Text, Text] = METRICS[key as Metric]
  return { key, label: say(...label), unit: say(...unit) }
}

function alerts(db: Database, say: Call['say']): DecisionAlert[] {
  const values = { ...keyFigures(db), slowStock: sumOf(slowMoving(db, 90), ({ amount }) => amount) }
  return db(alertRules)
    .rows.filter(({ enabled }) => enabled)
    .map(({ id: ruleId, metric, name, level, operator, threshold, remark }) => {
      const value = values[metric as Metric]
      const { label: metricLabel, unit } = showMetric(metric, say)
      const triggered = value !== null && COMPARISONS[operator][1](value, threshold)
      return { ruleId, name, level, operator, threshold, remark, value, unit, metricLabel, triggered }
    })
}

function ruleOf({ name, metric, operator, threshold, level, enabled, remark }: AlertRuleBody): AlertRuleBody {
  const isSound =
    name?.trim() &&
    Object.hasOwn(METRICS, metric) &&
    Object.hasOwn(COMPARISONS, operator) &&
    Number.isFinite(threshold) &&
    level
  if (!isSound)
    throw new Refusal(
      '请填写规则的名称、指标、条件和级别',
      'A rule needs a name, a metric, a condition and a level',
    )
  return { name, metric, operator, threshold, level, enabled: enabled ? 1 : 0, remark: remark || null }
}

export default defineModule({
  name: 'bi',
  menus: {
    '/bi': [
      {
        id: 11005,
        name: ['经营预测与预警', 'Business Forecasts & Alerts'],
        path: 'decision',
        component: 'bi/decision/index',
        icon: 'AlertOutlined',
        perms: 'bi:decision:list',
        roles: ['gm'],
        buttons: { 'bi:alert:edit': ['维护预警规则', 'Edit alert rules'] },
      },
    ],
  },

  listeners: [
    alertAnalysisAsked.listen(({ db }, question) => {
      const { ruleId, say } = question
      const alert = alerts(db, say).find((each) => each.ruleId === ruleId)
      if (!alert) return
      const amount = (value: number | null) => `${value?.toLocaleString('zh-CN') ?? '-'} ${alert.unit}`.trim()
      const lines = [
        `### ${alert.triggered ? say('已触发预警', 'The alert is triggered') : say('指标正常', 'The figure is within its limit')}`,
        `- ${alert.metricLabel}: **${amount(alert.value)}**`,
        `- ${say('预警条件', 'Condition')}: ${COMPARISONS[alert.operator][0]} ${amount(alert.threshold)}`,
        alert.triggered && alert.remark && `- ${say('处理建议', 'Suggested action')}: ${alert.remark}`,
      ]
      question.analysis = { content: lines.filter(Boolean).join('\n'), sourceLabels: [alert.metricLabel] }
    }),
  ],

  routes({ db, get, post, put, del }) {
    const [reading, editing] = [{ perm: 'bi:decision:list' }, { perm: 'bi:alert:edit' }]
    get<SalesForecast>('/bi/decision/forecast', forecast, reading)
    get<AbcAnalysis>('/bi/decision/abc', abc, reading)
    get<SlowMovingItem[]>(
      '/bi/decision/slow-moving',
      ({ query }) => slowMoving(db, Number(query.days ?? 90)),
      reading,
    )
    get<DecisionAlert[]>('/bi/decision/alerts', ({ say }) => alerts(db, say), {
      perm: ['bi:decision:list', 'bi:cockpit:list'],
    })
    get<AlertRule[]>('/bi/alert-rule', () => db(alertRules).rows, reading)
    get<AlertMetric[]>(
      '/bi/alert-rule/metrics',
      ({ say }) => Object.keys(METRICS).map((key) => showMetric(key, say)),
      reading,
    )
    post<number, AlertRuleBody>(
      '/bi/alert-rule',
      ({ body }) => db(alertRules).insert(ruleOf(body)).id,
      editing,
    )
    put<void, AlertRuleBody>(
      '/bi/alert-rule/:id',
      ({ id, body }) => void Object.assign(db(alertRules).get(id), ruleOf(body)),
      editing,
    )
    del('/bi/alert-rule/:id', ({ id }) => db(alertRules).remove([db(alertRules).get(id).id]), editing)
  },
})
