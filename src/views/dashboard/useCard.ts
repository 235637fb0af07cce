import { onMounted, reactive, ref, shallowRef } from 'vue'

/** What each card showed last: whoever comes back finds the page as it was until the answers are there. */
const lastRows = new Map<string, unknown[]>()

/** The rows of one card of the workbench, which loads and fails on its own. */
export function useCard<Row>(name: string, request: () => Promise<Row[] | undefined>) {
  const rows = shallowRef((lastRows.get(name) ?? []) as Row[])
  const loading = ref(true)
  const failed = ref(false)

  async function load() {
    loading.value = true
    try {
      rows.value = (await request()) ?? []
      lastRows.set(name, rows.value)
      failed.value = false
    } catch {
      // The request has told of it; the card offers another try.
      failed.value = true
    } finally {
      loading.value = false
    }
  }

  onMounted(load)
  return reactive({ rows, loading, failed, load })
}
