// Asset cards. Depreciation and disposal count for as long as their vouchers stand.
import type {
  AssetDisposalPayload,
  AssetMove,
  AssetMovePayload,
  AssetPayload,
  FixedAsset,
} from '../../../../src/api/fin/asset.ts'
import { madeBy, userName, type Actor } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { raiseBill } from '../../../books/bills.ts'
import { checkPeriodOpen, firstOpenPeriod, monthText } from '../../../books/periods.ts'
import {
  createVoucher,
  credit,
  debit,
  removeVoucher,
  voucherOf,
  type Vouchered,
} from '../../../books/vouchers.ts'
import { addMonths, firstDayOf, isDate, periodOf, period as thisPeriod } from '../../../clock.ts'
import { round2, sumOf } from '../../../money.ts'
import { defineTable, type Database, type Row } from '../../../state.ts'
import { lastDayOf } from '../monthEnd.ts'
import { accountName, checkExpenseAccount, deptName } from '../names.ts'
import { moneyAccount } from '../treasury.ts'

interface Charge {
  period: number
  amount: number
  deptId: number | null
  voucherId: number
}

export interface StoredAsset extends Row, Omit<AssetPayload, 'supplierId' | 'taxAmount'> {
  charges: Readonly<Charge>[]
  disposal: { date: string; voucherId: number } | null
  billId: number | null
}

export const assets = defineTable<StoredAsset>()
export const assetMoves = defineTable<Readonly<AssetMove & { assetId: number }>>()

const stands = (db: Database, booked: Vouchered) => voucherOf(db, booked).voucherId !== null

export const chargesOf = (db: Database, asset: StoredAsset) =>
  asset.charges.filter((each) => stands(db, each))

export const isDisposed = (db: Database, { disposal }: StoredAsset) =>
  Boolean(disposal && stands(db, disposal))

const depreciable = ({ originalValue, residualRate }: Pick<StoredAsset, 'originalValue' | 'residualRate'>) =>
  round2(originalValue * (1 - (residualRate ?? 0) / 100))

export function figuresOf(db: Database, asset: StoredAsset) {
  const charges = chargesOf(db, asset)
  const accumulated = round2((asset.openingAccumulated ?? 0) + sumOf(charges, ({ amount }) => amount))
  return {
    depreciatedMonths: (asset.openingMonths ?? 0) + charges.length,
    monthlyDepreciation: round2(depreciable(asset) / asset.usefulMonths),
    accumulated,
    netValue: round2(asset.originalValue - accumulated),
  }
}

export function showAsset(db: Database, asset: StoredAsset): FixedAsset {
  const { charges: _charges, disposal, billId: _billId, ...card } = asset
  return {
    ...card,
    ...figuresOf(db, asset),
    ...(isDisposed(db, asset) && { status: 'DISPOSED', disposeDate: disposal!.date }),
    deptName: deptName(db, card.deptId),
    custodianName: userName(db, card.custodianId) || null,
    expenseAccountName: accountName(db, card.expenseAccountId),
  }
}

export function addAsset(by: Actor, { supplierId, taxAmount, ...card }: AssetPayload): StoredAsset {
  checkCard(by.db, card)
  const asset = by.db(assets).insert({ ...card, charges: [], disposal: null, billId: null })
  if (!supplierId || card.openingMonths) return asset
  asset.billId = raiseBill(by, {
    kind: 'AP',
    partnerId: supplierId,
    sourceType: 'ASSET',
    sourceId: asset.id,
    sourceNo: card.code,
    amount: card.originalValue + (taxAmount ?? 0),
    taxAmount: taxAmount ?? 0,
    remark: card.name,
    shares: [{ account: 'FIXED_ASSET' }],
  }).id
  return asset
}

const LOCKED = ['useDate', 'originalValue', 'residualRate', 'usefulMonths'] as const

