import type { Directive } from 'vue'

/** Turns what is typed to capitals in the field itself: a value that comes back from the page would move the caret. */
export const vCapitals: Directive<HTMLElement> = {
  mounted(element) {
    for (const type of ['input', 'compositionend']) element.addEventListener(type, capitalise, true)
  },
}

function capitalise(event: Event): void {
  const field = event.target as HTMLInputElement
  const { value, selectionStart, selectionEnd } = field
  if ((event as InputEvent).isComposing || value === value.toUpperCase()) return
  field.value = value.toUpperCase()
  field.setSelectionRange(selectionStart, selectionEnd)
}
