/*
 * Answers the queries for account books and financial statements. The routes turn their query text
 * into checked periods through readPeriod or rangeOf, then call ledger.ts or statements.ts for the
 * figures. A bad period is therefore refused before any figure is worked out, and nothing is
 * written to the books.
 */
import type {
  AuxLedgerRow,
  BalanceSheet,
  CashFlowStatement,
  IncomeStatement,
  IncomeTrendPoint,
  LedgerRow,
  PeriodRange,
  TrialBalance,
} from '../../../src/api/fin/report.ts'
import { AuxItemType } from '../../../src/enums.ts'
import { Refusal } from '../../answers.ts'
import { defineModule, type Call } from '../../module.ts'
import { auxLedger, januaryOf, ledgerRows, trialBalance } from './ledger.ts'
import { ledgerGroup, reportsGroup } from './menuGroups.ts'
import { balanceSheet, cashFlow, incomeStatement, monthResult } from './statements.ts'

const roles = ['accountant', 'gm']

export default defineModule({
  name: 'fin',
  menus: {
    '/fin': [
      ledgerGroup({
        id: 7010,
        name: ['账簿查询', 'Account Books'],
        path: 'book',
        component: 'fin/book/index',
        icon: 'BookOutlined',
        perms: 'fin:book:list',
        roles,
      }),
      reportsGroup({
        id: 7012,
        name: ['财务报表', 'Financial Statements'],
        path: 'report',
        component: 'fin/report/index',
        icon: 'FileTextOutlined',
        perms: 'fin:report:list',
        roles,
      }),
    ],
  },

  routes({ db, get }) {
    const [books, statements] = [{ perm: 'fin:book:list' }, { perm: 'fin:report:list' }]

    // Only the exact text 'true' turns showZero on.
    get<TrialBalance>(
      '/fin/report/trial-balance',
      ({ query }) => trialBalance(db, rangeOf(query), query.showZero === 'true'),
      books,
    )
    get<LedgerRow[]>(
      '/fin/report/ledger',
      ({ query, say }) => {
        const { begin, end } = rangeOf(query)
        return ledgerRows(db, Number(query.accountId), begin, end, say)
      },
      { perm: [books.perm, statements.perm] },
    )
    get<AuxLedgerRow[]>(
      '/fin/report/aux',
      ({ query }) => {
        // The text is looked up among the enum's values, so an unknown or missing dimension gives
        // undefined and is refused.
        const dimension = Object.values(AuxItemType).find((each) => each === query.dimension)
        if (!dimension) throw new Refusal('请选择辅助核算项', 'Choose an auxiliary item')
        return auxLedger(db, dimension, rangeOf(query), Number(query.accountId))
      },
      books,
    )
    get<BalanceSheet>(
      '/fin/report/balance-sheet',
      (call) => balanceSheet(call, readPeriod(call.query.period)),
      statements,
    )
    get<IncomeStatement>(
      '/fin/report/income',
      (call) => incomeStatement(call, readPeriod(call.query.period)),
      statements,
    )
    get<IncomeTrendPoint[]>(
      '/fin/report/income/trend',
      ({ query }) => {
        const period = readPeriod(query.period)
        // The last two digits of a period are its month, so 202403 gives three points:
        // januaryOf(period) plus 0, 1 and 2. The sum never leaves the year, as the month is at
        // most 12.
        return Array.from({ length: period % 100 }, (_, month) => monthResult(db, januaryOf(period) + month))
      },
      statements,
    )
    get<CashFlowStatement>('/fin/report/cash-flow', (call) => cashFlow(call, rangeOf(call.query)), statements)
  },
})

/**
 * Takes four digits of year and a month from 01 to 12, so 202400 and 202413 are refused. The
 * answer is a plain number, which callers can compare or split with % 100.
 */
export function readPeriod(text = ''): number {
  if (!/^\d{4}(0[1-9]|1[0-2])$/.test(text)) throw new Refusal('会计期间无效', 'The period is not valid')
  return Number(text)
}

/**
 * With the year in front, comparing the numbers compares the months. A single month, with begin
 * equal to end, is a valid range.
 */
function rangeOf(query: Call['query']): PeriodRange {
  const [begin, end] = [readPeriod(query.begin), readPeriod(query.end)]
  if (begin > end) throw new Refusal('开始期间不能晚于结束期间', 'The first period lies after the last')
  return { begin, end }
}
