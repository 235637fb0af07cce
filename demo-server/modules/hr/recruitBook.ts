/*
 * Holds the tables of requisitions, candidates and interviews, with the rules for moving them from
 * state to state. A requisition goes from DRAFT, by way of an approval where one is needed, to
 * OPEN and then CLOSED; a candidate from NEW through INTERVIEW and OFFER to HIRED. The expect
 * functions guard these moves by throwing before anything is written. Counts are derived from the
 * candidates at each showing, and the same count decides when hiring closes a requisition.
 */
import type {
  Candidate,
  CandidatePayload,
  HirePayload,
  InterviewPayload,
} from '../../../src/api/hr/candidate.ts'
import type { Recruit, RecruitPayload } from '../../../src/api/hr/recruit.ts'
import type { CandidateStage, RecruitStatus } from '../../../src/enums.ts'
import type { Actor, Made } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { startApproval } from '../workflow/start.ts'
import { hireEmployee } from './hiring.ts'
import { setSalary } from './salaryBook.ts'
import { activeEmployees, placeOf, positions, type StoredEmployee } from './staff.ts'

export interface StoredRecruit extends Row, RecruitPayload, Made {
  recruitNo: string
  status: RecruitStatus
  flowInstanceId?: number | null
}

/**
 * empNo ties a hired candidate to the employee, and unhireCandidate finds the way back by it.
 */
export interface StoredCandidate extends Row, CandidatePayload {
  recruitId: number
  stage: CandidateStage
  empNo: string | null
  createTime: string
}

export interface StoredInterview extends Row, InterviewPayload {
  candidateId: number
  round: number
}

export const recruits = defineTable<StoredRecruit>()
export const candidates = defineTable<StoredCandidate>()
export const interviews = defineTable<StoredInterview>()

export const interviewsOf = (db: Database, candidate: Row): StoredInterview[] =>
  db(interviews).rows.filter(({ candidateId }) => candidateId === candidate.id)

export function showRecruit(db: Database, recruit: StoredRecruit): Recruit {
  const entered = db(candidates).rows.filter(({ recruitId }) => recruitId === recruit.id)
  // candidateCount takes in the rejected as well; only this one looks at the stage.
  const hiredCount = entered.filter(({ stage }) => stage === 'HIRED').length
  return { ...recruit, ...placeOf(db, recruit), candidateCount: entered.length, hiredCount }
}

/**
 * lastResult is that of the round entered last, whatever the interview times say, and null before
 * the first.
 */
export function showCandidate(db: Database, candidate: StoredCandidate): Candidate {
  const { title: recruitTitle, recruitNo } = db(recruits).get(candidate.recruitId)
  const rounds = interviewsOf(db, candidate)
  return {
    ...candidate,
    recruitTitle,
    recruitNo,
    interviewCount: rounds.length,
    lastResult: rounds.at(-1)?.result ?? null,
  }
}

export function expectRecruitIn(recruit: StoredRecruit, status: RecruitStatus): void {
  if (recruit.status === status) return
  const { recruitNo } = recruit
  if (status === 'OPEN')
    throw new Refusal(`招聘需求 ${recruitNo} 不在招聘中`, `The requisition ${recruitNo} is not open`)
  throw new Refusal(
    `招聘需求 ${recruitNo} 的当前状态不能执行此操作`,
    `Not possible in the present state of the requisition ${recruitNo}`,
  )
}

export function expectStage({ stage }: StoredCandidate, ...allowed: CandidateStage[]): void {
  if (!allowed.includes(stage))
    throw new Refusal('应聘者当前阶段不能执行此操作', "Not possible at the candidate's present stage")
}

