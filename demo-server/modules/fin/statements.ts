/*
 * Works out the balance sheet, the income statement, a month's result and the cash flow statement
 * at each call, storing nothing. The first three give fillIn a form from statementForms.ts and one
 * map of turnovers for each column, then pick figures or ratios from the lines it filled. The cash
 * flow goes voucher by voucher instead, in cashByItem, which sorts the entries beside the money
 * into items. The balance sheet and the cash flow each compare two totals reached in different
 * ways and report the outcome as balanced.
 */
import type {
  BalanceSheet,
  CashFlowLine,
  CashFlowStatement,
  IncomeStatement,
  IncomeTrendPoint,
  PeriodRange,
  ReportLine,
  ReportMetric,
} from '../../../src/api/fin/report.ts'
import { accounts, type StoredAccount } from '../../books/accounts.ts'
import { bills, writeOffs } from '../../books/bills.ts'
import { balanceOf, vouchers, type StoredVoucher } from '../../books/vouchers.ts'
import type { Call } from '../../module.ts'
import { round2, sumOf } from '../../money.ts'
import type { Database } from '../../state.ts'
import {
  chartInOrder,
  januaryOf,
  net,
  postedVouchers,
  turnovers,
  turnoversUntil,
  type Turnover,
} from './ledger.ts'
import {
  ACTIVITIES,
  ASSETS,
  CLAIMS,
  INCOME,
  SUNDRY,
  type CashFlowItem,
  type FormLine,
} from './statementForms.ts'

type Reader = Pick<Call, 'db' | 'say'>
type Amount = (key: string) => number

export function balanceSheet(reader: Reader, period: number): BalanceSheet {
  const { db, say } = reader
  // Periods are numbers like 202405. January less one, 202400, is no month but lies between 202312
  // and 202401, so the second column ends with the year before.
  const columns = [turnoversUntil(db, period), turnoversUntil(db, januaryOf(period) - 1)]
  // The two forms are filled as one, so that an account named in either stays off the category
  // lines of both, and the line numbers run on. The slices below part them again.
  const { lines, amountIn } = fillIn(reader, [...ASSETS, ...CLAIMS], columns)
  const metric = metricOf(amountIn)
  return {
    rows: lines.slice(0, ASSETS.length),
    right: lines.slice(ASSETS.length),
    columns: [say('期末余额', 'Closing Balance'), say('年初余额', 'Start of Year')],
    formNo: say('会企01表', 'Form 01'),
    balanced: amountIn(0)('assets') === amountIn(0)('claims'),
    metrics: [
      metric(
        say('资产负债率', 'Debt ratio'),
        say('负债合计 ÷ 资产总计', 'Liabilities ÷ assets'),
        '%',
        (of) => [of('debts'), of('assets')],
      ),
      metric(
        say('流动比率', 'Current ratio'),
        say('流动资产 ÷ 流动负债', 'Current assets ÷ current liabilities'),
        'x',
        (of) => [of('current'), of('due')],
      ),
      metric(
        say('速动比率', 'Quick ratio'),
        say('（流动资产 − 存货）÷ 流动负债', '(Current assets − inventories) ÷ current liabilities'),
        'x',
        (of) => [of('current') - of('stock'), of('due')],
      ),
    ],
  }
}

/** The carry-forward empties the profit and loss accounts; it is no income or expense. */
const earned = (db: Database, begin: number, end: number) =>
  turnovers(
    postedVouchers(db, begin, end).flatMap((each) => (each.sourceType === 'CLOSE' ? [] : each.entries)),
  )

export function incomeStatement(reader: Reader, period: number): IncomeStatement {
  const { db, say } = reader
  const january = januaryOf(period)
  // For 202405 the columns cover 202405 alone, 202401 to 202405, and 202301 to 202305.
  const { lines, amountIn } = fillIn(reader, INCOME, [
    earned(db, period, period),
    earned(db, january, period),
    earned(db, january - 100, period - 100),
  ])
  const share = (name: string, part: string, value: (of: Amount) => number) =>
    metricOf(amountIn)(name, `${part} ÷ ${say('营业收入', 'revenue')}`, '%', (of) => [
      value(of),
      of('revenue'),
    ])
  return {
    rows: lines,
    columns: [
      say('本月金额', 'Current Month'),
      say('本年累计金额', 'Year to Date'),
      say('上年同期累计', 'Same Period Last Year'),
    ],
    formNo: say('会企02表', 'Form 02'),
    metrics: [
      share(
        say('毛利率', 'Gross margin'),
        say('毛利（含服务和项目）', 'Gross profit, with services and projects'),
        (of) => of('revenue') - of('cost'),
      ),
      share(
        say('期间费用率', 'Expense ratio'),
        say('销售、管理、财务费用', 'Selling, administrative and finance costs'),
        (of) => of('selling') + of('admin') + of('finance'),
      ),
      share(say('营业利润率', 'Operating margin'), say('营业利润', 'Operating profit'), (of) =>
        of('operating'),
      ),
      share(say('净利率', 'Net margin'), say('净利润', 'Net profit'), (of) => of('net')),
    ],
  }
}

