/*
 * Carries a money claim against a supplier through DRAFT, CONFIRMED and CANCELLED. Contents of a
 * new or edited draft pass through soundContents; confirmClaim then turns the draft into a
 * negative payable and stores that bill's id on the claim, which cancelClaim needs in order to
 * find and withdraw it. In these functions billId is therefore set just while a claim is
 * CONFIRMED. Both steps tell the supplier last, once bill and claim agree. The routes at the end
 * lead into these functions, and showClaim prepares a stored claim for readers.
 */
import type { QualityClaim, QualityClaimPayload } from '../../../src/api/qms/claim.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { bills, cancelBill, raiseBill } from '../../books/bills.ts'
import { expectUnbooked } from '../../books/vouchers.ts'
import { isDate } from '../../clock.ts'
import { notifyPartner } from '../../messages.ts'
import { defineModule } from '../../module.ts'
import { round2 } from '../../money.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import type { Database } from '../../state.ts'
import { suppliers } from '../scm/partners.ts'
import { expectDraft } from '../wms/docBook.ts'
import { claims, ncrs, type StoredClaim } from './tables.ts'

export function draftClaim(by: Actor, input: QualityClaimPayload): StoredClaim {
  const { db } = by
  // Checked before nextNo is called, so refused input takes no claim number.
  const contents = soundContents(db, input)
  return db(claims).insert({
    ...contents,
    claimNo: nextNo(db, 'qms_claim'),
    status: 'DRAFT',
    billId: null,
    ...madeBy(by),
  })
}

/** Raises a red payable, whose voucher credits other income. */
export function confirmClaim(by: Actor, claim: StoredClaim): void {
  expectUnconfirmed(claim)
  // The sign is turned: a claim of 1860 becomes a payable of -1860, which lowers what is owed to
  // the supplier. The source fields lead from the bill back to the claim.
  const bill = raiseBill(by, {
    kind: 'AP',
    partnerId: claim.supplierId,
    sourceType: 'QUALITY_CLAIM',
    sourceId: claim.id,
    sourceNo: claim.claimNo,
    amount: -claim.amount,
    remark: claim.reason,
    shares: [{ account: 'OTHER_INCOME' }],
  })
  Object.assign(claim, { status: 'CONFIRMED', billId: bill.id })
  tellSupplier(by.db, claim, '已确认')
}

export function cancelClaim(by: Actor, claim: StoredClaim): void {
  if (claim.status !== 'CONFIRMED')
    throw new Refusal('只有已确认的索赔可以取消', 'The claim is not confirmed')
  // The billId is there because confirmClaim sets it together with the status. The bill is checked
  // before anything changes, so a refusal leaves both bill and claim as they were.
  const bill = by.db(bills).get(claim.billId!)
  expectUnbooked(by.db, bill)
  cancelBill(by, bill.id)
  Object.assign(claim, { status: 'CANCELLED', billId: null })
  tellSupplier(by.db, claim, '已取消')
}

function tellSupplier(
  db: Database,
  { supplierId, claimNo, amount, reason }: StoredClaim,
  what: string,
): void {
  notifyPartner(db, 'supplierId', supplierId, {
    title: `质量索赔 ${claimNo} ${what}`,
    content: `金额 ${amount.toFixed(2)}，${reason}`,
    category: 'REMIND',
    link: '/portal/claim',
    matter: claimNo,
  })
}

/**
 * Swaps billId for the readable bill number, which is null while there is no bill. A supplier that
 * can't be found gives an empty name.
 */
export const showClaim = (db: Database, { billId, ...claim }: StoredClaim): QualityClaim => ({
  ...claim,
  supplierName: db(suppliers).find(claim.supplierId)?.name ?? '',
  billNo: db(bills).find(billId)?.billNo ?? null,
})

/** What stands against a supplier: its confirmed claims, the newest first. */
export const claimsOf = (db: Database, supplierId: number): StoredClaim[] =>
  db(claims)
    .rows.filter((claim) => claim.supplierId === supplierId && claim.status === 'CONFIRMED')
    .toReversed()

const expectUnconfirmed = ({ status, claimNo }: StoredClaim) => expectDraft({ status, docNo: claimNo })

function soundContents(db: Database, { supplierId, ncrId, claimDate, amount, reason }: QualityClaimPayload) {
  if (!db(suppliers).find(supplierId) || !isDate(claimDate) || !reason?.trim()) {
    throw new Refusal('请填写供应商、索赔日期和原因', 'Enter the supplier, the date and the reason')
  }
  // Tests the rounded amount, so 0.004 is refused as 0; the negated comparison also refuses NaN.
  if (!(round2(amount) > 0)) throw new Refusal('索赔金额必须大于 0', 'The amount must be above 0')
  const ncr = ncrId ? db(ncrs).get(ncrId) : undefined
  // A report that names no supplier can back a claim against any supplier; one that does must name
  // the same as the claim.
  if (ncr?.supplierId && ncr.supplierId !== supplierId) {
    throw new Refusal(`${ncr.ncrNo} 属于其他供应商`, `${ncr.ncrNo} is about another supplier`)
  }
  return {
    supplierId,
    claimDate,
    reason,
    amount: round2(amount),
    ncrId: ncr?.id ?? null,
    ncrNo: ncr?.ncrNo ?? null,
  }
}

export default defineModule({
  name: 'qms',
  codeRules: { qms_claim: codeRule(['质量索赔单', 'Quality claim'], 'QCL') },
  menus: {
    '/qms': [
      {
        id: 12005,
        name: ['供应商索赔', 'Supplier Claims'],
        path: 'claim',
        component: 'qms/claim/index',
        icon: 'DollarOutlined',
        perms: 'qms:claim:list',
        roles: ['quality', 'purchaser'],
        buttons: {
          'qms:claim:add': ['新增与编辑', 'Add and edit'],
          'qms:claim:confirm': ['确认与取消', 'Confirm and cancel'],
          'qms:claim:remove': ['删除', 'Delete'],
        },
      },
    ],
  },

  routes({ db, post, put, resource }) {
    const [adding, confirming] = [{ perm: 'qms:claim:add' }, { perm: 'qms:claim:confirm' }]
    resource('/qms/claim', claims, {
      perms: 'qms:claim',
      only: ['list', 'get', 'remove'],
      search: ['claimNo', 'supplierName'],
      show: (claim: StoredClaim) => showClaim(db, claim),
      removing: expectUnconfirmed,
    })
    post<number, QualityClaimPayload>('/qms/claim', (call) => draftClaim(call, call.body).id, adding)
    put<void, QualityClaimPayload>(
      '/qms/claim/:id',
      ({ id, body }) => {
        // Only a draft may change: the amount of a confirmed claim has to keep matching the bill
        // raised from it.
        expectUnconfirmed(db(claims).get(id))
        db(claims).update(id, soundContents(db, body))
      },
      adding,
    )
    post('/qms/claim/:id/confirm', (call) => confirmClaim(call, db(claims).get(call.id)), confirming)
    post('/qms/claim/:id/cancel', (call) => cancelClaim(call, db(claims).get(call.id)), confirming)
  },
})
