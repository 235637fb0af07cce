// The jobs do real work when somebody runs them; the stand-in keeps no timer for their schedules.
import type { JobOutcome, JobPayload, JobRunLog, ScheduledJob } from '../../../src/api/monitor/job.ts'
import { rolesOf, sessions, users } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { day, now } from '../../clock.ts'
import { notify, settleMessages } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'
import { defineTable, type Database, type Row, type Table } from '../../state.ts'
import { remindOfContracts } from '../hr/labourContracts.ts'
import { isDueWithin } from '../mes/equipment.ts'
import { equipment } from '../mes/plant.ts'
import { loginLogs, operLogs } from './logs.ts'

interface Task {
  name: string
  /**
   * Six fields with the seconds first: '0 30 1 * * *' means 01:30:00 every day.
   */
  cron: string
  /** The one parameter that every task takes, as it is at first. */
  days: number
  /** Answers what it has done. */
  run: (db: Database, days: number) => string
}

/**
 * Removes the rows whose time lies before the day that is the given number of days ago. Times are
 * compared as text, so the column must use a format that sorts by date, as day() does.
 */
function removeOld<T extends Row>(log: Table<T>, time: keyof T, days: number): string {
  const old = log.rows.filter((row) => String(row[time]) < day(-days))
  log.remove(old.map(({ id }) => id))
  return `清理 ${old.length} 条日志`
}

/**
 * Each key is stored as the jobKey of a job row, and run finds the task by it. Renaming a key
 * leaves stored rows without their task.
 */
const TASKS: Record<string, Task> = {
  maintenanceReminder: {
    name: '设备保养提醒',
    cron: '0 0 8 * * *',
    days: 7,
    run(db, days) {
      const due = db(equipment).rows.filter((machine) => isDueWithin(machine, days))
      // The readers are all users who hold the role 'workshop', worked out anew at each run.
      const foremen = db(users).rows.filter((user) =>
        rolesOf(db, user).some(({ code }) => code === 'workshop'),
      )
      const title = `${due.length} 台设备需要保养`
      const content = due.map(({ code, name }) => `${code} ${name}`).join('、')
      const link = '/mes/equipment'
      const readers = foremen.map(({ id }) => id)
      // With nothing due nobody is notified; the earlier messages for the same link are settled
      // instead.
      if (due.length) notify(db, readers, { title, content, category: 'REMIND', link })
      else settleMessages(db, link)
      return title
    },
  },
  operLogClean: {
    name: '操作日志清理',
    cron: '0 30 1 * * *',
    days: 180,
    run: (db, days) => removeOld(db(operLogs), 'operTime', days),
  },
  loginLogClean: {
    name: '登录日志清理',
    cron: '0 40 1 * * *',
    days: 90,
    run: (db, days) => removeOld(db(loginLogs), 'loginTime', days),
  },
  sessionClean: {
    name: '过期会话清理',
    cron: '0 0 3 * * *',
    days: 7,
    run(db, days) {
      // The sign-in time decides, not the last use, so a session in steady use ends as well once
      // it is old enough.
      const old = [...db(sessions).values()].filter(({ loginTime }) => loginTime < day(-days))
      for (const { token } of old) db(sessions).delete(token)
      return `结束 ${old.length} 个会话`
    },
  },
  labourContractReminder: {
    name: '劳动合同到期提醒',
    cron: '0 10 8 * * *',
    days: 30,
    run: remindOfContracts,
  },
}

/**
 * The tasks give the rows their first values only. From then on run reads days from params, and
 * the task's own number is just the fallback.
 */
const jobs = defineTable<ScheduledJob>(() =>
  Object.entries(TASKS).map(([jobKey, { name, cron, days }]) => {
    return { jobKey, name, cron, params: `days=${days}`, status: 1, remark: '' }
  }),
)
const runs = defineTable<JobRunLog>()

/**
 * Manual and scheduled runs both pass through here. It reads the parameter, runs the task, adds a
 * row to the run log and notes the outcome on the job.
 */
function run(db: Database, job: ScheduledJob, triggerType: JobRunLog['triggerType']): JobOutcome {
  const task = TASKS[job.jobKey]!
  const began = performance.now()
  // Finds days at the start or after a comma: 'days=7' gives '7' and 'a=1, days= 30' gives '30'.
  // Without it the task's default applies. 'days=' gives empty text, which fails the next test.
  const days = /(?:^|,)\s*days=([^,]*)/.exec(job.params)?.[1]?.trim() ?? String(task.days)
  // A bad number is an outcome, not an exception, so it is logged like any other run while the
  // task itself is not started. 9999 passes, 10000 and -1 do not.
  const outcome: JobOutcome = /^\d{1,4}$/.test(days)
    ? { status: 'SUCCESS', message: task.run(db, Number(days)) }
    : { status: 'FAILED', message: '参数 days 必须是 0 到 9999 的整数' }
  // Rounded up, so a run of 0.3 ms is recorded as 1 and not as 0.
  const costMs = Math.ceil(performance.now() - began)
  db(runs).insert({ jobKey: job.jobKey, triggerType, startTime: now(), costMs, ...outcome })
  Object.assign(job, { lastRunTime: now(), lastStatus: outcome.status, lastMessage: outcome.message })
  return outcome
}

export default defineModule({
  name: 'monitor',
  menus: {
    '/monitor': [
      {
        id: 2004,
        name: ['定时任务', 'Scheduled Jobs'],
        path: 'job',
        component: 'monitor/job/index',
        icon: 'ClockCircleOutlined',
        perms: 'monitor:job:list',
        buttons: {
          'monitor:job:edit': ['修改任务', 'Edit jobs'],
          'monitor:job:run': ['执行任务', 'Run jobs'],
        },
      },
    ],
  },

  history({ db, on }) {
    // Gives the log one scheduled run for each of the seven days before today, from -7 to -1.
    for (let offset = -7; offset < 0; offset += 1) {
      on(offset, 'open', 'admin', () => run(db, db(jobs).get(1), 'SCHEDULE'))
    }
  },

  routes({ db, get, put, post }) {
    const reading = { perm: 'monitor:job:list' }
    get<ScheduledJob[]>('/monitor/job', () => db(jobs).rows, reading)
    get(
      '/monitor/job/logs',
      ({ query }) =>
        toPage(
          db(runs)
            .rows.filter(({ jobKey }) => !query.jobKey || jobKey === query.jobKey)
            .toReversed(),
          query,
        ),
      reading,
    )
    put<void, JobPayload>(
      '/monitor/job/:id',
      ({ id, body: { cron = '', params, status, remark } }) => {
        // Asks for exactly six fields. The first takes digits and signs only, the other five
        // letters too: '0 0 9 ? * MON-FRI' passes, '30 1 * * *' has one field too few.
        if (!/^[\d*?,/-]+( +[\dA-Z*?,/#-]+){5}$/i.test(cron.trim())) {
          throw new Refusal('Cron 表达式不正确，应为 6 段', 'The cron expression needs six valid fields')
        }
        // The params are stored as sent; a wrong days value only shows when the job runs.
        db(jobs).update(id, { cron: cron.trim(), params: params ?? '', status: status ? 1 : 0, remark })
      },
      { perm: 'monitor:job:edit' },
    )
    // A FAILED outcome is a normal answer here, so the page has to look at its status.
    post<JobOutcome>('/monitor/job/:id/run', ({ id }) => run(db, db(jobs).get(id), 'MANUAL'), {
      perm: 'monitor:job:run',
    })
  },
})
