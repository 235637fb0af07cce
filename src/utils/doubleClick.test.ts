import { expect, test } from 'vitest'
import { installDoubleClick } from './doubleClick'

test('a double click leaves the button alone that has come up in place of the pressed one', () => {
  installDoubleClick()
  const pressed: string[] = []
  document.body.innerHTML = '<button>1</button><button>2</button>'
  const [first, second] = [...document.querySelectorAll('button')]
  document.body.addEventListener('click', ({ target }) => pressed.push((target as Element).textContent))
  const click = (button: Element, detail: number) =>
    button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }))
  click(first!, 1)
  click(second!, 2)
  click(second!, 3)
  expect(pressed).toEqual(['1'])
  // Whoever presses the same button quickly, as to turn pages, means it; keys have no number.
  click(first!, 2)
  click(second!, 0)
  click(second!, 1)
  expect(pressed).toEqual(['1', '1', '2', '2'])
})
