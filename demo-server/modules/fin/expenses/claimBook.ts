/*
 * Carries an expense claim from draft through approval to payment, and back to approved when its
 * voucher is undone. Drafting and editing share soundContents, which validates the input and fixes
 * names and the total. Submission checks accounts and budgets before the approval starts, and
 * payment books one voucher that clears the claimant's loan first and pays out the rest. The loan
 * offset is worked out from the loan and the claims before this one until payment stores it, so
 * its value can change while the claim waits.
 */
import type {
  ExpenseClaim,
  ExpenseClaimItemPayload,
  ExpenseClaimPayload,
} from '../../../../src/api/fin/claim.ts'
import { madeBy, userName, type Actor } from '../../../access.ts'
import { Refusal, type Text } from '../../../answers.ts'
import { accounts } from '../../../books/accounts.ts'
import {
  attachVoucher,
  credit,
  debit,
  originOf,
  voucherOf,
  vouchers,
  type StoredVoucher,
} from '../../../books/vouchers.ts'
import { isDate, now, periodOf } from '../../../clock.ts'
import { limitSight } from '../../../dataScope.ts'
import { round2, sumOf } from '../../../money.ts'
import { nextNo } from '../../../numbers.ts'
import { announce, defineSignal } from '../../../signals.ts'
import { defineTable, type Database } from '../../../state.ts'
import { projects } from '../../pm/projectBook.ts'
import { listed, startApproval } from '../../workflow/start.ts'
import { accountName, checkExpenseAccount, deptName } from '../names.ts'
import { moneyAccount } from '../treasury.ts'
import { applicantOf, expectStatus, ofApplicant } from './applicants.ts'
import { actualsOf, budgets, covers, type StoredBudget } from './budgetBook.ts'
import { loans, outstanding, recordRepayment, type Payment } from './loanBook.ts'

export interface StoredClaim extends ExpenseClaim {
  /**
   * The account is required here, although the payload may lack it; soundContents checks it before
   * an item is stored.
   */
  items: (ExpenseClaimItemPayload & { accountId: number })[]
  flowInstanceId?: number | null
}

export const expenseClaims = defineTable<StoredClaim>()

/** Submitted, approved or back with its claimant. */
export const claimMoved = defineSignal<StoredClaim>()

// Limits the rows a user sees to their own claims, unless they hold one of the permissions to read
// everybody's.
limitSight(expenseClaims, ofApplicant)

/** Whoever pays it reads what is left to pay. */
export const showClaim = (db: Database, { items: _items, ...claim }: StoredClaim): ExpenseClaim => ({
  ...claim,
  ...(claim.status === 'APPROVED' && { loanOffset: loanOffsetOf(db, claim) }),
  ...voucherOf(db, claim),
})

/**
 * The contents are checked before the number is drawn, so refused input uses up no claim number.
 * The offset stays 0 until payment.
 */
export const draftClaim = (by: Actor, input: ExpenseClaimPayload): StoredClaim =>
  by.db(expenseClaims).insert({
    ...soundContents(by, input),
    claimNo: nextNo(by.db, 'fin_claim'),
    loanOffset: 0,
    status: 'DRAFT',
    ...madeBy(by),
  })

export function editClaim(by: Actor, claim: StoredClaim, input: ExpenseClaimPayload): void {
  // Who enters their own claim sends no department, and keeps the one that finance has chosen.
  const deptId = input.deptId ?? (input.userId ? null : claim.deptId!)
  // soundContents throws before anything is copied, so a refused edit leaves the claim untouched.
  // Number, status and maker are not among the fields it returns and stay as they were.
  Object.assign(claim, soundContents(by, { ...input, deptId }))
}

