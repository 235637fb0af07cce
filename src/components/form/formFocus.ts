const TEXT_FIELDS = '.ant-input, .ant-input-number-input, .ant-select-input'

/**
 * Typing can start at once; on touch screens, where the keyboard would cover the form, and before a field that opens
 * something, the first Tab leads to a field. Answers whether there is any.
 */
export function focusFirstField(frame: HTMLElement): boolean {
  const first = frame.querySelector<HTMLElement>('input:not([type=file]), textarea')
  if (!first) return false
  const isTyped = first.matches(TEXT_FIELDS) && !matchMedia('(pointer: coarse)').matches
  ;(isTyped ? first : frame).focus({ preventScroll: true })
  return true
}

const FAULT = '.ant-form-item-has-error'

/** Brings the first field with a fault into sight, ready to be mended. */
export async function showFirstFault(form: Element): Promise<void> {
  // The messages take their place first.
  await new Promise(requestAnimationFrame)
  const item = form.querySelector(FAULT)
  if (!item) return
  item.scrollIntoView({ block: 'nearest' })
  controlOf(item)?.focus({ preventScroll: true })
}

const CONTROLS = 'input:not([type=file], [type=hidden]), textarea, button[role=switch]'

const controlOf = (item: Element) => item.querySelector<HTMLElement>(CONTROLS)

let count = 0

/** Ties a form item's message and its star to its field, and its label to a group, for those who hear the form. */
export function describeField(item: Element): void {
  // A single radio button can be neither required nor wrong.
  const control = item.querySelector('[role=radiogroup]') ?? controlOf(item)
  if (!control || control.matches('[type=radio]') || control.closest('.ant-form-item') !== item) return
  const message = item.matches(FAULT) ? item.querySelector('.ant-form-item-explain') : null
  if (message) message.id ||= `fault-${++count}`
  set(control, 'aria-invalid', message && 'true')
  set(control, 'aria-describedby', message && message.id)
  set(control, 'aria-required', item.matches('.ant-form-item-is-required') ? 'true' : null)
  const label = item.querySelector('.ant-form-item-label > label')
  if (label && control.matches('[role=radiogroup]:not([aria-label])')) {
    label.id ||= `label-${++count}`
    set(control, 'aria-labelledby', label.id)
  }
}

function set(control: Element, name: string, value: string | null): void {
  if (value) control.setAttribute(name, value)
  else control.removeAttribute(name)
}
