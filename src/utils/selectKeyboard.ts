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
  window.addEventListener('keydown', keepWithInputMethod, true)
}
