import { nextTick, onBeforeUnmount } from 'vue'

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

/** When the calling component goes, the focus returns to where it was when the component came. */
export function useFocusReturn(): void {
  const opener = document.activeElement
  onBeforeUnmount(() => {
    void nextTick(() => {
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    })
  })
}
