/*
 * Loads a part whose first import fails, then closes and retries it from the status shown in its
 * place.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { lazyPart } from './lazyPart'

it('can be tried again or closed when its code didn’t come', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const loader = vi
    .fn()
    .mockRejectedValueOnce(new Error())
    .mockResolvedValue({ default: () => '群聊' })
  const onClose = vi.fn()
  const Part = lazyPart(loader)
  const part = mount(() => h('div', h(Part, { onClose })))
  // Vue waits 200 ms by default before it shows the loading component.
  await vi.advanceTimersByTimeAsync(200)
  await part.get('[aria-label="关闭"]').trigger('click')
  expect(onClose).toHaveBeenCalledOnce()
  await part.get('[role="alert"] button').trigger('click')
  await flushPromises()
  expect(part.text()).toBe('群聊')
  vi.useRealTimers()
})