export function monthResult(db: Database, period: number): IncomeTrendPoint {
  // Uses the form and the turnovers of the income statement's first column, so the two agree. The
  // names are not used, so say can simply return the Chinese.
  const of = fillIn({ db, say: (zh) => zh }, INCOME, [earned(db, period, period)]).amountIn(0)
  return { period, revenue: of('revenue'), cost: of('cost'), operating: of('operating'), net: of('net') }
}

/** A form's lines with an amount for each column of turnovers. */
function fillIn({ db, say }: Reader, form: FormLine[], columns: Map<number, Turnover>[]) {
  const named = new Set(form.flatMap(({ from = [] }) => from))
  const used = chartInOrder(db).filter(({ id }) => columns.some((column) => column.has(id)))
  // A sub-account goes by its first four digits: 100201 counts as 1002. The category decides if no
  // line names those digits, so an account has a single source.
  const sourceOf = ({ code, category }: StoredAccount) =>
    named.has(code.slice(0, 4)) ? code.slice(0, 4) : category
  // Holds the lines done so far. amountIn reads it without a check, so a key has to be filled
  // before it is asked for.
  const filled = new Map<string, ReportLine>()
  const amountIn = (column: number) => (key: string) => filled.get(key)!.values[column]!

  function fromAccounts({ from = [], side }: FormLine) {
    // net is positive where debits prevail, so revenue with a net of -1000 shows as 1000 on a
    // credit line.
    const sign = side === 'DEBIT' ? 1 : -1
    const parts = used
      .filter((account) => from.includes(sourceOf(account)))
      .map(({ id, code, name }) => ({
        accountId: id,
        code,
        name,
        values: columns.map((column) => round2(sign * net(column.get(id)))),
      }))
    // Number makes NaN of category names such as COST, so they drop out and the accounts that they
    // brought in stand in the formula instead.
    const codes = new Set([...from.filter(Number), ...parts.map(({ code }) => code.slice(0, 4))])
    return {
      level: 1,
      accounts: parts,
      formula: [...codes].join(' + ') || null,
      values: columns.map((_, column) => sumOf(parts, ({ values }) => values[column]!)),
    }
  }

  function fromLines(sum: string[]) {
    const terms = sum.map((term) => ({ key: term.replace('-', ''), sign: term.startsWith('-') ? -1 : 1 }))
    // Each term starts with its sign, and the slice below cuts the first one: '+ [12] − [13]'
    // becomes '[12] − [13]'. A sum must therefore not begin with a minus.
    const text = terms.map(({ key, sign }) => `${sign < 0 ? '−' : '+'} [${filled.get(key)!.lineNo}]`)
    return {
      level: 0,
      bold: true,
      formula: `${say('行次', 'Lines')} ${text.join(' ').slice(2)}`,
      values: columns.map((_, column) => sumOf(terms, ({ key, sign }) => sign * amountIn(column)(key))),
    }
  }

  const lines = form.map((line): ReportLine => {
    const name = say(...line.name)
    if (!line.key) return { name, level: 0, bold: true, title: true, values: [] }
    const figures = line.sum ? fromLines(line.sum) : fromAccounts(line)
    // The number is taken before the line is stored, so lines with a key count up from 1 without
    // gaps.
    return filled.set(line.key, { name, lineNo: filled.size + 1, ...figures }).get(line.key)!
  })
  return { lines, amountIn }
}

/** A ratio to nothing, or to less, says nothing. */
const metricOf =
  (amountIn: (column: number) => Amount) =>
  (name: string, hint: string, unit: string, terms: (of: Amount) => [part: number, whole: number]) => {
    // Takes the first two columns. Debts of 300 to assets of 800 give 37.5 as '%', while 'x'
    // leaves the quotient as it is.
    const [value = null, value2] = [0, 1].map((column) => {
      const [part, whole] = terms(amountIn(column))
      return whole > 0 ? round2((part / whole) * (unit === '%' ? 100 : 1)) : null
    })
    return { name, hint, unit, value, value2 } satisfies ReportMetric
  }

const MONEY = ['1001', '1002', '1012']

