// The lines of the statutory statements.
import type { Text } from '../../answers.ts'

/**
 * Three sorts of line share this type: one without a key is a caption, one with sum is a total,
 * and the rest draw on accounts through from and side. fillIn in statements.ts tests them in that
 * order.
 */
export interface FormLine {
  name: Text
  /** The top-level accounts that it adds up; a category stands for those of its accounts that no line names. */
  from?: string[]
  /** A total of the lines with these keys; a minus in front takes one off. */
  sum?: string[]
  /**
   * Must be unique among lines that are filled together, as ASSETS and CLAIMS are. INCOME is
   * filled by itself, so it can use 'other' again.
   */
  key?: string
  /** The side on which its amount is positive. */
  side?: 'DEBIT' | 'CREDIT'
}

const caption = (zh: string, en: string): FormLine => ({ name: [zh, en] })

/**
 * The keys in sum must belong to lines further up, since a form is filled from top to bottom and a
 * total reads amounts already there.
 */
const total = (key: string, zh: string, en: string, sum: string): FormLine => ({
  key,
  name: [zh, en],
  sum: sum.split(' '),
})

const lineOn =
  (side: FormLine['side']) =>
  (key: string, zh: string, en: string, from: string): FormLine => ({
    key,
    name: [zh, en],
    from: from.split(' '),
    side,
  })

const [debit, credit] = [lineOn('DEBIT'), lineOn('CREDIT')]

/**
 * The account lines take the debit side, so a credit balance lowers its line: 1601 at 10,000 debit
 * and 1602 at 3000 credit give 7000 of fixed assets. A code named on two lines would count twice.
 */
export const ASSETS = [
  caption('流动资产：', 'Current assets:'),
  debit('cash', '货币资金', 'Cash and bank', '1001 1002 1012'),
  debit('notes', '应收票据', 'Notes receivable', '1121'),
  debit('receivable', '应收账款', 'Receivables', '1122'),
  debit('prepaid', '预付款项', 'Prepayments', '1123'),
  debit('owed', '其他应收款', 'Other receivables', '1221'),
  debit('stock', '存货', 'Inventories', '1403 1404 1405 1408 1411 COST'),
  debit('other', '其他流动资产', 'Other current assets', 'ASSET'),
  total('current', '流动资产合计', 'Total current assets', 'cash notes receivable prepaid owed stock other'),
  caption('非流动资产：', 'Non-current assets:'),
  debit('fixed', '固定资产', 'Fixed assets', '1601 1602 1606'),
  debit('building', '在建工程', 'Construction in progress', '1604'),
  debit('intangible', '无形资产', 'Intangible assets', '1701 1702'),
  debit('deferred', '长期待摊费用', 'Long-term prepaid expenses', '1801'),
  total('lasting', '非流动资产合计', 'Total non-current assets', 'fixed building intangible deferred'),
  total('assets', '资产总计', 'Total assets', 'current lasting'),
]

/**
 * PROFIT falls under retained earnings, so a result not yet carried forward counts as equity and
 * the two sides can agree in the middle of a year. A new line must also go into its total, which
 * adds up just the keys it lists.
 */
export const CLAIMS = [
  caption('流动负债：', 'Current liabilities:'),
  credit('loans', '短期借款', 'Short-term loans', '2001'),
  credit('drafts', '应付票据', 'Notes payable', '2201'),
  credit('payable', '应付账款', 'Payables', '2202 2204'),
  credit('advances', '预收款项', 'Advances', '2203 2205'),
  credit('wages', '应付职工薪酬', 'Payroll payable', '2211'),
  credit('taxes', '应交税费', 'Taxes payable', '2221'),
  credit('owing', '其他应付款', 'Other payables', 'LIABILITY'),
  total(
    'due',
    '流动负债合计',
    'Total current liabilities',
    'loans drafts payable advances wages taxes owing',
  ),
  caption('非流动负债：', 'Non-current liabilities:'),
  credit('longLoans', '长期借款', 'Long-term loans', '2501'),
  total('debts', '负债合计', 'Total liabilities', 'due longLoans'),
  caption('所有者权益：', "Owners' equity:"),
  credit('capital', '实收资本', 'Paid-in capital', '4001'),
  credit('premium', '资本公积', 'Capital reserve', '4002'),
  credit('reserve', '盈余公积', 'Surplus reserve', '4101'),
  credit('retained', '未分配利润', 'Retained earnings', 'EQUITY PROFIT'),
  total('equity', '所有者权益合计', 'Total equity', 'capital premium reserve retained'),
  total('claims', '负债和所有者权益总计', 'Total liabilities and equity', 'debts equity'),
]