export function editAsset({ db }: Actor, asset: StoredAsset, input: AssetPayload): void {
  const { supplierId: _supplierId, taxAmount: _taxAmount, ...values } = input
  const card = { ...values, openingMonths: asset.openingMonths, openingAccumulated: asset.openingAccumulated }
  expectHeld(db, asset)
  checkCard(db, card, asset)
  if (
    figuresOf(db, asset).depreciatedMonths &&
    LOCKED.some((key) => (card[key] ?? 0) !== (asset[key] ?? 0))
  ) {
    throw new Refusal(
      '已计提折旧的资产不能修改原值、残值率、期限和开始使用日期',
      'The value, residual rate, life and start date of a depreciated asset cannot be changed',
    )
  }
  if (asset.billId && card.originalValue !== asset.originalValue) {
    throw new Refusal(
      '已生成应付单的资产不能修改原值，请删除后重新录入',
      'The value of an asset with a payable cannot be changed; delete the asset and enter it again',
    )
  }
  Object.assign(asset, card)
}

export function moveAsset(by: Actor, asset: StoredAsset, input: AssetMovePayload): void {
  const { db } = by
  const { moveType, moveDate, location, remark } = input
  expectHeld(db, asset)
  if (!isDate(moveDate)) throw new Refusal('日期无效', 'The date is not valid')
  if (moveType !== 'TRANSFER' && asset.status !== (moveType === 'ASSIGN' ? 'IDLE' : 'IN_USE')) {
    throw new Refusal(
      `资产 ${asset.code} 的当前状态不能执行此操作`,
      `The status of ${asset.code} does not allow this`,
    )
  }
  const to =
    moveType === 'RETURN'
      ? { deptId: asset.deptId, custodianId: null, location: location ?? asset.location }
      : { deptId: input.deptId ?? null, custodianId: input.userId ?? null, location }
  if (moveType === 'ASSIGN' && !to.deptId) throw new Refusal('请选择使用部门', 'Choose the department')
  db(assetMoves).insert({
    assetId: asset.id,
    moveType,
    moveDate,
    remark,
    fromDeptName: deptName(db, asset.deptId),
    toDeptName: deptName(db, to.deptId),
    fromUserName: userName(db, asset.custodianId) || null,
    toUserName: userName(db, to.custodianId) || null,
    fromLocation: asset.location,
    toLocation: to.location,
    ...madeBy(by),
  })
  Object.assign(asset, to)
  if (moveType !== 'TRANSFER') asset.status = moveType === 'ASSIGN' ? 'IN_USE' : 'IDLE'
}

export function disposeAsset(by: Actor, asset: StoredAsset, input: AssetDisposalPayload): void {
  const { db } = by
  const [income, expense] = [input.income ?? 0, input.expense ?? 0]
  expectHeld(db, asset)
  expectCharged(db, asset, input.date)
  if (!(income >= 0 && expense >= 0)) throw new Refusal('金额无效', 'The amount is not valid')
  const { accumulated, netValue } = figuresOf(db, asset)
  const loss = round2(netValue + expense - income)
  const account = income || expense ? moneyAccount(db, input.settleAccountId).id : 0
  const { id: voucherId } = createVoucher(by, {
    sourceType: 'ASSET',
    sourceNo: asset.code,
    voucherDate: input.date,
    summary: `${input.remark || '处置固定资产'} ${asset.name}`,
    entries: [
      debit('DEPRECIATION', accumulated),
      debit(account, income),
      debit('ASSET_LOSS', Math.max(loss, 0)),
      credit('FIXED_ASSET', asset.originalValue),
      credit(account, expense),
      credit('ASSET_GAIN', Math.max(-loss, 0)),
    ],
  })
  asset.disposal = { date: input.date, voucherId }
}

export const chargesDue = (db: Database, period: number): { asset: StoredAsset; amount: number }[] =>
  db(assets).rows.flatMap((asset) => {
    const amount = amountDue(db, asset, period)
    return amount > 0 ? { asset, amount } : []
  })

