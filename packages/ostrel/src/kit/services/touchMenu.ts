import { watch, type Ref } from 'vue'

/** Later than the browsers that have a long press of their own. */
const HOLD_MS = 650
const STILL_PX = 10

/** On iPhones a long press raises no `contextmenu` event; within this element it does. */
export function useTouchMenu(container: Readonly<Ref<HTMLElement | null>>): void {
  watch(container, (element, _, onCleanup) => {
    if (!element) return
    const listening = new AbortController()
    let start: Touch | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let opened = false

    function raise() {
      const { target, clientX, clientY } = start!
      const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY })
      // Prevented means that somebody has opened a menu of their own.
      opened = !target.dispatchEvent(event)
    }

    function onStart({ touches }: TouchEvent) {
      clearTimeout(timer)
      opened = false
      start = touches[0]
      if (touches.length === 1) timer = setTimeout(raise, HOLD_MS)
    }

    function onMove({ touches: [finger] }: TouchEvent) {
      if (start && Math.hypot(finger.clientX - start.clientX, finger.clientY - start.clientY) > STILL_PX)
        clearTimeout(timer)
    }

    function onEnd(event: TouchEvent) {
      clearTimeout(timer)
      // Else the lifted finger would press whatever the menu has put under it.
      if (opened) event.preventDefault()
    }

    const { signal } = listening
    element.addEventListener('touchstart', onStart, { signal, passive: true })
    element.addEventListener('touchmove', onMove, { signal, passive: true })
    element.addEventListener('touchend', onEnd, { signal })
    for (const type of ['touchcancel', 'contextmenu'])
      element.addEventListener(type, () => clearTimeout(timer), { signal })
    onCleanup(() => {
      clearTimeout(timer)
      listening.abort()
    })
  })
}
