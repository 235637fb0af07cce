// Requests of the last weeks, played through the flows of their processes in the order in which things happened.
import { users, type User } from '../../access.ts'
import { day, moment } from '../../clock.ts'
import { messages } from '../../messages.ts'
import type { Fields } from '../../module.ts'
import type { Database } from '../../state.ts'
import { approve, openTasks, reject, terminate, transfer, withdraw, type Instance } from './engine.ts'
import { startRequest } from './start.ts'

/** How many days ago, and when that day. */
type When = [daysAgo: number, clock: string]
/**
 * One thing that happens to a request after its start. The instance and the time arrive when the
 * step is played, so the table below can name steps before a request exists.
 */
type Step = (db: Database, instance: Instance, time: string) => void

interface Request {
  process: string
  by: string
  at: When
  /**
   * May be left out, as for `regular_employment`; it then counts as an empty form, which
   * `startRequest` refuses as soon as the published form has a required field.
   */
  form?: Fields
  /**
   * The steps need not finish the flow. Nothing is played after the last one, so a request whose
   * flow still waits for somebody stays open.
   */
  steps: [When, Step][]
}

/**
 * The username has to exist among the users. The `!` only satisfies the type checker, and a
 * misspelled name fails later, where the id is read.
 */
const person = (db: Database, username: string): User =>
  db(users).rows.find((user) => user.username === username)!

/**
 * Finds the task by its user among those open at this moment, so a step works only if the flow is
 * asking exactly this person when the step is played.
 */
const taskOf = (db: Database, instance: Instance, { id }: User) =>
  openTasks(db, instance).find(({ userId }) => userId === id)!

/**
 * Looks up user and task inside the returned step, not when the table is built: a task exists only
 * after the flow has reached it. In the first request, admin is asked after caiwen has agreed.
 */
const agrees =
  (who: string, comment = ''): Step =>
  (db, instance, time) => {
    const user = person(db, who)
    approve(db, taskOf(db, instance, user), user, comment, time)
  }

/**
 * The comment is mandatory here, whereas `agrees` falls back to an empty one.
 */
const refuses =
  (who: string, comment: string): Step =>
  (db, instance, time) => {
    const user = person(db, who)
    reject(db, taskOf(db, instance, user), user, comment, time)
  }

/**
 * `who` must hold an open task, while `to` only has to be a known user. `transfer` takes the actor
 * as a user but the receiver as an id.
 */
const handsOn =
  (who: string, to: string, comment: string): Step =>
  (db, instance, time) => {
    const user = person(db, who)
    transfer(db, taskOf(db, instance, user), user, person(db, to).id, comment, time)
  }

/**
 * The form values decide the way through the flow, so the steps have to fit them. Office supplies
 * for 1260 stay below the 2000 of the condition and go from luyuan straight to buyer; those for
 * 3480 reach it and wait for the accountant role instead. The order of the entries matters only
 * between events of the same time, because `seedRequests` sorts them.
 */
