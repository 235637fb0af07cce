/*
 * Puts recruiting on the web: menu, approval process, dashboard item and the routes for
 * requisitions and candidates. The routes check the state and hand the larger moves to
 * recruitBook, while small ones, such as closing, offering and rejecting, are written here.
 * Listeners tie it to staff: removing an employee undoes the hire, and a position in use cannot
 * go. An approval requested here ends in the callback that approveRecruit registered, not in a
 * route.
 */
import type { HirePayload, Interview, InterviewPayload } from '../../../src/api/hr/candidate.ts'
import type { RecruitOption } from '../../../src/api/hr/recruit.ts'
import { userName } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type Api } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { approver, choose, flow, otherwise, role, rule, when } from '../workflow/design.ts'
import { instances, terminate, withdraw } from '../workflow/engine.ts'
import { talentGroup } from './menuGroups.ts'
import {
  addInterview,
  approveRecruit,
  candidates,
  expectRecruitIn,
  expectStage,
  hireCandidate,
  interviews,
  interviewsOf,
  recruits,
  showCandidate,
  showRecruit,
  unhireCandidate,
} from './recruitBook.ts'
import { employeeRemoving, positionRemoving } from './staff.ts'

/**
 * The routes outside the generic resources name their permission through this.
 */
const needs = (action: string) => ({ perm: `hr:recruit:${action}` })

export default defineModule({
  name: 'hr',
  menus: {
    '/hr': [
      talentGroup({
        id: 8101,
        name: ['招聘管理', 'Recruiting'],
        path: 'recruit',
        component: 'hr/recruit/index',
        icon: 'TeamOutlined',
        perms: 'hr:recruit:list',
        roles: ['hr'],
        buttons: {
          'hr:recruit:add': ['新增招聘需求', 'Add requisitions'],
          'hr:recruit:edit': ['修改和关闭招聘需求', 'Change and close requisitions'],
          'hr:recruit:approve': ['审核招聘需求', 'Approve requisitions'],
          'hr:recruit:remove': ['删除招聘需求', 'Delete requisitions'],
          'hr:recruit:candidate': ['应聘者与面试', 'Candidates and interviews'],
          'hr:recruit:hire': ['录用', 'Hire'],
        },
      }),
    ],
  },
  codeRules: { hr_recruit: codeRule(['招聘需求', 'Recruitment requisition'], 'ZP') },
  records: { hr_candidate: ['/hr/candidate', 'hr:recruit:candidate'] },
  processes: [
    {
      key: 'hr_recruit',
      name: '招聘需求审批',
      category: 'HR',
      icon: 'UserAddOutlined',
      document: '招聘需求',
      perm: 'hr:recruit:list',
      variables: [
        { field: 'title', label: '岗位名称', type: 'INPUT' },
        { field: 'headcount', label: '招聘人数', type: 'NUMBER' },
        { field: 'salaryRange', label: '薪资范围', type: 'INPUT' },
        { field: 'reason', label: '招聘原因', type: 'TEXTAREA' },
      ],
      flow: flow(
        choose(
          '人数判断',
          when('2 人以上', [rule('headcount', 'GT', 2)], approver('总经理审批', role('gm'))),
          otherwise(),
        ),
      ),
    },
  ],

  listeners: [
    employeeRemoving.listen(unhireCandidate),
    positionRemoving.listen(({ db }, { id }) => {
      // Requisitions in every state count, closed ones included, since they go on showing the
      // position. Throwing here is what stops the deletion.
      if (db(recruits).rows.some(({ positionId }) => positionId === id)) {
        throw new Refusal('职位已被招聘需求使用，不能删除', 'A requisition refers to the position')
      }
    }),
  ],

  dashboard({ db, can, say }) {
    // Without the permission to approve the count is 0, and a count of 0 leaves the item out
    // altogether.
    const count = can('hr:recruit:approve')
      ? db(recruits).rows.filter(({ status }) => status === 'DRAFT').length
      : 0
    const title = say('招聘需求待审核', 'Job requisitions to approve')
    const link = '/hr/recruit?status=DRAFT'
    return { todos: count ? [{ module: say('人事', 'HR'), title, count, level: 'normal', link }] : [] }
  },

  routes(api) {
    serveRequisitions(api)
    serveCandidates(api)
  },
})

