import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import IconPicker from './IconPicker.vue'

test('an icon is found by its name, chosen and cleared', async () => {
  const picker = mount(IconPicker, { props: { modelValue: 'HomeOutlined' }, attachTo: document.body })
  await picker.find('input').trigger('click')
  const search = await vi.waitFor(() => document.querySelector<HTMLInputElement>('.icon-search input')!)
  const names = () =>
    [...document.querySelectorAll('.icons button')].map((button) => button.getAttribute('title')!)
  await vi.waitFor(() => expect(names().length).toBeGreaterThan(100), 5000)
  expect(names().every((name) => name.endsWith('Outlined'))).toBe(true)
  search.value = ' user '
  search.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(names().every((name) => /user/i.test(name))).toBe(true))
  document.querySelector<HTMLElement>('[title=UserOutlined]')!.click()
  search.value = 'nonsense'
  search.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(document.querySelector('.icons')!.textContent).toContain('没有匹配的图标'))
  await picker.find('[aria-label=清空]').trigger('click')
  expect(picker.emitted('update:modelValue')).toEqual([['UserOutlined'], ['']])
})