const requests: Request[] = [
  {
    process: 'system_access',
    by: 'tangli',
    at: [24, '10:05:00'],
    form: { scope: '来料检验单审核', reason: '蔡文休假期间代为审核。', until: day(-10) },
    steps: [
      [[24, '11:20:00'], agrees('caiwen')],
      [[24, '14:10:00'], agrees('admin')],
    ],
  },
  {
    process: 'sample_use',
    by: 'huangzt',
    at: [22, '09:40:00'],
    form: { sample: '智能温控器 TC-200', qty: 6, purpose: '展会展示', returnDate: day(-8) },
    steps: [
      [[22, '13:25:00'], agrees('zhouming')],
      [[21, '09:15:00'], agrees('warehouse', '附电源适配器 6 个')],
      [[20, '16:30:00'], agrees('huangzt')],
    ],
  },
  {
    process: 'system_access',
    by: 'fangmin',
    at: [19, '08:50:00'],
    form: { scope: '库存成本查询', reason: '盘点时核对差异金额。' },
    steps: [
      [[19, '09:30:00'], agrees('warehouse', '盘点需要')],
      [[19, '10:45:00'], refuses('admin', '成本数据仅对财务开放，盘点差异请找财务核对。')],
    ],
  },
  {
    process: 'office_supplies',
    by: 'warehouse',
    at: [16, '09:20:00'],
    form: { items: '防护手套 100 双\n打包胶带 40 卷\n记号笔 2 盒', amount: 1260, needDate: day(-10) },
    steps: [
      [[16, '11:05:00'], agrees('luyuan')],
      [[15, '14:30:00'], agrees('buyer', '已下单，预计三天内到货')],
    ],
  },
  {
    process: 'business_trip',
    by: 'sales',
    at: [13, '10:12:00'],
    form: {
      destination: '杭州云栖暖通设备有限公司',
      beginDate: day(-10),
      days: 2,
      transport: '高铁',
      budget: 1800,
      reason: '拜访客户，确认下半年温控器供货计划，并收集新款面板的试用意见。',
    },
    steps: [[[13, '13:40:00'], agrees('chenyue', '顺便了解一下竞品的报价情况')]],
  },
  {
    process: 'seal_use',
    by: 'duanyi',
    at: [12, '15:08:00'],
    form: {
      document: '智能网关联合开发协议',
      seal: '合同专用章',
      copies: 4,
      purpose: '与合作单位签订联合开发协议。',
    },
    steps: [
      [[12, '16:20:00'], agrees('guochen')],
      [[11, '09:15:00'], refuses('maoyi', '缺少法务审核意见，请补充后重新提交。')],
    ],
  },
  {
    process: 'sample_use',
    by: 'sales',
    at: [11, '08:55:00'],
    form: {
      sample: '智能温控器 TC-200',
      qty: 2,
      purpose: '客户试用',
      customer: '南京安居智能家居有限公司',
      returnDate: day(20),
    },
    steps: [
      [[11, '09:30:00'], agrees('chenyue')],
      [[11, '14:05:00'], agrees('warehouse', '已从成品仓发出')],
      [[10, '10:20:00'], agrees('sales', '已收到')],
    ],
  },
  {
    process: 'system_access',
    by: 'buyer',
    at: [9, '10:30:00'],
    form: { scope: '供应商报价查询', reason: '接手许巍的部分供应商，需要查看历史报价。' },
    steps: [
      [[9, '11:00:00'], agrees('xuwei')],
      [[9, '15:45:00'], agrees('admin', '已开通')],
    ],
  },
  {
    process: 'business_trip',
    by: 'longfei',
    at: [8, '09:00:00'],
    form: { destination: '成都', beginDate: day(-4), days: 2, budget: 3600, reason: '项目现场勘查。' },
    steps: [
      [
        [7, '17:10:00'],
        (db, instance, time) => withdraw(db, instance, person(db, 'longfei'), '客户改期，另行申请', time),
      ],
    ],
  },
  {
    process: 'business_trip',
    by: 'weiran',
    at: [7, '11:25:00'],
    form: {
      destination: '西安秦川自动化有限公司',
      beginDate: day(-3),
      days: 6,
      transport: '飞机',
      budget: 9800,
      reason: '项目验收及操作培训。',
    },
    steps: [
      [[7, '15:00:00'], agrees('luyuan')],
      [[6, '09:40:00'], refuses('luyuan', '培训可以线上进行，请压缩为三天后重新提交。')],
    ],
  },
  {
    process: 'equipment_purchase',
    by: 'dengjun',
    at: [6, '14:00:00'],
    form: {
      equipment: '在线自动光学检测仪',
      model: 'AOI-860',
      qty: 1,
      amount: 186000,
      reason:
        '目前贴片后靠人工目检，每班需两人，漏检率约 0.8%。\n购置后可减少一人，并把漏检率降到 0.1% 以内。',
    },
    steps: [
      [[6, '16:35:00'], agrees('zhengkai', '确有必要，建议同时安排操作培训')],
      [[5, '10:10:00'], agrees('yuhong', '在年度设备预算之内')],
      [[4, '13:50:00'], agrees('panlei', '接口与现有产线兼容')],
    ],
  },
  {
    process: 'regular_employment',
    by: 'baiyang',
    at: [5, '09:05:00'],
    steps: [[[5, '10:45:00'], agrees('dengjun', '能独立完成装配和自检，同意转正')]],
  },
  {
    process: 'office_supplies',
    by: 'longfei',
    at: [5, '13:15:00'],
    form: { items: '白板 1 块', amount: 320 },
    steps: [
      [
        [4, '09:00:00'],
        (db, instance, time) =>
          terminate(db, instance, person(db, 'admin'), '项目部已有同样的申请，避免重复采购', time),
      ],
    ],
  },
  {
    process: 'office_supplies',
    by: 'sales',
    at: [4, '10:00:00'],
    form: { items: '样品册 30 本\n名片夹 5 个', amount: 860, needDate: day(2) },
    steps: [
      [[4, '10:25:00'], agrees('chenyue')],
      [[3, '15:10:00'], agrees('xuwei', '已采购，请到前台领取')],
    ],
  },
  {
    process: 'office_supplies',
    by: 'admin',
    at: [3, '09:35:00'],
    form: { items: '无线键鼠套装 12 套\n网线 5 箱', amount: 3480, needDate: day(5) },
    steps: [[[3, '11:20:00'], agrees('luyuan')]],
  },
  {
    process: 'system_access',
    by: 'renxue',
    at: [2, '08:40:00'],
    form: { scope: '装配车间报工', reason: '新任夜班组长，需要替组员报工。' },
    steps: [[[2, '09:25:00'], agrees('dengjun', '情况属实')]],
  },
  {
    process: 'sample_use',
    by: 'sales',
    at: [2, '13:30:00'],
    form: { sample: '风机盘管控制面板 FP-10', qty: 3, purpose: '展会展示', returnDate: day(12) },
    steps: [
      [[2, '14:10:00'], agrees('chenyue')],
      [[1, '10:35:00'], agrees('fangmin', '三台均已通电测试')],
    ],
  },
  {
    process: 'sample_use',
    by: 'wuqian',
    at: [1, '09:10:00'],
    form: {
      sample: '智能网关 GW-5',
      qty: 1,
      purpose: '客户试用',
      customer: '广州南粤楼宇科技有限公司',
      returnDate: day(30),
    },
    steps: [[[1, '11:30:00'], agrees('huangzt')]],
  },
  {
    process: 'system_access',
    by: 'accountant',
    at: [1, '13:20:00'],
    form: { scope: '固定资产盘点', until: day(30), reason: '参加月底的资产盘点。' },
    steps: [[[1, '14:00:00'], agrees('yuhong')]],
  },
  {
    process: 'business_trip',
    by: 'chenyue',
    at: [1, '14:45:00'],
    form: {
      destination: '青岛海晟贸易有限公司',
      beginDate: day(4),
      days: 3,
      transport: '高铁',
      budget: 2600,
      reason: '协助客户培训安装人员。',
    },
    steps: [[[1, '16:15:00'], handsOn('zhouming', 'sales', '我在外地，请先核对客户的培训安排')]],
  },
]

