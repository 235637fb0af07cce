import { useDocumentVisibility, useTimeoutFn } from '@vueuse/core'
import {
  computed,
  onActivated,
  onDeactivated,
  onScopeDispose,
  ref,
  toValue,
  watch,
  type MaybeRefOrGetter,
} from 'vue'
import { isHandled } from '@/api/client'

interface PollingOptions {
  /** Polls only while this holds. */
  when?: () => unknown
  /** Runs at the start too; not needed for a loader's `reload`, which has loaded by itself. */
  immediate?: boolean
  /** While this holds it goes on though the page is hidden. */
  evenHidden?: () => unknown
}

/**
 * Repeats a task with a pause of so many milliseconds after each run, so that two never overlap. It rests while the page is
 * hidden or left, and catches up when the page is back. `refresh` runs it now, or joins the run under way.
 */
export function usePolling(
  task: () => unknown,
  pause: MaybeRefOrGetter<number>,
  { when = () => true, immediate = false, evenHidden = () => false }: PollingOptions = {},
): { refresh: () => Promise<void> } {
  const visibility = useDocumentVisibility()
  const isPageShown = ref(true)
  const isSeen = computed(() => isPageShown.value && (visibility.value !== 'hidden' || Boolean(evenHidden())))
  const isAwake = () => isSeen.value && Boolean(when())
  const timer = useTimeoutFn(refresh, pause, { immediate: false })
  let running: Promise<void> | undefined

  async function run(): Promise<void> {
    try {
      await task()
    } catch (error) {
      if (!isHandled(error)) console.error(error)
    }
  }

  function refresh(): Promise<void> {
    timer.stop()
    running ??= run().then(() => {
      running = undefined
      if (isAwake()) timer.start()
    })
    return running
  }

  watch(
    [isAwake, isSeen, () => toValue(pause)],
    ([awake], [wasAwake, wasSeen]) => {
      if (!awake) timer.stop()
      else if (wasSeen === false || (immediate && !wasAwake)) void refresh()
      else if (!running) timer.start()
    },
    { immediate: true },
  )
  onActivated(() => (isPageShown.value = true))
  onDeactivated(() => (isPageShown.value = false))
  onScopeDispose(() => (isPageShown.value = false))

  return { refresh }
}
