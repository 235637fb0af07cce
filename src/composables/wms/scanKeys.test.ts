/*
 * Simulates a scanner that types like a keyboard and checks what reaches the page's callback and
 * what stays in the focused field. The helpers send key events with made-up times, since the gap
 * between keys is what separates scanned text from typing by hand. Text that counts as a code is
 * taken out of the quantity again, while a batch field keeps it.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, ref } from 'vue'
import { useScanKeys } from './scanKeys'

const delivered: string[] = []
const Page = defineComponent({
  setup() {
    const box = ref<HTMLElement | null>(null)
    // Where a fill function comes along, its text is noted instead of the bare code, as the batch
    // case shows.
    useScanKeys(box, (code, fill) => void delivered.push(fill ? fill(code).text.trim() : code))
    return { box }
  },
  template: `<div>
    <div ref="box"><input value="3" /></div>
    <input role="spinbutton" value="10" /> <input name="batch" /> <button />
  </div>`,
})

/**
 * Shared by all tests and only ever increased, so event times never run backwards.
 */
let now = 0

function press(target: Element, key: string, gap: number, more = {}): boolean {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })
  // An event's own timeStamp is read-only and would show the real clock, so it is overlaid.
  Object.defineProperty(event, 'timeStamp', { value: (now += gap) })
  // False when a listener has prevented the default action.
  return target.dispatchEvent(event)
}

function write(target: Element, text: string, gap: number, isComposing = false): void {
  for (const key of text) {
    // While an input method composes, keydown reports "Process" and 229 instead of the character.
    press(target, isComposing ? 'Process' : key, gap, isComposing && { keyCode: 229, isComposing })
    // Scripted key events insert no text, so the character is added by hand; if it is gone later,
    // the code under test removed it.
    if (target instanceof HTMLInputElement) target.value += key
  }
}

/** Types like a keyboard with so many milliseconds between the keys; answers whether the last key was left alone. */
function type(target: Element, text: string, gap: number, last: string, isComposing = false): boolean {
  // A long pause keeps this text apart from keys sent before.
  now += 2000
  write(target, text, gap, isComposing)
  const isLeft = press(target, last, gap, { isComposing })
  if (isComposing) target.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  return isLeft
}

// Columns are the field, the text, the gap, the last key, the expected code and the value left.
// The quantity starts at 10, so "10697188" means slow typing stayed. A quick "250" stays as well,
// though "A-1" is just as short and is taken.
test.each([
  ['[role]', '6971880002979', 8, 'Enter', '6971880002979', '10'],
  ['[role]', '6971880002979', 15, 'Tab', '6971880002979', '10'],
  ['[role]', 'A-1', 15, 'Enter', 'A-1', '10'],
  ['[role]', '697188', 60, 'Enter', undefined, '10697188'],
  ['[role]', '250', 10, 'Enter', undefined, '10250'],
  ['[name]', 'L2401', 10, 'Enter', '批次 L2401', 'L2401'],
  ['div div input', 'A-01', 10, 'Tab', 'A-01', '3'],
  ['div div input', 'A-01', 10, 'Enter', 'A-01', '3'],
  ['div div input', 'A-01', 60, 'Tab', undefined, '3A-01'],
  ['div div input', 'A-01', 60, 'Enter', undefined, '3A-01'],
  ['button', 'A-01', 10, 'Enter', 'A-01', ''],
  ['button', '', 10, 'Enter', undefined, ''],
])('in %s, "%s" typed every %i ms and %s', (place, text, gap, last, code, held) => {
  delivered.length = 0
  const target = mount(Page, { attachTo: document.body }).get<HTMLInputElement>(place).element
  // The last key is held back exactly when a code is delivered.
  expect(type(target, text, gap, last)).toBe(!code)
  expect(delivered).toEqual(code ? [code] : [])
  expect(target.value).toBe(held)
})

test('a code stays whole although the focus moves on meanwhile', () => {
  delivered.length = 0
  const page = mount(Page, { attachTo: document.body })
  const fields = ['button', '[role]', 'div div input'].map((at) => page.get(at).element)
  const [button, quantity, box] = fields
  now += 500
  write(button!, '69718', 10)
  write(quantity!, '8000', 10)
  write(box!, '2979', 10)
  press(box!, 'Enter', 10)
  const held = [quantity, box].map((field) => (field as HTMLInputElement).value)
  // 69718, 8000 and 2979 join to one code, and both inputs get back their starting values.
  expect([delivered, held]).toEqual([['6971880002979'], ['10', '3']])
})

test('a code that an input method held back leaves the quantity once it is complete', () => {
  delivered.length = 0
  const quantity = mount(Page, { attachTo: document.body }).get<HTMLInputElement>('[role]').element
  // The characters arrive masked, and the composition ends only after Enter.
  type(quantity, 'SKP-GY', 10, 'Enter', true)
  expect([delivered, quantity.value]).toEqual([['SKP-GY'], '10'])
})
