/*
 * Checks what a loader view shows when loading or drawing fails, with the real `useLoader` around
 * a mocked fetch. One test reloads beneath an open dialog that holds half-typed input, the other
 * hands over data that the drawing code cannot take. Promises are flushed after each step, since
 * the view changes only once the fetch has settled.
 */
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
    // As long as this reports the dialog as open, a failed reload must not replace the slot, or
    // the typed text would go with it.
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
  // This request stays pending until `fail` is called, so the input can be checked in the middle
  // of a reload as well.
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

test.each(['its own slot', 'a part below'])('data that %s cannot draw count as not loaded', async (place) => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const fetch = vi.fn(async (): Promise<{ lines: string[] | null }> => ({ lines: null }))
  const list = defineComponent({
    props: { of: { type: Object, required: true } },
    setup: (props) => () => props.of.lines.map((line: string) => h('li', line)),
  })
  const page = mount(
    defineComponent(() => {
      const loader = useLoader(fetch)
      // With `lines` null, `map` throws either in the slot function itself or later in the render
      // of the child `list`, so a fault has to be noticed on both ways.
      const draw = ({ data }: { data: { lines: string[] | null } }) =>
        place === 'a part below' ? h(list, { of: data }) : data.lines!.map((line) => h('li', line))
      // The `b` stands outside the view and hangs on the loader's data alone. That it is gone
      // after the fault shows that the data itself counts as missing, not merely that the view
      // hides it.
      return () => [
        loader.data.value && h('b', '提交'),
        h(LoaderView, { loader }, { default: draw as never }),
      ]
    }),
  )
  await flushPromises()
  expect(page.text()).toContain('加载失败')
  expect(page.find('b').exists()).toBe(false)

  fetch.mockResolvedValue({ lines: ['螺丝'] })
  await page.get('button').trigger('click')
  await flushPromises()
  expect(page.get('li').text()).toBe('螺丝')
  expect(page.find('b').exists()).toBe(true)
})
