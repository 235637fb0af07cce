import { createWebHistory, type RouterHistory } from 'vue-router'
import { PHONE_WIDTH } from '@/utils/constants'
import { topmostClose } from '@/utils/layout/androidBack'

/**
 * In a phone's browser, Back first closes what lies on top of the page, as it does in the Android app. The browser has
 * gone back by then; it is sent forward again before the router hears of it, so that the history stays as it was.
 */
export function createLayeredHistory(): RouterHistory {
  /** A step of the client itself, such as that of a detail which closes by leaving its address. */
  let isOwn = false
  let isReturning = false

  // The router's own listener comes later, and so hears only what this one lets pass.
  addEventListener('popstate', (event) => {
    const steps = Number(routes.state.position) - Number(event.state?.position)
    const isBack = steps === 1 && !isOwn && matchMedia(PHONE_WIDTH).matches
    isOwn = false
    if (isReturning) {
      event.stopImmediatePropagation()
      if (steps) return history.go(steps)
      isReturning = false
      topmostClose()?.()
    } else if (isBack && topmostClose()) {
      event.stopImmediatePropagation()
      isReturning = true
      history.go(1)
    }
  })

  const routes = createWebHistory()
  const { go } = routes
  routes.go = (...step) => {
    isOwn = true
    go(...step)
  }
  return routes
}
