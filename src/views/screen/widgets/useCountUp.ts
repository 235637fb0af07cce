/*
 * Animates a number with a single frame loop: a new target cancels the loop before starting
 * another, and the end of the scope stops it.
 */
import { onScopeDispose, ref, watch, type Ref } from 'vue'

const DURATION = 900

/** Runs from the number that is shown to each new target, slowing down towards the end. */
export function useCountUp(target: Readonly<Ref<number | undefined>>) {
  const shown = ref(0)
  let frame = 0

  function runTo(end: number | undefined) {
    if (end === undefined) return
    cancelAnimationFrame(frame)
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      shown.value = end
      return
    }
    const [start, began] = [shown.value, performance.now()]
    frame = requestAnimationFrame(function step() {
      const done = Math.min(1, (performance.now() - began) / DURATION)
      // Halfway from 0 to 100, 0.5 ** 3 leaves 12.5 to go, so 87.5 is shown; at the end it is
      // exactly `end`.
      shown.value = end - (end - start) * (1 - done) ** 3
      if (done < 1) frame = requestAnimationFrame(step)
    })
  }

  watch(target, runTo, { immediate: true })
  onScopeDispose(() => cancelAnimationFrame(frame))
  return shown
}
