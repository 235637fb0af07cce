/*
 * Serves the commission rules and the monthly sheets, and hands confirmed amounts to payroll. A
 * sheet is generated, adjusted line by line and then confirmed; only a confirmed one is picked up
 * when a payroll asks for commissions. Being picked up writes the payroll's id on the sheet, which
 * blocks taking the confirmation back for as long as that payroll exists. The calculation itself
 * is left to commissionBook.
 */
import type { CommissionAdjustment, CommissionSheet } from '../../../../src/api/fin/commission.ts'
import { userName } from '../../../access.ts'
import { Refusal } from '../../../answers.ts'
import { period as thisPeriod } from '../../../clock.ts'
import { defineModule, type Call } from '../../../module.ts'
import { round2, sumOf } from '../../../money.ts'
import type { Database } from '../../../state.ts'
import { commissionAsked } from '../../hr/payInputs.ts'
import {
  calculateSheet,
  commissionLines,
  commissionRules,
  commissionSheets,
  expectUnconfirmed,
  finalAmount,
  linesOf,
  payrollWith,
} from './commissionBook.ts'
import { costingMenu } from './menu.ts'

const [reading, editing] = [{ perm: 'fin:commission:list' }, { perm: 'fin:commission:edit' }]

const periodIn = ({ params }: Call) => Number(params.period)

export default defineModule({
  name: 'fin',
  menus: costingMenu({
    id: 7223,
    name: ['销售提成', 'Sales Commissions'],
    path: 'commission',
    icon: 'PercentageOutlined',
    perms: reading.perm,
    buttons: {
      [editing.perm]: ['计算和确认提成', 'Calculate and confirm'],
      'fin:commission:rule': ['维护提成规则', 'Keep the rules'],
    },
  }),

  listeners: [
    commissionAsked.listen(({ db }, { payroll, amounts }) => {
      for (const sheet of db(commissionSheets).rows) {
        // A sheet that no existing payroll holds is open to the one asking, including a sheet
        // whose former payroll was deleted.
        const takenBy = payrollWith(db, sheet.id) ?? payroll
        // Earlier periods count too, so a sheet confirmed after its own month's payroll was made
        // is paid by a later one. A sheet held by another payroll is passed over and not paid
        // twice, while the same payroll may ask again and get its own sheets back.
        if (sheet.status !== 'CONFIRMED' || sheet.id > payroll.period || takenBy.id !== payroll.id) continue
        sheet.payrollId = payroll.id
        for (const line of linesOf(db, sheet.id)) {
          // Adds to what is already in the map, since one salesperson may have lines on several
          // sheets.
          amounts.set(line.salesmanId, round2((amounts.get(line.salesmanId) ?? 0) + finalAmount(line)))
        }
      }
    }),
  ],

  history({ db, on, monthly }) {
    const thisMonth = thisPeriod()
    // Before the month's payroll, which pays them.
    monthly(31, 'settle', 'accountant', () => {
      // The current month is not confirmed here, which leaves its sheet a draft that can still be
      // recalculated and adjusted.
      if (thisPeriod() === thisMonth) return
      calculateSheet(db, thisPeriod())
      db(commissionSheets).update(thisPeriod(), { status: 'CONFIRMED' })
    })
    on(0, 'book', 'accountant', () => calculateSheet(db, thisMonth))
  },

  routes({ db, get, post, put, resource }) {
    resource('/fin/commission/rule', commissionRules, {
      only: ['list', 'create', 'update', 'remove'],
      perms: { read: reading.perm, write: 'fin:commission:rule' },
      paged: false,
      labels: {
        name: ['规则名称', 'The name'],
        basis: ['提成依据', 'The basis'],
        rate: ['比例', 'The rate'],
      },
      required: ['name', 'basis', 'rate'],
      sort: (a, b) => a.id - b.id,
      show: (rule) => ({ ...rule, salesmanName: userName(db, rule.salesmanId) || null }),
    })
    get<CommissionSheet | null>('/fin/commission/:period', (call) => sheetOf(db, periodIn(call)), reading)
    post('/fin/commission/:period/generate', (call) => calculateSheet(db, periodIn(call)), editing)
    post(
      '/fin/commission/:period/confirm',
      (call) => void db(commissionSheets).update(periodIn(call), { status: 'CONFIRMED' }),
      editing,
    )
    post(
      '/fin/commission/:period/unconfirm',
      (call) => {
        // Checked before the status changes: a draft could be recalculated, and its lines would
        // then differ from what the payroll has taken.
        const payroll = payrollWith(db, periodIn(call))
        if (payroll)
          throw new Refusal(
            `提成已计入工资表 ${payroll.payrollNo}，不能取消确认`,
            `The commissions are on the payroll ${payroll.payrollNo}`,
          )
        db(commissionSheets).update(periodIn(call), { status: 'DRAFT' })
      },
      editing,
    )
    put<void, CommissionAdjustment>(
      '/fin/commission/line/:id',
      ({ id, body: { adjustAmount, remark } }) => {
        // The line leads to its period, whose sheet must still be open. Calculating replaces the
        // lines, so a line id is good only until the next calculation.
        expectUnconfirmed(db, db(commissionLines).get(id).period)
        // Number.isFinite does not convert, so a numeric string, null or a missing amount is
        // refused as well as NaN.
        if (!Number.isFinite(adjustAmount)) throw new Refusal('金额无效', 'The amount is not valid')
        db(commissionLines).update(id, { adjustAmount: round2(adjustAmount), remark })
      },
      editing,
    )
  },
})

/**
 * Null means the period has not been calculated yet, unlike a sheet with no lines, which has a
 * total of 0.
 */
function sheetOf(db: Database, period: number): CommissionSheet | null {
  const sheet = db(commissionSheets).find(period)
  if (!sheet) return null
  const lines = linesOf(db, period).map((line) => ({ ...line, finalAmount: finalAmount(line) }))
  return { status: sheet.status, totalAmount: sumOf(lines, (line) => line.finalAmount), lines }
}
