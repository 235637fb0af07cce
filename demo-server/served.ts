import type { Call } from './module.ts'
import { announce, defineSignal } from './signals.ts'
import { forGood } from './undo.ts'

/** A request that has been answered or refused. */
export interface Served {
  call: Call
  module: string
  method: string
  /** The route's own path, such as `/wms/material/:id`. */
  path: string
  /** The permissions of which the route asks one. */
  perms: string[]
  isOpen: boolean
  costMs: number
  answer?: unknown
  error?: Error
}

/** Comes after the request's work, so that a refusal doesn't take back what a listener notes. */
export const requestServed = defineSignal<Served>()

/** Does a request's work and tells how it ended. */
export async function announcing(request: Omit<Served, 'costMs'>, work: () => unknown): Promise<unknown> {
  const began = performance.now()
  const tell = (outcome: Partial<Served>) => {
    const costMs = Math.round(performance.now() - began)
    forGood(() => announce(request.call, requestServed, { ...request, costMs, ...outcome }))
  }
  let answer: unknown
  try {
    answer = await work()
  } catch (error) {
    tell({ error: error as Error })
    throw error
  }
  tell({ answer })
  return answer
}
