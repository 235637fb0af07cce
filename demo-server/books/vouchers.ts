// The ledger. Vouchers are made, changed and posted here and nowhere else.
import type { AuxIds, AuxNames, Voucher, VoucherEntry, VoucherLink } from '../../src/api/fin/voucher.ts'
import type { AuxItemType, VoucherSourceType, VoucherStatus } from '../../src/enums.ts'
import { depts, madeBy, type Actor, type Made } from '../access.ts'
import { Refusal, type Text } from '../answers.ts'
import { day, isDate, now, periodOf } from '../clock.ts'
import { customers, suppliers } from '../modules/scm/partners.ts'
import { materials } from '../modules/wms/catalogue.ts'
import { round2, sumOf } from '../money.ts'
import { nextNo } from '../numbers.ts'
import { announce, defineSignal } from '../signals.ts'
import { defineState, defineTable, type Database } from '../state.ts'
import type { AccountRole } from './accountRules.ts'
import { accountFor, accounts, auxItemsOf, isExpense, isLeaf, type StoredAccount } from './accounts.ts'
import { checkPeriodOpen, isPeriodOpen } from './periods.ts'

type AuxItems = Required<AuxIds & AuxNames>

export type StoredEntry = Required<Omit<VoucherEntry, 'accountCode' | 'accountName'>>

export interface StoredVoucher extends Required<Omit<Voucher, 'entries' | keyof Made>>, Made {
  entries: readonly Readonly<StoredEntry>[]
  flowInstanceId?: number | null
}

export const vouchers = defineTable<StoredVoucher>()

/** What the accounts held when the books began; the id is the account's. */
export const openingBalances = defineTable<{ id: number; debit: number; credit: number }>()

/**
 * Reversed, or deleted as a draft while its document stays. What has no other way back, such as a write-off or a paid
 * claim, is taken back with it; the others can be booked anew.
 */
export const voucherUndone = defineSignal<StoredVoucher>()

/** Entries are numbered across vouchers, since bank lines are matched with them. */
const entryIds = defineState(() => ({ last: 0 }))

/** An account's id, a role, or a role with the value of its dimension: `['INVENTORY', material.category]`. */
export type AccountRef = number | AccountRole | [AccountRole, string | null]

/** The names behind the ids are looked up, but for the project's. */
export type EntryExtras = Partial<AuxItems> & { summary?: string }

export interface EntryInput extends EntryExtras {
  account: AccountRef
  debit?: number | null
  credit?: number | null
}

export const debit = (account: AccountRef, amount: number, extras?: EntryExtras): EntryInput => ({
  ...extras,
  account,
  debit: amount,
})

export const credit = (account: AccountRef, amount: number, extras?: EntryExtras): EntryInput => ({
  ...extras,
  account,
  credit: amount,
})

export interface VoucherContent {
  /** Today unless given. */
  voucherDate?: string
  /** For the entries that have none of their own. */
  summary?: string
  attachmentCount?: number
  /** Those without an amount are left out; red ones are negative. */
  entries: EntryInput[]
}

export interface VoucherInput extends VoucherContent {
  sourceType: VoucherSourceType
  sourceNo?: string | null
}

export const showVoucher = (db: Database, voucher: StoredVoucher): Voucher => ({
  ...voucher,
  entries: voucher.entries.map((entry) => {
    const { code, name } = db(accounts).get(entry.accountId)
    return { ...entry, accountCode: code, accountName: name }
  }),
})

/** A new draft. */
export function createVoucher(by: Actor, input: VoucherInput): StoredVoucher {
  const content = soundContent(by.db, input)
  return by.db(vouchers).insert({
    voucherNo: nextNo(by.db, 'fin_voucher', content.voucherDate),
    status: 'DRAFT',
    sourceType: input.sourceType,
    sourceNo: input.sourceNo ?? null,
    reversed: 0,
    reversalOf: null,
    auditByName: null,
    auditTime: null,
    postByName: null,
    postTime: null,
    ...content,
    ...madeBy(by),
  })
}