/** Answers the overruns of the budgets that warn; one that blocks refuses. */
export function submitClaim(by: Actor, claim: StoredClaim): Text[] {
  const { db } = by
  // Accounts are checked again because one may have been disabled since the draft was saved. Line
  // numbers in the message start at 1.
  claim.items.forEach(({ accountId }, index) => {
    if (db(accounts).get(accountId).status === 1) return
    const [line, name] = [index + 1, accountName(db, accountId)]
    throw new Refusal(
      `第 ${line} 行的科目 ${name} 已停用，请改选`,
      `Line ${line}: account ${name} is disabled`,
    )
  })
  // Runs while the claim is still a draft: overrunOf adds the claim to those already submitted and
  // would count it twice otherwise. A blocking budget throws here, before any approval exists.
  const warnings = db(budgets).rows.flatMap((budget) => {
    const overrun = budget.controlMode !== 'NONE' && overrunOf(db, budget, claim)
    if (overrun && budget.controlMode === 'BLOCK') throw new Refusal(...overrun)
    return overrun ? [overrun] : []
  })
  const lines = claim.items.map(({ accountId, amount, projectId, remark }) =>
    [accountName(db, accountId), `¥${amount.toFixed(2)}`, db(projects).find(projectId)?.name, remark]
      .filter(Boolean)
      .join(' '),
  )
  const details = [listed(lines)]
  // The line is left out when there is nothing to offset. Its value is a getter that recalculates
  // on each read; copying the object by spread would fix the figure of that moment.
  if (loanOffsetOf(db, claim)) {
    details.push(
      Object.freeze({
        field: 'loanOffset',
        label: '冲抵借款',
        type: 'INPUT',
        // Other claims may take from the loan meanwhile, or come back.
        get value() {
          const loanOffset = loanOffsetOf(db, claim)
          return `${claim.loanNo} ¥${loanOffset.toFixed(2)}，应付 ¥${(claim.amount - loanOffset).toFixed(2)}`
        },
      }),
    )
  }
  if (warnings.length) {
    const value = warnings.map(([zh]) => zh).join('\n')
    details.push({ field: 'overruns', label: '超出预算', type: 'TEXTAREA', value })
  }
  const submitted = startApproval(db, {
    kind: 'fin_claim',
    record: claim,
    documentNo: claim.claimNo,
    link: `/fin/claim?id=${claim.id}`,
    userId: claim.userId,
    details,
    ended({ status }, last) {
      // Reads the claim again by its id when the approval ends, instead of relying on the object
      // captured at submission.
      const decided = db(expenseClaims).get(claim.id)
      // Any outcome but approval returns the claim to draft, where it can be edited and submitted
      // again.
      decided.status = status === 'APPROVED' ? 'APPROVED' : 'DRAFT'
      announce(last, claimMoved, decided)
    },
  })
  // When no approval was started there is nobody to wait for, and the claim counts as approved at
  // once.
  if (!submitted) claim.status = 'APPROVED'
  announce(by, claimMoved, claim)
  return warnings
}

/** What its payment clears of the claimant's loan, and nobody is paid. Claims take from it in their order. */
export function loanOffsetOf(
  db: Database,
  { id, loanId, amount }: Pick<StoredClaim, 'id' | 'loanId' | 'amount'>,
): number {
  const loan = db(loans).find(loanId)
  // Without a loan, or with one in any status but PAID, there is nothing to offset.
  if (loan?.status !== 'PAID') return 0
  // Earlier claims are those with a lower id. Drafts reserve nothing, and a paid claim has already
  // had its share recorded on the loan by payClaim, so counting it again would deduct it twice.
  const before = db(expenseClaims).rows.filter(
    (other) => other.loanId === loanId && other.id < id && !['DRAFT', 'PAID'].includes(other.status),
  )
  // With 1000 outstanding and an earlier claim of 700, a claim of 500 gets 300. If earlier claims
  // exceed the loan the difference is negative and becomes 0, and the offset never exceeds the
  // claim itself.
  return Math.max(0, Math.min(round2(outstanding(loan) - sumOf(before, (other) => other.amount)), amount))
}

export function payClaim(by: Actor, claim: StoredClaim, { accountId, date }: Payment): void {
  const { db } = by
  const { claimNo, deptId } = claim
  expectStatus(claim, 'APPROVED')
  const loan = db(loans).find(claim.loanId)
  // Worked out while the claim is still unpaid, since the stored offset is 0 until the end of this
  // function.
  const loanOffset = loanOffsetOf(db, claim)
  // A claim of 500 with an offset of 300 leaves 200 to pay. The two credits below then add up to
  // the debits of the items. At 0 no money account is looked up, so a fully offset claim needs
  // none.
  const rest = round2(claim.amount - loanOffset)
  const { id: voucherId } = attachVoucher(by, claim, {
    sourceType: 'CLAIM',
    sourceNo: claimNo,
    voucherDate: date,
    summary: `${claim.userName}报销${claim.remark ?? '费用'}`,
    attachmentCount: claim.items.length,
    entries: [
      ...claim.items.map(({ projectId, ...item }) =>
        debit(item.accountId, item.amount, {
          deptId,
          projectId,
          projectName: db(projects).find(projectId)?.name,
        }),
      ),
      credit('EMPLOYEE_LOAN', loanOffset),
      ...(rest ? [credit(moneyAccount(db, accountId).id, rest)] : []),
    ],
  })
  // Comes after the voucher because the repayment records its id.
  if (loan && loanOffset) {
    recordRepayment(loan, { method: 'CLAIM', repayDate: date, amount: loanOffset, claimNo, voucherId })
  }
  Object.assign(claim, {
    status: 'PAID',
    loanOffset,
    payDate: date,
    payByName: by.user.nickname,
    payTime: now(),
  })
}

