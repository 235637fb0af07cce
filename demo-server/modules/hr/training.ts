/*
 * Keeps trainings and the employees enrolled in them, with the results stored on the enrolment
 * itself. A training moves from PLANNED to ONGOING to FINISHED, or is cancelled before it
 * finishes, and this status decides which requests are accepted: enrolment closes at the end,
 * results open at the start. The routes check it through `expectStatus` before they write. Lists
 * of people go through the caller's data scope, while the counts shown with a training cover all
 * its enrolments. Enrolments are removed together with their training or their employee, because
 * reading them looks up both.
 */
import type {
  Training,
  TrainingHistoryEntry,
  TrainingPayload,
  TrainingRecord,
  TrainingResult,
} from '../../../src/api/hr/training.ts'
import type { TrainingStatus } from '../../../src/enums.ts'
import { NotFound, Refusal } from '../../answers.ts'
import { day } from '../../clock.ts'
import { limitSight, seenBy } from '../../dataScope.ts'
import { defineModule } from '../../module.ts'
import { defineTable, type Database, type Row } from '../../state.ts'
import { talentGroup } from './menuGroups.ts'
import { employeeNames, employeeRemoving, employees, ofEmployee } from './staff.ts'

type StoredTraining = Row & TrainingPayload & { status: TrainingStatus }
type Trainee = TrainingResult & { trainingId: number; employeeId: number }

/**
 * The numbers are the first day relative to today, the days added to it for the end, the hours and
 * the cost; the last column lists the employees enrolled.
 */
const COURSES = [
  [
    '消防安全与应急演练',
    'SAFETY',
    '园区消防大队',
    -150,
    0,
    3,
    1200,
    'FINISHED',
    [1, 3, 9, 11, 12, 13, 14, 15, 19, 21, 27],
  ],
  ['新任主管管理训练', 'MANAGEMENT', '陆远', -96, 1, 12, 6800, 'FINISHED', [4, 5, 6, 12, 13, 21, 25]],
  ['焊接工艺与外观检验标准', 'QUALITY', '蔡文', -40, 0, 4, 0, 'FINISHED', [12, 13, 17, 27]],
  ['外贸单证实务', 'SKILL', '外聘讲师', -20, 0, 6, 3000, 'CANCELED', []],
  ['楼宇控制器新品方案', 'SKILL', '郭辰', -1, 3, 8, 0, 'ONGOING', [3, 4, 5, 6, 7, 26]],
  ['新员工入职培训', 'ONBOARDING', '毛艺', 9, 0, 4, 300, 'PLANNED', [28]],
] as const

/**
 * The state of an enrolment before any result: `passed` is null while undecided and 0 once failed.
 */
const NO_RESULT = { attended: 0, score: null, passed: null, feedback: null }

export const trainings = defineTable<StoredTraining>(() =>
  COURSES.map(([title, category, trainer, start, days, hours, cost, status]) => {
    // An offset of -1 with 3 days runs from yesterday to the day after tomorrow; 0 days means that
    // it ends on the day it starts.
    const dates = { startDate: day(start), endDate: day(start + days) }
    return { title, category, trainer, ...dates, hours, cost, status, location: '三楼培训室', content: null }
  }),
)

/**
 * `index + 1` is the id of the training seeded from the same row, so both tables must go through
 * `COURSES` in the same order.
 */
export const trainees = defineTable<Trainee>(() =>
  COURSES.flatMap(([, , , , , , , status, ids], index) =>
    ids.map((employeeId) => {
      // Scores lie between 56 and 98, and 60 is enough to pass. Employee 1 in the first course
      // gets 56 + 17 = 73.
      const score = 56 + ((employeeId * 17 + index * 7) % 43)
      const result =
        employeeId === 6
          ? { passed: 0, feedback: '出差未参加' }
          : { attended: 1, score, passed: Number(score >= 60) }
      // Later spreads win: the empty result comes first, and a finished course writes over it. For
      // other courses the last spread is `false` and adds nothing.
      return { trainingId: index + 1, employeeId, ...NO_RESULT, ...(status === 'FINISHED' && result) }
    }),
  ),
)

limitSight(trainees, ofEmployee)

/** The newest first; cancelled ones don't count. */
export const trainingsOf = (db: Database, employeeId: number): TrainingHistoryEntry[] =>
  db(trainees)
    .rows.filter((trainee) => trainee.employeeId === employeeId)
    .map((trainee) => {
      // The status shown is that of the training, which is why cancelled ones can be filtered out
      // only after this lookup.
      const {
        title: trainingTitle,
        category,
        startDate,
        hours,
        status,
      } = db(trainings).get(trainee.trainingId)
      return { ...trainee, trainingTitle, category, startDate, hours, status }
    })
    .filter(({ status }) => status !== 'CANCELED')
    .sort((a, b) => b.startDate.localeCompare(a.startDate))

/**
 * From the wanted status to those it may follow. PLANNED has no entry, so nothing can return to
 * it.
 */
const COMES_FROM: Record<string, TrainingStatus[]> = {
  ONGOING: ['PLANNED'],
  FINISHED: ['ONGOING'],
  CANCELED: ['PLANNED', 'ONGOING'],
}

const editing = { perm: 'hr:training:edit' }

