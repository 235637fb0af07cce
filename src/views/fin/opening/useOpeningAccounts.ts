/*
 * Loads the opening balances into a draft, lets the user edit or import them, and saves them once
 * debit equals credit. Rows and totals both read the draft, so an import changes what is shown and
 * checked but isn't stored until it is saved.
 */
import { computed } from 'vue'
import { getOpeningAccounts, saveOpeningAccounts, type OpeningAccountRow } from '@/api/fin/opening'
import { useDraft } from '@/composables/useDraft'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import type { ImportResult, ImportRow } from '@/utils/importRows'
import { round2, sumBy, toNumber } from '@/utils/number'

export type AccountLine = OpeningAccountRow & { key: string }
export type OpeningAccounts = ReturnType<typeof useOpeningAccounts>

/**
 * Zero becomes null, so that accounts without a balance show empty cells; 0.004 rounds to zero and
 * ends up empty too.
 */
const amountOrEmpty = (value: unknown) => round2(toNumber(value)) || null

const toLine = (row: OpeningAccountRow): AccountLine => ({
  ...row,
  key: row.code,
  debit: amountOrEmpty(row.debit),
  credit: amountOrEmpty(row.credit),
})

/** The opening balances of all leaf accounts, which are saved as a whole. */
export function useOpeningAccounts(onSaved: () => unknown) {
  const loader = useLoader(getOpeningAccounts)
  const { draft, saving, save } = useDraft(() => loader.data.value, {
    toDraft: (accounts = []) => ({ rows: accounts.map(toLine) }),
    check: mayBeSaved,
    // Accounts with neither side filled aren't sent; where only one side is filled, the other goes
    // as 0.
    send: ({ rows: lines }) =>
      saveOpeningAccounts(
        lines.flatMap(({ accountId, debit, credit }) =>
          debit || credit ? { accountId, debit: debit ?? 0, credit: credit ?? 0 } : [],
        ),
      ),
    successKey: 'fin.opening.accountsSaved',
    // Saving also refreshes what the caller shows, and both are awaited together.
    reload: () => Promise.all([loader.reload(), onSaved()]),
  })
  const rows = computed({
    get: (): AccountLine[] => draft.value.rows,
    set: (lines) => (draft.value.rows = lines),
  })
  const totals = computed(() => {
    const [debit, credit] = [sumBy(rows.value, 'debit'), sumBy(rows.value, 'credit')]
    // Sums of decimals can leave a tiny residue, so without rounding balanced books could fail the
    // comparison with 0.
    return { debit, credit, difference: round2(debit - credit) }
  })

  return { loader, rows, totals, saving, save, fill }

  function mayBeSaved(): boolean {
    const isBalanced = totals.value.difference === 0
    if (!isBalanced) message.warning(translate('fin.opening.notBalanced'))
    return isBalanced
  }

  // Checks every row of the sheet first, so the user gets all errors at once and the draft is
  // either filled completely or left alone.
  async function fill({ rows: sheet }: { rows: ImportRow[] }): Promise<ImportResult> {
    const codes = new Set(rows.value.map(({ code }) => code))
    const errors = sheet.flatMap(({ rowNum, data: { code, debit, credit } }) => {
      // Accounts can't be added by an import; an unknown code is an error.
      if (!codes.has(String(code)))
        return { rowNum, message: translate('fin.opening.accountNotFound', { code }) }
      const isNegative = toNumber(debit) < 0 || toNumber(credit) < 0
      return isNegative ? { rowNum, message: translate('fin.opening.amountNegative') } : []
    })
    if (errors.length) return { imported: 0, errors }

    // If a code occurs twice, its last row wins.
    const given = new Map(sheet.map(({ data }) => [String(data.code), data]))
    rows.value = rows.value.map((row) => {
      const data = given.get(row.code)
      // A listed account takes both sides from the sheet, so an empty cell clears the old amount.
      // Accounts that aren't listed keep theirs.
      return data ? { ...row, debit: amountOrEmpty(data.debit), credit: amountOrEmpty(data.credit) } : row
    })
    message.info(translate('fin.opening.filledAccounts'))
    return { imported: sheet.length, errors }
  }
}
