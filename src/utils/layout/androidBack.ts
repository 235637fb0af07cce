import type { RouteLocationNormalizedLoaded, Router } from 'vue-router'
import { FIELD_WORK_ROOT } from './menus'
import { PHONE_TAB_PATHS } from './phoneTabs'

/** What covers the page and goes away with the Escape key. */
const LAYERS = '.ant-modal-wrap, .ant-drawer-open, #osl-chat-drawer, [class*=osl-][aria-modal=true]'
/** What lies on top of everything and hears only the keys that reach its field. */
const POPUPS = '.ant-select-dropdown, .ant-picker-dropdown, .drop-panel'
/** What a click on itself closes or leaves. */
const BACK_BUTTONS = '#subpage-host .back-btn, .osl-mobile-back'

const isInLayout = ({ matched }: Pick<RouteLocationNormalizedLoaded, 'matched'>) =>
  matched[0]?.name === 'Layout'

/** The one on top of all that are shown. */
function topmost(selector: string): HTMLElement | undefined {
  const shown = [...document.querySelectorAll<HTMLElement>(selector)].filter(
    (element) => element.getClientRects().length > 0,
  )
  return shown.at(-1)
}

/** How to close what lies on top of the page, if anything does. */
export function topmostClose(): (() => void) | undefined {
  const layer = topmost(POPUPS) ? document.activeElement : topmost(LAYERS)
  if (!layer) {
    const button = topmost(BACK_BUTTONS)
    return button && (() => button.click())
  }
  return () => {
    // As from a keyboard: what is open within closes alone.
    const { activeElement } = document
    const target = activeElement && layer.contains(activeElement) ? activeElement : layer
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true }))
  }
}

/**
 * The phone's back button: closes what is open, else leaves the page. False when there is nothing to go back to here
 * and null on an unknown address; the app then does what it does by itself.
 */
export function handleAndroidBack(router: Router, home: string): boolean | null {
  const close = topmostClose()
  if (close) {
    close()
    return true
  }

  const route = router.currentRoute.value
  if (!route.matched.length) return null
  if (route.path === home || route.name === 'Login') return false
  const { back } = router.options.history.state
  const previous = typeof back === 'string' && isInLayout(router.resolve(back)) ? back : undefined
  if (route.name === 'OperationManuals') {
    void router.replace(previous ?? home)
    return true
  }
  if (previous && !(PHONE_TAB_PATHS as readonly string[]).includes(route.path)) {
    router.back()
    return true
  }
  if (!isInLayout(route)) return false
  void router.replace(route.meta.fieldWork && route.path !== FIELD_WORK_ROOT ? FIELD_WORK_ROOT : home)
  return true
}
