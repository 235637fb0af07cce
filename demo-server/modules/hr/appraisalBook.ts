/*
 * Stores appraisal plans and forms and moves both through their states. startPlan takes a plan
 * from DRAFT to SCORING and gives each chosen employee a form; assessSelf and review take the form
 * through SELF and REVIEW to DONE, and finishPlan closes the plan once no form is open. Scores
 * from both sides pass through takeScores, which writes them into the form's lines and returns the
 * weighted result. The reviewer of an open form is worked out on each read by reviewerOf, until
 * review fixes it.
 */
import type { Appraisal, AppraisalScore, PerfPlan, ScoresPayload } from '../../../src/api/hr/perf.ts'
import type { AppraisalStatus, PerfStatus } from '../../../src/enums.ts'
import { depts, userName, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { isWithinDept, limitSight, seenBy } from '../../dataScope.ts'
import { sumOf } from '../../money.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { standIn } from '../workflow/approvers.ts'
import { activeEmployees, employeeNames, employees, ofEmployee } from './staff.ts'

/**
 * The two counts are left out because showPlan derives them from the forms.
 */
export type StoredPlan = Required<Omit<PerfPlan, 'doneCount' | 'total'>>

/**
 * While the form is open, reviewerId is the person found when the plan started and may be out of
 * date, so read it through reviewerOf.
 */
export interface StoredAppraisal extends Row {
  planId: number
  employeeId: number
  reviewerId: number | null
  status: AppraisalStatus
  scores: AppraisalScore[]
  selfScore: number | null
  score: number | null
  grade: string | null
  selfComment: string | null
  reviewComment: string | null
}

export const perfPlans = defineTable<StoredPlan>()
export const appraisals = defineTable<StoredAppraisal>()

limitSight(appraisals, ofEmployee)

/**
 * Must stay in falling order: review takes the first grade whose minimum is reached, and D at 0
 * catches the rest.
 */
export const GRADES = Object.entries({ S: 90, A: 80, B: 70, C: 60, D: 0 })

export const formsOf = (db: Database, plan: Row): StoredAppraisal[] =>
  db(appraisals).rows.filter(({ planId }) => planId === plan.id)

/**
 * The worked-out reviewerId comes after the spread of the form, so it replaces the stored one.
 */
export function showAppraisal(db: Database, form: StoredAppraisal): Appraisal {
  const { name: planName, status: planStatus } = db(perfPlans).get(form.planId)
  const employeeUserId = db(employees).get(form.employeeId).userId ?? null
  const reviewerId = reviewerOf(db, form)
  const reviewerName = userName(db, reviewerId)
  return {
    ...form,
    ...employeeNames(db, form.employeeId),
    reviewerId,
    planName,
    planStatus,
    employeeUserId,
    reviewerName,
  }
}

/**
 * The filter makes a new array, so reversing it in place leaves the table's own rows in order.
 */
const shown = (db: Database, matches: (form: StoredAppraisal) => boolean): Appraisal[] =>
  db(appraisals)
    .rows.filter(matches)
    .reverse()
    .map((form) => showAppraisal(db, form))

export const appraisalsOf = (db: Database, employeeId: number): Appraisal[] =>
  shown(db, (form) => form.employeeId === employeeId)

/** The forms of running plans that this user scores. */
export const reviewsOf = (db: Database, userId: number): Appraisal[] =>
  shown(db, (form) => reviewerOf(db, form) === userId).filter(({ planStatus }) => planStatus === 'SCORING')

/** The scored forms whose bonus is paid with that month's wages. */
export const formsPaidIn = (db: Database, period: number): StoredAppraisal[] =>
  db(perfPlans)
    .rows.filter(({ status, payPeriod }) => status === 'FINISHED' && payPeriod === period)
    .flatMap((plan) => formsOf(db, plan).filter(({ status }) => status === 'DONE'))

export function expectPlanIn({ status, name }: StoredPlan, ...allowed: PerfStatus[]): void {
  if (!allowed.includes(status))
    throw new Refusal(
      `考核「${name}」的当前状态不能执行此操作`,
      `Not possible in the present state of the plan ${name}`,
    )
}

/**
 * All checks come before the first insert, so a refusal leaves neither forms nor a changed plan
 * behind.
 */
export function startPlan(by: Actor, plan: StoredPlan, deptIds: number[]): number {
  const { db } = by
  expectPlanIn(plan, 'DRAFT')
  if (sumOf(plan.indicators, ({ weight = 0 }) => weight) !== 100) {
    throw new Refusal('指标权重合计须为 100%', 'The weights must add up to 100%')
  }
  // An empty deptIds means every department; otherwise a department counts if it lies within one
  // of those given. Staff are limited to those the actor may see.
  const chosen = activeEmployees(seenBy(by)).filter(
    ({ deptId }) => !deptIds.length || deptIds.some((topId) => isWithinDept(db, deptId, topId)),
  )
  if (!chosen.length) throw new Refusal('所选部门没有在职员工', 'The departments have no employees')
  for (const { id: employeeId, deptId, userId } of chosen) {
    // Indicators are copied into the form with their weights, so scoring works from the form
    // alone. An employee without a user account cannot assess themselves and starts in REVIEW.
    db(appraisals).insert({
      planId: plan.id,
      employeeId,
      reviewerId: reviewerIn(db, deptId, userId),
      status: userId ? 'SELF' : 'REVIEW',
      scores: plan.indicators.map(({ id, name, description, weight = 0 }) => {
        return { indicatorId: id, indicatorName: name, description, weight, selfScore: null, score: null }
      }),
      selfScore: null,
      score: null,
      grade: null,
      selfComment: null,
      reviewComment: null,
    })
  }
  plan.status = 'SCORING'
  return chosen.length
}

/** A department's head is scored by the head above. */
function reviewerIn(db: Database, deptId: number, userId?: number | null): number | null {
  // Climbs from department to parent until a head is found who is not the employee. It ends with
  // null when there is no further department.
  const dept = db(depts).find(deptId)
  if (!dept) return null
  const head = standIn(db, dept.leaderUserId)
  return head && head.id !== userId ? head.id : reviewerIn(db, dept.parentId, userId)
}

/** A reviewer who has left is replaced by the successor, else by the department's head. */
export function reviewerOf(db: Database, form: StoredAppraisal): number | null {
  // A scored form keeps the reviewer stored with it, even if that person leaves later.
  if (form.status === 'DONE') return form.reviewerId
  const employee = db(employees).find(form.employeeId)
  const reviewer = standIn(db, form.reviewerId)
  if (reviewer && reviewer.id !== employee?.userId) return reviewer.id
  return employee ? reviewerIn(db, employee.deptId, employee.userId) : null
}

export function finishPlan(db: Database, plan: StoredPlan): void {
  expectPlanIn(plan, 'SCORING')
  const open = formsOf(db, plan).filter(({ status }) => status !== 'DONE')
  // The set names a reviewer once however many forms they still hold: three open forms under two
  // heads give the count 3 and two names. A form without a reviewer appears under the fallback
  // label.
  const reviewers = new Set(open.map((form) => userName(db, reviewerOf(db, form))))
  const names = (nobody: string) => [...reviewers].map((name) => name || nobody).join('、')
  if (open.length)
    throw new Refusal(
      `还有 ${open.length} 张考核表未评分，评分人：${names('人事')}`,
      `${open.length} forms have still to be scored by ${names('HR')}`,
    )
  plan.status = 'FINISHED'
}

export function assessSelf(db: Database, form: StoredAppraisal, input: ScoresPayload): void {
  if (form.status !== 'SELF') throw new Refusal('已完成自评', 'The self-assessment is over')
  const selfScore = takeScores(db, form, 'selfScore', input)
  Object.assign(form, { status: 'REVIEW', selfScore, selfComment: input.comment })
}

/**
 * Refuses DONE alone, so a form still in SELF can be scored without a self-assessment.
 */
export function review(db: Database, form: StoredAppraisal, input: ScoresPayload): void {
  if (form.status === 'DONE') throw new Refusal('已完成评分', 'The form has been scored')
  const score = takeScores(db, form, 'score', input)
  const [grade] = GRADES.find(([, least]) => score >= least)!
  // Has to be read before the status becomes DONE, since from then on reviewerOf returns the
  // stored id unchanged.
  const reviewerId = reviewerOf(db, form)
  Object.assign(form, { status: 'DONE', reviewerId, score, grade, reviewComment: input.comment })
}

/**
 * Writes one side's scores into the form and returns their weighted average. Input for indicators
 * the form does not have is ignored.
 */
function takeScores(
  db: Database,
  form: StoredAppraisal,
  side: 'selfScore' | 'score',
  input: ScoresPayload,
): number {
  expectPlanIn(db(perfPlans).get(form.planId), 'SCORING')
  for (const line of form.scores) {
    const score = input.scores?.find(({ indicatorId }) => indicatorId === line.indicatorId)?.score
    // Tests the type and not the truth of the value, because 0 is a valid score.
    if (typeof score !== 'number' || score < 0 || score > 100)
      throw new Refusal('请为每个指标评分', 'Score every indicator')
    line[side] = score
  }
  // Weights add up to 100, so this gives one decimal place: 85, 90 and 78 at weights 60, 20 and 20
  // sum to 8460, then 846, then 84.6, an A. Rounding comes before grading, so 89.96 becomes 90 and
  // earns an S.
  return Math.round(sumOf(form.scores, (line) => line[side]! * line.weight) / 10) / 10
}
