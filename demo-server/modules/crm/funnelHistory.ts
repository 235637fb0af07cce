/*
 * Plays out the past of the sales funnel, so that the demo starts with leads, opportunities,
 * follow-ups and orders. Every tenth day pursue takes the next buyer, opens an opportunity and
 * schedules its stages, ending in a win with an order or a loss. A fixed list of prospects adds
 * leads that never become customers here. It calls the same functions as the routes, so their
 * checks apply, and it hands out pool and house accounts only at the close of the last day.
 */
import { actor, type Actor } from '../../access.ts'
import { day, now } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { nextNo } from '../../numbers.ts'
import { announce } from '../../signals.ts'
import type { Database } from '../../state.ts'
import type { Story } from '../../story.ts'
import { orderFallsDue, submitOrder } from '../scm/orderBook.ts'
import { customers } from '../scm/partners.ts'
import { materialByCode } from '../scm/pricing.ts'
import { warehouseIds } from '../wms/places.ts'
import { approveFully } from '../workflow/start.ts'
import { writeFollowup } from './followups.ts'
import { markConverted } from './leads.ts'
import { changeStage, openOpportunity, orderOpportunity } from './opportunityBook.ts'
import { campaigns, leads, profileOf, type StoredLead, type StoredOpportunity } from './tables.ts'

/**
 * Each code needs a material with a wholesalePrice3, which pursue takes as the price.
 */
const GOODS = ['THA-100', 'THA-110', 'VAC-020', 'VAC-025', 'THB-200', 'RLM-404']
const SITES = [
  '写字楼温控改造',
  '酒店客房控制',
  '医院空调末端',
  '厂房节能监测',
  '住宅精装配套',
  '校园供暖分控',
]
const LOST_REASONS = ['价格高于竞争对手', '项目预算取消', '选择了原有供应商']
/**
 * Taken in turn, eleven in all, so turn 11 starts again with customer 1. Because 11 is no multiple
 * of 3, a customer's outcome changes from round to round: turns 0 and 11 are lost, turn 22 is won.
 * Each needs an owner, in whose name pursue acts.
 */
const BUYERS = [1, 2, 5, 3, 13, 4, 17, 7, 11, 12, 14]
const POOL = [16, 18, 20]
/** So that the administrator's own list isn't empty. */
const HOUSE_ACCOUNTS = [14, 17]
/**
 * The first note is for the opening and the other three for the stages after it, so a step must
 * lie between 0 and 3.
 */
const NOTES = [
  ['PHONE', '电话了解了项目规模和现有系统，对方希望先看产品资料。', '寄送样品和选型手册'],
  ['VISIT', '到现场勘查，确认了点位数量和通讯方式。', '提交技术方案'],
  ['EMAIL', '已发送方案和报价，对方正在内部比价。', '确认报价反馈'],
  ['MEETING', '与采购和工程部门会谈，交期和质保已谈妥，付款条件待定。', '敲定合同条款'],
] as const

/** Days ago, campaign, and the company. */
const PROSPECTS = [
  [328, 1, '昆明春城暖通工程有限公司', '杨帆', 'ENERGY', 'SOUTHWEST', '对方已停止该业务'],
  [169, 2, '济南泉城商业管理有限公司', '马丽', 'RETAIL', 'EAST', '暂无改造预算'],
  [50, 3, '福州闽江酒店管理有限公司', '郑文', 'OTHER', 'EAST'],
  [41, 3, '太原晋能热力服务有限公司', '高峰', 'ENERGY', 'NORTH', '联系方式有误'],
  [30, null, '贵阳云谷数据中心有限公司', '彭程', 'IT', 'SOUTHWEST'],
  [19, 3, '南昌赣江医疗建设有限公司', '熊燕', 'MEDICAL', 'EAST'],
  [11, null, '大连港湾冷链物流有限公司', '隋涛', 'LOGISTICS', 'NORTHEAST'],
  [5, 3, '珠海横琴智造电器有限公司', '梁颖', 'ELECTRONICS', 'SOUTH'],
  [1, 3, '兰州金城公共设施管理中心', '魏东', 'GOVERNMENT', 'NORTHWEST'],
  [0, null, '绍兴越州纺织机械有限公司', '鲁敏', 'MANUFACTURING', 'EAST'],
] as const

/** The campaign of the last three months, if there was one. */
const recentCampaign = (db: Database) =>
  db(campaigns).rows.findLast(({ startDate }) => startDate <= day() && startDate >= day(-90))?.id ?? null

/**
 * The given values are spread last and replace the defaults. The source follows from the campaign:
 * an ONLINE one gives WEBSITE, another type EXHIBITION, none REFERRAL. The number of leads so far
 * keeps the made-up phone numbers apart.
 */
function captureLead({ db, user }: Actor, values: Partial<StoredLead> & { company: string }): StoredLead {
  const type = db(campaigns).find(values.campaignId)?.type
  return db(leads).insert({
    leadNo: nextNo(db, 'crm_lead'),
    contactName: null,
    title: '项目经理',
    phone: `1370000${2001 + db(leads).rows.length}`,
    email: null,
    source: type ? (type === 'ONLINE' ? 'WEBSITE' : 'EXHIBITION') : 'REFERRAL',
    campaignId: null,
    industry: null,
    region: null,
    requirement: '现有空调末端需要联网控制，希望了解温控器和电动阀的方案与价格。',
    ownerId: user.id,
    status: 'NEW',
    createTime: now(),
    ...values,
  })
}

