/*
 * Mounts the control with a partial host capability and checks the errors it emits and the state
 * of its menu.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import type { ScreenshotCapability } from './capability'
import ScreenshotControl from './ScreenshotControl.vue'

function mountControl(capability: Partial<ScreenshotCapability>) {
  const control = mount(ScreenshotControl, {
    props: { capability: capability as ScreenshotCapability },
    attachTo: document.body,
  })
  // Waits for pending promises after the click, so the handlers' asynchronous work is done before
  // a test asserts.
  return { control, click: (selector: string) => control.get(selector).trigger('click').then(flushPromises) }
}

// A refused permission emits nothing, an Error passes on its message, and any other value gives
// the default text.
it.each([
  [new DOMException('no', 'NotAllowedError'), undefined],
  [new Error('显示器已断开'), [['显示器已断开']]],
  ['broken', [['截图失败，请检查屏幕录制权限']]],
])('reports a capture that fails with %s as %j', async (failure, reported) => {
  const { control, click } = mountControl({ capture: () => Promise.reject(failure) })
  await click('[aria-label=截图]')
  expect(control.emitted('error')).toEqual(reported)
})

it('switches the host’s option, and keeps the menu when the host refuses', async () => {
  // Only the first call fails; later ones succeed.
  const setHideCurrentWindow = vi.fn().mockRejectedValueOnce('refused')
  const { control, click } = mountControl({ getHideCurrentWindow: () => true, setHideCurrentWindow })
  await click('[aria-haspopup]')
  await click('[aria-checked=true]')
  expect(control.emitted('error')).toEqual([['无法设置截图选项']])
  await click('[aria-checked=true]')
  // Both calls ask for false, since the refusal left the option switched on.
  expect(setHideCurrentWindow.mock.calls).toEqual([[false], [false]])
  // Success closes the menu and returns the focus to its opener.
  expect(control.find('[role=menu]').exists()).toBe(false)
  expect(document.activeElement).toBe(control.get('[aria-haspopup]').element)
})
