import { computed, reactive, shallowReactive } from 'vue'
import { useLoader } from '@/composables/useLoader'

/** What each card showed last: whoever comes back finds the page as it was until the answers are there. */
const lastRows = shallowReactive(new Map<string, unknown[]>())

/** The rows of one card of the workbench, which loads and fails on its own. */
export function useCard<Row>(
  name: string,
  request: () => Promise<Row[] | undefined>,
  { keepsRowsOnFailure = false } = {},
) {
  const { data, loading, failed, reload } = useLoader(request, undefined, {
    onLoaded: (rows) => lastRows.set(name, rows),
    onFailed: () => keepsRowsOnFailure || lastRows.delete(name),
  })
  const rows = computed(() => data.value ?? (lastRows.get(name) as Row[] | undefined) ?? [])
  return reactive({ name, rows, loading, failed, load: reload })
}
