/*
 * Defines the columns of the register of bills for either kind, which picks the titles and the
 * wording about invoices. Main amounts are in yuan, with original currency, tax and what remains
 * on the lines below. Those lines are written as conditions: `linesBelow` drops whatever is falsy,
 * so a case that doesn't apply simply yields false or 0. Cells for vouchers and settlement are put
 * together by helpers at the end.
 */
import { h } from 'vue'
import type { Bill, BillKind } from '@/api/fin/bill'
import DictTag from '@/components/common/DictTag.vue'
import { voucherLink } from '@/components/fin/VoucherLink'
import { markNegative } from '@/components/table/moneyColumns'
import { isForeignCurrency } from '@/composables/fin/useCurrencies'
import type { ShowVoucher } from '@/composables/fin/useVoucherDialog'
import type { TableColumn } from '@/composables/useTable'
import { getTodayDate } from '@/utils/date'
import { openAmount, openInCurrency } from '@/utils/fin/bill'
import { translate } from '@/utils/i18n'
import { formatMoney, formatYuan, moneyText, toNumber } from '@/utils/number'
import { linesBelow } from './billColumns'

const DAY = 86_400_000

const text = (key: string, values?: Record<string, unknown>) => translate(`fin.billPage.${key}`, values)
/**
 * A missing amount is printed as 0, so the line still appears.
 */
const amountText = (key: string, amount: unknown) => text(key, { amount: formatMoney(amount ?? 0) })
const red = (line: string) => h('span', { class: 'qty-negative' }, line)

/**
 * Gives whole days and never less than 0. A settled bill or one without a due date is not overdue.
 */
export function overdueDays(
  { status, dueDate }: Pick<Bill, 'status' | 'dueDate'>,
  today = getTodayDate(),
): number {
  if (status === 'SETTLED' || !dueDate) return 0
  // Cutting off the time leaves a plain date, which is parsed as midnight UTC, so no change to
  // summer time can produce a fraction. Due on 2026-01-30 and seen on 2026-02-02 gives 3; due
  // today gives 0.
  return Math.max(0, (Date.parse(today) - Date.parse(dueDate.slice(0, 10))) / DAY)
}

export const partnerColumn = (kind: BillKind) => ({
  title: text(`${kind}.partner`),
  dataIndex: 'partnerName',
  width: 185,
  below: ({ partnerCode }: { partnerCode: string }) => partnerCode,
})

/**
 * Without `showVoucher` the voucher numbers are plain text and open nothing.
 */
export const registerColumns = (kind: BillKind, showVoucher?: ShowVoucher): TableColumn<Bill>[] => [
  {
    title: text('billNo'),
    dataIndex: 'billNo',
    width: 150,
    // In a column of its own it would be out of sight on small screens.
    below: ({ status }) => h(DictTag, { type: 'fin_bill_status', value: status }),
    exportAs: [
      { title: text('billNo'), dataIndex: 'billNo', width: 150 },
      { title: translate('common.field.status'), dataIndex: 'status', width: 90, dict: 'fin_bill_status' },
    ],
  },
  partnerColumn(kind),
  {
    title: text('dateDue'),
    key: 'dateDue',
    width: 110,
    render: (_, { billDate }) => billDate,
    below(bill) {
      // With 0 days the due date is shown instead, as it is for a credit note however old. Without
      // a due date there is no line.
      const [n, date] = [overdueDays(bill), bill.dueDate]
      // Nobody has to pay a credit note.
      return n && bill.amount > 0 ? red(text('overdueDays', { n })) : date && text('dueOn', { date })
    },
  },
  {
    title: translate('common.field.amount'),
    key: 'amount',
    width: 115,
    align: 'right',
    // Unlike the shared amount column, this one puts yuan on top even for a foreign bill, whose
    // original amount and rate go below.
    render: (_, { amount, taxAmount, currency, amountFc, exchangeRate }) => [
      markNegative(amount, formatYuan(amount)),
      linesBelow(
        amountText('taxN', taxAmount),
        isForeignCurrency(currency) && text('originalN', { amount: moneyText(amountFc, currency) }),
        isForeignCurrency(currency) && `${currency} @${Number(exchangeRate)}`,
      ),
    ],
  },
  {
    title: text('settled'),
    key: 'settled',
    width: 130,
    align: 'right',
    render: (_, bill) => settledCell(bill),
  },
  {
    title: text(`${kind}.invoiced`),
    key: 'invoiced',
    width: 130,
    align: 'right',
    render: (_, { invoicedAmount }) => formatYuan(invoicedAmount ?? 0),
    // Of 100 with 60 invoiced, 40 are reported as not invoiced; from 100 on, everything counts as
    // invoiced. Bills of 0 or less get no line, as the comparison yields false.
    below({ amount, invoicedAmount }) {
      const missing = amount - toNumber(invoicedAmount)
      return amount > 0 && amountText(`${kind}.${missing > 0 ? 'notInvoiced' : 'invoicedAll'}`, missing)
    },
  },
  {
    title: text('source'),
    dataIndex: 'sourceType',
    width: 130,
    dict: 'fin_bill_source',
    // An empty source number also gives way to the remark, which `??` would not do.
    below: (bill) => bill.sourceNo || bill.remark,
  },
  {
    title: text('voucher'),
    key: 'voucher',
    width: 120,
    render: (_, bill) => voucherCell(bill, showVoucher),
  },
]

/**
 * A bill without a voucher says why: one entered by hand is worded differently from one whose
 * voucher hasn't been generated.
 */
const voucherCell = (bill: Bill, show?: ShowVoucher) =>
  bill.voucherId
    ? voucherLink(bill, show)
    : text(bill.sourceType === 'MANUAL' ? 'noVoucherOpening' : 'notGenerated')

/**
 * What remains is given in yuan for every bill and once more in the original currency for a
 * foreign one. Bad debt and discount go through `toNumber` first, because a text such as "0.00" is
 * truthy and would print a line about nothing.
 */
const settledCell = (bill: Bill) => [
  formatYuan(bill.settledAmount),
  linesBelow(
    amountText('remainingN', openAmount(bill)),
    isForeignCurrency(bill.currency) &&
      text('originalSettled', {
        settled: formatMoney(bill.settledFc ?? 0),
        remaining: formatMoney(openInCurrency(bill)),
      }),
    toNumber(bill.badDebtAmount) && red(amountText('badDebtN', bill.badDebtAmount)),
    toNumber(bill.discountAmount) && amountText('discountN', bill.discountAmount),
  ),
]