function serveRequisitions({ db, get, post, resource }: Api): void {
  resource('/hr/recruit', recruits, {
    perms: 'hr:recruit',
    labels: {
      title: ['岗位名称', 'The job title'],
      deptId: ['用人部门', 'The department'],
      headcount: ['招聘人数', 'The headcount'],
    },
    required: ['title', 'deptId', 'headcount'],
    search: ['recruitNo', 'title'],
    show: (recruit) => showRecruit(db, recruit),
    check(values, old) {
      // Once submitted, a requisition cannot be changed unless the approval sends it back to
      // DRAFT.
      if (old) expectRecruitIn(old, 'DRAFT')
      // Overwrites what the form sent, so a client can set neither state nor number. An edit keeps
      // its number, and nextNo is not called for it, so none is used up.
      Object.assign(values, { status: 'DRAFT', recruitNo: old?.recruitNo ?? nextNo(db, 'hr_recruit') })
    },
    // Candidates can be entered only under an OPEN requisition, so a draft has none to leave
    // behind.
    removing: (recruit) => expectRecruitIn(recruit, 'DRAFT'),
  })
  get<RecruitOption[]>(
    '/hr/recruit/open',
    () => db(recruits).rows.filter(({ status }) => status === 'OPEN'),
    needs('list'),
  )
  // The caller is passed on as the one who starts the approval, which the withdraw route later
  // compares with.
  post<boolean>(
    '/hr/recruit/:id/approve',
    (call) => approveRecruit(call, db(recruits).get(call.id)),
    needs('approve'),
  )
  post(
    '/hr/recruit/:id/withdraw',
    ({ id, user }) => {
      const recruit = db(recruits).get(id)
      expectRecruitIn(recruit, 'APPROVING')
      const instance = db(instances).get(recruit.flowInstanceId!)
      // Whoever started the approval withdraws it; another user with this permission terminates
      // it.
      const stop = instance.startUserId === user.id ? withdraw : terminate
      // No status is written here. That is left to the ended callback in approveRecruit, which
      // makes a draft of everything not APPROVED.
      stop(db, instance, user, '撤回招聘需求')
    },
    needs('approve'),
  )
  post(
    '/hr/recruit/:id/close',
    ({ id }) => {
      const recruit = db(recruits).get(id)
      // Closes by hand, also before all places are filled. Candidates with an offer can then no
      // longer be hired, as hireCandidate wants it OPEN.
      expectRecruitIn(recruit, 'OPEN')
      recruit.status = 'CLOSED'
    },
    needs('edit'),
  )
}

function serveCandidates({ db, get, post, put, resource }: Api): void {
  const candidate = (id: number) => db(candidates).get(id)
  // The stages in which a candidate may still be edited, rejected or deleted. HIRED and REJECTED
  // are closed to all three.
  const UNDECIDED = ['NEW', 'INTERVIEW', 'OFFER'] as const

  resource('/hr/candidate', candidates, {
    perms: { read: 'hr:recruit:list', write: 'hr:recruit:candidate' },
    labels: { recruitId: ['招聘需求', 'The requisition'], name: ['姓名', 'The name'] },
    required: ['recruitId', 'name'],
    search: ['name', 'phone', 'school'],
    show: (row) => showCandidate(db, row),
    check(values, old) {
      // Only a new candidate needs an OPEN requisition; one already entered can be edited after it
      // has closed.
      if (old) expectStage(old, ...UNDECIDED)
      else expectRecruitIn(db(recruits).get(values.recruitId!), 'OPEN')
      // Keeps the candidate under the first requisition and the stage out of the form's reach.
      // Clearing empNo loses nothing, because a HIRED candidate does not get past the check above.
      Object.assign(values, { recruitId: (old ?? values).recruitId, stage: old?.stage ?? 'NEW', empNo: null })
    },
    removing: (row) => expectStage(row, ...UNDECIDED),
    // The interviews go with their candidate; the removed row's id is enough to find them.
    removed: (row) => db(interviews).remove(interviewsOf(db, row).map(({ id }) => id)),
    actions: {
      offer(row) {
        // INTERVIEW is reached by adding a round, so nobody gets an offer straight from NEW.
        expectStage(row, 'INTERVIEW')
        row.stage = 'OFFER'
      },
      reject(row, { body }) {
        expectStage(row, ...UNDECIDED)
        // An empty reason keeps the remark that was there.
        Object.assign(row, { stage: 'REJECTED', remark: body.reason || row.remark })
      },
    },
  })
  get<Interview[]>(
    '/hr/candidate/:id/interviews',
    ({ id }) =>
      interviewsOf(db, candidate(id)).map((round) => ({
        ...round,
        interviewerName: userName(db, Number(round.interviewerId)),
      })),
    needs('list'),
  )
  post<void, InterviewPayload>(
    '/hr/candidate/:id/interview',
    ({ id, body }) => addInterview(db, candidate(id), roundOf(body)),
    needs('candidate'),
  )
  put<void, InterviewPayload>(
    '/hr/interview/:id',
    ({ id, body }) => {
      const round = db(interviews).get(id)
      // Once there is an offer or a rejection, the rounds behind it can no longer be changed.
      expectStage(candidate(round.candidateId), 'NEW', 'INTERVIEW')
      // Merges only what roundOf lets through, so the round keeps its number and its candidate.
      Object.assign(round, roundOf(body))
    },
    needs('candidate'),
  )
  // Has a permission of its own: managing candidates does not include hiring them.
  post<void, HirePayload>(
    '/hr/candidate/:id/hire',
    (call) => hireCandidate(call, candidate(call.id), call.body),
    needs('hire'),
  )
}

/**
 * Copies the listed fields and drops the rest of the body. Without this a request to change an
 * interview could carry a candidateId or round and move it elsewhere.
 */
function roundOf({
  interviewTime,
  method,
  interviewerId,
  result,
  score,
  feedback,
}: InterviewPayload): InterviewPayload {
  // The time is the one field that must be there, and an empty string counts as missing.
  if (!interviewTime) throw new Refusal('请选择面试时间', 'Choose the time of the interview')
  return { interviewTime, method, interviewerId, result, score, feedback }
}
