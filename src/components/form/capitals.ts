import type { Directive } from 'vue'
import { onWritten, retype } from '@/utils/halfWidth'

/** Shows capitals and turns the value to them at the end: a change at every letter would leave nothing to undo. */
export const vCapitals: Directive<HTMLElement> = {
  mounted(element) {
    const field = element.querySelector('input') ?? (element as HTMLInputElement)
    field.style.textTransform = 'uppercase'
    onWritten(element, () => retype(field, field.value.toUpperCase()))
  },
}
