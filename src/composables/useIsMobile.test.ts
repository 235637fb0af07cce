/*
 * Checks that two composables follow the size of the window or of an element for as long as their
 * component is mounted. Stubs stand in for the browser's interfaces and are driven by hand: a
 * media query whose change events are dispatched, and a resize observer whose callback is caught
 * and called.
 */
import { expect, test, vi } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { mountComposable } from './testing'
import { useElementWidth } from './useElementWidth'
import { useIsMobile } from './useIsMobile'

test('follows the window while the component lives', async () => {
  const query = Object.assign(new EventTarget(), { matches: false })
  vi.stubGlobal('matchMedia', () => query)
  const { result: isMobile, wrapper } = mountComposable(useIsMobile)
  const change = (matches: boolean) => {
    query.matches = matches
    query.dispatchEvent(Object.assign(new Event('change'), { matches }))
  }
  await nextTick()
  change(true)
  expect(isMobile.value).toBe(true)
  wrapper.unmount()
  change(false)
  // The query now says false, but after unmounting nobody listens, so the last value stays.
  expect(isMobile.value).toBe(true)
})

test('an element is measured while it is the referenced one', async () => {
  const observed = new Set<Element>()
  let report!: (entries: { contentRect: { width: number } }[]) => void
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(callback: typeof report) {
        report = callback
      }
      observe = (element: Element) => observed.add(element)
      disconnect = () => observed.clear()
    },
  )
  const element = shallowRef<Element | null>(null)
  const { result: width, wrapper } = mountComposable(() => useElementWidth(element))
  expect(width.value).toBe(0)
  for (const next of [document.createElement('div'), document.createElement('p')]) {
    element.value = next
    await nextTick()
    // Exact equality also proves that the div was released before the paragraph was observed.
    expect([...observed]).toEqual([next])
  }
  report([{ contentRect: { width: 320 } }])
  expect(width.value).toBe(320)
  wrapper.unmount()
  expect(observed.size).toBe(0)
})
