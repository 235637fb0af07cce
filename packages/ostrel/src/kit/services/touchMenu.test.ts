/*
 * Plays touches on a button inside a mounted list and checks whether a menu opens and whether the
 * lifted finger still counts. Fake timers stand in for the hold.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { useTouchMenu } from './touchMenu'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The hold takes 650 ms and allows 10 px: 700 ms is enough, 200 ms isn't, and 30 px calls it off.
it.each([
  ['opens the menu once, and the finger then presses nothing', 700, 0, 1],
  ['leaves a tap alone', 200, 0, 0],
  ['leaves scrolling alone', 700, 30, 0],
])('%s', async (_, held, moved, menus) => {
  // Preventing the event is how a handler says that it has opened a menu.
  const opened = vi.fn((event: Event) => event.preventDefault())
  const list = ref<HTMLElement | null>(null)
  const row = mount(
    {
      setup() {
        useTouchMenu(list)
        return () => h('div', { ref: list }, h('button', { onContextmenu: opened }))
      },
    },
    { attachTo: document.body },
  ).get('button').element
  // The watcher attaches its listeners only after the mounted element has reached the ref.
  await nextTick()
  const touch = (type: string, y: number) => {
    const event = new Event(type, { bubbles: true, cancelable: true })
    return row.dispatchEvent(Object.assign(event, { touches: [{ target: row, clientX: 0, clientY: y }] }))
  }
  touch('touchstart', 0)
  touch('touchmove', moved)
  vi.advanceTimersByTime(held)
  // dispatchEvent returns false for a prevented event, so a touchend after a menu must give false.
  expect(touch('touchend', moved)).toBe(!menus)
  expect(opened).toHaveBeenCalledTimes(menus)
})
