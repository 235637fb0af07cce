/*
 * Sends one sequence of clicks through the window's capture listener and reads off, letter by
 * letter, which of them still reach the page. The order counts, since a second click is judged by
 * what the last first click met.
 */
import { expect, test } from 'vitest'
import { installDoubleClick } from './doubleClick'

test('a double click is one click for what decides, and none for what has come up in its place', () => {
  installDoubleClick()
  const pressed: string[] = []
  document.body.innerHTML =
    '<button>前</button><button>后</button><button class="ant-btn-primary">付</button><div class="ant-drawer-mask">幕</div>'
  const [first, second, pay, mask] = [...document.body.children]
  document.body.addEventListener('click', ({ target }) => pressed.push((target as Element).textContent))
  const click = (met: Element, detail: number) =>
    met.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }))
  const [down, again] = [1, 2]
  for (const [met, detail] of [
    [first!, down],
    [second!, again],
    [first!, down],
    [mask!, again],
    [pay!, down],
    [pay!, again],
    // Whoever presses the same arrow quickly, as to turn pages, means it; keys have no number.
    [second!, down],
    [second!, again],
    [pay!, 0],
    [second!, again],
  ] as const)
    click(met, detail)
  // Eight clicks give the first five letters: the second clicks on 后 after 前, on the mask and on 付
  // itself are stopped. The click without a number passes and isn't remembered, so 后 still comes
  // through after it.
  expect(pressed.join('')).toBe('前前付后后付后')
})
