import { computed, nextTick, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'

/** A row and how far below the scroller's top edge it stands. */
export interface RowAnchor {
  id: string
  offset: number
}

export type VirtualMessageRows = Pick<
  ReturnType<typeof useVirtualMessageRows>,
  'isNearBottom' | 'keepPlace' | 'scrollToBottom' | 'scrollToId' | 'reset'
>

const ESTIMATED_HEIGHT = 96
const OVERSCAN = 720
const RENDER_ALL_UP_TO = 100
const NEAR_BOTTOM = 80
/** Rows that come into range have other heights than estimated, which may bring further rows into range. */
const SETTLE_ROUNDS = 5

/** Renders only the rows near the visible part of a long list, and keeps the reader's place while rows change. */
export function useVirtualMessageRows<Row extends { clientMsgId: string }>(
  messages: Readonly<Ref<readonly Row[]>>,
  scroller: Readonly<Ref<HTMLElement | null | undefined>>,
) {
  const content = shallowRef<HTMLElement>()
  const atBottom = ref(true)
  const viewportHeight = ref(0)
  /** How far the top edge of the viewport lies below the first row. */
  const position = ref(0)
  const layoutVersion = ref(0)
  const heights = new Map<string, number>()
  const elements = new Map<string, Element>()
  const callbacks = new Map<string, (element: unknown) => void>()
  let scrollTop = 0
  let contentTop = 0
  let lastWidth = 0
  let observer: ResizeObserver | undefined
  let observeFrame = 0
  /** Where the list is on its way to, until the rows are drawn there. */
  let destination: (() => number | undefined) | undefined
  let settling: Promise<void> | undefined
  let alive = true

  const indexes = computed(() => new Map(messages.value.map((row, index) => [row.clientMsgId, index])))
  const offsets = computed(() => {
    void layoutVersion.value
    const sums = [0]
    let total = 0
    for (const row of messages.value) sums.push((total += heights.get(row.clientMsgId) ?? ESTIMATED_HEIGHT))
    return sums
  })
  const enabled = computed(() => viewportHeight.value > 0 && messages.value.length > RENDER_ALL_UP_TO)
  const start = computed(() => (enabled.value ? rowIndexAt(offsets.value, position.value - OVERSCAN) : 0))
  const end = computed(() =>
    enabled.value
      ? rowIndexAt(offsets.value, Math.max(0, position.value) + viewportHeight.value + OVERSCAN) + 1
      : messages.value.length,
  )
  const range = computed(() => ({
    start: start.value,
    end: end.value,
    before: offsets.value[start.value]!,
    after: offsets.value.at(-1)! - offsets.value[end.value]!,
  }))
  const visible = computed(() => messages.value.slice(start.value, end.value))

  watch([start, end], keepFocus)
  onMounted(() => {
    measure()
    if (typeof ResizeObserver === 'undefined' || !scroller.value) return
    observer = new ResizeObserver(onResize)
    observer.observe(scroller.value)
    observeRows()
  })
  onBeforeUnmount(() => {
    alive = false
    observer?.disconnect()
    cancelAnimationFrame(observeFrame)
    elements.clear()
    callbacks.clear()
  })

  return {
    content,
    range,
    visible,
    atBottom,
    enabled,
    rowRef,
    isNearBottom,
    measure,
    capture,
    restore,
    keepPlace,
    scrollToBottom,
    scrollToId,
    onScroll,
    reset,
  }

  function rowRef(id: string) {
    const known = callbacks.get(id)
    if (known) return known
    const callback = (element: unknown) => {
      const old = elements.get(id)
      if (old === element) return
      if (old) observer?.unobserve(old)
      if (element instanceof Element) {
        elements.set(id, element)
        // Observing from within a size report would make the browser complain of a loop.
        observeFrame ||= requestAnimationFrame(observeRows)
      } else {
        elements.delete(id)
        callbacks.delete(id)
      }
    }
    callbacks.set(id, callback)
    return callback
  }

  function observeRows() {
    observeFrame = 0
    for (const element of elements.values()) observer?.observe(element)
  }

  /** A hidden list has no size and forgets its scroll position: what was last seen of it holds. */
  function shownScroller() {
    return alive && scroller.value?.clientHeight ? scroller.value : undefined
  }

  function measure() {
    const root = shownScroller()
    if (!root) return
    viewportHeight.value = root.clientHeight
    scrollTop = root.scrollTop
    const edge = root.getBoundingClientRect().top + root.clientTop
    if (content.value) contentTop = content.value.getBoundingClientRect().top - edge + scrollTop
    position.value = scrollTop - contentTop
  }

  function distanceToBottom() {
    const root = shownScroller()
    return root ? root.scrollHeight - root.scrollTop - root.clientHeight : 0
  }

  function isNearBottom() {
    return atBottom.value && (!!settling || distanceToBottom() <= NEAR_BOTTOM)
  }

  /** Takes note of the user's scrolling, whose event may be still to come. */
  function followUser() {
    const root = shownScroller()
    if (!root || settling || !lastWidth || root.scrollTop === scrollTop) return
    const distance = distanceToBottom()
    if ((root.scrollTop < scrollTop && distance >= 1) || distance > NEAR_BOTTOM) atBottom.value = false
    else if (distance <= 1) atBottom.value = true
    measure()
  }

  function onScroll() {
    const drawn = visible.value
    followUser()
    if (visible.value !== drawn) void restore(capture())
  }

  function keepFocus() {
    const row = document.activeElement?.closest<HTMLElement>('.osl-virtual-row')
    if (!enabled.value || !row || !scroller.value?.contains(row)) return
    const index = indexes.value.get(row.dataset.rowId ?? '') ?? -1
    if (index < start.value || index >= end.value) scroller.value.focus({ preventScroll: true })
  }

  /**
   * Taken from the heights last measured, since a size report comes when the rows have already moved. The row below
   * the topmost holds the place: the topmost may lose its time divider to an older page.
   */
  function capture(): RowAnchor | undefined {
    const index = Math.min(rowIndexAt(offsets.value, position.value) + 1, messages.value.length - 1)
    const row = messages.value[index]
    return row && { id: row.clientMsgId, offset: offsets.value[index]! - position.value }
  }

  function restore(anchor: RowAnchor | undefined) {
    return settle(() => {
      const index = anchor && indexes.value.get(anchor.id)
      return index === undefined ? undefined : offsets.value[index]! - anchor!.offset
    })
  }

  /** Makes a change to the rows: whoever follows the bottom stays there, anybody else stays where they read. */
  function keepPlace(change: () => void, mayFollow = true) {
    followUser()
    const follows = mayFollow && atBottom.value
    const anchor = capture()
    change()
    if (follows) return scrollToBottom()
    return destination ? settle(destination) : restore(anchor)
  }

  function scrollToBottom() {
    atBottom.value = true
    return settle(() => Infinity)
  }

  async function scrollToId(id: string) {
    if (!indexes.value.has(id)) return
    atBottom.value = false
    await settle(() => {
      const index = indexes.value.get(id)
      if (index === undefined) return undefined
      return (offsets.value[index]! + offsets.value[index + 1]! - viewportHeight.value) / 2
    })
    if (shownScroller() && distanceToBottom() <= 1) atBottom.value = true
  }

  /** Done before the browser paints or reports a scroll, so that the user neither sees it nor can get between. */
  function settle(target: () => number | undefined): Promise<void> {
    destination = target
    // The first drawing already has the right rows: those being read are never unmounted.
    position.value = Math.min(target() ?? position.value, lowestPosition())
    settling ??= drawAtDestination()
    return settling
  }

  function lowestPosition() {
    return atBottom.value ? offsets.value.at(-1)! - viewportHeight.value : offsets.value.at(-1)!
  }

  async function drawAtDestination() {
    for (let round = 0; round < SETTLE_ROUNDS; round++) {
      await nextTick()
      const root = shownScroller()
      if (!root) break
      const drawn = range.value
      measureRows()
      measure()
      const target = destination?.()
      const top = target === Infinity ? root.scrollHeight : contentTop + (target ?? position.value)
      if (Math.abs(top - scrollTop) > 0.5) root.scrollTop = top
      measure()
      if (
        round > 0 &&
        (['start', 'end', 'before', 'after'] as const).every((key) => drawn[key] === range.value[key])
      )
        break
    }
    destination = settling = undefined
  }

  function measureRows() {
    let changed = false
    for (const [id, element] of elements) {
      const { height } = element.getBoundingClientRect()
      if (height <= 0 || Math.abs(height - (heights.get(id) ?? ESTIMATED_HEIGHT)) <= 0.5) continue
      heights.set(id, height)
      changed = true
    }
    if (changed) layoutVersion.value++
  }

  function onResize() {
    const width = shownScroller()?.clientWidth ?? 0
    if (width) {
      void keepPlace(() => {
        if (!lastWidth || width === lastWidth) return
        heights.clear()
        measureRows()
        layoutVersion.value++
      })
    }
    lastWidth = width
  }

  function reset() {
    heights.clear()
    layoutVersion.value++
    atBottom.value = true
    position.value = 0
  }
}

/** The last row that begins at or above `position`. */
export function rowIndexAt(offsets: readonly number[], position: number): number {
  let low = 0
  let high = offsets.length - 2
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (offsets[middle]! <= position) low = middle
    else high = middle - 1
  }
  return low
}
