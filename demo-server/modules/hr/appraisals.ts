/*
 * Connects the appraisal book to the server: menu, staff events, sample history, dashboard and
 * routes. The routes decide who may act and then hand over to appraisalBook.ts, which checks the
 * states and changes the rows. Access to a form rests on three tests, isOwn, maySee and mayScore,
 * which the form routes combine. The sample history goes through the same startPlan, assessSelf
 * and review as real requests, so its forms obey the same rules.
 */
import type { Appraisal, GradeCount, PerfPlan, ScoresPayload } from '../../../src/api/hr/perf.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Forbidden, Refusal } from '../../answers.ts'
import { monthDay, period } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import { defineModule, type Call } from '../../module.ts'
import type { Database } from '../../state.ts'
import {
  appraisals,
  appraisalsOf,
  assessSelf,
  expectPlanIn,
  finishPlan,
  formsOf,
  GRADES,
  perfPlans,
  review,
  reviewerOf,
  reviewsOf,
  showAppraisal,
  startPlan,
  type StoredAppraisal,
  type StoredPlan,
} from './appraisalBook.ts'
import { talentGroup } from './menuGroups.ts'
import { employeeLeft, employeeOfUser, employeeRemoving, employees, isEmployedOn } from './staff.ts'

const editing = { perm: 'hr:perf:edit' }

