/*
 * Runs `askAhead` and `answerTo` through one sequence, with fake timers for the delayed drop.
 */
import { expect, it, vi } from 'vitest'
import { answerTo, askAhead } from './ahead'

it('gives an answer that was asked for ahead to the first who asks the same, and drops what nobody wanted', async () => {
  vi.useFakeTimers()
  let count = 0
  // The running count shows which request an answer came from: `1: 3` is a third request, not the
  // first one's answer.
  const files = (id: number) =>
    answerTo('/files', { type: 'order', id }, () => Promise.resolve(`${id}: ${++count}`))
  const end = askAhead(() => [files(1), files(2)])
  expect([await files(1), await files(1), await files(3)]).toEqual(['1: 1', '1: 3', '3: 4'])
  end()
  vi.runAllTimers()
  expect(await files(2)).toBe('2: 5')
  vi.useRealTimers()
})
