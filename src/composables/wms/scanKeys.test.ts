import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, ref } from 'vue'
import { useScanKeys } from './scanKeys'

const delivered: string[] = []
const Page = defineComponent({
  setup() {
    const box = ref<HTMLElement | null>(null)
    useScanKeys(box, (code, fill) => void delivered.push(fill ? fill(code).text.trim() : code))
    return { box }
  },
  template: `<div>
    <div ref="box"><input /></div>
    <input role="spinbutton" value="10" /> <input name="batch" /> <button />
  </div>`,
})

let now = 0

/** Types like a keyboard with so many milliseconds between the keys; answers whether the last key was left alone. */
function type(target: HTMLElement, text: string, gap: number, last: string, isComposing = false): boolean {
  function press(key: string, more = {}) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })
    Object.defineProperty(event, 'timeStamp', { value: (now += gap) })
    return target.dispatchEvent(event)
  }
  now += 500
  for (const key of text) {
    press(isComposing ? 'Process' : key, isComposing && { keyCode: 229, isComposing })
    if (target instanceof HTMLInputElement) target.value += key
  }
  const isLeft = press(last, { isComposing })
  if (isComposing) target.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  return isLeft
}

test.each([
  ['[role]', '6971880002979', 8, 'Enter', '6971880002979', '10'],
  ['[role]', '6971880002979', 15, 'Tab', '6971880002979', '10'],
  ['[role]', 'A-1', 15, 'Enter', 'A-1', '10'],
  ['[role]', '697188', 60, 'Enter', undefined, '10697188'],
  ['[role]', '250', 10, 'Enter', undefined, '10250'],
  ['[name]', 'L2401', 10, 'Enter', '批次 L2401', 'L2401'],
  ['div div input', 'A-01', 10, 'Tab', 'A-01', ''],
  ['div div input', 'A-01', 60, 'Tab', undefined, 'A-01'],
  ['button', 'A-01', 10, 'Enter', 'A-01', ''],
  ['button', '', 10, 'Enter', undefined, ''],
])('in %s, "%s" typed every %i ms and %s', (place, text, gap, last, code, held) => {
  delivered.length = 0
  const target = mount(Page, { attachTo: document.body }).get<HTMLInputElement>(place).element
  expect(type(target, text, gap, last)).toBe(!code)
  expect(delivered).toEqual(code ? [code] : [])
  expect(target.value).toBe(held)
})

test('a code that an input method held back leaves the quantity once it is complete', () => {
  delivered.length = 0
  const quantity = mount(Page, { attachTo: document.body }).get<HTMLInputElement>('[role]').element
  type(quantity, 'SKP-GY', 10, 'Enter', true)
  expect([delivered, quantity.value]).toEqual([['SKP-GY'], '10'])
})