export default defineModule({
  name: 'hr',
  menus: {
    '/hr': [
      talentGroup({
        id: 8102,
        name: ['培训管理', 'Training'],
        path: 'training',
        component: 'hr/training/index',
        icon: 'ReadOutlined',
        perms: 'hr:training:list',
        roles: ['hr'],
        buttons: {
          'hr:training:add': ['新增培训', 'Add trainings'],
          'hr:training:edit': ['修改培训和成绩', 'Change trainings and results'],
          'hr:training:remove': ['删除培训', 'Delete trainings'],
        },
      }),
    ],
  },

  listeners: [
    employeeRemoving.listen(({ db }, employee) => {
      // Without this, `ofEmployee` and `employeeNames` would look for an employee who is gone.
      db(trainees).remove(
        db(trainees).rows.flatMap(({ id, employeeId }) => (employeeId === employee.id ? id : [])),
      )
    }),
  ],

  routes({ db, get, post, put, del, resource }) {
    // Not limited to what the caller may see; routes that list people use `seenBy` instead.
    const enrolled = (id: number) => db(trainees).rows.filter(({ trainingId }) => trainingId === id)

    // Refuses unless the present status is among those given; with an empty list it refuses in any
    // state.
    function expectStatus(id: number, ...allowed: TrainingStatus[]): void {
      const { status, title } = db(trainings).get(id)
      if (allowed.includes(status)) return
      throw new Refusal(
        `培训「${title}」的当前状态不能执行此操作`,
        `Not possible in the present state of the training ${title}`,
      )
    }

    // The enrolment must belong to the training in the path, since the callers have checked the
    // status of that training and not of another one.
    function traineeOf(trainingId: number, id: number): Trainee {
      const trainee = db(trainees).get(id)
      if (trainee.trainingId !== trainingId) throw new NotFound()
      return trainee
    }

    resource('/hr/training', trainings, {
      perms: 'hr:training',
      labels: {
        title: ['培训主题', 'The subject'],
        startDate: ['开始日期', 'The start'],
        endDate: ['结束日期', 'The end'],
      },
      required: ['title', 'startDate', 'endDate'],
      search: ['title', 'trainer'],
      filters: { year: ({ startDate }, year) => startDate.startsWith(year) },
      show(training): Training {
        const rows = enrolled(training.id)
        // Null and 0 are both left out, so undecided results do not count as passed.
        const count = (field: 'attended' | 'passed') => rows.filter((row) => row[field]).length
        return {
          ...training,
          traineeCount: rows.length,
          attendedCount: count('attended'),
          passedCount: count('passed'),
        }
      },
      check(values, old) {
        // A new training starts as PLANNED whatever the request says. An update that names a
        // status must be an allowed step, so sending ONGOING for one that is ongoing already is
        // refused; without a status, details can change until the training is finished or
        // cancelled.
        if (!old) values.status = 'PLANNED'
        else if (values.status) expectStatus(old.id, ...(COMES_FROM[values.status] ?? []))
        else expectStatus(old.id, 'PLANNED', 'ONGOING')
        if (values.endDate! < values.startDate!)
          throw new Refusal('结束日期不能早于开始日期', 'The end cannot be before the start')
      },
      // An ongoing or finished training stays, and its results with it.
      removing: ({ id }) => expectStatus(id, 'PLANNED', 'CANCELED'),
      // Leftover enrolments would make `trainingsOf` look up a training that no longer exists.
      removed: ({ id }) => db(trainees).remove(enrolled(id).map((trainee) => trainee.id)),
    })

    get<TrainingRecord[]>(
      '/hr/training/:id/records',
      (call) =>
        seenBy(call)(trainees)
          .rows.filter(({ trainingId }) => trainingId === call.id)
          .map((trainee) => ({ ...trainee, ...employeeNames(db, trainee.employeeId) })),
      { perm: 'hr:training:list' },
    )
    // Here `:id` is the employee. The limited view is passed in place of the database, so
    // `trainingsOf` works within the caller's sight.
    get('/hr/employee/:id/trainings', (call) => trainingsOf(seenBy(call), call.id), {
      perm: 'hr:employee:list',
    })
    post<number, number[]>(
      '/hr/training/:id/trainees',
      (call) => {
        const { id, body } = call
        expectStatus(id, 'PLANNED', 'ONGOING')
        // The set drops repeated ids and the next line those enrolled already, so nobody is
        // entered twice and earlier results stay. With 3 enrolled, a body of 3, 3 and 8 adds one
        // row and returns 1.
        const added = new Set(body.map((employeeId) => seenBy(call)(employees).get(employeeId).id))
        for (const { employeeId } of enrolled(id)) added.delete(employeeId)
        for (const employeeId of added) db(trainees).insert({ trainingId: id, employeeId, ...NO_RESULT })
        return added.size
      },
      editing,
    )
    del(
      '/hr/training/:id/trainees/:ids',
      ({ id, ids }) => {
        expectStatus(id, 'PLANNED', 'ONGOING')
        // All ids are checked before the removal begins, so one that belongs to another training
        // stops the whole request.
        db(trainees).remove(ids.map((recordId) => traineeOf(id, recordId).id))
      },
      editing,
    )
    put<void, { items: TrainingResult[] }>(
      '/hr/training/:id/records',
      ({ id, body }) => {
        // FINISHED is allowed as well, so results can be entered or corrected after the end.
        expectStatus(id, 'ONGOING', 'FINISHED')
        for (const { id: recordId, attended, score, passed, feedback } of body.items) {
          // Copies just the four result fields, so a request cannot move the enrolment to another
          // employee or training.
          Object.assign(traineeOf(id, recordId), { attended, score, passed, feedback })
        }
      },
      editing,
    )
  },
})
