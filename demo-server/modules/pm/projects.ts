/*
 * Serves projects, their members and the load on staff, and carries the rules for changing a
 * project's status. Creating a project goes through the generic resource, while editing has its
 * own route, because there the old row is needed for the contract signal, the change log and the
 * questions about changes. Both ways end in enrolManager, so the manager is also a member.
 * Refusals come before the first write, which keeps a rejected call from leaving half a change
 * behind.
 */
import type { ProjectMember, ProjectMemberPayload, ResourceLoadRow } from '../../../src/api/pm/member.ts'
import type { Project, ProjectOption } from '../../../src/api/pm/project.ts'
import type { ProjectStatus } from '../../../src/enums.ts'
import { depts, showUser, users, type Actor } from '../../access.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { logChanges } from '../../changeLog.ts'
import { day } from '../../clock.ts'
import { defineModule, type Call } from '../../module.ts'
import { sumOf } from '../../money.ts'
import { announce } from '../../signals.ts'
import type { Database } from '../../state.ts'
import { approver, flow, role } from '../workflow/design.ts'
import { askAboutChanges, startApproval } from '../workflow/start.ts'
import {
  approvedEntries,
  contractChanging,
  expectOrder,
  expectStatus,
  isMember,
  leavesOf,
  members,
  ofProject,
  OPEN,
  projectCosts,
  projects,
  projectTasks,
  showProject,
  taskTree,
  timesheets,
  type StoredProject,
} from './projectBook.ts'

/**
 * For each target, the statuses it can be reached from. PLANNING and APPROVING are missing, so
 * nobody can ask for them: they come about only through the approval.
 */
const SOURCES: Partial<Record<ProjectStatus, ProjectStatus[]>> = {
  ACTIVE: ['PLANNING', 'SUSPENDED'],
  SUSPENDED: ['ACTIVE'],
  FINISHED: ['ACTIVE'],
  CLOSED: ['FINISHED'],
}

const labels = {
  code: ['项目编码', 'Project code'],
  name: ['项目名称', 'Project name'],
  status: ['状态', 'Status'],
  priority: ['优先级', 'Priority'],
  planStart: ['计划开始', 'Planned start'],
  planEnd: ['计划完成', 'Planned finish'],
  contractAmount: ['合同金额', 'Contract amount'],
  taxRate: ['税率', 'Tax rate'],
  description: ['项目说明', 'Description'],
} as const

/** Answers whether the start waits for approval. */
export function changeStatus({ db, user }: Actor, project: StoredProject, status: ProjectStatus): boolean {
  expectStatus(project, ...(SOURCES[status] ?? []))
  // Runs at once or when the approval ends, so actualStart is the day work may really begin and
  // not the day of the request. Resuming a suspended project bypasses it and keeps the first
  // start.
  const start = () => Object.assign(project, { status: 'ACTIVE', actualStart: day() })
  // Noted now, because the project is changed in place below.
  const before = { status: project.status }
  if (project.status !== 'PLANNING') {
    // For statuses other than FINISHED the last argument is false, which Object.assign ignores.
    Object.assign(project, { status }, status === 'FINISHED' && { actualEnd: day() })
  } else {
    // From PLANNING the only way SOURCES leaves open is to ACTIVE, so this branch is always a
    // start.
    const isSubmitted = startApproval(db, {
      kind: 'pm_project',
      record: project,
      documentNo: project.code,
      link: `/pm/project?id=${project.id}`,
      userId: user.id,
      details: [],
      // Any end but approval puts the project back to PLANNING, from where it can be submitted
      // again.
      ended: (end) => (end.status === 'APPROVED' ? start() : (project.status = 'PLANNING')),
    })
    if (!isSubmitted) start()
  }
  // Logs the status the project has now, which may differ from the one asked for while approval is
  // pending.
  logChanges(
    db,
    { bizType: 'pm_project', bizId: project.id },
    before,
    { status: project.status },
    user,
    labels,
  )
  return project.status === 'APPROVING'
}

/**
 * Needs managerId to be filled in, which the callers here do by falling back to the acting user.
 */
