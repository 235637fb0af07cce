/*
 * Plays a hasty user against the layered history: popstate events are dispatched by hand and
 * history.go is a stub, so each expected number is the correction that the listener asks the
 * browser for.
 */
import { expect, it, vi } from 'vitest'
import * as layers from '@/utils/layout/androidBack'
import { createLayeredHistory } from './layeredHistory'

it('closes what is open and goes no further, however quickly Back is pressed', () => {
  const go = vi.spyOn(history, 'go').mockReturnValue()
  const routes = createLayeredHistory()
  const heard = vi.fn()
  routes.listen(heard)
  for (const address of ['/dashboard', '/list', '/list?id=1']) routes.push(address)
  const close = vi.fn(() => routes.go(-1))
  vi.spyOn(layers, 'topmostClose').mockReturnValue(close)

  const detail = Number(routes.state.position)
  /** Where the browser arrives, and by how much it is sent on. */
  function arrive(position: number) {
    go.mockClear()
    dispatchEvent(new PopStateEvent('popstate', { state: { position } }))
    return go.mock.lastCall?.[0]
  }
  expect(arrive(detail - 1)).toBe(1)
  expect(arrive(detail - 2)).toBe(2)
  expect(close).not.toHaveBeenCalled()
  // Back at the page, the layer is closed; its own go(-1) makes detail - 1 the new goal, so an
  // overshoot to detail - 3 is sent on by 2.
  expect(arrive(detail)).toBe(-1)
  expect(arrive(detail - 3)).toBe(2)
  expect(heard).not.toHaveBeenCalled()
  expect(arrive(detail - 1)).toBeUndefined()
  expect(heard).toHaveBeenCalledOnce()
  expect(close).toHaveBeenCalledOnce()
})