export function updateVoucher({ db }: Actor, id: number, input: VoucherContent): void {
  const voucher = changeable(db, id, 'DRAFT')
  const content = soundContent(db, { ...input, sourceType: voucher.sourceType })
  if (content.period !== voucher.period) voucher.voucherNo = nextNo(db, 'fin_voucher', content.voucherDate)
  Object.assign(voucher, content)
}

/** Deletes a draft; its document then has no voucher, and what it reversed can be reversed again. */
export function removeVoucher({ db }: Actor, id: number): void {
  const original = db(vouchers).find(changeable(db, id, 'DRAFT').reversalOf)
  if (original) original.reversed = 0
  db(vouchers).remove([id])
}

const STEPS = {
  audit: { from: 'DRAFT', to: 'AUDITED', signs: true, by: 'auditByName', at: 'auditTime' },
  unaudit: { from: 'AUDITED', to: 'DRAFT', signs: false, by: 'auditByName', at: 'auditTime' },
  post: { from: 'AUDITED', to: 'POSTED', signs: true, by: 'postByName', at: 'postTime' },
  unpost: { from: 'POSTED', to: 'AUDITED', signs: false, by: 'postByName', at: 'postTime' },
} as const

export type VoucherStep = keyof typeof STEPS

/** `stepVoucher(by, id, 'audit', 'post')` takes a draft into the books. */
export function stepVoucher({ db, user }: Actor, id: number, ...steps: VoucherStep[]): void {
  for (const step of steps) {
    const { from, to, signs, by, at } = STEPS[step]
    const voucher = changeable(db, id, from)
    if (step === 'unpost' && voucher.reversed) throw alreadyReversed(voucher)
    voucher.status = to
    voucher[by] = signs ? user.nickname : null
    voucher[at] = signs ? now() : null
  }
}

/** A red draft with the same accounts and sides. The original's month may be closed. */
export function reverseVoucher(by: Actor, id: number, voucherDate = day()): StoredVoucher {
  const original = by.db(vouchers).get(id)
  const { voucherNo, status, sourceType, reversed, reversalOf, entries } = original
  if (reversed) throw alreadyReversed(original)
  if (status !== 'POSTED' || reversalOf || sourceType === 'CLOSE') {
    throw new Refusal(`凭证 ${voucherNo} 不能红字冲销`, `Voucher ${voucherNo} cannot be reversed`)
  }
  const reversal = createVoucher(by, {
    voucherDate,
    sourceType: 'REVERSAL',
    sourceNo: voucherNo,
    entries: entries.map((entry) => ({
      ...entry,
      account: entry.accountId,
      summary: `冲销 ${voucherNo} ${entry.summary}`,
      debit: -entry.debit,
      credit: -entry.credit,
    })),
  })
  original.reversed = 1
  announce(by, voucherUndone, original)
  return Object.assign(reversal, { reversalOf: id })
}

/** A business document that can have a voucher. Ask `voucherOf` for it: the voucher may have been deleted. */
export interface Vouchered {
  voucherId?: number | null
}

/** What a voucher is about: a reversal is about the same as what it takes back. */
export const originOf = (db: Database, { sourceType, reversalOf }: StoredVoucher): VoucherSourceType =>
  db(vouchers).find(reversalOf)?.sourceType ?? sourceType

/** The voucher that stands for a document; a reversed one counts for nothing. */
export function voucherOf(db: Database, { voucherId }: Vouchered): Required<VoucherLink> {
  const found = db(vouchers).find(voucherId)
  const voucher = found?.reversed ? undefined : found
  return {
    voucherId: voucher?.id ?? null,
    voucherNo: voucher?.voucherNo ?? null,
    voucherStatus: voucher?.status ?? null,
  }
}

