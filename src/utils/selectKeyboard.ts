/** The kit leaves the name of a select on its frame, where the input that has the focus doesn't get it. */
function nameInput({ target }: Event): void {
  if (!(target instanceof HTMLInputElement) || target.hasAttribute('aria-label')) return
  const name = target.closest('.ant-select')?.getAttribute('aria-label')
  if (name) target.setAttribute('aria-label', name)
}

/** Enter would open the list and choose from it at once; the space bar only opens it. */
function openByEnter(event: KeyboardEvent): void {
  const { target, key, isComposing, ctrlKey, metaKey } = event
  if (key !== 'Enter' || isComposing || ctrlKey || metaKey || !(target instanceof HTMLInputElement)) return
  // With a text in it, Enter is about that text: scanners end a code with it.
  if (target.value || !target.matches('.ant-select-input[aria-expanded=false]')) return
  event.preventDefault()
  event.stopImmediatePropagation()
  target.dispatchEvent(
    new KeyboardEvent('keydown', { key: ' ', code: 'Space', bubbles: true, cancelable: true }),
  )
}

const KEYS_OF_WORDS = ['Enter', 'Escape', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

/**
 * Keys with this code belong to the input method, which chooses and ends words with them. Safari sends them when the word
 * is there already, so that nothing else tells them from those that act.
 */
function keepWithInputMethod(event: KeyboardEvent): void {
  const { target, key, keyCode, isComposing } = event
  if (keyCode !== 229 || !KEYS_OF_WORDS.includes(key)) return
  // Scanners end their codes with Enter, whatever input method is on.
  if (key === 'Enter' && (isComposing || (target as Element).closest?.('.scan-box'))) return
  event.stopImmediatePropagation()
}

/** Mends what the kit's selects lack for those who don't use a mouse. */
export function installSelectKeyboard(): void {
  document.addEventListener('focusin', nameInput)
  window.addEventListener('keydown', keepWithInputMethod, true)
  window.addEventListener('keydown', openByEnter, true)
}
