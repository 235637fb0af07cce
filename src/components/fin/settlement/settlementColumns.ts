/*
 * Describes the columns of a table of receipts or payments, with `conf` supplying the texts that
 * differ between the two. Most cells show a field of the row directly; the amount is put together
 * by `amountCell` from several fields.
 */
import type { Settlement } from '@/api/fin/settlement'
import { formatForeignAmount, isForeignCurrency } from '@/composables/fin/useCurrencies'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'
import { formatMoney, formatYuan, moneyText, toNumber } from '@/utils/number'
import { linesBelow } from '../bills/billColumns'
import type { SettlementConf } from './kinds'

/** The page draws the number, the voucher and the actions. */
export const settlementColumns = (conf: SettlementConf): TableColumn<Settlement>[] => [
  { title: translate('fin.settlementPage.no'), key: 'no', width: 150 },
  { title: conf.text('partner'), dataIndex: 'partnerName', width: 200 },
  { title: translate('common.field.date'), dataIndex: 'settleDate', width: 110 },
  {
    title: translate('common.field.amount'),
    key: 'amount',
    width: 150,
    align: 'right',
    // The column has a `key` and no `dataIndex`, so the cell works from the row and ignores the
    // value.
    render: (_, row) => amountCell(conf, row),
  },
  { title: translate('fin.settlementPage.account'), dataIndex: 'accountName', width: 140 },
  {
    title: translate('fin.settlementPage.methodShort'),
    dataIndex: 'method',
    width: 160,
    dict: 'fin_settle_method',
  },
  { title: translate('fin.settlementPage.voucher'), key: 'voucher', width: 130 },
  { title: translate('fin.settlementPage.createBy'), dataIndex: 'createByName', width: 100 },
  { title: translate('common.action.operation'), key: 'action', width: 130, fixed: 'right' },
]

/**
 * Puts the amount on top and below it, where they apply, the foreign amount with its rate, the
 * discount and the advance. A part that doesn't apply hands `false` or 0 to `linesBelow` instead
 * of a text. A refund is shown under its own label without a sign, so -200 and 200 both read as
 * 200. An advance is written in the settlement's currency if that is a foreign one.
 */
function amountCell(conf: SettlementConf, row: Settlement) {
  const { refund, amount, currency, amountFc, discountAmount, advanceAmount } = row
  const isForeign = isForeignCurrency(currency)
  return [
    refund ? `${translate('fin.refund.actualOut')} ${formatYuan(Math.abs(amount))}` : formatYuan(amount),
    linesBelow(
      isForeign &&
        formatForeignAmount(currency, refund ? Math.abs(amountFc ?? 0) : amountFc, row.exchangeRate),
      toNumber(discountAmount) &&
        translate('fin.settlementPage.discountN', { amount: formatMoney(discountAmount) }),
      toNumber(advanceAmount) &&
        conf.text('advanceN', {
          amount: isForeign ? moneyText(advanceAmount, currency) : formatMoney(advanceAmount),
        }),
    ),
  ]
}
