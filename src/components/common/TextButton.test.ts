/*
 * Sends clicks to a text button that has an address and checks two things for each: whether the
 * browser's own navigation is prevented, and whether the page's listener hears of it.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import TextButton from './TextButton'

test('a link opens by a click, and not by one that selects its text or is meant for another tab', async () => {
  const onClick = vi.fn()
  const link = mount(TextButton, {
    props: { href: '/scm/sales?id=7', onClick },
    slots: { default: () => 'SO7' },
    attachTo: document.body,
  })
  const press = async (settings: MouseEventInit) => {
    // The event must be cancelable, or `defaultPrevented` would stay false; `detail: 1` makes it
    // count as a mouse click, for which selected text matters.
    const event = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...settings })
    link.element.dispatchEvent(event)
    return event.defaultPrevented
  }
  // The page opens it itself, without being loaded anew.
  expect(await press({})).toBe(true)
  expect(onClick).toHaveBeenCalledOnce()
  expect(await press({ ctrlKey: true })).toBe(false)
  getSelection()!.selectAllChildren(link.element)
  expect(await press({})).toBe(true)
  expect(onClick).toHaveBeenCalledOnce()
})
