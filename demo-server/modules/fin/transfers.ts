/*
 * Records money moved between two of the company's own cash or bank accounts, each transfer with
 * its voucher. Requests and the sample history both go through `transfer`, which checks the input,
 * stores the row and attaches the voucher. Removing a transfer detaches that voucher again, so the
 * two come and go together.
 */
import type { FundTransfer, FundTransferPayload } from '../../../src/api/fin/fundTransfer.ts'
import { madeBy, type Actor } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { accountByCode } from '../../books/accounts.ts'
import { attachVoucher, credit, debit, detachVoucher, voucherOf } from '../../books/vouchers.ts'
import { day } from '../../clock.ts'
import { defineModule } from '../../module.ts'
import { codeRule, nextNo } from '../../numbers.ts'
import { defineTable } from '../../state.ts'
import { moneyAccount, treasuryMenu } from './treasury.ts'

const perms = { read: 'fin:transfer:list', write: 'fin:transfer:edit' }

export const transfers = defineTable<FundTransfer>()

export default defineModule({
  name: 'fin',
  menus: treasuryMenu({
    id: 7153,
    name: ['账户调拨', 'Fund Transfers'],
    path: 'transfer',
    icon: 'SwapOutlined',
    perms: perms.read,
    buttons: { [perms.write]: ['维护调拨', 'Keep transfers'] },
  }),
  codeRules: { fin_transfer: codeRule(['账户调拨单', 'Fund transfer'], 'FT') },
  history({ db, monthly }) {
    // Returns a function instead of making the transfer at once, so the date and the account ids
    // are looked up when it is run, not when the history is set up.
    const move = (from: string, to: string, amount: number, fee: number, remark: string) => (by: Actor) =>
      transfer(by, {
        transferDate: day(),
        fromAccountId: accountByCode(db, from).id,
        toAccountId: accountByCode(db, to).id,
        amount,
        fee,
        remark,
      })
    monthly(3, 'settle', 'shixin', move('100201', '1001', 3000, 0, '提取备用金'))
    monthly(8, 'settle', 'shixin', move('100202', '100201', 50_000, 12.5, '备付工资'))
  },
  routes({ db, post, resource }) {
    resource('/fin/fund-transfer', transfers, {
      only: ['list', 'remove'],
      perms,
      search: ['transferNo', 'remark'],
      date: 'transferDate',
      show: (row) => ({ ...row, ...voucherOf(db, row) }),
      removing: (row, call) => detachVoucher(call, row),
    })
    post<number, FundTransferPayload>('/fin/fund-transfer', (call) => transfer(call, call.body), {
      perm: perms.write,
    })
  },
})

function transfer(by: Actor, values: FundTransferPayload): number {
  const { db } = by
  const { transferDate, amount, fee } = values
  // `moneyAccount` refuses anything but a cash or bank account. This and the checks below come
  // before the number is drawn and the row stored, so refused input leaves nothing behind.
  const [from, to] = [moneyAccount(db, values.fromAccountId), moneyAccount(db, values.toAccountId)]
  if (from.id === to.id) throw new Refusal('转出、转入账户不能相同', 'The two accounts must differ')
  // Written as a negated condition so that NaN or a missing amount or fee is refused too:
  // comparisons with them are false.
  if (!(amount > 0 && fee >= 0)) throw new Refusal('金额无效', 'The amount is not valid')
  const transferNo = nextNo(db, 'fin_transfer', transferDate)
  const row = db(transfers).insert({
    ...values,
    transferNo,
    fromAccountName: from.name,
    toAccountName: to.name,
    ...madeBy(by),
  })
  // The fee comes on top and is borne by the paying account: moving 50,000 with a fee of 12.50
  // debits 50,000 and 12.50 and credits 50,012.50, so both sides agree.
  attachVoucher(by, row, {
    sourceType: 'TRANSFER',
    sourceNo: transferNo,
    voucherDate: transferDate,
    summary: values.remark || `${from.name}转${to.name}`,
    entries: [debit(to.id, amount), debit('BANK_FEE', fee), credit(from.id, amount + fee)],
  })
  return row.id
}
