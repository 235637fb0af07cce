/** What a click can meet; a mask closes what lies above it. */
const TARGETS = 'button, a, [role=button], .ant-drawer-mask, .ant-modal-wrap'
/** Saves, agrees or deletes: the first click may only have shown what has changed meanwhile. */
const DECISIONS = '.ant-btn-primary, .ant-btn-dangerous'

/**
 * The second click of a double click is meant for what the first one met, not for what has come up in its place: the next row, a
 * detail's next step, the yes of a question. A decision takes one click. So does a key that is held down.
 */
export function installDoubleClick(): void {
  let pressed: Element | null = null

  function sortOut(event: MouseEvent): void {
    // Scripts and the keyboard click, too, and may do so between two clicks of the mouse.
    if (event.detail === 0) return
    const met = (event.target as Element).closest(TARGETS)
    if (event.detail < 2 || !met) pressed = met
    else if (met !== pressed || met.matches(DECISIONS)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }

  function pressOnce(event: KeyboardEvent): void {
    if (event.repeat && event.key === 'Enter' && (event.target as Element).closest('button'))
      event.preventDefault()
  }

  addEventListener('click', sortOut, true)
  addEventListener('keydown', pressOnce, true)
}
