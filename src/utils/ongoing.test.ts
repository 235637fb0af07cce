/*
 * Follows one promise through the register, asking after each step whether leaving would cut
 * something short.
 */
import { expect, test, vi } from 'vitest'
import { leaveUnasked, markOngoing, ongoingUntilDone, wouldCutShort } from './ongoing'

test('what is under way keeps the window, until it is done or its user agrees to lose it', async () => {
  let finish = () => {}
  const work = ongoingUntilDone(new Promise<void>((resolve) => (finish = resolve)))
  expect(wouldCutShort()).toBe(true)
  // Whoever asks by themselves, as the chat's files do, are silenced, too.
  const other = vi.fn((event: Event) => event.preventDefault())
  addEventListener('beforeunload', other)
  // The agreement holds for a single beforeunload event, which the question inside uses up, so the
  // next one is answered by the pending work again.
  leaveUnasked(() => expect(wouldCutShort()).toBe(false))
  expect(other).not.toHaveBeenCalled()
  expect(wouldCutShort()).toBe(true)
  removeEventListener('beforeunload', other)

  finish()
  await work
  expect(wouldCutShort()).toBe(false)
  // Any value serves as a key, even a promise that has already settled.
  markOngoing(work, true)
  expect(wouldCutShort()).toBe(true)
  markOngoing(work, false)
})
