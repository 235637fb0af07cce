import { computed, ref } from 'vue'
import {
  getOpeningAccounts,
  saveOpeningAccounts,
  type OpeningAccountRow,
  type OpeningBalance,
} from '@/api/fin/opening'
import { useAction } from '@/composables/useAction'
import { useChanges, useDirtyGuard } from '@/composables/useDirtyGuard'
import { useLoader } from '@/composables/useLoader'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'
import type { ImportResult, ImportRow } from '@/utils/importRows'
import { round2, sumBy, toNumber } from '@/utils/number'

export type AccountLine = OpeningAccountRow & { key: string }
export type OpeningAccounts = ReturnType<typeof useOpeningAccounts>

const amountOrEmpty = (value: unknown) => round2(toNumber(value)) || null

/** The opening balances of all leaf accounts, which are saved as a whole. */
export function useOpeningAccounts(onSaved: () => unknown) {
  const rows = ref<AccountLine[]>([])
  const saving = ref(false)
  const loader = useLoader(getOpeningAccounts, undefined, { onLoaded: showSaved })
  const { dirty, markSaved } = useChanges(() => rows.value)
  const totals = computed(() => {
    const [debit, credit] = [sumBy(rows.value, 'debit'), sumBy(rows.value, 'credit')]
    return { debit, credit, difference: round2(debit - credit) }
  })
  const send = useAction((items: OpeningBalance[]) => saveOpeningAccounts(items), {
    loading: saving,
    successKey: 'fin.opening.accountsSaved',
    reload() {
      markSaved()
      return Promise.all([loader.reload(), onSaved()])
    },
  })
  useDirtyGuard(dirty, saving, showSaved)

  return { loader, rows, totals, saving, save, fill }

  function showSaved(): void {
    rows.value = (loader.data.value ?? []).map((row) => ({
      ...row,
      key: row.code,
      debit: amountOrEmpty(row.debit),
      credit: amountOrEmpty(row.credit),
    }))
    markSaved()
  }

  async function save(): Promise<void> {
    // No rows balance too, and saving them would wipe every balance.
    if (!loader.data.value) return
    if (totals.value.difference !== 0) return void message.warning(translate('fin.opening.notBalanced'))
    const filled = rows.value.filter(({ debit, credit }) => debit || credit)
    await send(
      filled.map(({ accountId, debit, credit }) => ({ accountId, debit: debit ?? 0, credit: credit ?? 0 })),
    )
  }

  async function fill({ rows: sheet }: { rows: ImportRow[] }): Promise<ImportResult> {
    const codes = new Set(rows.value.map(({ code }) => code))
    const errors = sheet.flatMap(({ rowNum, data: { code, debit, credit } }) => {
      if (!codes.has(String(code)))
        return { rowNum, message: translate('fin.opening.accountNotFound', { code }) }
      const isNegative = toNumber(debit) < 0 || toNumber(credit) < 0
      return isNegative ? { rowNum, message: translate('fin.opening.amountNegative') } : []
    })
    if (errors.length) return { imported: 0, errors }

    const given = new Map(sheet.map(({ data }) => [String(data.code), data]))
    rows.value = rows.value.map((row) => {
      const data = given.get(row.code)
      return data ? { ...row, debit: amountOrEmpty(data.debit), credit: amountOrEmpty(data.credit) } : row
    })
    message.info(translate('fin.opening.filledAccounts'))
    return { imported: sheet.length, errors }
  }
}
