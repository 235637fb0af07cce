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
    set: (changes: object) => wrapper.setProps(changes),
    given: () => wrapper.emitted('update:value')?.map(([value]) => value) ?? [],
    reason: () => wrapper.attributes('data-reason'),
    unmount: () => wrapper.unmount(),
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
  [130, '130'],
])('%s is shown as %s and stays as it is when the user only passes', async (value, shown) => {
  const { input, given, reason } = mountInput({ value, precision: 2, max: value === 130 ? 100 : 99999 })
  expect(input.element.value).toBe(shown)
  await input.trigger('focus')
  await input.trigger('blur')
  expect(given()).toEqual([])
  expect(reason()).toBeUndefined()
})

const YUAN = { prefix: '¥' }
const RATE = { suffix: '%' }

test.each<[text: string, number: number | null, unit?: { prefix?: string; suffix?: string }]>([
  ['1,234.50', 1234.5],
  ['¥1,234.50', 1234.5],
  ['￥１，２３４．５０', 1234.5, YUAN],
  ['1,234.50元', 1234.5, YUAN],
  ['1 234.50', 1234.5],
  ['1\u202f234.50', 1234.5],
  ['-¥5', -5, YUAN],
  ['–5', -5],
  ['—5', -5],
  ['１２。５', 12.5],
  [' 12.5 ', 12.5],
  ['.5', 0.5],
  ['12%', 12, RATE],
  ['12 M³', 12, { suffix: 'm³' }],
  ['', null],
])('"%s" is read as %s', async (text, number, unit = {}) => {
  const { given, reason, write } = mountInput({ value: 7, precision: 2, ...unit })
  expect(await write(text)).toBe(String(number ?? ''))
  expect([given().at(-1), reason()]).toEqual([number, undefined])
})

test.each<[text: string, why: string, props?: object]>([
  ['abc', '不是有效的数字'],
  ['1e999', '不是有效的数字'],
  ['45,50', '不是有效的数字'],
  ['0,125', '不是有效的数字'],
  ['1.234,5', '不是有效的数字'],
  ['12\t345', '不是有效的数字'],
  ['12 34', '不是有效的数字'],
  ['0x10', '不是有效的数字'],
  ['5²', '不是有效的数字'],
  ['5%', '不是有效的数字'],
  ['$5', '不是有效的数字', YUAN],
  ['', '请输入数字', { required: true }],
  ['-', '不是有效的数字'],
  ['9000', '不能大于 5,200'],
  ['1999', '不能小于 2000', { min: 2000, max: 2999 }],
  ['-3', '不能小于 0'],
  ['1.005', '最多 2 位小数'],
  ['2.5', '只能是整数', { precision: 0 }],
])('"%s" stays with the reason "%s"', async (text, why, props = {}) => {
  const field = mountInput({ value: 7, min: 0, max: 5200, precision: 2, ...props })
  expect(await field.write(text)).toBe(text)
  expect([field.reason(), field.given().at(-1)]).toEqual([why, NaN])
  expect(field.input.attributes()).toMatchObject({ 'aria-invalid': 'true', title: why })

  await field.set({ value: 7 })
  expect([field.input.element.value, field.reason()]).toEqual(['7', undefined])
})

test('a limit waits until the number is complete, and Enter completes it', async () => {
  const { input, given, reason } = mountInput({ value: 20, min: 10 })
  await input.setValue('5')
  expect(given()).toEqual([])
  await input.setValue('50')
  expect(given()).toEqual([50])
  await input.setValue('3')
  expect(reason()).toBeUndefined()
  await input.trigger('keydown', { key: 'Enter', ctrlKey: true })
  expect(reason()).toBe('不能小于 10')
})

test('a limit that changes later marks the number, too, and may free it again', async () => {
  const { write, set, reason, input, given } = mountInput({ value: 20, max: 50 })
  await set({ max: 10 })
  expect(reason()).toBe('不能大于 10')
  await set({ max: 30 })
  expect(reason()).toBeUndefined()
  await write('40')
  await set({ max: 50 })
  expect([reason(), input.element.value, given()]).toEqual([undefined, '40', [NaN, 40]])
})

test('the arrow keys count in steps without binary remainders', async () => {
  const { input, given } = mountInput({ value: 0.1, step: 0.2, max: 0.4 })
  await input.trigger('keydown', { key: 'ArrowUp' })
  await input.trigger('keydown', { key: 'ArrowUp' })
  await input.trigger('keydown', { key: 'ArrowDown' })
  expect(given()).toEqual([0.3, 0.4, 0.2])
})

test.each([
  ['9', 'ArrowUp', '9'],
  ['9', 'ArrowDown', '5'],
  ['-9', 'ArrowUp', '0'],
  ['abc', 'ArrowUp', 'abc'],
])('from %s, %s leads to %s', async (text, key, next) => {
  const { input } = mountInput({ value: 1, min: 0, max: 5 })
  await input.setValue(text)
  await input.trigger('keydown', { key })
  expect(input.element.value).toBe(next)
})

test.each([
  [250, '250.00'],
  [0.125, '0.125'],
  [1e-7, '0.0000001'],
  [null, ''],
])('with fixed decimals %s is shown as %s', (value, shown) => {
  expect(mountInput({ value, precision: 2, fixed: true }).input.element.value).toBe(shown)
})

test.each([
  ['12\r\n345\r\n', '12 | 345'],
  ['12\t345', '12 | 345'],
  ['12\r\n', '7'],
])('of the pasted cells %j the field shows %s', async (text, shown) => {
  const { input } = mountInput({ value: 7 })
  const paste = Object.assign(new Event('paste', { cancelable: true }), {
    clipboardData: { getData: () => text },
  })
  input.element.select()
  input.element.dispatchEvent(paste)
  expect([input.element.value, paste.defaultPrevented]).toEqual([shown, shown !== '7'])
})

test('the keys belong to an input method while it composes', async () => {
  const { input, given } = mountInput({ value: 7 })
  await input.trigger('keydown', { key: 'ArrowDown', isComposing: true })
  expect(given()).toEqual([])
})

test('a value from outside replaces what is being typed', async () => {
  const { input, set } = mountInput({ value: 50 })
  await input.setValue('90')
  await set({ value: 100 })
  expect(input.element.value).toBe('100')
  await input.trigger('blur')
  expect(input.element.value).toBe('100')
})

test.each([
  ['12,5', {}],
  ['12', { precision: 0, min: 100 }],
  ['', { required: true }],
])('when a field goes with the text "%s", its page keeps what was there before', async (text, props) => {
  const { input, given, unmount } = mountInput({ value: 20, ...props })
  for (const part of ['1', text.slice(0, 2), text]) await input.setValue(part)
  unmount()
  expect(given().at(-1) ?? 20).toBe(20)
})
