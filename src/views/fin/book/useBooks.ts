/*
 * Holds the state of three ledger views: the open tab, a query for each book and the table fed by
 * it. The queries share one range of periods, while accounts and other filters belong to a single
 * book.
 */
import { reactive, ref, toRefs } from 'vue'
import { getAuxLedger, getLedger, getTrialBalance } from '@/api/fin/report'
import { numbered } from '@/components/fin/ledgerCells'
import { useUnpagedTable } from '@/composables/useTable'
import type { AuxItemType } from '@/enums'
import { januaryOf, thisPeriod } from '@/utils/fin/period'

/** The three books over one range of periods; each keeps its answer until it is asked again. */
export function useBooks() {
  const tab = ref<'balance' | 'ledger' | 'aux'>('balance')
  const range = reactive({ begin: januaryOf(thisPeriod()), end: thisPeriod() })
  // toRefs keeps begin and end tied to the range, so a change on either side reaches all three
  // queries; spreading the range itself would copy the numbers once.
  const trialQuery = reactive({ ...toRefs(range), showZero: false })
  const ledgerQuery = reactive({ ...toRefs(range), accountId: null as number | null })
  const auxQuery = reactive({
    ...toRefs(range),
    dimension: 'PROJECT' as AuxItemType,
    accountId: null as number | null,
  })

  const trial = useUnpagedTable(getTrialBalance, trialQuery, { rows: ({ rows }) => rows })
  const ledger = useUnpagedTable(getLedger, ledgerQuery, { rows: (rows) => numbered(rows) })
  const aux = useUnpagedTable(getAuxLedger, auxQuery, { rows: (rows) => numbered(rows) })

  function showLedger(accountId: number) {
    // The account has to be set before the search, which asks with what the query then holds.
    ledgerQuery.accountId = accountId
    tab.value = 'ledger'
    ledger.search()
  }

  return { tab, range, trialQuery, ledgerQuery, auxQuery, trial, ledger, aux, showLedger }
}
