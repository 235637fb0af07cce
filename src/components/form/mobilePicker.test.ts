/*
 * Wraps a bare picker that records the attributes it is given at each render, and compares them on
 * a phone and on a desktop. The screen is simulated through matchMedia, so it has to be set before
 * the wrapper is mounted.
 */
import { mount } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { mobilePicker } from './mobilePicker'

const focus = vi.fn()
const received = vi.fn()

const Picker = mobilePicker(
  defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, expose, slots }) {
      expose({ focus })
      return () => {
        // Recorded as a copy, so that a later render can't change what was received earlier.
        received({ ...attrs })
        return h('div', slots.renderExtraFooter?.())
      }
    },
  }),
)

function mountOn(device: 'phone' | 'desktop', attrs: Record<string, unknown>) {
  // An EventTarget lets listeners for changes be added and removed, though none is fired.
  vi.spyOn(window, 'matchMedia').mockImplementation(() =>
    Object.assign(new EventTarget(), { matches: device === 'phone' } as MediaQueryList),
  )
  const picker = mount(Picker, { attrs, slots: { renderExtraFooter: () => 'footer' } })
  return { picker, props: () => received.mock.lastCall![0] }
}

afterEach(() => {
  vi.restoreAllMocks()
  received.mockClear()
})

// After the device and the attributes come the expected inputReadOnly, class and popup class. An
// empty show-time is how a template passes the bare attribute, so it counts as on.
it.each([
  ['desktop', { showTime: true }, undefined, 'own', undefined],
  ['phone', {}, true, 'own', undefined],
  ['phone', { 'show-time': false }, true, 'own', undefined],
  ['phone', { 'show-time': '' }, true, 'own mobile-datetime-input', 'mobile-datetime-popup'],
  [
    'phone',
    { showTime: { format: 'HH:mm' }, inputReadOnly: false },
    false,
    'own mobile-datetime-input',
    'mobile-datetime-popup',
  ],
  [
    'phone',
    { showTime: true, 'popup-class-name': 'a' },
    true,
    'own mobile-datetime-input',
    'a mobile-datetime-popup',
  ],
  ['desktop', { popupClassName: 'b', classes: { popup: 'c' } }, undefined, 'own', 'c b'],
] as const)('on a %s with %j', (device, attrs, readOnly, inputClass, popupClass) => {
  const { props } = mountOn(device, { class: 'own', ...attrs })
  expect(props().inputReadOnly).toBe(readOnly)
  expect(props().class).toBe(inputClass)
  expect(props().classes?.popup.root).toBe(popupClass)
})

it('passes slots on and can be focused', () => {
  const { picker } = mountOn('phone', {})
  expect(picker.text()).toBe('footer')
  ;(picker.vm as unknown as HTMLElement).focus()
  expect(focus).toHaveBeenCalled()
})
