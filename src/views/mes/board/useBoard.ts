/*
 * Loads the board for the chosen line and loads it again every 30 seconds. An answer replaces last
 * and clears isStale; a failure only sets isStale, so the old board stays on view.
 */
import { useIntervalFn } from '@vueuse/core'
import { onActivated, onDeactivated, ref, shallowRef, watch } from 'vue'
import { getBoard, type Board } from '@/api/mes/board'
import { useLoader } from '@/composables/useLoader'
import { zonedDate } from '@/utils/date'

const REFRESH_EVERY = 30_000

/** The board's data. A display on the wall keeps the last answer through a failure, and a steady rhythm. */
export function useBoard() {
  const lineId = ref<number | null>(null)
  const autoRefresh = ref(true)
  const last = shallowRef<{ board: Board; lineId: number | null; time: string }>()
  const isStale = ref(false)

  const loader = useLoader(getBoard, () => ({ workCenterId: lineId.value ?? undefined }), {
    // The line comes from the query handed over with the answer, as lineId may have changed since.
    onLoaded(board, { workCenterId = null }) {
      last.value = { board, lineId: workCenterId, time: zonedDate().format('HH:mm:ss') }
      isStale.value = false
    },
    onFailed: () => (isStale.value = true),
  })

  let isLeft = false
  // A hidden or deactivated page only skips its ticks. The timer itself runs on, so the rhythm
  // stays the same.
  const timer = useIntervalFn(() => {
    if (!isLeft && !document.hidden) void loader.reload()
  }, REFRESH_EVERY)
  watch(autoRefresh, (isOn) => (isOn ? timer.resume() : timer.pause()))
  onActivated(() => (isLeft = false))
  onDeactivated(() => (isLeft = true))

  return { lineId, autoRefresh, last, isStale, loading: loader.loading, reload: loader.reload }
}
