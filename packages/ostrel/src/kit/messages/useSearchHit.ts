/*
 * Scrolls to a message, keeps its id in `highlightedId` for 2800 ms and moves the focus to it once
 * it is drawn. A new highlight replaces the one before, and unmounting ends it.
 */
import { nextTick, onBeforeUnmount, ref, type Ref } from 'vue'
import type { VirtualMessageRows } from './useVirtualMessageRows'

const HIGHLIGHT_MS = 2800

/** Brings a searched message into the middle and lights it up for a moment. */
export function useSearchHit(rows: VirtualMessageRows, scroller: Readonly<Ref<HTMLElement | null>>) {
  const highlightedId = ref('')
  let timer: ReturnType<typeof setTimeout> | undefined

  onBeforeUnmount(clearHighlight)
  return { highlightedId, highlightMessage, clearHighlight }

  function clearHighlight() {
    clearTimeout(timer)
    highlightedId.value = ''
  }

  async function highlightMessage(id: string) {
    // Stops the earlier timer too, which would otherwise put out the new highlight early.
    clearHighlight()
    highlightedId.value = id
    timer = setTimeout(clearHighlight, HIGHLIGHT_MS)
    await rows.scrollToId(id)
    await nextTick()
    // The scroll may outlast the highlight, or another search may have taken over.
    if (highlightedId.value === id)
      scroller.value?.querySelector<HTMLElement>('.is-search-hit')?.focus({ preventScroll: true })
  }
}