/** Unpaid again, when its voucher is undone. */
export function unpayClaim({ db }: Actor, { id }: StoredVoucher): void {
  // Finds the claim by the voucher it was paid with; a voucher that belongs to no claim changes
  // nothing.
  const claim = db(expenseClaims).rows.find(({ voucherId }) => voucherId === id)
  // Clears what payClaim wrote, so that loanOffsetOf decides the offset afresh at the next
  // payment.
  const unpaid = { loanOffset: 0, payDate: null, payByName: null, payTime: null }
  if (claim) Object.assign(claim, { status: 'APPROVED' }, unpaid)
}

/** The month whose budget bears a voucher: of a claim its own, whenever it is paid. */
export function spentIn(db: Database, voucher: StoredVoucher): number {
  // A reversal is traced to the voucher it reverses, so both fall in the same month. For a claim
  // dated in March and paid in May, payment and reversal both count in March.
  const { sourceType, sourceNo } = db(vouchers).find(voucher.reversalOf) ?? voucher
  const claim = sourceType === 'CLAIM' && db(expenseClaims).rows.find(({ claimNo }) => claimNo === sourceNo)
  return claim ? periodOf(claim.claimDate) : voucher.period
}

/** Beside the month's claims count its other vouchers, posted or not. */
function overrunOf(db: Database, budget: StoredBudget, claim: StoredClaim): Text | false {
  const period = periodOf(claim.claimDate)
  // The part of a claim that falls on this budget, line by line, using the claim's department.
  const shareOf = ({ items, deptId }: StoredClaim) =>
    sumOf(items, ({ accountId, amount }) => (covers(db, budget, accountId, deptId) ? amount : 0))
  // A claim that touches no account of this budget gets no warning, even if the budget is already
  // exceeded.
  if (budget.budgetYear !== Math.floor(period / 100) || !shareOf(claim)) return false
  const month = period % 100
  // The month's claims that have left draft, paid or not. They count by their own amounts, which
  // is why vouchers that originate from claims are left out of the booked figure below.
  const others = db(expenseClaims).rows.filter(
    ({ status, claimDate }) => status !== 'DRAFT' && periodOf(claimDate) === period,
  )
  const booked = actualsOf(db, budget, (voucher) => originOf(db, voucher) !== 'CLAIM' && voucher.period)[
    month - 1
  ]!
  const planned = budget.months[month - 1]!
  // With 2000 planned, 500 booked, 1200 in other claims and 400 in this one, the excess is 100.
  // Using the budget up exactly gives 0 and is no overrun.
  const excess = round2(booked + sumOf([...others, claim], shareOf) - planned)
  const name = [deptName(db, budget.deptId), accountName(db, budget.accountId)].filter(Boolean).join(' ')
  return (
    excess > 0 && [
      `${name}：${month} 月预算 ${planned.toFixed(2)}，含本单将超出 ${excess.toFixed(2)}`,
      `${name}: this claim takes month ${month} over its budget of ${planned.toFixed(2)} by ${excess.toFixed(2)}`,
    ]
  )
}

/**
 * Checks a claim's input and returns the fields that drafting and editing store. Names of person
 * and department and the loan number are copied in, so the claim keeps them as they were at its
 * last save.
 */
function soundContents(by: Actor, input: ExpenseClaimPayload) {
  const { db } = by
  const { claimDate, loanId, remark } = input
  const { userId, deptId } = applicantOf(by, input)
  if (!isDate(claimDate)) throw new Refusal('报销日期无效', 'The claim date is not valid')
  if (!input.items?.length) throw new Refusal('请至少填写一行费用明细', 'Enter at least one expense')
  const items = input.items.map((item) => {
    checkExpenseAccount(db, item.accountId)
    // The amount is rounded before the test, so 0.004 is refused as zero. NaN fails the comparison
    // too.
    if (!(round2(item.amount) > 0)) throw new Refusal('费用金额必须大于 0', 'An expense must be above 0')
    return { ...item, accountId: item.accountId!, amount: round2(item.amount) }
  })
  const loan = db(loans).find(loanId)
  // An unknown loan has no user and fails the first comparison, as does somebody else's. A cleared
  // loan is still accepted, so a claim that names it can be edited, but loanOffsetOf then gives 0.
  if (loanId && (loan?.userId !== userId || (loan.status !== 'PAID' && loan.status !== 'CLEARED'))) {
    throw new Refusal('只能冲抵报销人已付款的借款', 'Only a loan paid out to the claimant can be offset')
  }
  // The total is summed from the rounded lines, so it matches the debits that payClaim books from
  // the same items.
  return {
    userId,
    userName: userName(db, userId),
    deptId,
    deptName: deptName(db, deptId),
    claimDate,
    loanId,
    loanNo: loan?.loanNo ?? null,
    remark,
    items,
    amount: sumOf(items, ({ amount }) => amount),
  }
}
