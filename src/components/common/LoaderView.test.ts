import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { provideCover } from '@/composables/inputScope'
import { useLoader } from '@/composables/useLoader'
import { markHandled } from '@/api/client'
import LoaderView from './LoaderView.vue'

test('a reload that fails leaves an open dialog alone, and shows once that is closed', async () => {
  const isOpen = ref(true)
  const dialog = defineComponent(() => {
    provideCover(() => isOpen.value)
    return () => h('input')
  })
  const fetch = vi.fn<() => Promise<string>>(async () => '旧')
  let reload!: () => Promise<void>
  const page = mount(
    defineComponent(() => {
      const loader = useLoader(fetch)
      reload = loader.reload
      return () => h(LoaderView, { loader }, { default: () => h(dialog) })
    }),
  )
  await flushPromises()
  await page.get('input').setValue('打了一半')

  fetch.mockImplementation(() => markHandled(new Error('down')))
  await reload()
  await flushPromises()
  expect(page.get('input').element.value).toBe('打了一半')
  let fail!: () => void
  fetch.mockImplementationOnce(
    () =>
      new Promise((_, reject) => (fail = () => reject(Object.assign(new Error('down'), { handled: true })))),
  )
  void reload()
  await flushPromises()
  expect(page.get('input').element.value).toBe('打了一半')
  fail()
  await flushPromises()
  isOpen.value = false
  await flushPromises()
  expect(page.find('input').exists()).toBe(false)
  expect(page.text()).toContain('加载失败')
})