export function cashFlow({ db, say }: Reader, range: PeriodRange): CashFlowStatement {
  const received = cashByItem(db, range)
  // Payments are gathered as negative amounts and turned positive on their own lines, but the
  // total adds them as they are: 500 received and 300 paid give 200.
  const sections = ACTIVITIES.map(({ name: [zh, en], items }): CashFlowLine[] => [
    { name: say(`${zh}产生的现金流量：`, `Cash flows from ${en}:`), level: 0, bold: true },
    ...items.map((item) => ({
      name: say(...item.name),
      level: 1,
      amount: round2(item.sign * (received.get(item) ?? 0)),
    })),
    total(
      say(`${zh}产生的现金流量净额`, `Net cash from ${en}`),
      sumOf(items, (item) => received.get(item) ?? 0),
    ),
  ])
  const moneyAt = (period: number) => sumOf(MONEY, (code) => balanceOf(db, code, period))
  // The increase comes from sorted vouchers and the opening sum from account balances, so closing
  // can be held against the balance at the end.
  const [opening, increase] = [moneyAt(range.begin - 1), sumOf([...received.values()], Number)]
  const [closing, closingBalance] = [round2(opening + increase), moneyAt(range.end)]
  return {
    lines: [
      ...sections.flat(),
      total(say('现金及现金等价物净增加额', 'Net increase in cash'), increase),
      { name: say('加：期初现金及现金等价物余额', 'Add: cash at the beginning'), level: 1, amount: opening },
      total(say('期末现金及现金等价物余额', 'Cash at the end'), closing),
    ],
    balanced: closing === closingBalance,
    closingBalance,
  }
}

const total = (name: string, amount: number): CashFlowLine => ({ name, level: 0, bold: true, amount })

/**
 * An account that tells what all of a voucher's money was for: an asset is sold with a gain or loss, and wages are paid
 * less taxes and contributions.
 */
function purposeOf(others: { code: string; entry: { credit: number } }[]): string | undefined {
  // A credit here takes an asset off the books, and 1606 sends the voucher's money to disposals.
  // With wages of 10,000 less 500 of tax, -10,000 and +500 both go to employees, which leaves the
  // 9500 paid.
  const isSale = others.some(({ code, entry }) => entry.credit && /^1(601|604|701|801)/.test(code))
  return isSale ? '1606' : others.find(({ code }) => code.startsWith('2211'))?.code
}

const [PAYABLES, MACHINES] = ['2202', '1601']

/** What a payment has taken off payables for machines; its reversal takes that back. */
function spentOnMachines(db: Database, { sourceNo, reversalOf }: StoredVoucher): number {
  // A reversal is followed back to the voucher that it reverses, whose sourceNo leads to the
  // write-offs.
  const paymentNo = db(vouchers).find(reversalOf)?.sourceNo ?? sourceNo
  const settled = db(writeOffs).rows.filter(({ docNo }) => docNo === paymentNo)
  const spent = sumOf(settled, ({ billId, amount }) =>
    db(bills).get(billId).sourceType === 'ASSET' ? amount : 0,
  )
  return reversalOf ? -spent : spent
}

/** In a voucher that moves money, each other entry says what its part of the money was for. */
function cashByItem(db: Database, { begin, end }: PeriodRange): Map<CashFlowItem, number> {
  // The sort is stable, so the items before the sundry ones keep the order on which their patterns
  // rely.
  const items = ACTIVITIES.flatMap((activity) => activity.items).toSorted(
    (a, b) => Number(a.against === SUNDRY) - Number(b.against === SUNDRY),
  )
  const received = new Map<CashFlowItem, number>()
  for (const voucher of postedVouchers(db, begin, end)) {
    const { entries } = voucher
    // The sign is turned because a debit beside the money is money spent. As a voucher balances,
    // these amounts add up to its change in cash.
    const others = entries
      .map((entry) => ({ code: db(accounts).get(entry.accountId).code, amount: -net(entry), entry }))
      .filter(({ code }) => !MONEY.includes(code.slice(0, 4)))
    // Skips vouchers without a money account. A transfer between two money accounts leaves others
    // empty and adds nothing either.
    if (others.length === entries.length) continue
    const purpose = purposeOf(others)
    const [payable, spent] = [
      others.find(({ code }) => code.startsWith(PAYABLES)),
      spentOnMachines(db, voucher),
    ]
    // For 11,300 paid on a machine's bill, 2202 has -11,300 and gets 11,300 back, while 1601 takes
    // -11,300, so the voucher's sum stays the same. In a reversal spent is negative and the shift
    // runs the other way.
    if (payable && spent)
      others.push({ ...payable, amount: spent }, { ...payable, code: MACHINES, amount: -spent })
    for (const { code: account, amount, entry } of others) {
      const code = purpose ?? account
      // A red entry lessens the item of the entry that it reverses.
      const sign = entry.credit ? 1 : -1
      // A match is certain, because SUNDRY takes any code and has an item for each sign.
      const item = items.find((each) => each.against.test(code) && (!each.oneWay || each.sign === sign))!
      received.set(item, (received.get(item) ?? 0) + amount)
    }
  }
  return received
}
