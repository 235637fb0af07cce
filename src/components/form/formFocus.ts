import { leadTo, refusedInput } from '@/utils/leadTo'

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
const REFUSED = '[data-refused]'

/** Brings the first field with a fault into sight, ready to be mended. */
export async function showFirstFault(form: Element): Promise<void> {
  // The messages take their place first.
  await new Promise(requestAnimationFrame)
  const fault = form.querySelector(`${FAULT}, ${REFUSED}`)
  if (!fault) return
  const refused = fault.matches(REFUSED) ? fault : fault.querySelector(REFUSED)
  leadTo(fault, refused ? refusedInput(refused) : controlOf(fault))
}

const CONTROLS = 'input:not([type=file], [type=hidden]), textarea, button[role=switch]'

const controlOf = (item: Element) => item.querySelector<HTMLElement>(CONTROLS)

let count = 0

/** Ties a form item's message and its star to its field, and its label to it, for those who hear the form. */
export function describeField(item: Element): void {
  // A single radio button can be neither required nor wrong.
  const control = item.querySelector('[role=radiogroup]') ?? controlOf(item)
  if (!control || control.matches('[type=radio]') || control.closest('.ant-form-item') !== item) return
  const refused = item.querySelector(REFUSED)
  const message = refused || item.matches(FAULT) ? item.querySelector('.ant-form-item-explain') : null
  if (message) message.id ||= `fault-${++count}`
  const faulty = message && ((refused && refusedInput(refused)) ?? control)
  for (const each of new Set([control, ...item.querySelectorAll('[aria-invalid]')])) {
    set(each, 'aria-invalid', each === faulty ? 'true' : null)
    set(each, 'aria-describedby', each === faulty ? message!.id : null)
  }
  set(control, 'aria-required', item.matches('.ant-form-item-is-required') ? 'true' : null)
  const label = item.querySelector<HTMLLabelElement>('.ant-form-item-label > label')
  if (label) tieLabel(label, item.querySelector('[role=radiogroup], .ant-checkbox-group') ?? control)
}

/** The kit ties a label only to what stands in its item alone. */
function tieLabel(label: HTMLLabelElement, control: Element): void {
  if (control.matches('input, textarea, button')) {
    // A tick has a label of its own.
    if (label.control || control.closest('label')) return
    control.id ||= `field-${++count}`
    label.htmlFor = control.id
  } else if (!control.hasAttribute('aria-label')) {
    label.id ||= `label-${++count}`
    if (!control.hasAttribute('role')) control.setAttribute('role', 'group')
    set(control, 'aria-labelledby', label.id)
  }
}

function set(control: Element, name: string, value: string | null): void {
  if (value) control.setAttribute(name, value)
  else control.removeAttribute(name)
}
