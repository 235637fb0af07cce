import type { ChatState } from './types.ts'

/** Ids are 19 digits long, as in a real service: whoever reads one as a number gets a wrong one. */
export const FIRST_ID = 1_845_000_000_000_000_000n

export function nextId(state: ChatState): string {
  state.lastId += 1n
  return String(state.lastId)
}