/** Answers whether it waits for approval. */
export function approveRecruit({ db, user }: Actor, recruit: StoredRecruit): boolean {
  expectRecruitIn(recruit, 'DRAFT')
  // Before the approval starts, so that a refusal leaves the requisition an untouched draft.
  checkHeadcount(db, recruit)
  const flow = startApproval(db, {
    kind: 'hr_recruit',
    record: recruit,
    documentNo: recruit.recruitNo,
    link: '/hr/recruit',
    userId: user.id,
    details: [
      { field: 'deptName', label: '用人部门', type: 'INPUT', value: placeOf(db, recruit).deptName },
      { field: 'positionName', label: '职位', type: 'INPUT', value: placeOf(db, recruit).positionName },
    ],
    // Runs when the approval ends. Any outcome but APPROVED makes it a draft again, which can be
    // changed and submitted anew.
    ended: ({ status }) => (recruit.status = status === 'APPROVED' ? 'OPEN' : 'DRAFT'),
  })
  // With no flow to wait for, it opens at once.
  if (!flow) recruit.status = 'OPEN'
  return recruit.status === 'APPROVING'
}

function checkHeadcount(db: Database, { positionId, headcount }: StoredRecruit): void {
  const limit = db(positions).find(positionId)?.headcount
  // No position or no headcount on it means no limit, while a headcount of 0 is a limit.
  if (limit == null) return
  // With a limit of 10 and 8 active holders 2 are free, so asking for 3 is refused. An overfull
  // position gives 0, not a negative number in the message.
  const free = Math.max(
    0,
    limit - activeEmployees(db).filter((each) => each.positionId === positionId).length,
  )
  if (headcount > free)
    throw new Refusal(`超出职位编制，最多还可招聘 ${free} 人`, `The position has room for ${free} more`)
}

export function addInterview(db: Database, candidate: StoredCandidate, values: InterviewPayload): void {
  expectStage(candidate, 'NEW', 'INTERVIEW')
  // The round is counted before the row goes in: after two interviews the new one is number 3.
  db(interviews).insert({
    ...values,
    candidateId: candidate.id,
    round: interviewsOf(db, candidate).length + 1,
  })
  candidate.stage = 'INTERVIEW'
}

/** Hired by mistake: the offer and the place are open again. */
export function unhireCandidate({ db }: Actor, { empNo }: StoredEmployee): void {
  const candidate = db(candidates).rows.find((each) => each.stage === 'HIRED' && each.empNo === empNo)
  // An employee who did not come through recruiting has no candidate to reset.
  if (!candidate) return
  const recruit = db(recruits).get(candidate.recruitId)
  // Must come before the stage is reset, while the candidate still counts as hired. A requisition
  // that was closed by hand before it was full stays closed.
  if (recruit.status === 'CLOSED' && isFilled(db, recruit)) recruit.status = 'OPEN'
  Object.assign(candidate, { stage: 'OFFER', empNo: null })
}

const isFilled = (db: Database, recruit: StoredRecruit) =>
  showRecruit(db, recruit).hiredCount >= recruit.headcount

/**
 * Turns an offer into an employee. Both guards run before hireEmployee, so a wrong stage or a
 * closed requisition creates nobody.
 */
export function hireCandidate(by: Actor, candidate: StoredCandidate, input: HirePayload): void {
  const { db } = by
  const recruit = db(recruits).get(candidate.recruitId)
  expectStage(candidate, 'OFFER')
  expectRecruitIn(recruit, 'OPEN')
  const { name, gender, email, education } = candidate
  const { empNo, entryDate, empType, regularDate, phone, baseSalary } = input
  // The offer may change the position, but the department is always the requisition's.
  const place = { deptId: recruit.deptId, positionId: input.positionId ?? recruit.positionId }
  const { id } = hireEmployee(by, {
    name,
    gender,
    email,
    education,
    empNo,
    entryDate,
    empType,
    regularDate,
    phone,
    ...place,
  })
  // A salary of 0 is still set; only a missing one is skipped. It serves as the base for both
  // contributions too.
  if (baseSalary != null)
    setSalary(db, id, { baseSalary, socialBase: baseSalary, housingBase: baseSalary, remark: '入职定薪' })
  // Has to precede isFilled, which counts the HIRED. With a headcount of 2, the second hire closes
  // the requisition.
  Object.assign(candidate, { stage: 'HIRED', empNo })
  if (isFilled(db, recruit)) recruit.status = 'CLOSED'
}
