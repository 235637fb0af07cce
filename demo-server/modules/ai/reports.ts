/*
 * Writes reports from the rows that the tools return, stores them and serves them. write finishes
 * a report in one go, but show holds its text back until readyAt, so a client first sees
 * GENERATING and has to ask again. Detail, snapshot and deletion all go through readable, which
 * applies mayRead. The analysis of an alert isn't made here: the route sends out a question by
 * signal and returns what a listener has put into it.
 */
import type { PageResult } from '../../../src/api/client.ts'
import type {
  AiAlertAnalysis,
  AiReport,
  AiReportRequest,
  AiReportSource,
} from '../../../src/api/ai/report.ts'
import type { Actor } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { addDays, addMonths, day, isDate, now } from '../../clock.ts'
import { seenBy, seesAllData } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { announce, defineSignal } from '../../signals.ts'
import { defineTable } from '../../state.ts'
import { expectFeature, spend } from './config.ts'
import { describeRows, STAND_IN, TOOLS, type Tool } from './tools.ts'

interface StoredReport extends Omit<AiReport, 'status'> {
  userId: number | null
  /** The rights that reading it takes. */
  perms: string[]
  /**
   * The rows that the text was written from, by the name of the tool.
   */
  snapshot: object
  /** By the real clock: writing seems to take a moment. */
  readyAt: number
}

const reports = defineTable<StoredReport>()

interface AlertQuestion {
  ruleId: number
  say: Call['say']
  /** Filled in by the module that keeps the alert rules. */
  analysis?: AiAlertAnalysis
}

/**
 * A listener answers by setting analysis on the question it receives. The route looks at it right
 * after announcing, without waiting, so it must be set by then.
 */
export const alertAnalysisAsked = defineSignal<AlertQuestion>()

/**
 * Gives the first and last day of the period around the date: for a month, 2027-02-10 leads to
 * 2027-02-01 and 2027-02-28; for a week, Monday to Sunday.
 */
function rangeOf({ periodType, date }: AiReportRequest): [string, string] {
  if (periodType === 'MONTH')
    return [`${date.slice(0, 7)}-01`, addDays(addMonths(`${date.slice(0, 7)}-01`, 1), -1)]
  // getUTCDay counts from Sunday as 0; adding 6 modulo 7 counts from Monday instead. A Wednesday
  // (3) goes back 2 days and a Sunday (0) goes back 6.
  const monday = addDays(date, -((new Date(date).getUTCDay() + 6) % 7))
  return [monday, addDays(monday, 6)]
}

function write(by: Actor, request: AiReportRequest, tools: Tool[], say: Call['say']): StoredReport {
  const [beginDate, endDate] = rangeOf(request)
  // The rows are fetched once and used for both the snapshot and the text, so the two agree.
  const found = tools.map((tool) => ({ tool, rows: tool.rows(seenBy(by), { text: '', beginDate, endDate }) }))
  const snapshot = Object.fromEntries(found.map(({ tool, rows }) => [tool.name, rows]))
  const dating = say(
    `订单为本期数据，其余截至 ${day()}。`,
    `Orders are those of the period; the rest is as of ${day()}.`,
  )
  const content = [
    dating,
    ...found.map(({ tool, rows }) => describeRows(tool, rows, say)),
    say(...STAND_IN),
  ].join('\n\n')
  // perms keeps the rights of the tools used, which mayRead asks for later. readyAt lies four
  // seconds ahead although the content is already complete.
  return by.db(reports).insert({
    title:
      request.periodType === 'MONTH'
        ? `${say('经营月报', 'Monthly report')} ${beginDate.slice(0, 7)}`
        : `${say('经营周报', 'Weekly report')} ${beginDate}`,
    periodType: request.periodType,
    periodStart: beginDate,
    periodEnd: endDate,
    auto: false,
    userId: by.user.id,
    userName: by.user.nickname,
    sourceLabels: tools.map(({ label }) => say(...label)),
    perms: tools.map(({ perm }) => perm),
    content,
    snapshot,
    readyAt: Date.now() + 4000,
    createTime: now(),
    ...spend(by, 'REPORT', snapshot, content),
  })
}

/**
 * An automatic report takes all the rights it was built with, and sight of all data. One that a
 * user asked for is open to that user alone, whatever rights others have.
 */
