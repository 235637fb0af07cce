/*
 * Gives the demo a recruiting past by registering events that each act as a named user. The events
 * use the functions of the live routes where they can, so approvals and interview rounds come
 * about as they would in use. ask drafts a requisition; open approves it, enters its applicants
 * and replays their rounds. Together the events leave requisitions and candidates at different
 * stages.
 */
import type { CandidateStage, InterviewResult } from '../../../src/enums.ts'
import { madeBy, type Actor } from '../../access.ts'
import { day, monthDay, now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { nextNo } from '../../numbers.ts'
import { approveFully } from '../workflow/start.ts'
import { addInterview, approveRecruit, candidates, recruits, type StoredRecruit } from './recruitBook.ts'
import { employees, positions } from './staff.ts'

/**
 * The stage is where the applicant ends up; the results that follow it are replayed as rounds in
 * their order.
 */
type Applicant = [
  name: string,
  gender: 'M' | 'F',
  school: string,
  years: number,
  stage: CandidateStage,
  ...rounds: InterviewResult[],
]

/**
 * The id of the employee whom the one HIRED applicant turns into, so it has to match the staff
 * data.
 */
const NEWEST_EMPLOYEE = 28

export default defineModule({
  name: 'hr',
  history({ on }) {
    on(monthDay(-3, 5), 'plan', 'maoyi', (by) => {
      const { name, empNo, phone } = by.db(employees).get(NEWEST_EMPLOYEE)
      const recruit = ask(by, '装配技工', 8, 'OPERATOR', 1, '4-6K', '离职补缺')
      // The employee exists already, so hireCandidate, which would create a second one, is not
      // used. The steps it would take on the candidate and the requisition are done by hand below.
      open(by, recruit, 12, [name, 'M', '苏州工业职业技术学院', 2, 'HIRED', 'PASS'])
      // The last row is the right one because open was given a single applicant.
      Object.assign(by.db(candidates).rows.at(-1)!, { empNo, phone })
      recruit.status = 'CLOSED'
    })
    on(-18, 'plan', 'hr', (by) =>
      open(
        by,
        ask(by, '嵌入式软件工程师', 14, 'RD-ENG', 2, '8-12K', '新产品研发'),
        23,
        ['顾一鸣', 'M', '东南大学', 5, 'OFFER', 'PASS', 'PASS'],
        ['苏婉', 'F', '南京邮电大学', 3, 'INTERVIEW', 'PASS', 'PENDING'],
        ['贺子昂', 'M', '江苏大学', 1, 'REJECTED', 'FAIL'],
        ['叶知秋', 'F', '苏州大学', 0, 'NEW'],
      ),
    )
    on(-9, 'plan', 'maoyi', (by) =>
      open(
        by,
        ask(by, '华南区销售代表', 4, 'SALES', 1, '5-8K', '业务扩展'),
        6,
        ['梁家豪', 'M', '广东工业大学', 4, 'INTERVIEW', 'PENDING'],
        ['温雅', 'F', '深圳大学', 2, 'NEW'],
      ),
    )
    // Asks for 4, above the 2 from which the process wants a general manager, and is not approved
    // further, so it is left waiting.
    on(-2, 'plan', 'hr', (by) =>
      approveRecruit(by, ask(by, '贴片操作员', 9, 'OPERATOR', 4, '4-6K', '新增产线')),
    )
    // Stays a draft, which the dashboard counts as still to be approved.
    on(-1, 'plan', 'maoyi', (by) => ask(by, '现场实施工程师', 15, 'PM-ENG', 1, '6-9K', '项目增加'))
  },
})

function ask(
  by: Actor,
  title: string,
  deptId: number,
  position: string,
  headcount: number,
  salaryRange: string,
  reason: string,
): StoredRecruit {
  const { db } = by
  return db(recruits).insert({
    recruitNo: nextNo(db, 'hr_recruit'),
    title,
    deptId,
    positionId: db(positions).rows.find(({ code }) => code === position)!.id,
    headcount,
    salaryRange,
    reason,
    requirement: '有相关岗位经验，踏实负责，善于沟通。',
    deadline: day(45),
    status: 'DRAFT',
    ...madeBy(by),
  })
}

function open(by: Actor, recruit: StoredRecruit, interviewerId: number, ...applicants: Applicant[]): void {
  const { db } = by
  // Approval has to be complete before applicants are entered: approveRecruit may only start it,
  // and approveFully takes it to its end.
  approveRecruit(by, recruit)
  approveFully(db, recruit)
  for (const [name, gender, school, workYears, stage, ...rounds] of applicants) {
    // Counts over all requisitions, so the phone numbers differ: the first applicant gets
    // 13700002001. It also makes every third applicant with experience a referral.
    const number = db(candidates).rows.length + 1
    // Entered as NEW whatever the final stage, because addInterview refuses a candidate who is
    // already at OFFER, REJECTED or HIRED.
    const candidate = db(candidates).insert({
      recruitId: recruit.id,
      name,
      gender,
      phone: `1370000${2000 + number}`,
      email: null,
      education: school.endsWith('学院') ? 'COLLEGE' : 'BACHELOR',
      school,
      workYears,
      source: workYears ? (number % 3 ? 'WEBSITE' : 'REFERRAL') : 'CAMPUS',
      expectedSalary: 5000 + workYears * 1000,
      resume: workYears ? `${workYears} 年${recruit.title}相关经验。\n可在一个月内到岗。` : '应届毕业生。',
      remark: null,
      stage: 'NEW',
      empNo: null,
      createTime: now(),
    })
    // A pending round lies 20 days ahead. Those with a result fall on day 2 for the first and day
    // 6 for the second.
    rounds.forEach((result, index) =>
      addInterview(db, candidate, {
        interviewTime: `${day(result === 'PENDING' ? 20 : 2 + index * 4)} 10:00:00`,
        method: index ? 'ONSITE' : 'VIDEO',
        interviewerId,
        result,
        score: { PASS: 86, FAIL: 52, PENDING: null }[result],
        feedback: { PASS: '基础扎实，表达清楚', FAIL: '经验与岗位要求不符', PENDING: null }[result],
      }),
    )
    // Set directly, past the stage checks, once the rounds are in; addInterview has left INTERVIEW
    // there.
    candidate.stage = stage
  }
}