export function enrolManager(db: Database, { id: projectId, managerId }: StoredProject): void {
  const own = ofProject(db(members), projectId).find(({ userId }) => userId === managerId)
  const terms = { role: 'MANAGER', allocation: 30, costRate: null, joinDate: day(), leaveDate: null }
  // A member who becomes manager keeps allocation, rate and join date, and is back if they had
  // left. The terms above serve a newcomer only.
  if (own) Object.assign(own, { role: 'MANAGER', leaveDate: null })
  else db(members).insert({ ...terms, projectId, userId: managerId! })
}

/**
 * Checks a member's data for adding and editing alike, and returns just the listed fields, so
 * anything else in the body is dropped.
 */
function soundMember({ db, id: projectId, body }: Call<ProjectMemberPayload>, memberId?: number) {
  expectStatus(db(projects).get(projectId), ...OPEN, 'FINISHED')
  const { userId, allocation, costRate, joinDate, leaveDate } = body
  db(users).get(userId)
  // When editing, memberId excludes the member's own row. When adding it is undefined and excludes
  // none, so even somebody who has left can't be added twice.
  if (ofProject(db(members), projectId).some((each) => each.userId === userId && each.id !== memberId)) {
    throw new Refusal('该用户已是项目成员', 'The user is a member already')
  }
  // Negated as a whole so that a missing or non-numeric allocation is refused too: it fails both
  // comparisons.
  if (!(allocation >= 1 && allocation <= 100))
    throw new Refusal('投入比例须在 1 到 100 之间', 'Allocate 1 to 100 %')
  expectOrder(joinDate, leaveDate)
  return { projectId, userId, role: body.role, allocation, costRate, joinDate, leaveDate }
}

function memberOf({ db, id, params }: Pick<Call, 'db' | 'id' | 'params'>) {
  const member = db(members).get(params.memberId!)
  // The member has to belong to the project in the path, or its id would reach into another
  // project.
  if (member.projectId !== id) throw new NotFound()
  return member
}

/**
 * Adds up, for each user with a seat in a running project, the allocation and the task hours still
 * open, the busiest first. A deptId of 0 or NaN stands for all departments.
 */
function resourceLoad(db: Database, deptId: number): ResourceLoadRow[] {
  const running = db(projects).rows.filter(({ status }) => status === 'PLANNING' || status === 'ACTIVE')
  // The trees are built once for all users. Only leaves are taken, since a parent's hours repeat
  // those of its children.
  const tasks = running.flatMap(({ id }) => leavesOf(taskTree(db, id)))
  // Climbs from the user's department through its parents until it meets deptId or runs out of
  // parents, so people in sub-departments are included.
  const isWithin = (id?: number | null): boolean =>
    !!id && (id === deptId || isWithin(db(depts).find(id)?.parentId))
  return db(users)
    .rows.filter((user) => !deptId || isWithin(user.deptId))
    .map((user) => {
      // Holds former members as well, so their projects are still listed; the sum below leaves
      // their allocation out.
      const joined = running.flatMap(({ id, code, name }) =>
        ofProject(db(members), id)
          .filter(({ userId }) => userId === user.id)
          .map(({ role: part, allocation, leaveDate }) => {
            return { id, projectCode: code, projectName: name, role: part, allocation, leaveDate }
          }),
      )
      const own = tasks.filter(({ assigneeId }) => assigneeId === user.id)
      // Open hours shrink with progress: 40 planned at 75 % leave 10. A member whose leave date is
      // today still counts with the full allocation.
      return {
        userId: user.id,
        userName: user.nickname,
        deptName: db(depts).find(user.deptId)?.name,
        allocation: sumOf(joined, ({ allocation, leaveDate }) =>
          (leaveDate ?? '9') >= day() ? allocation : 0,
        ),
        openTaskHours: sumOf(own, ({ planHours, progress }) => ((planHours ?? 0) * (100 - progress)) / 100),
        projects: joined,
      }
    })
    .filter((row) => row.projects.length)
    .toSorted((a, b) => b.allocation - a.allocation)
}

