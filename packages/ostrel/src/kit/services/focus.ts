import { nextTick, onBeforeUnmount, onMounted } from 'vue'

const FOCUSABLE = ':is(button, input, textarea, select):not(:disabled), [href], [tabindex]'

export function focusOnMount(element: unknown): void {
  if (element instanceof HTMLElement) void nextTick(() => element.focus({ preventScroll: true }))
}

/** The key handler of a modal dialog, on the dialog's element. */
export function trapDialogFocus(event: KeyboardEvent, close: () => void): void {
  // An input method uses Escape to drop its candidates.
  if (event.key === 'Escape' && !event.isComposing) {
    event.preventDefault()
    close()
  }
  if (event.key !== 'Tab') return
  const dialog = event.currentTarget as HTMLElement
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.getAttribute('tabindex') !== '-1' && !element.hidden,
  )
  const edges = event.shiftKey ? [dialog, stops[0]] : [stops.at(-1)]
  if (stops.length && !edges.includes(document.activeElement as HTMLElement)) return
  event.preventDefault()
  const next = stops.at(event.shiftKey ? -1 : 0) ?? dialog
  next.focus()
}

const openDialogs: HTMLElement[] = []

/**
 * Escape closes the newest dialog also when the focus has strayed from it, as after a host's picker. Else the key would
 * reach the host's window around the chat and close that.
 */
export function useStrayEscape(dialog: () => HTMLElement | null, close: () => void): void {
  let element: HTMLElement | null = null

  function onKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
    if (!element?.getClientRects().length || openDialogs.at(-1) !== element) return
    const other = event.target instanceof Element && event.target.closest('[role="dialog"]')
    if (other && other.getClientRects().length && !other.contains(element)) return
    event.preventDefault()
    event.stopPropagation()
    close()
  }

  onMounted(() => {
    element = dialog()
    if (element) openDialogs.push(element)
    document.addEventListener('keydown', onKey)
  })
  onBeforeUnmount(() => {
    if (element) openDialogs.splice(openDialogs.indexOf(element), 1)
    document.removeEventListener('keydown', onKey)
  })
}

/** When the calling component goes, the focus returns to where it was when the component came. */
export function useFocusReturn(): void {
  const opener = document.activeElement
  onBeforeUnmount(() => {
    void nextTick(() => {
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    })
  })
}
