/*
 * Turns imported rows into bank transactions, with income positive and expense negative.
 */
import type { BankTransaction } from '@/api/fin/bank'
import { translate } from '@/utils/i18n'
import type { ImportError, ImportRow } from '@/utils/importRows'
import { round2, toNumber } from '@/utils/number'

/** Banks give either one signed amount, or income and expense. */
export function readStatementRows(rows: ImportRow[]): { lines: BankTransaction[]; errors: ImportError[] } {
  const errors: ImportError[] = []
  const lines = rows.map(({ rowNum, data }) => {
    // A given amount wins over the other two cells, even when it is 0.
    const amount = round2(toNumber(data.amount ?? toNumber(data.income) - toNumber(data.expense)))
    // The row stays in lines as well, so callers have to look at errors before using them.
    if (!amount) errors.push({ rowNum, message: translate('fin.bank.needAmount') })
    return {
      txnDate: data.txnDate,
      amount,
      summary: data.summary || null,
      refNo: data.refNo || null,
    } as BankTransaction
  })
  return { lines, errors }
}
