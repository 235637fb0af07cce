/*
 * Holds the zoom and offset of a picture in a reactive view and hands out the listeners that
 * change them. A drag belongs to the pointer that began it, and events of other pointers are
 * passed over until release. At zoom 1 the offsets are 0 and a release may count as a swipe.
 */
import { reactive } from 'vue'

const MAX_ZOOM = 4
const WHEEL_STEP = 0.2
const SWIPE_DISTANCE = 50

/** The gallery's gestures: wheel and double click zoom; a drag pans a zoomed picture and otherwise steps on. */
export function useZoomAndSwipe(canZoom: () => boolean, step: (by: 1 | -1) => void) {
  const view = reactive({ zoom: 1, offsetX: 0, offsetY: 0 })
  let drag: { id: number; startX: number; startY: number; x: number; y: number } | undefined

  return {
    view,
    reset: () => zoomTo(1),
    listeners: { wheel, dblclick, pointerdown, pointermove, pointerup: release, pointercancel: release },
  }

  function zoomTo(zoom: number) {
    // Rounding to tenths stops the steps of 0.2 from drifting, since panning, double click and
    // swipe compare the zoom with exactly 1.
    view.zoom = Math.min(MAX_ZOOM, Math.max(1, Math.round(zoom * 10) / 10))
    if (view.zoom === 1) view.offsetX = view.offsetY = 0
  }

  function wheel(event: WheelEvent) {
    if (!canZoom()) return
    event.preventDefault()
    zoomTo(view.zoom - Math.sign(event.deltaY) * WHEEL_STEP)
  }

  function dblclick(event: MouseEvent) {
    if (canZoom() && !isOnControl(event)) zoomTo(view.zoom === 1 ? 2 : 1)
  }

  function pointerdown(event: PointerEvent) {
    if (isOnControl(event) || event.button) return
    const { pointerId: id, clientX: x, clientY: y } = event
    drag = { id, startX: x, startY: y, x, y }
    ;(event.currentTarget as Element).setPointerCapture?.(id)
  }

  function pointermove({ pointerId, clientX, clientY }: PointerEvent) {
    if (!drag || drag.id !== pointerId) return
    if (view.zoom > 1) {
      view.offsetX += clientX - drag.x
      view.offsetY += clientY - drag.y
    }
    drag.x = clientX
    drag.y = clientY
  }

  function release(event: PointerEvent) {
    if (!drag || drag.id !== event.pointerId) return
    // A cancelled pointer has no position.
    if (event.type === 'pointerup') pointermove(event)
    const across = drag.x - drag.startX
    // The way across must exceed both 50 pixels and the way up or down: 80 across and 30 down is a
    // swipe, 80 across and 90 down is not.
    const isSwipe = Math.abs(across) > Math.max(SWIPE_DISTANCE, Math.abs(drag.y - drag.startY))
    drag = undefined
    // A drag to the left steps forward.
    if (view.zoom === 1 && isSwipe) step(across < 0 ? 1 : -1)
  }
}

function isOnControl({ target }: Event): boolean {
  return target instanceof Element && !!target.closest('button, video')
}
