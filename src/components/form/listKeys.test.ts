/*
 * Drives the kit's select and the tree select by keyboard alone and looks at the value they end
 * with. Both are mounted through one helper that feeds each emitted value back as a prop, as a
 * page would.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Select } from 'antdv-next'
import { expect, test } from 'vitest'
import { h, ref, type Component } from 'vue'
import TreeListSelect from './TreeListSelect'

/**
 * A string that isn't listed here is typed as text.
 */
const KEYS: Record<string, number> = { Tab: 9, Enter: 13, ArrowDown: 40 }

async function open(select: unknown, props: object, first: unknown) {
  const value = ref(first)
  const choose = (next: unknown) => (value.value = next)
  const page = mount(
    () => h(select as Component, { ...props, value: value.value, 'onUpdate:value': choose }),
    { attachTo: document.body },
  )
  const input = page.get<HTMLInputElement>('input')
  input.element.focus()
  // The ref is handed out itself, so a test reads the value as it stands after the keys.
  return {
    value,
    input,
    // Keys go one after another, each with its updates flushed, because the next key depends on
    // whether the list is open and what is marked.
    async press(...keys: string[]) {
      for (const key of keys) {
        if (KEYS[key]) await input.trigger('keydown', { key, which: KEYS[key], keyCode: KEYS[key] })
        else await input.setValue(key)
        await input.trigger('keyup', { key })
        await flushPromises()
      }
    },
  }
}

const banks = ['工商银行', '招商银行', '建设银行'].map((label, value) => ({ value, label }))

test.each([
  ['the key that opens the list only opens it', ['ArrowDown', 'Enter'], 0],
  ['Enter opens the list and takes nothing', ['Enter'], 0],
  ['the next arrow goes on', ['ArrowDown', 'ArrowDown', 'Enter'], 1],
  ['letters go to the entry that begins with them', ['建设', 'Tab'], 2],
  ['letters add up', ['招', '商', 'Enter'], 1],
])('%s', async (_, keys, expected) => {
  // The first bank is chosen from the start, so an expected 0 means that nothing else was taken.
  const { press, value } = await open(Select, { options: banks }, 0)
  await press(...keys)
  expect(value.value).toBe(expected)
})

test('arrows go from match to match in a searched tree, and the input names the marked one', async () => {
  const leaf = (value: number, label: string) => ({ value, label })
  const treeData = [
    { ...leaf(1, '总经办'), children: [leaf(2, '华东组'), leaf(3, '财务'), leaf(4, '华南组')] },
    leaf(5, '华北'),
  ]
  const { press, value, input } = await open(TreeListSelect, { treeData, showSearch: true }, 1)
  const marked = () => document.getElementById(input.attributes('aria-activedescendant')!)?.textContent
  await press('华')
  const seen = [marked()]
  // The search matches entries 2, 4 and 5 and skips 3; the third arrow goes past the last match
  // and returns to 2.
  for (let at = 0; at < 3; at++) {
    await press('ArrowDown')
    seen.push(marked())
  }
  expect(seen).toEqual(['华东组', '华南组', '华北', '华东组'])
  expect(document.getElementById(input.attributes('aria-controls')!)?.getAttribute('role')).toBe('tree')
  // From 2 the arrow goes on to 4, which Enter takes.
  await press('ArrowDown', 'Enter')
  expect(value.value).toBe(4)
})