/** Whoever has one of the project pages may read a project. */
export const reading = { perm: ['pm:project:list', 'pm:task:list', 'pm:cost:list', 'pm:accounting:list'] }

export default defineModule({
  name: 'pm',
  menus: {
    '/pm': [
      {
        id: 10001,
        name: ['项目列表', 'Project List'],
        path: 'project',
        component: 'pm/project/index',
        icon: 'ProjectOutlined',
        perms: 'pm:project:list',
        roles: ['pm', 'gm', 'sales'],
        buttons: {
          'pm:project:add': ['新增项目', 'Add projects'],
          'pm:project:edit': ['编辑项目', 'Edit projects'],
          'pm:project:remove': ['删除项目', 'Delete projects'],
          'pm:member:edit': ['维护成员', 'Edit members'],
        },
        buttonRoles: Object.fromEntries(
          ['pm:project:edit', 'pm:project:remove', 'pm:member:edit'].map((perm) => [perm, ['pm', 'gm']]),
        ),
      },
      {
        id: 10004,
        name: ['资源负荷', 'Resource Load'],
        path: 'resource',
        component: 'pm/resource/index',
        icon: 'TeamOutlined',
        perms: 'pm:resource:list',
        roles: ['pm', 'gm'],
      },
    ],
  },
  records: { pm_project: ['/pm/project', 'pm:project:edit'] },
  processes: [
    {
      key: 'pm_project',
      name: '项目立项审批',
      category: 'PROJECT',
      icon: 'ProjectOutlined',
      document: '项目立项',
      perm: 'pm:project:list',
      variables: [
        { field: 'name', label: '项目名称', type: 'INPUT' },
        { field: 'type', label: '项目类型', type: 'SELECT', dictType: 'pm_project_type' },
        { field: 'contractAmount', label: '合同金额', type: 'NUMBER' },
        { field: 'planEnd', label: '计划完成', type: 'DATE' },
      ],
      flow: flow(approver('总经理审批', role('gm'))),
    },
  ],

  routes({ db, get, post, put, del, resource }) {
    const editing = { perm: 'pm:project:edit' }
    const staffing = { perm: 'pm:member:edit' }

    // With mine=true it offers the open projects the user is a member of today; otherwise every
    // project, closed ones included.
    get<ProjectOption[]>('/pm/project/options', ({ query, user }) =>
      db(projects)
        .rows.filter(
          ({ id, status }) => query.mine !== 'true' || (OPEN.includes(status) && isMember(db, id, user.id)),
        )
        .map(({ id, code, name, status }) => ({ id, code, name, status })),
    )
    // Here mine means the projects the user manages, unlike in the options above, where membership
    // counts.
    resource<StoredProject, Project>('/pm/project', projects, {
      only: ['list', 'create', 'remove'],
      perms: 'pm:project',
      labels,
      required: ['code', 'name', 'planStart', 'planEnd'],
      unique: ['code'],
      search: ['code', 'name'],
      filters: { mine: ({ managerId }, mine, { user }) => mine !== 'true' || managerId === user.id },
      show: (project) => showProject(db, project),
      check(values, _old, { user }) {
        expectOrder(values.planStart!, values.planEnd!)
        // Projects without a sales order never clash, because an empty salesOrderId is skipped.
        const made = db(projects).rows.find(
          ({ salesOrderId }) => salesOrderId && salesOrderId === values.salesOrderId,
        )
        // Each would earn the order's deliveries.
        if (made) throw new Refusal(`该订单已有项目 ${made.code}`, `The order has the project ${made.code}`)
        // Overwrites any status sent along, so each project begins in planning. The manager has to
        // be set here, before saved enrols them.
        Object.assign(values, { status: 'PLANNING', managerId: values.managerId ?? user.id })
      },
      saved: (project) => enrolManager(db, project),
      // Only a planned project without hours or costs may go, so that no booked work loses its
      // project.
      removing(project) {
        expectStatus(project, 'PLANNING')
        if (ofProject(db(timesheets), project.id).length || ofProject(db(projectCosts), project.id).length) {
          throw new Refusal('项目已有工时或费用，不能删除', 'The project has hours or expenses')
        }
      },
      // Clears the rows that hang on the project, which would otherwise point to a missing id.
      removed({ id }) {
        db(members).remove(ofProject(db(members), id).map((member) => member.id))
        db(projectTasks).remove(ofProject(db(projectTasks), id).map((task) => task.id))
      },
    })
    get<Project>('/pm/project/:id', ({ id }) => showProject(db, db(projects).get(id)), reading)
    put<void, StoredProject>(
      '/pm/project/:id',
      (call) => {
        const { id, user } = call
        // The status is left out, so that it changes only through its own route with its checks
        // and approval.
        const { status: _status, ...values } = call.body
        // A copy, because the old values are still needed after the update for the log and for
        // askAboutChanges.
        const before = { ...db(projects).get(id) }
        // A finished project may still be corrected, a closed one no longer.
        expectStatus(before, ...OPEN, 'FINISHED')
        expectOrder(values.planStart, values.planEnd)
        if (db(projects).rows.some((other) => other.id !== id && other.code === values.code)) {
          throw new Refusal('项目编码已存在', 'The project code already exists')
        }
        const contractAmount = values.contractAmount ?? 0
        // Announced before the update, so a listener that refuses leaves the project as it was. A
        // missing amount counts as 0, so null and 0 are no change.
        if (contractAmount !== (before.contractAmount ?? 0))
          announce(call, contractChanging, { project: before, contractAmount })
        const project = db(projects).update(id, { ...values, managerId: values.managerId ?? user.id })
        // A new manager needs a seat in the project too, or gets the old one back.
        enrolManager(db, project)
        logChanges(db, { bizType: 'pm_project', bizId: id }, before, project, user, labels)
        askAboutChanges(db, before, project, user)
      },
      editing,
    )
    // Answers true while the start waits for approval, and false once the new status holds.
    put<boolean, { status: ProjectStatus }>(
      '/pm/project/:id/status',
      (call) => changeStatus(call, db(projects).get(call.id), call.body.status),
      editing,
    )

    get<ProjectMember[]>(
      '/pm/project/:id/member',
      ({ id, can }) =>
        ofProject(db(members), id).map((member) => {
          const { nickname, username, deptName } = showUser(db, db(users).get(member.userId))
          const own = approvedEntries(db, id).filter(({ userId }) => userId === member.userId)
          // The cost rate is blanked for readers who may not edit members, as these routes are
          // open to more roles.
          return {
            ...member,
            costRate: can(staffing.perm) ? member.costRate : null,
            userName: nickname,
            loginName: username,
            deptName,
            approvedHours: sumOf(own, (entry) => entry.hours),
          }
        }),
      reading,
    )
    post<number, ProjectMemberPayload>(
      '/pm/project/:id/member',
      (call) => db(members).insert(soundMember(call)).id,
      staffing,
    )
    // memberOf runs first and rejects a member of another project. Both arguments are worked out
    // before anything is assigned, so a refusal leaves the row unchanged.
    put<void, ProjectMemberPayload>(
      '/pm/project/:id/member/:memberId',
      (call) => void Object.assign(memberOf(call), soundMember(call, memberOf(call).id)),
      staffing,
    )
    del(
      '/pm/project/:id/member/:memberId',
      (call) => {
        const project = db(projects).get(call.id)
        expectStatus(project, ...OPEN, 'FINISHED')
        // The manager has to be replaced in the project before the old one can be removed, which
        // keeps managerId pointing to a member.
        if (memberOf(call).userId === project.managerId)
          throw new Refusal('不能移除项目经理', 'The manager stays')
        db(members).remove([memberOf(call).id])
      },
      staffing,
    )
    // Without deptId in the query Number gives NaN, which resourceLoad takes as all departments.
    get<ResourceLoadRow[]>('/pm/resource', ({ query }) => resourceLoad(db, Number(query.deptId)), {
      perm: 'pm:resource:list',
    })
  },
})
