import { createWebHistory, type RouterHistory } from 'vue-router'
import { topmostClose } from '@/utils/layout/androidBack'
import { asBack } from '@/utils/layout/backPressed'

/**
 * Back first closes what lies on top of the page, as it does in the Android app. The browser has
 * gone back by then; it is sent forward again before the router hears of it, so that the history stays as it was.
 */
export function createLayeredHistory(): RouterHistory {
  /** Where the client itself has sent the browser. Until it is there, further presses of Back have no effect. */
  let goal: number | undefined

  // The router's own listener comes later, and so hears only what this one lets pass.
  addEventListener('popstate', (event) => {
    const { position, isEntrance } = event.state ?? {}
    const shown = Number(routes.state.position)
    if (goal === undefined && position === shown - 1 && topmostClose()) goal = shown
    if (goal === undefined && isEntrance) {
      event.stopImmediatePropagation()
      return history.back()
    }
    if (goal === undefined || position === undefined) return
    if (position !== goal) {
      event.stopImmediatePropagation()
      return history.go(goal - position)
    }
    goal = undefined
    if (position !== shown) return
    event.stopImmediatePropagation()
    asBack(() => topmostClose()?.())
  })

  const routes = createWebHistory()
  const { go } = routes
  routes.go = (delta, ...options) => {
    // The first page has none before it to arrive at.
    if (delta > 0 || routes.state.back) goal = Number(routes.state.position) + delta
    go(delta, ...options)
  }
  for (const touch of ['click', 'keydown'] as const)
    addEventListener(touch, ({ isTrusted }) => isTrusted && buildEntrance(routes), true)
  return routes
}

/**
 * Back would leave the site from the page that the user came in with, and nobody would hear of it. An entry of the same
 * address before it gives Back somewhere to land. Browsers skip what is put there without a touch of the user.
 */
function buildEntrance({ state, location, createHref }: RouterHistory): void {
  if (state.back || (history.state?.hasEntrance && !history.state.isEntrance)) return
  const address = createHref(location)
  history.replaceState({ ...state, position: Number(state.position) - 1, isEntrance: true }, '', address)
  history.pushState({ ...state, isEntrance: false, hasEntrance: true }, '', address)
}