const mayRead = (call: Call, { auto, userId, perms }: StoredReport) =>
  auto ? perms.every(call.can) && seesAllData(call) : userId === call.user.id

/**
 * A report that the caller may not read is answered as not found, not as forbidden.
 */
function readable(call: Call): StoredReport {
  const report = call.db(reports).get(call.id)
  if (!mayRead(call, report)) throw new NotFound()
  return report
}

/**
 * The token counts are held back together with the content. Snapshot, perms and readyAt are left
 * out in both cases.
 */
function show({ snapshot: _snapshot, perms: _perms, readyAt, ...report }: StoredReport): AiReport {
  if (readyAt <= Date.now()) return { ...report, status: 'DONE' }
  return { ...report, status: 'GENERATING', content: null, promptTokens: null, completionTokens: null }
}

export default defineModule({
  name: 'ai',
  menus: {
    '/ai': [
      {
        id: 14004,
        name: ['经营报告', 'AI Reports'],
        path: 'report',
        component: 'ai/report/index',
        icon: 'FileTextOutlined',
        perms: 'ai:report:list',
        roles: ['gm', 'accountant'],
        buttons: { 'ai:report:generate': ['生成与删除报告', 'Generate and delete reports'] },
      },
    ],
  },

  history({ on }) {
    on(-1, 'close', 'admin', (by) => {
      for (const [periodType, date] of [
        ['MONTH', addMonths(day(), -1)],
        ['WEEK', day(-7)],
      ] as const) {
        // auto makes mayRead go by rights instead of by user, and a readyAt of 0 makes the report
        // count as done at once. All tools are used, so reading it takes the rights to all of
        // them.
        Object.assign(
          write(by, { periodType, date }, TOOLS, (zh) => zh),
          { auto: true, userName: null, readyAt: 0 },
        )
      }
    })
  },

  routes({ db, get, post, del }) {
    const [reading, generating] = [{ perm: 'ai:report:list' }, { perm: 'ai:report:generate' }]
    const toolsOf = ({ can }: Pick<Call, 'can'>) => TOOLS.filter(({ perm }) => can(perm))

    get<PageResult<AiReport>>(
      '/ai/report',
      (call) => {
        const { periodType } = call.query
        const rows = db(reports).rows.filter(
          (report) => mayRead(call, report) && (!periodType || report.periodType === periodType),
        )
        // The list leaves the content out even for finished reports, and puts the last rows first.
        return toPage(rows.map((report) => ({ ...show(report), content: null })).toReversed(), call.query)
      },
      reading,
    )
    get<AiReportSource[]>(
      '/ai/report/sources',
      (call) =>
        toolsOf(call).map(({ name, label }) => ({
          key: name,
          label: call.say(...label),
          allData: seesAllData(call),
        })),
      reading,
    )
    get<AiReport>('/ai/report/:id', (call) => show(readable(call)), reading)
    get('/ai/report/:id/snapshot', (call) => readable(call).snapshot, reading)
    post<number, AiReportRequest>(
      '/ai/report',
      (call) => {
        expectFeature(db, 'REPORT')
        // The date is checked before rangeOf calculates with it. A period that has begun but not
        // ended is accepted; one that starts after today is refused.
        if (!isDate(call.body.date) || rangeOf(call.body)[0] > day())
          throw new Refusal('报告期间无效', 'The period is not valid')
        return write(call, call.body, toolsOf(call), call.say).id
      },
      generating,
    )
    // The right to delete isn't enough by itself: readable must let the caller see the report
    // first.
    del('/ai/report/:id', (call) => db(reports).remove([readable(call).id]), generating)
    post<AiAlertAnalysis>(
      '/ai/report/alerts/:id/analysis',
      (call) => {
        expectFeature(db, 'REPORT')
        const question: AlertQuestion = { ruleId: call.id, say: call.say }
        announce(call, alertAnalysisAsked, question)
        // No listener filled in the analysis, so there is nothing to charge or to show.
        if (!question.analysis) throw new NotFound()
        spend(call, 'REPORT', call.id, question.analysis.content)
        return { ...question.analysis, content: `${question.analysis.content}\n\n${call.say(...STAND_IN)}` }
      },
      { perm: 'bi:decision:list' },
    )
  },
})