/**
 * Turns all requests into one list of timed events, plays them by time and then marks older
 * approval messages as read. Users and processes have to be available before: a process that isn't
 * startable makes `startRequest` throw NotFound, which stops the seeding.
 */
export function seedRequests(db: Database): void {
  const events = requests.flatMap(({ process, by, at, form = {}, steps }) => {
    // One variable per request, shared by its events: `begin` fills it and the steps read it. A
    // step dated before its request's start would find it unassigned.
    let instance: Instance
    const begin = (time: string) => {
      instance = startRequest(db, process, person(db, by).id, form, time)
    }
    // The start stands before the steps, and sorting is stable, so a step with the same time as
    // the start still follows it.
    return [
      { time: timeOf(at), happen: begin },
      ...steps.map(([when, step]) => ({
        time: timeOf(when),
        // The arrow function reads `instance` when the event is played; while this list is being
        // built, it has no value yet.
        happen: (time: string) => step(db, instance, time),
      })),
    ]
  })
  // Sorting spans all requests, so they interleave as in real life: weiran's trip begins 7 days
  // ago at 11:25, before longfei's older one is withdrawn that day at 17:10. The times are
  // compared as text, which is why clocks need leading zeros, as in '09:40:00'.
  for (const { time, happen } of events.toSorted((a, b) => a.time.localeCompare(b.time))) happen(time)

  // Has to come after the replay, since the messages to be marked are there only once the events
  // have been played.
  const lately = moment(-3)
  for (const message of db(messages).rows) {
    // Other categories keep their flag, and so does an approval message created exactly at the
    // limit or later.
    if (message.category === 'APPROVAL' && message.createTime < lately) message.readFlag = 1
  }
}

/**
 * Days ago count backwards from today, so [24, '10:05:00'] becomes `moment(-24, '10:05:00')`.
 */
const timeOf = ([daysAgo, clock]: When) => moment(-daysAgo, clock)
