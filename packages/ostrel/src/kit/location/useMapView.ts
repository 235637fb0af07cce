/*
 * Holds the centre and zoom level of a map and changes them through pointers, wheel and keys. One
 * pointer drags: offset follows it, and the centre moves on release. Two pointers change the level
 * by the distance between them. A press or release restarts the gesture from the pointers still
 * down.
 */
import { reactive, ref, watch } from 'vue'
import type { Coordinates } from './location'
import { clampZoom, projectMercator, unprojectMercator, type Point } from './mercator'

const KEY_STEPS: Record<string, Point> = {
  ArrowLeft: { x: -80, y: 0 },
  ArrowRight: { x: 80, y: 0 },
  ArrowUp: { x: 0, y: -80 },
  ArrowDown: { x: 0, y: 80 },
}
const KEY_ZOOMS: Record<string, number> = { '+': 1, '=': 1, '-': -1 }

/** What a map shows, and the listeners through which the user pans and zooms it. */
export function useMapView(props: Coordinates & { zoom: number }) {
  const centre = ref<Coordinates>({ latitude: props.latitude, longitude: props.longitude })
  const level = ref(clampZoom(props.zoom))
  /** How far the running drag has come; the centre follows when it ends. */
  const offset = reactive({ x: 0, y: 0 })
  // A Map keeps insertion order, so with more than two pointers the two oldest make the pinch.
  const pointers = new Map<number, Point>()
  let dragStart: Point = { x: 0, y: 0 }
  let pinchStart = { distance: 0, level: 0 }

  // New coordinates from outside replace what the user has panned to and cancel the running
  // offset.
  watch([() => props.latitude, () => props.longitude], ([latitude, longitude]) => {
    centre.value = { latitude, longitude }
    rest()
  })
  watch(() => props.zoom, zoomTo)

  return {
    centre,
    level,
    offset,
    gestures: { pointerdown, pointermove, pointerup: release, pointercancel: release, wheel, keydown },
  }

  // Capturing the pointer keeps its moves and release coming after it has left the element.
  function pointerdown(event: PointerEvent) {
    ;(event.currentTarget as Element).setPointerCapture(event.pointerId)
    pointers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    restartGesture()
  }

  function pointermove({ pointerId, clientX: x, clientY: y }: PointerEvent) {
    if (!pointers.has(pointerId)) return
    pointers.set(pointerId, { x, y })
    // Spreading from 100 to 200 pixels adds log2(2) = 1 level. A start distance of 0 would divide
    // by zero.
    if (pointers.size === 1) Object.assign(offset, { x: x - dragStart.x, y: y - dragStart.y })
    else if (pinchStart.distance > 0) zoomTo(pinchStart.level + Math.log2(spread() / pinchStart.distance))
  }

  function release({ pointerId }: PointerEvent) {
    if (!pointers.delete(pointerId)) return
    // Dragging the map 50 pixels to the right moves its centre 50 to the left. This must come
    // before restartGesture, which clears the offset.
    if (pointers.size === 0) pan({ x: -offset.x, y: -offset.y })
    restartGesture()
  }

  function wheel(event: WheelEvent) {
    event.preventDefault()
    zoomTo(level.value + (event.deltaY < 0 ? 1 : -1))
  }

  function keydown(event: KeyboardEvent) {
    if (event.key in KEY_STEPS) pan(KEY_STEPS[event.key])
    else if (event.key in KEY_ZOOMS) zoomTo(level.value + KEY_ZOOMS[event.key])
    else return
    // Reached only for keys handled above; others keep their usual effect.
    event.preventDefault()
  }

  function restartGesture() {
    rest()
    if (pointers.size === 1) [dragStart] = pointers.values()
    if (pointers.size > 1) pinchStart = { distance: spread(), level: level.value }
  }

  function spread(): number {
    const [first, second] = pointers.values()
    return Math.hypot(first.x - second.x, first.y - second.y)
  }

  function pan(step: Point) {
    // Steps are pixels at the current level, so the same drag covers half the longitude one level
    // further in.
    const { x, y } = projectMercator(centre.value, level.value)
    centre.value = unprojectMercator({ x: x + step.x, y: y + step.y }, level.value)
  }

  function zoomTo(zoom: number) {
    level.value = clampZoom(zoom)
  }

  function rest() {
    Object.assign(offset, { x: 0, y: 0 })
  }
}
