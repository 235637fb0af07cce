/** A sub-page, dialog, drawer or menu: when it goes, the focus returns to where it was before. */
const LAYERS = '.sub-page, body > *'
/** Marks what holds the focus for something else. */
const HOLDS = 'data-holds-focus'
/** Whatever takes the focus by itself, once the page has changed, does so within this time. */
const PAUSE = 100

interface Place {
  element: HTMLElement
  /** From the nearest one up to the layer. */
  around: HTMLElement[]
  /** The last place in the layer below. */
  before?: Place
}

let place: Place | undefined
let waiting: ReturnType<typeof setTimeout> | undefined

const layerOf = ({ around, element }: Place) => around.at(-1) ?? element
const isLost = ({ activeElement: active }: Document) =>
  !active || active === document.body || active.matches(':disabled')

/**
 * When the focused element is disabled or leaves the page, browsers drop the focus, and the next Tab begins at the top of
 * the page. With this, the nearest element around it that is still there holds the focus, until it can be used again.
 */
export function installFocusReturn(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement && !target.hasAttribute(HOLDS)) follow(placeOf(target))
  })
  // Who clicks on nothing wants the focus nowhere.
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    // On its way to another element it is nowhere for a moment.
    if (relatedTarget) return
    queueMicrotask(() => {
      if (isLost(document) && place?.element === target && isUsable(place.element)) forget()
    })
  })
  document.addEventListener('keydown', () => waiting && settle(), true)
}

/** Remembers what has the focus; the result gives it back. */
export function rememberFocus(): () => void {
  const remembered = isLost(document) ? undefined : placeOf(document.activeElement as HTMLElement)
  return () => goTo(remembered)
}

const changes = new MutationObserver(() => {
  waiting ??= setTimeout(settle, PAUSE)
})

function settle(): void {
  clearTimeout(waiting)
  waiting = undefined
  if (!place) return
  if (isLost(document)) goTo(place)
  else if (document.activeElement!.hasAttribute(HOLDS)) focus(place.element)
}

function placeOf(element: HTMLElement): Place {
  const around: HTMLElement[] = []
  for (let at = element; !at.matches(LAYERS) && at.parentElement;) around.push((at = at.parentElement))
  const found: Place = { element, around }
  let below = place
  for (let at = place; at; at = at.before) if (layerOf(at) === layerOf(found)) below = at.before
  return { ...found, before: below }
}

function follow(next: Place): void {
  place = next
  changes.disconnect()
  for (const each of [next.element, ...next.around, layerOf(next).parentElement ?? document.body])
    changes.observe(each, { childList: true, attributeFilter: ['disabled', 'inert', 'class', 'style'] })
}

function forget(): void {
  place = undefined
  changes.disconnect()
}

function goTo(wanted: Place | undefined): void {
  for (let at = wanted; at; at = at.before) {
    if (focus(at.element)) return
    if (at.around.some(hold)) return follow(at)
  }
  const main = document.querySelector('main')
  if (main) hold(main)
}

const isUsable = (element: Element) =>
  element.isConnected &&
  !element.matches(':disabled') &&
  !element.closest('[inert]') &&
  element.checkVisibility?.() !== false

function focus(element: HTMLElement): boolean {
  if (isUsable(element)) element.focus({ preventScroll: true })
  return document.activeElement === element && isUsable(element)
}

function hold(element: HTMLElement): boolean {
  const isOwn = !element.hasAttribute('tabindex')
  if (isOwn) element.tabIndex = -1
  element.setAttribute(HOLDS, '')
  function release(): void {
    element.removeAttribute(HOLDS)
    if (isOwn) element.removeAttribute('tabindex')
  }
  element.addEventListener('blur', release, { once: true })
  if (focus(element)) return true
  release()
  return false
}
