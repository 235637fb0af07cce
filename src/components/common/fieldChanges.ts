/** What a choice made by mouse or keyboard changes, as far as it shows. */
const FIELDS = '.ant-select, .ant-picker, .ant-radio-group, label'
const PARTS = 'input:not([type=file]), textarea, .ant-select-content, [aria-checked]'

interface FieldChanges {
  /** For the pointer's, the keyboard's and the fields' events. */
  note: (event: Event) => void
  /** Whether a field says something else than before the user came to it. */
  isChanged: () => boolean
  forget: () => void
}

/** Watches the fields of a dialog, whose values belong to the page. */
export function watchFields(): FieldChanges {
  const before = new Map<Element, string>()

  return {
    note({ target, type }) {
      const element = target as Element
      const field = element.closest(FIELDS) ?? element.closest(PARTS)
      // Dictation and password managers write without a key or a click, so what was there is unknown.
      if (field && !before.has(field)) before.set(field, type === 'input' ? '' : contentOf(field))
    },
    isChanged: () => [...before].some(([field, content]) => contentOf(field) !== content),
    forget: () => before.clear(),
  }
}

function contentOf(field: Element): string {
  const parts = field.matches(PARTS) ? [field] : [...field.querySelectorAll(PARTS)]
  return JSON.stringify(parts.map(partContent))
}

function partContent(part: Element): unknown {
  if (part instanceof HTMLInputElement)
    return part.matches('[type=checkbox], [type=radio]') ? part.checked : part.value
  if (part instanceof HTMLTextAreaElement) return part.value
  return part.getAttribute('aria-checked') ?? part.textContent
}
