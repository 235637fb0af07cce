import { vi } from 'vitest'
import type { ImClientEvents } from '../../engine/client'
import type { PlainObject } from '../../engine/values'
import type { KitClient } from './config'

/** A connected client of user "1" that answers the named requests, and any other with an empty list. */
export function fakeKitClient(answers: Record<string, (args: PlainObject) => unknown> = {}) {
  const listeners = new Set<[string, (payload: unknown) => void]>()
  // An answer of null or undefined also becomes an empty list. A rejected promise passes through
  // to the caller.
  const request = vi.fn(async (name: string, args: PlainObject = {}) => answers[name]?.(args) ?? [])
  let state = 'connected'
  let underWay = 0
  const client = {
    request,
    getSessionSnapshot: () => ({ userId: '1' }),
    getConnectionState: () => state,
    now: () => Date.now(),
    keepBusy(work: Promise<unknown>) {
      underWay += 1
      void work.finally(() => (underWay -= 1))
    },
    on(...entry: [string, (payload: unknown) => void]) {
      listeners.add(entry)
      return () => listeners.delete(entry)
    },
  } as unknown as KitClient

  function emit<E extends keyof ImClientEvents>(event: E, payload: ImClientEvents[E]) {
    // Set before the listeners run, so that one which asks for the connection state gets the new
    // one.
    if (event === 'connectionState') state = (payload as ImClientEvents['connectionState']).state
    for (const [name, listener] of listeners) if (name === event) listener(payload)
  }

  const sent = (name: string) => request.mock.calls.filter((call) => call[0] === name).map((call) => call[1])
  return { client, emit, sent, listeners, isBusy: () => underWay > 0 }
}
