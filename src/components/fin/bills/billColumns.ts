/*
 * Builds the cells and column definitions that several tables of bills have in common. The columns
 * are functions, so their titles are translated when a table asks for them and not when the module
 * loads. In each money column `render` gives the main value in the bill's own currency, and
 * `below` gives a second line or a false value for none.
 */
import { h, type VNodeChild } from 'vue'
import type { Bill } from '@/api/fin/bill'
import DictTag from '@/components/common/DictTag.vue'
import { keepWhole } from '@/components/table/cellText'
import { markNegative } from '@/components/table/moneyColumns'
import { isForeignCurrency } from '@/composables/fin/useCurrencies'
import type { TableColumn } from '@/composables/useTable'
import { openInCurrency } from '@/utils/fin/bill'
import { translate } from '@/utils/i18n'
import { formatMoney, formatYuan, moneyText } from '@/utils/number'

type Source = Pick<Bill, 'sourceType' | 'sourceNo'>

export const billSource = ({ sourceType, sourceNo }: Source): VNodeChild => [
  h(DictTag, { type: 'fin_bill_source', value: sourceType }),
  ' ',
  h('small', sourceNo ?? ''),
]

/** The grey lines below a cell's value, where there are several. */
export const linesBelow = (...lines: VNodeChild[]): VNodeChild =>
  lines.filter(Boolean).map((line) => h('div', { class: 'cell-below' }, [keepWhole(line)]))

/**
 * Only formats: the amount must already be in the bill's currency, since nothing is converted
 * here.
 */
const ownMoney = ({ currency }: Bill, amount: number) =>
  markNegative(amount, isForeignCurrency(currency) ? moneyText(amount, currency) : formatMoney(amount))

/** The columns that tables of bills share. */
export const billColumn = {
  no: (title = translate('fin.billSettleTable.billNo')) => ({ title, dataIndex: 'billNo', width: 150 }),
  source: <Row extends Source = Bill>(): TableColumn<Row> => ({
    title: translate('fin.billSettleTable.source'),
    key: 'source',
    width: 160,
    render: (_, bill) => billSource(bill),
  }),
  billDate: (title = translate('fin.billSettleTable.billDate')) => ({
    title,
    dataIndex: 'billDate',
    width: 110,
  }),
  dueDate: () => ({ title: translate('fin.billSettleTable.dueDate'), dataIndex: 'dueDate', width: 110 }),
  amount: <Row extends Bill = Bill>(): TableColumn<Row> => ({
    title: translate('common.field.amount'),
    key: 'amount',
    width: 130,
    align: 'right',
    // A foreign bill without a foreign amount shows 0. Falling back to the yuan amount would print
    // it under the wrong currency.
    render: (_, bill) =>
      ownMoney(bill, isForeignCurrency(bill.currency) ? (bill.amountFc ?? 0) : bill.amount),
    below: ({ currency, amount, exchangeRate }) =>
      isForeignCurrency(currency) && `${formatYuan(amount)} @${Number(exchangeRate)}`,
  }),
  // `inApproval` is optional, so tables that don't know it can use the column too and just lack
  // the second line.
  open: <Row extends Bill & { inApproval?: number } = Bill>(): TableColumn<Row> => ({
    title: translate('fin.billSettleTable.remaining'),
    key: 'open',
    width: 130,
    align: 'right',
    render: (_, bill) => ownMoney(bill, openInCurrency(bill)),
    // The amount in approval is printed in the bill's currency without conversion, so it has to be
    // supplied in that currency. `Boolean` turns a 0 into false.
    below: ({ currency, inApproval }) =>
      Boolean(inApproval) &&
      translate('fin.billSettleTable.inApproval', { amount: moneyText(inApproval, currency) }),
  }),
}
