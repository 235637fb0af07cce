// A year of inspections, with the reports, 8Ds and claims that followed from the failed ones.
import type { InspectionPayload } from '../../../src/api/mes/inspection.ts'
import type { InspectionLot, InspectionPlanItem } from '../../../src/api/qms/plan.ts'
import type { NcrDisposition } from '../../../src/enums.ts'
import { actor, type Actor } from '../../access.ts'
import { holds, movements, type Hold } from '../../books/stockTables.ts'
import { addDays, day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { round2 } from '../../money.ts'
import type { Story } from '../../story.ts'
import { workOrders } from '../mes/workOrderBook.ts'
import { materialByCode } from '../scm/pricing.ts'
import { approveFully } from '../workflow/start.ts'
import { fillStep, openCapa, submitCapa, verifyCapa } from './capas.ts'
import { confirmClaim, draftClaim } from './claims.ts'
import { confirmInspection, draftInspection } from './inspectionBook.ts'
import { raiseNcr, reviewNcr } from './ncrBook.ts'
import { planFor } from './plans.ts'
import { sampleFor } from './sampling.ts'
import { ncrs, type StoredInspection, type StoredNcr } from './tables.ts'

/**
 * The count is an upper bound: inspect lowers it for small samples.
 */
type Defect = [type: string, description: string, count: number]

const INCOMING_DEFECTS: Defect[] = [
  ['APPEARANCE', '表面划伤、脏污', 14],
  ['DIMENSION', '安装孔位偏移', 11],
  ['APPEARANCE', '色差明显', 12],
  ['MATERIAL', '材质与承认书不符', 11],
]
const EIGHT_STEPS = [
  '组长蔡文，成员唐莉、潘磊、何静',
  '抽样不良数超过拒收数，同批物料尚未投产',
  '冻结同批库存，在途物料加严检验',
  '工装磨损未及时更换；出货检验未覆盖该项目',
  '更换工装，出货检验增加该项目',
  '措施已实施，后续两批未见同类不良',
  '更新控制计划和作业指导书，推广到同类产品',
  '整理案例用于培训，感谢小组成员',
]

/**
 * A lot as planFor takes it, with what inspect needs to fill in the rest of the form. A defect of
 * false means the same as none, so callers can write a condition followed by && and the defect.
 */
interface Lot extends InspectionLot {
  sourceNo: string | null
  batchNo?: string | null
  defect?: Defect | false
  /** How far the process has left the middle of its tolerance, in σ. */
  drift?: number
}

/** Values scatter normally, with a tenth of the tolerance for σ. */
function measure({ between }: Story, { lowerLimit, upperLimit }: InspectionPlanItem, drift: number): number {
  // A missing lower limit counts as 0 and a missing upper one as 1.4 times the lower: a lower
  // limit of 10 alone gives 10 to 14, with 12 in the middle.
  const [low, high] = [lowerLimit ?? 0, upperLimit ?? lowerLimit! * 1.4]
  // Three even draws add up to something between -3 and 3, with a deviation of about 1. The limits
  // lie 5σ from the middle, so before rounding a value can pass them only once drift exceeds 2.
  const chance = (between(-100, 100) + between(-100, 100) + between(-100, 100)) / 100
  return round2((low + high) / 2 + ((chance + drift) * (high - low)) / 10)
}

function inspect(story: Story, by: Actor, lot: Lot): StoredInspection {
  const { type, materialId, lotQty, sourceNo, batchNo = null, drift = 0 } = lot
  const [defectType = null, defectDesc = null, defects = 0] = lot.defect || []
  // Callers must pass a lot that has a plan; inspectReceipts skips those without one beforehand.
  const plan = planFor(by.db, lot)!
  const { sampleQty } = sampleFor(plan, lotQty)
  // The first qualitative item takes all the defects. A plan without such an item records none,
  // and its verdict then rests on the measurements.
  const faulty = plan.items.find(({ method }) => method === 'QUALITATIVE')
  // Carries no result, since verdictOf derives it from the items. Defects are capped at a quarter
  // of the sample, rounded up: 14 defects in a sample of 20 become 5, while a sample of 80 keeps
  // all 14.
  const input: InspectionPayload = {
    type,
    sourceNo,
    woOpId: null,
    materialId,
    batchNo,
    inspectQty: lotQty,
    defectType,
    defectDesc,
    inspectDate: day(),
    remark: null,
    planId: plan.id,
    items: plan.items.map((item) => ({
      planItemId: item.id,
      measured:
        item.method === 'QUANTITATIVE'
          ? Array.from({ length: sampleQty }, () => measure(story, item, drift))
          : null,
      defectCount: item === faulty ? Math.min(defects, Math.ceil(sampleQty / 4)) : 0,
    })),
  }
  return draftInspection(by, input)
}

/** Answers the report, if it has failed. */
function confirm(by: Actor, inspection: StoredInspection): StoredNcr | undefined {
  confirmInspection(by, inspection)
  // Confirming a failure raises the report as its final act, so it is the last row at this moment.
  // Read it before anything else can raise another.
  return inspection.result === 'FAIL' ? by.db(ncrs).rows.at(-1) : undefined
}

function settle(by: Actor, ncr: StoredNcr, disposition: NcrDisposition, reviewOpinion: string): void {
  reviewNcr(by, ncr, {
    disposition,
    responsibility: ncr.supplierId ? 'SUPPLIER' : 'PRODUCTION',
    reviewOpinion,
  })
  approveFully(by.db, ncr)
}

function lotOf({ db }: Actor, { movementId, materialId, batchNo, qty }: Hold): Lot {
  // Falls back on the number of the stock document when the movement has no source. receiptOf
  // accepts either number, so the inspection finds its goods both ways.
  const { sourceNo, docNo } = db(movements).get(movementId)
  return { type: 'IQC', materialId, batchNo, lotQty: qty, sourceNo: sourceNo ?? docNo }
}

/** What came during the last week still waits. */
function inspectReceipts(story: Story, by: Actor, seen: { lots: number }): void {
  // Takes the earlier of yesterday and a week before the story's end. If the story ends on the
  // 20th, a visit on the 10th uses the 9th and one on the 18th uses the 13th. Goods that came on
  // that date or later are left alone.
  const until = [day(-1), addDays(story.today, -7)].toSorted()[0]!
  for (const hold of by.db(holds).rows) {
    if (hold.status !== 'PENDING' || hold.createTime >= until) continue
    const lot = lotOf(by, hold)
    if (!planFor(by.db, lot)) continue
    // Lots are counted across visits, which is why the counter is an object handed in from
    // outside. Every 13th lot gives a whole number and so a defect: lot 13 is round 1 and takes
    // entry 1, lot 52 is round 4 and takes entry 0 again.
    const round = (seen.lots += 1) / 13
    const defect = Number.isInteger(round) && INCOMING_DEFECTS[round % INCOMING_DEFECTS.length]
    const ncr = confirm(by, inspect(story, by, { ...lot, defect }))
    if (ncr) story.after(2, 'inspect', 'tangli', (then) => followUp(story, then, ncr, hold, round))
  }
}

function followUp(story: Story, by: Actor, ncr: StoredNcr, hold: Hold, round: number): void {
  // Odd rounds end with a concession; even ones go on to sorting, a claim and an 8D.
  if (round % 2) return settle(by, ncr, 'CONCESSION', '不影响功能与装配，让步接收')
  settle(by, ncr, 'SORT', '供应商到厂全检并换货')
  // The same hold object is read again, so the second inspection covers the quantity it has now,
  // and without a defect.
  if (hold.qty) confirm(by, inspect(story, by, lotOf(by, hold)))
  const reason = `${ncr.description}，按合同索赔挑选工时费`
  // A round sum from 600 to 2400.
  const amount = story.between(6, 24) * 100
  confirmClaim(
    by,
    draftClaim(by, { supplierId: ncr.supplierId!, ncrId: ncr.id, claimDate: day(), amount, reason }),
  )
  workEightSteps(story, by, `来料${ncr.description}`, ncr)
}

/** A step every four days, as far as `steps` go; the effect is verified a fortnight after the last. */
function workEightSteps({ after }: Story, by: Actor, title: string, ncr?: StoredNcr, steps = 8): void {
  const ownerId = actor(by.db, 'caiwen').user.id
  const origin = { source: ncr ? 'NCR' : 'AUDIT', ncrId: ncr?.id ?? null } as const
  const capa = openCapa(by, {
    ...origin,
    title,
    description: ncr?.description ?? null,
    ownerId,
    dueDate: day(40),
  })
  // Eight steps fall on days 1, 5, 9 and so on up to 29, which puts the submission on day 30 after
  // the last of them. With fewer steps the 8D is left open.
  capa.steps.slice(0, steps).forEach(({ id }, index) => {
    const values = { content: EIGHT_STEPS[index]!, ownerId, done: true }
    after(index * 4 + 1, 'inspect', 'caiwen', (by) => fillStep(by, capa, id, values))
  })
  if (steps < 8) return
  after(30, 'inspect', 'caiwen', () => submitCapa(capa))
  after(44, 'inspect', 'caiwen', (then) =>
    verifyCapa(then, capa, { effective: true, verifyResult: '连续 3 批检验无同类不良' }),
  )
}

/** The weekly rounds; the stencil of the paste printer wears during the last three months. */
function inspectProduction(story: Story, by: Actor, turn: number): void {
  // The drift is 0 up to turn 48 and then grows by a sixth each turn, so turn 54 gives 1.
  // Soldering defects come on every 12th turn, functional ones on turns 9, 26, 43 and so on.
  const rounds: [code: string, Omit<Lot, 'materialId' | 'sourceNo'>][] = [
    [
      'PCBA-THA-100',
      {
        type: 'IPQC',
        lotQty: 200,
        drift: Math.max(0, turn - 48) / 6,
        defect: turn % 12 === 0 && ['SOLDER', '连锡', 2],
      },
    ],
    ['THA-100', { type: 'FQC', lotQty: 120, defect: turn % 17 === 9 && ['FUNCTION', '按键无响应', 3] }],
    ['VAC-020', { type: 'IPQC', lotQty: 60 }],
  ]
  for (const [code, lot] of rounds) {
    const materialId = materialByCode(by.db, code).id
    // The latest order for the material that is past its draft. If there is none, the inspection
    // has no source and belongs to no order; otherwise a confirmed FQC that doesn't fail also
    // counts towards what gates.ts requires of that order.
    const order = by
      .db(workOrders)
      .rows.findLast((each) => each.materialId === materialId && each.status !== 'DRAFT')
    const inspection = inspect(story, by, { ...lot, materialId, sourceNo: order?.woNo ?? null })
    // On the story's last day these inspections stay drafts, so that some are left to confirm.
    if (day() === story.today && code !== 'PCBA-THA-100') continue
    const ncr = confirm(by, inspection)
    if (ncr) story.after(1, 'inspect', 'tangli', (then) => settle(then, ncr, 'SCRAP', '无法修复，报废'))
  }
}

function reportComplaint(by: Actor): void {
  const { id: materialId, supplierId } = materialByCode(by.db, 'LCD-002')
  const description = '客户反馈低温下显示缺划'
  // A complaint comes from no inspection, order or held stock, so these links are given as empty.
  const unlinked = { inspNo: null, sourceNo: null, woId: null, woNo: null, batchNo: null, holdIds: [] }
  const finding = { materialId, supplierId, description, qty: 18, defectType: 'FUNCTION' }
  const ncr = raiseNcr(by, { source: 'CUSTOMER', ...finding, ...unlinked })
  const reason = `${description}，索赔换屏材料费与上门服务费`
  // Left as a draft, unlike the claim in followUp, so no bill is raised for it.
  draftClaim(by, { supplierId: supplierId!, ncrId: ncr.id, claimDate: day(), amount: 1860, reason })
}

export default defineModule({
  name: 'qms',
  history(story) {
    const { every, on } = story
    const seen = { lots: 0 }
    every(2, 'inspect', 'tangli', (by) => inspectReceipts(story, by, seen))
    every(7, 'inspect', 'tangli', (by, turn) => inspectProduction(story, by, turn))
    // Five steps end 17 days on, at -29, and this 8D stays open. The next is submitted at -35 + 30
    // = -5, while its verification would fall on day 9.
    on(-46, 'inspect', 'caiwen', (by) => workEightSteps(story, by, '检具校准记录不完整', undefined, 5))
    on(-35, 'inspect', 'caiwen', (by) => workEightSteps(story, by, '贴片车间首件记录缺项'))
    on(-2, 'inspect', 'tangli', reportComplaint)
  },
})
