/*
 * Gives the demo ledger its fixed assets by registering dated steps on a story; the functions of
 * the asset book do the actual booking when a step runs. The opening step turns the ledger's
 * opening balances into cards, later steps buy, move and sell, and a monthly step charges
 * depreciation. Cards, opening and bought alike, are built in one helper that fills in the
 * defaults. Steps find earlier cards by name, so a card must exist before the step that moves or
 * sells it.
 */
import type { AssetPayload } from '../../../../src/api/fin/asset.ts'
import type { Actor } from '../../../access.ts'
import { accountByCode } from '../../../books/accounts.ts'
import { balanceOf } from '../../../books/vouchers.ts'
import { day, monthDay, period } from '../../../clock.ts'
import { booksBegin } from '../../../history.ts'
import { round2, sumOf } from '../../../money.ts'
import type { Story } from '../../../story.ts'
import { addAsset, assets, disposeAsset, moveAsset, runDepreciation } from './assetBook.ts'

/**
 * The order of the elements matters: value and life are also read by index, as card[3] and
 * card[4]. Life is in months.
 */
type Card = [name: string, model: string, category: string, value: number, life: number, ...Place]
type Place = [deptId: number, custodianId: number | null, location: string]

/**
 * Assets of these departments charge their depreciation to account 510102, all others to 660205.
 */
const WORKSHOPS = [8, 9]

/** With the months that each had been depreciated when the books began. */
const OPENING: [months: number, ...Card][] = [
  [38, '高速贴片机', 'SM-48', 'MACHINE', 360_000, 120, 9, 13, '贴片车间 1 线'],
  [38, '回流焊炉', 'RF-10', 'MACHINE', 128_000, 120, 9, 13, '贴片车间 1 线'],
  [30, '自动装配线', 'AL-12M', 'MACHINE', 156_000, 120, 8, 12, '装配车间'],
  [20, '高低温试验箱', 'TH-225', 'MACHINE', 46_000, 60, 11, 16, '实验室'],
  [26, '商务车', '七座', 'VEHICLE', 218_000, 96, 1, 2, '厂区停车场'],
  [18, '电动叉车', '1.5 吨', 'VEHICLE', 58_000, 96, 10, 14, '原料仓'],
  [12, '机架式服务器', '2U 双路', 'ELECTRONIC', 42_000, 60, 16, 1, '办公楼 2 层机房'],
  [8, '笔记本电脑', '14 英寸', 'ELECTRONIC', 7200, 36, 3, 3, '办公楼 3 层销售部'],
  [25, '激光投影仪', '5000 流明', 'ELECTRONIC', 9800, 36, 13, 21, '办公楼 3 层会议室'],
  [40, '会议桌椅', '16 人位', 'FURNITURE', 18_600, 60, 13, 22, '办公楼 3 层会议室'],
]

export function assetHistory({ db, on, monthly }: Story): void {
  const thisMonth = period()
  // Takes the first card with that name, so names used here must be unique. The search runs inside
  // the step, when the card already exists.
  const named = (name: string) => db(assets).rows.find((asset) => asset.name === name)!
  // Returns the step to run later. Tax is 13% on top of the value: a card of 36,000 carries 4,680.
  const buy = (supplierId: number, card: Card) => (by: Actor) =>
    add(by, card, { supplierId, taxAmount: round2(card[3] * 0.13) })

  on(db(booksBegin).date, 'open', 'accountant', openCards)
  on(-260, 'buy', 'accountant', buy(15, ['自动锁螺丝机', 'SC-4', 'MACHINE', 36_000, 120, 8, 12, '装配车间']))
  on(
    -140,
    'buy',
    'accountant',
    buy(18, ['数字示波器', '200 MHz', 'ELECTRONIC', 12_800, 60, 14, 23, '实验室']),
  )
  on(
    0,
    'buy',
    'accountant',
    buy(15, ['图形工作站', '64 GB', 'ELECTRONIC', 15_600, 36, 14, 24, '办公楼 4 层']),
  )
  on(-90, 'book', 'accountant', (by) => {
    const to = { deptId: 4, userId: 6, location: '华南办事处', remark: '随岗位调整' }
    moveAsset(by, named('笔记本电脑'), { moveType: 'TRANSFER', moveDate: day(), ...to })
  })
  on(-20, 'book', 'accountant', (by) => {
    const to = { location: '办公楼 1 层库房', remark: '员工换机后交回' }
    moveAsset(by, named('笔记本电脑'), { moveType: 'RETURN', moveDate: day(), ...to })
  })
  on(monthDay(-1, 10), 'book', 'accountant', (by) => {
    const sale = { income: 300, settleAccountId: accountByCode(db, '1001').id }
    disposeAsset(by, named('激光投影仪'), { date: day(), remark: '', ...sale })
  })
  // This month's run is left to whoever tries the page.
  monthly(31, 'book', 'accountant', (by) => period() < thisMonth && runDepreciation(by, period()))
}

/** The building takes what is left of the ledger's opening balances, so that cards and accounts agree. */
function openCards(by: Actor): void {
  const { db } = by
  // Depreciation starts in the month after use, so an asset with 38 opening months was put to use
  // 39 months back.
  const open = (card: Card, openingMonths: number, openingAccumulated: number) =>
    add(by, card, { openingMonths, openingAccumulated, useDate: monthDay(-openingMonths - 1, 15) })
  // Straight-line with 5% left over, matching the residualRate in add. The first machine: 360,000
  // × 0.95 × 38 / 120 = 108,300.
  const others = OPENING.map(([months, ...card]) =>
    open(card, months, round2((card[3] * 0.95 * months) / card[4])),
  )
  const value = balanceOf(db, '1601', 0) - sumOf(others, (asset) => asset.originalValue)
  // Account 1602 carries a credit balance, which reads as negative, hence the sign change.
  const accumulated = round2(-balanceOf(db, '1602', 0) - sumOf(others, (asset) => asset.openingAccumulated!))
  // Solves the same straight-line formula for the months: a value of 3,600,000 loses 9,500 a
  // month, so 95,000 accumulated means 10 months. The months are rounded, while the accumulated
  // amount stays exactly what the ledger says.
  const months = Math.round((accumulated * 360) / (value * 0.95))
  open(['厂房及办公楼', '框架结构', 'BUILDING', value, 360, 1, null, '苏州工业园区'], months, accumulated)
}

function add(by: Actor, card: Card, more: Partial<AssetPayload>) {
  const { db } = by
  const [name, model, category, originalValue, usefulMonths, deptId, custodianId, location] = card
  const { useDate = day() } = more
  // The year in the code comes from the date of use, but the number counts all cards whatever
  // their year. The fields in more are spread last, so they replace the nulls above them.
  return addAsset(by, {
    code: `FA-${useDate.slice(0, 4)}-${String(db(assets).rows.length + 1).padStart(3, '0')}`,
    name,
    model,
    category,
    originalValue,
    usefulMonths,
    deptId,
    custodianId,
    location,
    useDate,
    residualRate: 5,
    expenseAccountId: accountByCode(db, WORKSHOPS.includes(deptId) ? '510102' : '660205').id,
    status: 'IN_USE',
    remark: null,
    openingMonths: null,
    openingAccumulated: null,
    supplierId: null,
    taxAmount: null,
    ...more,
  })
}
