/*
 * Defines the columns of the trial balance, the account ledger and the ledger by dimension. Period
 * amounts share one builder that leaves room for overrides, while balances differ: some show a
 * sign through a debit or credit word, others through a column of their own. Links to ledgers and
 * vouchers are handed in as callbacks, so the columns hold no state.
 */
import { h } from 'vue'
import type { AuxLedgerRow, LedgerRow, TrialBalance, TrialBalanceRow } from '@/api/fin/report'
import { accountLink } from '@/components/fin/ledgerCells'
import { voucherLink } from '@/components/fin/VoucherLink'
import type { ShowVoucher } from '@/composables/fin/useVoucherDialog'
import type { TableColumn } from '@/composables/useTable'
import type { AuxItemType } from '@/enums'
import { AUX_ITEMS } from '@/utils/fin/auxItems'
import { joinWords } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { formatMoneyOrBlank } from '@/utils/number'
import { formatAmount } from '@/utils/scm/lines'

const text = (key: string) => translate(`fin.book.${key}`)

/**
 * Entries written after a spread of this column replace its own, which is how the balances get
 * another render.
 */
const amountColumn = (title: string, dataIndex: string, width = 150) => ({
  title: text(title),
  dataIndex,
  width,
  align: 'right' as const,
  render: formatMoneyOrBlank,
})

/**
 * Keeps the debit and credit sums apart on two lines, where a row has just one balance.
 */
const bothSides = (debit?: number, credit?: number) => [
  h('div', `${text('dr')} ${formatAmount(debit)}`),
  h('div', `${text('cr')} ${formatAmount(credit)}`),
]

/**
 * The totals are read from the answer and not added up from the rows. They may be undefined, so
 * the columns can be built before an answer is there.
 */
export const trialColumns = (
  totals: TrialBalance | undefined,
  showLedger: (accountId: number) => void,
): TableColumn<TrialBalanceRow>[] => [
  {
    title: text('account'),
    key: 'account',
    width: 300,
    // Each level below the first is indented by 16px: level 1 by 0, level 3 by 32px. Only the
    // first is set in heavier type.
    render: (_, row) =>
      h(
        'div',
        { style: { paddingLeft: `${(row.level - 1) * 16}px`, fontWeight: row.level === 1 ? 500 : 400 } },
        accountLink(row, () => showLedger(row.accountId)),
      ),
  },
  {
    title: text('direction'),
    dataIndex: 'direction',
    width: 80,
    render: (direction) => text(direction === 'DEBIT' ? 'dr' : 'cr'),
  },
  {
    ...amountColumn('openBalance', 'openBalance'),
    total: () => bothSides(totals?.openDebit, totals?.openCredit),
  },
  { ...amountColumn('periodDebit', 'debit'), total: () => formatAmount(totals?.debit) },
  { ...amountColumn('periodCredit', 'credit'), total: () => formatAmount(totals?.credit) },
  {
    ...amountColumn('closeBalance', 'closeBalance'),
    total: () => bothSides(totals?.closeDebit, totals?.closeCredit),
  },
]

/**
 * The balance is shown without its sign because the side column before it names the side.
 */
export const ledgerColumns = (showVoucher?: ShowVoucher): TableColumn<LedgerRow>[] => [
  { title: translate('common.field.date'), dataIndex: 'entryDate', width: 110 },
  { title: text('voucherNo'), key: 'voucher', width: 130, render: (_, row) => voucherLink(row, showVoucher) },
  { title: text('summary'), dataIndex: 'summary', width: 200, ellipsis: true },
  {
    title: text('account'),
    key: 'account',
    width: 170,
    // A row without an account code leaves the cell empty.
    render: (_, row) => row.accountCode && joinWords(row.accountCode, row.accountName),
  },
  amountColumn('debit', 'debit', 130),
  amountColumn('credit', 'credit', 130),
  { title: text('direction'), dataIndex: 'side', width: 64, align: 'center' },
  { ...amountColumn('balance', 'balance'), render: (balance) => formatAmount(Math.abs(balance)) },
]

/**
 * The heading is the label of the chosen dimension, so the columns have to be built anew when it
 * changes.
 */
export const auxColumns = (dimension: AuxItemType): TableColumn<AuxLedgerRow>[] => [
  {
    title: AUX_ITEMS.find(({ value }) => value === dimension)?.label,
    key: 'item',
    width: 240,
    render: (_, row) => joinWords(row.auxCode, row.auxName),
  },
  {
    title: text('account'),
    key: 'account',
    width: 220,
    render: (_, row) => joinWords(row.accountCode, row.accountName),
  },
  amountColumn('periodDebit', 'debit'),
  amountColumn('periodCredit', 'credit'),
  {
    ...amountColumn('closeBalance', 'balance', 170),
    // The sign becomes a word: -50 is shown as credit 50, and 0 counts as debit.
    render: (balance) => `${text(balance >= 0 ? 'dr' : 'cr')} ${formatAmount(Math.abs(balance))}`,
  },
]
