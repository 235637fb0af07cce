/*
 * Turns a voucher into the description that `printDocuments` prints: head fields, a row for each
 * entry, a total row and the places for signatures. `totals` uses the same keys as the columns, so
 * a key that is renamed has to change in both places.
 */
import type { Voucher, VoucherEntry } from '@/api/fin/voucher'
import { printFieldName } from '@/composables/print/names'
import { printDocuments } from '@/composables/print/printDocuments'
import { auxNames } from '@/utils/fin/auxItems'
import { amountInCapitals } from '@/utils/fin/capitals'
import { formatPeriod } from '@/utils/fin/period'
import { isZhLocale, translate } from '@/utils/i18n'
import { formatMoney, formatMoneyOrBlank } from '@/utils/number'

/**
 * `text('title')` reads the message `fin.voucherDetail.title`.
 */
const text = (key: string, values?: Record<string, unknown>) => translate(`fin.voucherDetail.${key}`, values)

export function printVoucher(voucher: Voucher): Promise<void> {
  // The account column has no `key`, as `totals` holds nothing for it. The total in capitals goes
  // under `aux`, is made from the debit total and appears in a Chinese locale only. An absent
  // attachment count prints as 0.
  return printDocuments<VoucherEntry>(
    {
      title: text('title'),
      no: voucher.voucherNo,
      fields: [
        [translate('common.field.date'), voucher.voucherDate],
        [text('printPeriod'), formatPeriod(voucher.period)],
        [text('printAttachment'), text('attachmentN', { n: voucher.attachmentCount ?? 0 })],
      ],
      columns: [
        { key: 'summary', title: text('summary'), id: printFieldName('summary') },
        { title: text('account'), value: (entry) => `${entry.accountCode} ${entry.accountName}` },
        { key: 'aux', title: text('deptAux'), value: auxNames },
        {
          key: 'debit',
          title: text('debit'),
          align: 'right',
          // Entries use the variant that can leave the cell blank, while the totals go through
          // plain `formatMoney`.
          value: (entry) => formatMoneyOrBlank(entry.debit),
        },
        {
          key: 'credit',
          title: text('credit'),
          align: 'right',
          value: (entry) => formatMoneyOrBlank(entry.credit),
        },
      ],
      rows: voucher.entries,
      totals: {
        summary: translate('common.field.total'),
        aux: isZhLocale() ? amountInCapitals(voucher.totalDebit) : '',
        debit: formatMoney(voucher.totalDebit),
        credit: formatMoney(voucher.totalCredit),
      },
      signs: [
        [text('signPrepared'), voucher.createByName],
        [text('signApproved'), voucher.auditByName],
        [text('signPosted'), voucher.postByName],
        text('signManager'),
      ],
    },
    text('printTitle', { no: voucher.voucherNo }),
    'fin.voucher',
  )
}
