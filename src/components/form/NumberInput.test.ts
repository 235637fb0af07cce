import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import NumberInput from './NumberInput.vue'

function mountInput(props: InstanceType<typeof NumberInput>['$props']) {
  const wrapper = mount(NumberInput, {
    props: { ...props, 'onUpdate:value': (value: number | null) => wrapper.setProps({ value }) },
  })
  const input = wrapper.get('input')
  return {
    input,
    setValue: (value: number) => wrapper.setProps({ value }),
    given: () => wrapper.emitted('update:value')?.map(([value]) => value) ?? [],
    async write(text: string) {
      await input.setValue(text)
      await input.trigger('blur')
      return input.element.value
    },
  }
}

test.each([
  [1234.56789, '1234.56789'],
  ['12.5000', '12.5'],
  [0, '0'],
  [null, ''],
])('%s is shown as %s and stays as it is when the user only passes', async (value, shown) => {
  const { input, given } = mountInput({ value, precision: 2 })
  expect(input.element.value).toBe(shown)
  await input.trigger('focus')
  await input.trigger('blur')
  expect(given()).toEqual([])
})

test.each([
  ['1.005', 1.01],
  ['１２。５', 12.5],
  ['1,234.5', 1234.5],
  ['-3', 0],
  ['2000000', 99999],
  ['', null],
  ['abc', 7],
  ['1e999', 7],
  ['1,5', 7],
  ['0,125', 7],
  ['1.234,50', 7],
  ['12\t34', 7],
  ['12 34', 7],
  ['0x10', 7],
  ['5²', 7],
  [' 12.5 ', 12.5],
  ['.5', 0.5],
])('typing "%s" gives %s', async (text, expected) => {
  const { given, write } = mountInput({ value: 7, min: 0, max: 99999, precision: 2 })
  expect(await write(text)).toBe(String(expected ?? ''))
  expect([7, ...given()].at(-1)).toBe(expected)
})

test('a limit waits until the number is complete, and Enter completes it', async () => {
  const { input, given } = mountInput({ value: 20, min: 10 })
  await input.setValue('5')
  expect(given()).toEqual([])
  await input.setValue('50')
  expect(given()).toEqual([50])
  await input.setValue('3')
  await input.trigger('keydown', { key: 'Enter', ctrlKey: true })
  expect(given()).toEqual([50, 10])
})

test('the arrow keys count in steps without binary remainders', async () => {
  const { input, given } = mountInput({ value: 0.1, step: 0.2, max: 0.4 })
  await input.trigger('keydown', { key: 'ArrowUp' })
  await input.trigger('keydown', { key: 'ArrowUp' })
  await input.trigger('keydown', { key: 'ArrowDown' })
  expect(given()).toEqual([0.3, 0.4, 0.2])
})

test.each([
  [250, '250.00'],
  [0.125, '0.125'],
  [1e-7, '0.0000001'],
  [null, ''],
])('with fixed decimals %s is shown as %s', (value, shown) => {
  expect(mountInput({ value, precision: 2, fixed: true }).input.element.value).toBe(shown)
})

test('what turns out to be no number leaves the one that stood there, not its own beginning', async () => {
  const { input, given } = mountInput({ value: 7 })
  for (const text of ['1', '1,', '1,5']) await input.setValue(text)
  await input.trigger('blur')
  expect(given()).toEqual([1, 7])
})

test.each([
  ['12\r\n34\r\n', true],
  ['12\r\n', false],
])('pasting %j is refused: %s', (text, refused) => {
  const paste = Object.assign(new Event('paste', { cancelable: true }), {
    clipboardData: { getData: () => text },
  })
  mountInput({ value: 7 }).input.element.dispatchEvent(paste)
  expect(paste.defaultPrevented).toBe(refused)
})

test('the keys belong to an input method while it composes', async () => {
  const { input, given } = mountInput({ value: 7 })
  await input.trigger('keydown', { key: 'ArrowDown', isComposing: true })
  expect(given()).toEqual([])
})

test('a value from outside replaces what is being typed', async () => {
  const { input, setValue } = mountInput({ value: 50 })
  await input.setValue('90')
  await setValue(100)
  expect(input.element.value).toBe('100')
  await input.trigger('blur')
  expect(input.element.value).toBe('100')
})