/** Charges the assets that the month has not charged yet, and answers their number. */
export function runDepreciation(by: Actor, period: number): number {
  const { db } = by
  if (!isDate(firstDayOf(period)) || period > thisPeriod()) {
    throw new Refusal('该期间尚未开始', 'The period has not begun')
  }
  checkPeriodOpen(db, firstDayOf(period))
  const due = chargesDue(db, period)
  if (!due.length) return 0
  const shares = new Map<string, { asset: StoredAsset; amount: number }>()
  for (const { asset, amount } of due) {
    const key = `${asset.expenseAccountId} ${asset.deptId}`
    shares.set(key, { asset, amount: amount + (shares.get(key)?.amount ?? 0) })
  }
  const total = sumOf(due, ({ amount }) => amount)
  const { id: voucherId } = createVoucher(by, {
    sourceType: 'DEPRECIATION',
    voucherDate: lastDayOf(period),
    summary: '计提固定资产折旧',
    entries: [
      ...[...shares.values()].map(({ asset, amount }) =>
        debit(asset.expenseAccountId, amount, { deptId: asset.deptId }),
      ),
      credit('DEPRECIATION', total),
    ],
  })
  for (const { asset, amount } of due) {
    asset.charges.push(Object.freeze({ period, amount, deptId: asset.deptId, voucherId }))
  }
  return due.length
}

export function undoDepreciation(by: Actor, period: number): void {
  const { db } = by
  const voucherIds = new Set<number>()
  for (const asset of db(assets).rows) {
    const charges = chargesOf(db, asset)
    const own = charges.find((charge) => charge.period === period)
    if (!own) continue
    if (isDisposed(db, asset) || charges.some((charge) => charge.period > period)) {
      throw new Refusal(
        `资产 ${asset.code} 之后已有折旧或处置，请先撤销`,
        `Asset ${asset.code} has been depreciated or disposed of since; undo that first`,
      )
    }
    voucherIds.add(own.voucherId)
  }
  if (!voucherIds.size) throw new Refusal('本期尚未计提折旧', 'The period has no depreciation')
  for (const id of voucherIds) removeVoucher(by, id)
}

export function expectHeld(db: Database, asset: StoredAsset): void {
  if (isDisposed(db, asset)) throw new Refusal(`资产 ${asset.code} 已处置`, `${asset.code} is disposed of`)
}

/** An asset is depreciated up to the month in which it leaves, and cannot be any more once it has left. */
export function expectCharged(db: Database, asset: StoredAsset, date: string): void {
  if (!isDate(date)) return
  const begun = periodOf(addMonths(asset.useDate, 1 + (asset.openingMonths ?? 0)))
  const since = Math.max(firstOpenPeriod(db), begun)
  for (let first = firstDayOf(since); first <= date; first = addMonths(first, 1)) {
    if (amountDue(db, asset, periodOf(first)) <= 0) continue
    const month = monthText(periodOf(first))
    throw new Refusal(`请先计提 ${month} 的折旧`, `Run the depreciation of ${month} first`)
  }
}

function amountDue(db: Database, asset: StoredAsset, period: number): number {
  if (isDisposed(db, asset) || periodOf(asset.useDate) >= period) return 0
  if (chargesOf(db, asset).some((charge) => charge.period === period)) return 0
  const { depreciatedMonths, monthlyDepreciation, accumulated } = figuresOf(db, asset)
  const left = round2(depreciable(asset) - accumulated)
  if (depreciatedMonths >= asset.usefulMonths) return 0
  return depreciatedMonths + 1 === asset.usefulMonths ? left : Math.min(left, monthlyDepreciation)
}

function checkCard(db: Database, card: Omit<AssetPayload, 'supplierId' | 'taxAmount'>, own?: StoredAsset) {
  const { code, name, useDate, originalValue, usefulMonths, status } = card
  if (!code?.trim() || !name?.trim() || !isDate(useDate) || (status !== 'IN_USE' && status !== 'IDLE')) {
    throw new Refusal('请填写编码、名称、开始使用日期和状态', 'Enter the code, name, start date and status')
  }
  if (db(assets).rows.some((asset) => asset.code === code && asset.id !== own?.id)) {
    throw new Refusal('资产编码已存在', 'This asset code exists already')
  }
  if (!(originalValue > 0 && usefulMonths >= 1)) {
    throw new Refusal('原值和使用期限必须大于 0', 'The original value and the useful life must be above 0')
  }
  if ((card.openingMonths ?? 0) > usefulMonths || (card.openingAccumulated ?? 0) > depreciable(card)) {
    throw new Refusal('期初折旧不能超过应计折旧', 'The opening depreciation exceeds what can be depreciated')
  }
  checkExpenseAccount(db, card.expenseAccountId)
}