/**
 * Costs are positive on the debit side, and the totals take them off by the minus. Revenue 1000,
 * cost 600 and admin 100 make operating 300; gains of 20, losses of 10 and tax of 60 then give
 * gross 310 and net 250.
 */
export const INCOME = [
  credit('revenue', '营业收入', 'Revenue', '6001 6051'),
  debit('cost', '减：营业成本', 'Less: cost of sales', '6401 6402'),
  debit('levies', '税金及附加', 'Taxes and surcharges', '6403'),
  debit('selling', '销售费用', 'Selling expenses', '6601'),
  debit('admin', '管理费用', 'Administrative expenses', '6602'),
  debit('finance', '财务费用', 'Finance costs', '6603'),
  credit('invested', '加：投资收益', 'Add: investment income', '6111'),
  credit('other', '其他收益', 'Other income', 'PROFIT'),
  total(
    'operating',
    '营业利润',
    'Operating profit',
    'revenue -cost -levies -selling -admin -finance invested other',
  ),
  credit('gains', '加：营业外收入', 'Add: non-operating income', '6301'),
  debit('losses', '减：营业外支出', 'Less: non-operating expenses', '6711'),
  total('gross', '利润总额', 'Profit before tax', 'operating gains -losses'),
  debit('tax', '减：所得税费用', 'Less: income tax', '6801'),
  total('net', '净利润', 'Net profit', 'gross -tax'),
]

/**
 * The object itself is the key under which cashByItem gathers money, so amounts must be looked up
 * with the very objects of ACTIVITIES.
 */
export interface CashFlowItem {
  name: Text
  /** 1 for money received, -1 for money paid. */
  sign: 1 | -1
  /** The codes of the other accounts in the vouchers that move money. */
  against: RegExp
  /** Takes entries in its own direction only; the rest goes on to later items. */
  oneWay?: boolean
}

const flow = (sign: 1 | -1, zh: string, en: string, against: RegExp, oneWay = false): CashFlowItem => ({
  name: [zh, en],
  sign,
  against,
  oneWay,
})

/** What no other item takes. */
export const SUNDRY = /^/

/**
 * The first matching item takes an entry, so order counts: 22210101 goes to suppliers before
 * /^2221/ can take it as tax, and 1606 to disposals before /^1[678]/. SUNDRY matches any code, but
 * cashByItem moves its two items to the end.
 */
export const ACTIVITIES: { name: Text; items: CashFlowItem[] }[] = [
  {
    name: ['经营活动', 'operating activities'],
    items: [
      flow(1, '销售商品、提供劳务收到的现金', 'Received from customers', /^(112[12]|220[35]|60|22210102)/),
      flow(1, '收到其他与经营活动有关的现金', 'Other operating receipts', SUNDRY, true),
      flow(-1, '购买商品、接受劳务支付的现金', 'Paid to suppliers', /^(1123|14|220[124]|5|22210101)/),
      flow(-1, '支付给职工以及为职工支付的现金', 'Paid to and for employees', /^2211/),
      flow(-1, '支付的各项税费', 'Taxes paid', /^2221/),
      flow(-1, '支付其他与经营活动有关的现金', 'Other operating payments', SUNDRY, true),
    ],
  },
  {
    name: ['投资活动', 'investing activities'],
    items: [
      flow(1, '取得投资收益、处置长期资产收到的现金', 'Investment income and disposals', /^(6111|1606)/),
      flow(-1, '购建长期资产支付的现金', 'Purchase of long-term assets', /^1[678]/),
    ],
  },
  {
    name: ['筹资活动', 'financing activities'],
    items: [
      flow(1, '吸收投资收到的现金', 'Capital contributions', /^400/),
      flow(1, '取得借款收到的现金', 'Loans received', /^2[05]01/, true),
      flow(-1, '偿还债务支付的现金', 'Loans repaid', /^2[05]01/, true),
      flow(-1, '分配利润、偿付利息支付的现金', 'Dividends and interest paid', /^(410|660301)/),
    ],
  },
]
