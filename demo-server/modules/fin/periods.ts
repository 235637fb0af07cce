/*
 * Lists the months of the books with their state, runs the checks before a close, and takes the
 * requests to close, reopen or transfer VAT. The list of months isn't stored: periodRecords
 * derives it from the vouchers and the closed periods, and both the list route and the dashboard
 * count filter it with isDue. The routes for a single month read it from the path with readPeriod,
 * which refuses a malformed one, and then hand over to monthEnd.ts.
 */
import type { PageResult } from '../../../src/api/client.ts'
import type {
  CloseCheckItem,
  PeriodRecord,
  SurchargeRates,
  VatTransfer,
} from '../../../src/api/fin/period.ts'
import { closedPeriods } from '../../books/periods.ts'
import { period } from '../../clock.ts'
import { booksBegin } from '../../history.ts'
import { defineModule } from '../../module.ts'
import { toPage } from '../../resource.ts'
import type { Database } from '../../state.ts'
import { ledgerGroup } from './menuGroups.ts'
import { closeChecks, closeMonth, reopenMonth, transferVat, vouchersOfPeriod } from './monthEnd.ts'
import { readPeriod } from './reports.ts'

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      ledgerGroup({
        id: 7011,
        name: ['期末结账', 'Period Close'],
        path: 'period',
        component: 'fin/period/index',
        icon: 'CalendarOutlined',
        perms: 'fin:period:list',
        roles: ['accountant', 'gm'],
        buttons: {
          'fin:period:close': ['结账与重新打开', 'Close and reopen periods'],
          'fin:period:tax': ['增值税结转', 'Transfer VAT'],
        },
      }),
    ],
  },

  // Without the right to close, the count is 0 and the months are not worked out at all.
  dashboard: ({ db, can, say }) => ({
    todos: [
      {
        module: say('财务', 'Finance'),
        title: say('待结账的期间', 'Periods to close'),
        count: can('fin:period:close') ? periodRecords(db).filter(isDue).length : 0,
        level: 'normal',
        link: '/fin/period?due=1',
      },
    ],
  }),

  routes({ db, get, post }) {
    const [reading, closing] = [{ perm: 'fin:period:list' }, { perm: 'fin:period:close' }]

    get<PageResult<PeriodRecord>>(
      '/fin/period',
      ({ query }) => {
        const records = periodRecords(db)
        return toPage(query.due === 'true' ? records.filter(isDue) : records, query)
      },
      reading,
    )
    // closeChecks gives name and message as arguments for say, so they become text only here. An
    // absent message is passed on as it is.
    get<CloseCheckItem[]>(
      '/fin/period/:period/check',
      (call) =>
        closeChecks(call, readPeriod(call.params.period)).map(({ level, name, message }) => ({
          level,
          name: call.say(...name),
          message: message && call.say(...message),
        })),
      reading,
    )
    post('/fin/period/:period/close', (call) => closeMonth(call, readPeriod(call.params.period)), closing)
    post('/fin/period/:period/reopen', (call) => reopenMonth(call, readPeriod(call.params.period)), closing)
    post<VatTransfer, SurchargeRates>(
      '/fin/period/:period/vat',
      (call) => transferVat(call, readPeriod(call.params.period), call.body),
      { perm: 'fin:period:tax' },
    )
  },
})

/**
 * The running month is never due, even while it is open.
 */
const isDue = ({ status, period: month }: PeriodRecord) => status === 'OPEN' && month < period()

/** From this month back to the first of the books. */
function periodRecords(db: Database): PeriodRecord[] {
  const records: PeriodRecord[] = []
  // Offsets run 0, -1, -2 and so on, so the newest month comes first, and the first month of the
  // books is still included.
  for (let offset = 0; period(offset) >= db(booksBegin).period; offset -= 1) {
    const own = vouchersOfPeriod(db, period(offset))
    // A month is open unless it has a row here, so months without a single voucher are listed too.
    const closed = db(closedPeriods).find(period(offset))
    records.push({
      period: period(offset),
      status: closed ? 'CLOSED' : 'OPEN',
      voucherCount: own.length,
      unpostedCount: own.filter(({ status }) => status !== 'POSTED').length,
      closeByName: closed?.closeByName,
      closeTime: closed?.closeTime,
    })
  }
  return records
}