/** Gives a document its voucher, once. */
export function attachVoucher(by: Actor, document: Vouchered, input: VoucherInput): StoredVoucher {
  const { voucherNo } = voucherOf(by.db, document)
  if (voucherNo)
    throw new Refusal(`单据已生成凭证 ${voucherNo}`, `The document already has voucher ${voucherNo}`)
  // What was reversed counts anew from then on, or its first month would hold it twice.
  const reversal = by
    .db(vouchers)
    .rows.find(({ reversalOf }) => reversalOf && reversalOf === document.voucherId)?.voucherDate
  const since = reversal && !isPeriodOpen(by.db, reversal) ? day() : reversal
  const voucher = createVoucher(
    by,
    since && since > (input.voucherDate ?? since) ? { ...input, voucherDate: since } : input,
  )
  document.voucherId = voucher.id
  return voucher
}

/** For a document that is taken back: a draft goes with it, any other voucher has to go first. */
export function detachVoucher(by: Actor, document: Vouchered): void {
  const { voucherId, voucherStatus } = voucherOf(by.db, document)
  if (voucherStatus === 'DRAFT') removeVoucher(by, voucherId!)
  else expectUnbooked(by.db, document)
  document.voucherId = null
}

/** Refuses while the document has a voucher, and tells how that goes. */
export function expectUnbooked(db: Database, document: Vouchered): void {
  const voucher = db(vouchers).find(voucherOf(db, document).voucherId)
  if (!voucher) return
  const { voucherNo, status } = voucher
  const [state, wayOut] = [STATUS_TEXTS[status], WAYS_OUT[status]]
  throw new Refusal(
    `凭证 ${voucherNo} ${state[0]}，请先${wayOut[0]}`,
    `Voucher ${voucherNo} is ${state[1]}: ${wayOut[1]} first`,
  )
}

/** Debit less credit of an account and those below it: the opening balance and what is posted up to a period. */
export function balanceOf(db: Database, code: string, until = Infinity): number {
  const ids = new Set(
    db(accounts).rows.flatMap((account) => (account.code.startsWith(code) ? account.id : [])),
  )
  const amounts = [
    ...db(openingBalances).rows.filter(({ id }) => ids.has(id)),
    ...db(vouchers)
      .rows.filter(({ status, period }) => status === 'POSTED' && period <= until)
      .flatMap(({ entries }) => entries.filter(({ accountId }) => ids.has(accountId))),
  ]
  return sumOf(amounts, (amount) => amount.debit - amount.credit)
}

const STATUS_TEXTS: Record<VoucherStatus, Text> = {
  DRAFT: ['未审核', 'not approved'],
  APPROVING: ['正在审批', 'in approval'],
  AUDITED: ['已审核', 'approved'],
  POSTED: ['已记账', 'posted'],
}

const WAYS_OUT: Record<VoucherStatus, Text> = {
  DRAFT: ['删除该凭证', 'delete it'],
  APPROVING: ['撤回审批', 'withdraw it'],
  AUDITED: ['撤销审核', 'unapprove it'],
  POSTED: [
    '撤销记账和审核（期间已结账的，红字冲销）',
    'unpost and unapprove it, or reverse it if its month is closed',
  ],
}

function changeable(db: Database, id: number, wanted: VoucherStatus): StoredVoucher {
  const voucher = db(vouchers).get(id)
  const { voucherNo, status } = voucher
  checkPeriodOpen(db, voucher.voucherDate)
  if (status === wanted) return voucher
  const [zh, en] = STATUS_TEXTS[status]
  throw new Refusal(`凭证 ${voucherNo} ${zh}，不能执行此操作`, `Not possible: voucher ${voucherNo} is ${en}`)
}

const alreadyReversed = ({ voucherNo }: StoredVoucher) =>
  new Refusal(`凭证 ${voucherNo} 已被冲销`, `Voucher ${voucherNo} has been reversed`)

