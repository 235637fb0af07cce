import { nextTick, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { halfWidth } from '@/utils/halfWidth'
import { newest } from '@/utils/newest'

interface ServerSearchOptions<Row> {
  /** How many milliseconds the typing must rest before the server is asked. */
  pause?: number
  /** Sees every answer that counts. */
  onFound?: (rows: Row[], text: string) => void
}

/** The list of a select that asks the server for what is typed. Pages use `<search-select>`. */
export function useServerSearch<Row>(
  find: (text: string) => Promise<Row[] | null | undefined>,
  { pause = 300, onFound }: ServerSearchOptions<Row> = {},
) {
  const text = ref('')
  const rows = shallowRef<Row[]>([])
  const loading = ref(false)
  const waiting = ref(false)
  const failed = ref(false)
  let typing: ReturnType<typeof setTimeout> | undefined
  const begin = newest()
  let running: Promise<void> | undefined

  onScopeDispose(stop)

  return reactive({ text, rows, loading, failed, isBusy, isKnown, type, find: findNow, load, stop, forget })

  /** While the rows belong to another text than the one typed. */
  function isBusy() {
    return waiting.value || loading.value
  }

  /** Whether the rows are what matches a text. */
  function isKnown(typed: string) {
    return typed === text.value && !isBusy() && !failed.value
  }

  function type(typed: string) {
    // A select reports its own clearing, too.
    if (typed === text.value) return
    stop()
    text.value = typed
    waiting.value = true
    typing = setTimeout(load, pause)
  }

  /** Asks without waiting for further keys; answers whether it worked. */
  async function findNow(typed: string) {
    const isAsked = typed === text.value && loading.value
    text.value = typed
    await (isAsked ? running : load())
    return !failed.value
  }

  function load() {
    return (running = ask())
  }

  async function ask() {
    stop()
    const isCurrent = begin()
    loading.value = true
    try {
      const found = (await find(halfWidth(text.value))) ?? []
      if (!isCurrent()) return
      // The kit highlights the first match only when the list changes its length.
      rows.value = []
      await nextTick()
      if (!isCurrent()) return
      rows.value = found
      failed.value = false
      onFound?.(found, text.value)
    } catch {
      if (!isCurrent()) return
      rows.value = []
      failed.value = true
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  /** Ends the waiting search and drops the answers that are under way. */
  function stop() {
    clearTimeout(typing)
    begin()
    waiting.value = loading.value = false
  }

  function forget() {
    stop()
    text.value = ''
    rows.value = []
    failed.value = false
  }
}
