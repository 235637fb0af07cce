import { computed, onActivated, reactive, shallowReactive } from 'vue'
import { useLoader } from '@/composables/useLoader'
import { cardRequests } from './cardRequests'

type Requests = typeof cardRequests
type RowOf<Name extends keyof Requests> = NonNullable<Awaited<ReturnType<Requests[Name]>>>[number]

/** What each card showed last: whoever comes back finds the page as it was until the answers are there. */
const lastRows = shallowReactive(new Map<string, unknown[]>())

/** The rows of one card of the workbench, which loads and fails on its own. */
export function useCard<Name extends keyof Requests>(name: Name, { keepsRowsOnFailure = false } = {}) {
  type Row = RowOf<Name>
  const request = cardRequests[name] as () => Promise<Row[] | undefined>
  const { data, loading, failed, reload } = useLoader(request, undefined, {
    onLoaded: (rows) => lastRows.set(name, rows),
    onFailed: () => keepsRowsOnFailure || lastRows.delete(name),
  })
  // Phones keep the page, while its user does what it has listed.
  onActivated(() => void (loading.value || reload()))
  const rows = computed(() => data.value ?? (lastRows.get(name) as Row[] | undefined) ?? [])
  return reactive({ name, rows, loading, failed, load: reload })
}