function soundContent(db: Database, input: VoucherInput) {
  const { voucherDate = day(), summary = '', attachmentCount = 0, sourceType } = input
  if (!isDate(voucherDate)) throw new Refusal('凭证日期无效', 'The voucher date is not valid')
  checkPeriodOpen(db, voucherDate)
  const entries = input.entries.flatMap((entry) => soundEntry(db, entry, summary, sourceType) ?? [])
  if (entries.length < 2) throw new Refusal('凭证至少需要两条分录', 'A voucher needs at least two entries')
  const totalDebit = sumOf(entries, (entry) => entry.debit)
  const totalCredit = sumOf(entries, (entry) => entry.credit)
  if (totalDebit !== totalCredit) {
    const difference = Math.abs(totalDebit - totalCredit).toFixed(2)
    throw new Refusal(`借贷不平衡，差额 ${difference}`, `Debit and credit differ by ${difference}`)
  }
  return {
    voucherDate,
    period: periodOf(voucherDate),
    summary: summary || entries[0]!.summary,
    attachmentCount,
    entries: Object.freeze(entries),
    totalDebit,
    totalCredit,
  }
}

function soundEntry(
  db: Database,
  entry: EntryInput,
  summary: string,
  source: VoucherSourceType,
): StoredEntry | undefined {
  const amounts = { debit: round2(entry.debit ?? 0), credit: round2(entry.credit ?? 0) }
  if (!Number.isFinite(amounts.debit + amounts.credit) || (amounts.debit && amounts.credit)) {
    throw new Refusal('每条分录只能有借方或贷方一个金额', 'An entry has one amount, debit or credit')
  }
  if (!amounts.debit && !amounts.credit) return undefined
  const account = postableAccount(db, entry.account, source)
  const aux = auxOf(db, entry)
  const missing = auxItemsOf(account).find(
    (item) => !aux[`${item.toLowerCase() as Lowercase<AuxItemType>}Id`],
  )
  // An account may begin to require an item that documents and its earlier entries don't know.
  if (missing && source === 'MANUAL') {
    const [name, [zh, en]] = [`${account.code} ${account.name}`, AUX_TEXTS[missing]]
    throw new Refusal(`科目 ${name} 需要选择${zh}`, `Account ${name} needs a ${en}`)
  }
  const id = (db(entryIds).last += 1)
  return { id, summary: entry.summary || summary, accountId: account.id, ...amounts, ...aux }
}

/** These only take out what an account holds, also after it has been disabled. */
const CLEARING_SOURCES = new Set<VoucherSourceType>(['CLOSE', 'REVERSAL'])

/** A claim is paid, and handed on to its project, on the account with which it was approved. */
const isDecided = (account: StoredAccount, source: VoucherSourceType) =>
  CLEARING_SOURCES.has(source) || ((source === 'CLAIM' || source === 'PROJECT') && isExpense(account))

function postableAccount(db: Database, ref: AccountRef, source: VoucherSourceType): StoredAccount {
  const account =
    typeof ref === 'string'
      ? accountFor(db, ref)
      : Array.isArray(ref)
        ? accountFor(db, ...ref)
        : db(accounts).find(ref)
  if (!account) throw new Refusal('请选择科目', 'Choose an account')
  const name = `${account.code} ${account.name}`
  if (account.status !== 1 && !isDecided(account, source))
    throw new Refusal(`科目 ${name} 已停用`, `Account ${name} is disabled`)
  if (!isLeaf(db, account.id))
    throw new Refusal(`科目 ${name} 不是末级科目`, `Account ${name} has subaccounts`)
  return account
}

const AUX_TEXTS: Record<AuxItemType, Text> = {
  DEPT: ['部门', 'department'],
  CUSTOMER: ['客户', 'customer'],
  SUPPLIER: ['供应商', 'supplier'],
  PROJECT: ['项目', 'project'],
  MATERIAL: ['存货', 'material'],
}

function auxOf(db: Database, entry: EntryInput): AuxItems {
  const { deptId = null, customerId = null, supplierId = null, projectId = null, materialId = null } = entry
  return {
    deptId,
    deptName: deptId ? db(depts).get(deptId).name : null,
    customerId,
    customerName: customerId ? db(customers).get(customerId).name : null,
    supplierId,
    supplierName: supplierId ? db(suppliers).get(supplierId).name : null,
    projectId,
    projectName: entry.projectName ?? null,
    materialId,
    materialName: materialId ? db(materials).get(materialId).name : null,
  }
}