export default defineModule({
  name: 'hr',
  menus: {
    '/hr': [
      talentGroup({
        id: 8103,
        name: ['绩效考核', 'Appraisals'],
        path: 'perf',
        component: 'hr/perf/index',
        icon: 'AimOutlined',
        perms: 'hr:perf:list',
        roles: ['hr'],
        buttons: {
          'hr:perf:add': ['新建考核', 'Add plans'],
          'hr:perf:edit': ['修改、发起和归档', 'Change, start and archive'],
          'hr:perf:remove': ['删除考核', 'Delete plans'],
          'hr:perf:score': ['评分和退回', 'Score and send back'],
        },
      }),
    ],
  },

  listeners: [
    employeeLeft.listen(({ db }, { id }) => {
      // Nobody is left to fill in the self-assessment, so the form moves on to the reviewer. The
      // dashboard counts forms to score in REVIEW, and one left in SELF would be missing there.
      for (const form of db(appraisals).rows)
        if (form.employeeId === id && form.status === 'SELF') form.status = 'REVIEW'
    }),
    employeeRemoving.listen(({ db }, { id }) => {
      // showAppraisal looks up the employee of each form, so an employee with forms has to stay.
      if (appraisalsOf(db, id).length)
        throw new Refusal('员工已有考核记录，不能删除', 'The employee has been appraised')
    }),
  ],

  history({ on, between }) {
    // Months back to the start of the current quarter: March gives -(3 + 2) % 3 = -2, which is
    // January, while January and April give zero. The four offsets are then quarter starts, three
    // months apart.
    const latest = -((period() % 100) + 2) % 3
    for (const offset of [latest - 9, latest - 6, latest - 3, latest]) {
      on(monthDay(offset, 1), 'plan', 'hr', (by) => {
        const plan = planLastQuarter(by)
        // The highest self-score is 93 + 3 + 4 = 100, just within the limit that takeScores
        // accepts.
        const marks = ({ scores }: StoredAppraisal, level: number) =>
          scores.map(({ indicatorId }) => ({ indicatorId, score: level + between(-4, 4) }))
        for (const form of formsOf(by.db, plan)) {
          // Earlier quarters are scored in full. In the latest one the employee id decides:
          // remainder 0 leaves the form untouched, 1 adds the self-assessment and 2 the review
          // too, so that all stages can be seen.
          const step = offset === latest ? form.employeeId % 3 : 2
          const level = between(66, 93)
          if (step > 0)
            assessSelf(by.db, form, { scores: marks(form, level + 3), comment: '按计划完成了本季度的工作' })
          if (step > 1)
            review(by.db, form, {
              scores: marks(form, level),
              comment: level < 72 ? '需加强计划性' : '表现稳定',
            })
        }
        // Set directly, which is possible because every form of these plans has just been scored.
        if (offset !== latest) plan.status = 'FINISHED'
      })
    }
  },

  dashboard({ db, user, say }) {
    const employee = employeeOfUser(db, user.id)
    // A user without an employee record has no forms of their own.
    const own = employee ? appraisalsOf(db, employee.id) : []
    const waiting = [
      [
        say('待自评', 'Self-assessments due'),
        own.filter((form) => form.planStatus === 'SCORING' && form.status === 'SELF'),
      ],
      [
        say('考核表待评分', 'Appraisals to score'),
        reviewsOf(db, user.id).filter((form) => form.status === 'REVIEW'),
      ],
    ] as const
    // Each title is paired with the length of its list, so the lists themselves are not sent.
    return {
      todos: waiting.map(([title, { length: count }]) => ({
        module: say('人事', 'HR'),
        title,
        count,
        level: 'normal',
        link: '/hr/self?tab=perf',
      })),
    }
  },

  routes({ db, get, post, resource }) {
    resource('/hr/perf', perfPlans, {
      perms: 'hr:perf',
      labels: {
        name: ['考核名称', 'The name'],
        startDate: ['开始日期', 'The start'],
        endDate: ['结束日期', 'The end'],
      },
      required: ['name', 'startDate', 'endDate'],
      search: ['name'],
      // Counts the forms this caller may see, so two users can get different totals for one plan.
      show: (plan, call) => showPlan(seenBy(call), plan),
      check: checkPlan,
      // Forms are created by startPlan, which also ends the DRAFT state, so a plan that can be
      // deleted has no forms to orphan.
      removing: (plan) => expectPlanIn(plan, 'DRAFT'),
    })
    get<GradeCount[]>(
      '/hr/perf/:id/grades',
      (call) => {
        const forms = formsOf(seenBy(call), call)
        // Keeps the order of GRADES, from S to D. Forms without a grade match none, and grades
        // nobody received are dropped at the end.
        const counts = GRADES.map(([grade]) => ({
          grade,
          count: forms.filter((form) => form.grade === grade).length,
        }))
        return counts.filter(({ count }) => count)
      },
      { perm: 'hr:perf:list' },
    )
    post<number, { deptIds?: number[] }>(
      '/hr/perf/:id/start',
      (call) => startPlan(call, db(perfPlans).get(call.id), call.body.deptIds ?? []),
      editing,
    )
    post('/hr/perf/:id/finish', ({ id }) => finishPlan(db, db(perfPlans).get(id)), editing)

    resource<StoredAppraisal, Appraisal>('/hr/perf/appraisal', appraisals, {
      only: ['list'],
      perms: 'hr:perf',
      search: ['empNo', 'employeeName'],
      sort: (a, b) => a.id - b.id,
      show: (form) => showAppraisal(db, form),
    })
    // Without an employee record the left side is undefined and matches no form.
    const isOwn = ({ user }: Actor, form: StoredAppraisal) =>
      employeeOfUser(db, user.id)?.id === form.employeeId
    // Needs both the permission and a form within the caller's sight.
    const maySee = (call: Call<unknown>, form: StoredAppraisal, perm: string) =>
      call.can(perm) && seenBy(call)(appraisals).find(form.id) !== undefined
    // The reviewer in charge needs no permission. Others need the scoring permission and sight of
    // the form, and it may not be their own, so HR staff cannot score themselves this way.
    const mayScore = (call: Call<unknown>, form: StoredAppraisal) =>
      reviewerOf(db, form) === call.user.id || (maySee(call, form, 'hr:perf:score') && !isOwn(call, form))
    get<Appraisal>('/hr/perf/appraisal/:id', (call) => {
      const form = db(appraisals).get(call.id)
      if (!isOwn(call, form) && !mayScore(call, form) && !maySee(call, form, 'hr:perf:list'))
        throw new Forbidden()
      return showAppraisal(db, form)
    })
    post<void, ScoresPayload>('/hr/self/appraisal/:id/self', (call) => {
      const form = db(appraisals).get(call.id)
      // No permission replaces ownership here: HR cannot fill in a self-assessment for someone
      // else.
      if (!isOwn(call, form)) throw new Forbidden()
      assessSelf(db, form, call.body)
    })
    post<void, ScoresPayload>('/hr/perf/appraisal/:id/review', (call) => {
      const form = db(appraisals).get(call.id)
      if (!mayScore(call, form)) throw new Forbidden()
      review(db, form, call.body)
    })
    post(
      '/hr/perf/appraisal/:id/reopen',
      (call) => {
        const form = seenBy(call)(appraisals).get(call.id)
        // A finished plan is closed to this, because formsPaidIn counts its DONE forms towards
        // wages.
        expectPlanIn(db(perfPlans).get(form.planId), 'SCORING')
        if (form.status !== 'DONE') throw new Refusal('考核表尚未评分', 'The form has not been scored')
        // Clears the total and the grade, while the self-assessment, the comments and the scores
        // per indicator stay as a starting point. With DONE gone, reviewerOf works out the
        // reviewer afresh.
        Object.assign(form, { status: 'REVIEW', score: null, grade: null })
      },
      { perm: 'hr:perf:score' },
    )
  },
})

