/**
 * The second click of a double click is meant for the button that the first one met, not for what has come up in its place: the
 * next row, a detail's next step, the yes of a question.
 */
export function installDoubleClick(): void {
  let pressed: Element | null = null
  const sortOut = (event: MouseEvent) => {
    const button = (event.target as Element).closest('button, a, [role=button]')
    if (event.detail < 2 || !button) pressed = button
    if (button === pressed) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('click', sortOut, true)
}