function followUp(
  by: Actor,
  targetType: 'LEAD' | 'OPPORTUNITY' | 'CUSTOMER',
  targetId: number,
  step: number,
): void {
  const [method, content, nextPlan] = NOTES[step]!
  // The next time lies 14 days ahead, as writeFollowup refuses one that isn't later than the note.
  writeFollowup(by, { targetType, targetId, method, content, nextPlan, nextTime: `${day(14)} 10:00:00` })
}

function pursue(story: Story, turn: number): void {
  const { db, after, pick, between } = story
  const {
    id: customerId,
    ownerId,
    name,
    contact,
    phone,
    region,
  } = db(customers).get(BUYERS[turn % BUYERS.length]!)
  const by = actor(db, ownerId!)
  const campaignId = recentCampaign(db)
  const { industry, source } = profileOf(db, customerId)
  // A customer comes as a lead once: the first time that a campaign reaches it.
  const isLead = campaignId && !db(leads).rows.some((lead) => lead.customerId === customerId)
  const lead = isLead
    ? captureLead(by, { company: name, contactName: contact, phone, industry, region, campaignId })
    : null
  // The customer's id serves as contactId too, so this relies on the buyers' contacts having the
  // same ids as the buyers.
  const opportunity = openOpportunity(by, {
    name: `${name.slice(0, 2)}${pick(SITES)}`,
    customerId,
    contactId: customerId,
    campaignId,
    source: lead?.source ?? source,
    expectedDate: day(between(55, 90)),
    items: [...new Set([pick(GOODS), pick(GOODS)])].map((code) => {
      const { id: materialId, wholesalePrice3 } = materialByCode(db, code)
      return { materialId, qty: between(2, 8) * 20, price: wholesalePrice3!, taxRate: 13 }
    }),
  })
  // The customer exists already, so the lead is only marked, without convertLead. That has to wait
  // for the opportunity's id.
  if (lead) markConverted(by, lead, customerId, opportunity.id)
  followUp(by, 'OPPORTUNITY', opportunity.id, 0)

  // Turns divisible by 3 stop early: turn 6 gets NEEDS only, turn 3 also PROPOSAL. The others pass
  // all three stages, at 20, 40 and 60, well before the end at 84.
  const stages = (['NEEDS', 'PROPOSAL', 'NEGOTIATION'] as const).slice(0, turn % 3 ? 3 : (turn % 2) + 1)
  stages.forEach((stage, index) =>
    after(20 * (index + 1), 'sell', 'sales', () => {
      changeStage(by, opportunity, stage)
      followUp(by, 'OPPORTUNITY', opportunity.id, index + 1)
    }),
  )
  after(84, 'sell', 'sales', () => {
    // One turn in three wins: 1, 4, 7 and so on. These are never divisible by 3, so a win has
    // always gone through NEGOTIATION.
    if (turn % 3 === 1) win(story, by, opportunity)
    else changeStage(by, opportunity, 'LOST', pick(LOST_REASONS))
    const content = turn % 3 === 1 ? '项目已成交，订单已下达。' : '本次未能合作，保持联系。'
    writeFollowup(by, { targetType: 'CUSTOMER', targetId: customerId, method: 'WECHAT', content })
  })
}

function win({ after }: Story, by: Actor, opportunity: StoredOpportunity): void {
  // The stage comes first, since an opportunity can't be ordered before it is won.
  changeStage(by, opportunity, 'WON')
  const order = orderOpportunity(by, opportunity, {
    warehouseId: warehouseIds.finished,
    deliveryDate: day(10),
  })
  submitOrder(by, 'sales', order)
  approveFully(by.db, order)
  // The delivery is announced 8 days on, within the 10 promised above, and share 1 stands for the
  // whole order.
  after(8, 'sell', 'warehouse', (then) => announce(then, orderFallsDue, { kind: 'sales', order, share: 1 }))
}

export default defineModule({
  name: 'crm',
  history(story) {
    const { db, on, after, every } = story
    every(10, 'sell', 'sales', (_, turn) => pursue(story, turn))

    PROSPECTS.forEach(([age, campaignId, company, contactName, industry, region, invalidReason], index) =>
      on(-age, 'sell', index % 3 ? 'sales' : 'chenyue', (by) => {
        const lead = captureLead(by, { company, contactName, industry, region, campaignId })
        after(3, 'sell', 'sales', () => followUp(by, 'LEAD', lead.id, 0))
        // Only prospects with a seventh entry end as invalid; the rest stay open.
        if (invalidReason)
          after(9, 'sell', 'sales', () => Object.assign(lead, { status: 'INVALID', invalidReason }))
      }),
    )
    // Left to the close because pursue acts as the customer's owner: the pool has none, and sales
    // to house accounts should stay with the salespeople.
    on(0, 'close', 'sales', () => {
      for (const id of POOL) db(customers).update(id, { ownerId: null })
      for (const id of HOUSE_ACCOUNTS) db(customers).update(id, { ownerId: actor(db, 'admin').user.id })
    })
  },
})