function showPlan(db: Database, plan: StoredPlan): PerfPlan {
  const forms = formsOf(db, plan)
  return { ...plan, total: forms.length, doneCount: forms.filter(({ status }) => status === 'DONE').length }
}

/**
 * Runs for new plans, where old is undefined, and for changed ones. It edits values in place, and
 * a FINISHED plan is refused.
 */
function checkPlan(values: Partial<StoredPlan>, old: StoredPlan | undefined): void {
  if (old) expectPlanIn(old, 'DRAFT', 'SCORING')
  if (old?.status === 'SCORING') {
    const { periodType, startDate, endDate, indicators, status } = old
    // Forms already hold copies of the indicators, so what was sent for these fields is
    // overwritten with the stored values. Others, such as the name or payPeriod, can still change.
    Object.assign(values, { periodType, startDate, endDate, indicators, status })
    return
  }
  const { indicators = [], startDate = '', endDate = '' } = values
  // Dates are compared as text, which works because year, month and day stand in that order.
  if (endDate < startDate) throw new Refusal('结束日期不能早于开始日期', 'The end cannot be before the start')
  if (indicators.some(({ name, weight }) => !name?.trim() || !weight)) {
    throw new Refusal('请填写每个指标的名称和权重', 'Every indicator needs a name and a weight')
  }
  // Whatever status was sent, the plan stays a draft; startPlan moves it on.
  values.status = 'DRAFT'
  // Ids follow the position, starting at 1. Forms take them over as indicatorId, by which
  // takeScores matches the input. The sum of the weights is left to startPlan, so a draft may be
  // incomplete.
  values.indicators = indicators.map((indicator, index) => ({ ...indicator, id: index + 1 }))
}

/**
 * Expects to run in the first month of a quarter, so that the month before is divisible by 3. An
 * end of 2025-12-31 gives 12 / 3 - 1 = 3, the fourth numeral, and the year also comes from the end
 * date, as January already belongs to the next.
 */
function planLastQuarter(by: Actor): StoredPlan {
  const { db } = by
  const [startDate, endDate] = [monthDay(-3, 1), monthDay(-1, 31)]
  const plan = db(perfPlans).insert({
    name: `${endDate.slice(0, 4)} 年第${'一二三四'[Number(endDate.slice(5, 7)) / 3 - 1]}季度绩效考核`,
    periodType: 'QUARTER',
    startDate,
    endDate,
    payPeriod: period(2),
    remark: null,
    status: 'DRAFT',
    indicators: [
      { id: 1, name: '工作业绩', weight: 60, description: '目标完成情况、工作质量与效率' },
      { id: 2, name: '工作能力', weight: 20, description: '专业技能、解决问题的能力' },
      { id: 3, name: '工作态度', weight: 20, description: '责任心、协作与纪律' },
    ],
    ...madeBy(by),
  })
  startPlan(by, plan, [])
  // Today's staff includes people who came later.
  const later = formsOf(db, plan).filter(
    ({ employeeId }) => !isEmployedOn(db(employees).get(employeeId), endDate),
  )
  db(appraisals).remove(later.map(({ id }) => id))
  return plan
}
