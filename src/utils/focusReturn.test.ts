/*
 * Drives the focus handling through a small page whose elements are disabled, removed or overlaid,
 * and reads from the document what ends up focused. The listeners are installed once, while the
 * page and the fake timers are set up afresh for each test.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { installFocusReturn } from './focusReturn'

const PAGE = `
  <main><section id="panel">
    <p id="buttons"><button id="save">Save</button></p>
    <ul id="list"><li id="row"><button id="remove">Remove</button></li></ul>
  </section></main>`

const at = (id: string) => document.getElementById(id) as HTMLButtonElement
const focused = () => document.activeElement!.id

/**
 * The mutation observer reports in a microtask and only then starts its timer, so the await has to
 * come before the timers are run.
 */
async function settled() {
  await Promise.resolve()
  vi.runAllTimers()
}

beforeAll(installFocusReturn)
beforeEach(() => {
  document.body.innerHTML = PAGE
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  return () => vi.useRealTimers()
})

test('what is around a disabled button holds the focus until the button can be used again', async () => {
  at('save').focus()
  at('save').disabled = true
  await settled()
  expect(focused()).toBe('buttons')
  at('save').disabled = false
  await settled()
  expect(focused()).toBe('save')
  // Holding the focus has left no tabindex or marker attribute behind.
  expect(at('buttons').outerHTML).toBe('<p id="buttons"><button id="save">Save</button></p>')
})

test('what is left around a removed button gets the focus, however much goes', async () => {
  at('remove').focus()
  at('row').remove()
  await settled()
  expect(focused()).toBe('list')
  at('list').remove()
  await settled()
  expect(focused()).toBe('panel')
})

test('the focus returns from what lay over the page to where it was before', async () => {
  at('save').focus()
  for (const id of ['dialog', 'question'])
    document.body.insertAdjacentHTML('beforeend', `<div id="${id}"><button id="${id}-yes">Yes</button></div>`)
  at('dialog-yes').focus()
  at('question-yes').focus()
  // The lower layer goes first, so the way back from the question must pass over the dialog's
  // button, which is gone too.
  at('dialog').remove()
  at('question').remove()
  await settled()
  expect(focused()).toBe('save')
})

test('a focus that was given up or has moved on is left alone', async () => {
  at('remove').focus()
  at('remove').blur()
  // Giving up the focus is noticed in a microtask after the blur, which must run before the row
  // goes.
  await settled()
  at('row').remove()
  await settled()
  expect(document.activeElement).toBe(document.body)

  at('save').focus()
  at('buttons').insertAdjacentHTML('beforeend', '<input id="field" />')
  at('save').remove()
  at('field').focus()
  await settled()
  expect(focused()).toBe('field')
})
