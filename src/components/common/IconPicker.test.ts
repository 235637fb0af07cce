/*
 * Mounts the icon picker over four mocked icons and goes through one visit: open, search, choose,
 * search in vain, clear. The panel is read through the document, the input and the clear button
 * through the wrapper. As the list follows each change only after a while, the expectations about
 * it are polled.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import IconPicker from './IconPicker.vue'

// HomeFilled is here to be left out: the list expected below holds only the three Outlined names.
vi.mock('@antdv-next/icons/all', () => {
  const icon = { render: () => null }
  return { HomeFilled: icon, HomeOutlined: icon, UserOutlined: icon, UserAddOutlined: icon }
})

test('an icon is found by its name, chosen and cleared', async () => {
  const picker = mount(IconPicker, { props: { modelValue: 'HomeOutlined' }, attachTo: document.body })
  await picker.find('input').trigger('click')
  const search = await vi.waitFor(() => document.querySelector<HTMLInputElement>('.icon-search input')!)
  const names = () =>
    [...document.querySelectorAll('.icons button')].map((button) => button.getAttribute('title')!)
  await vi.waitFor(() => expect(names()).toEqual(['HomeOutlined', 'UserOutlined', 'UserAddOutlined']))
  // The blanks and the small letter must not matter: this still finds both User icons.
  search.value = ' user '
  search.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(names()).toEqual(['UserOutlined', 'UserAddOutlined']))
  document.querySelector<HTMLElement>('[title=UserOutlined]')!.click()
  search.value = 'nonsense'
  search.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(document.querySelector('.icons')!.textContent).toContain('没有匹配的图标'))
  await picker.find('[aria-label=清空]').trigger('click')
  expect(picker.emitted('update:modelValue')).toEqual([['UserOutlined'], ['']])
})
