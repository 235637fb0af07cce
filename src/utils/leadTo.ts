/** Where to mend a text that a field couldn't take; of a range's two inputs, the one with the fault. */
export const refusedInput = (field: Element) =>
  field.querySelector<HTMLElement>('[aria-invalid=true]') ??
  field.querySelector<HTMLElement>('input, textarea')

/**
 * Brings a field into sight, ready to be typed in. Whatever hides it, such as a tab or another page of lines, hears `reveal`,
 * shows it, and says so by `preventDefault`.
 */
export function leadTo(field: Element, input = refusedInput(field)): void {
  const focus = () => {
    field.scrollIntoView({ block: 'nearest' })
    input?.focus({ preventScroll: true })
  }
  const isHidden = !field.dispatchEvent(new Event('reveal', { bubbles: true, cancelable: true }))
  // What shows it takes a moment to do so.
  if (isHidden) requestAnimationFrame(focus)
  else focus()
}
