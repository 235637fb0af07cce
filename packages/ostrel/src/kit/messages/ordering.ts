/*
 * Keeps message lists in the order of compareMessages and finds the ends of their sequence range.
 * Sequences are decimal strings, so they go through compare: as text, '10' would sort before '9'.
 */
import { compare } from '../../engine/integers'
import { compareMessages } from '../../engine/order'
import type { ImMessage } from '../../engine/recordTypes'

/** Puts messages into an ordered list, in place of their old copies. One arrival must not cost a sort of thousands. */
export function withMessages(
  ordered: readonly ImMessage[],
  arrivals: readonly ImMessage[],
  removedIds: Iterable<string> = [],
): ImMessage[] {
  const newest = new Map(arrivals.map((message) => [message.clientMsgId, message]))
  const leaving = new Set([...removedIds, ...newest.keys()])
  const result = ordered.filter(({ clientMsgId }) => !leaving.has(clientMsgId))
  for (const message of [...newest.values()].sort(compareMessages)) {
    let index = result.length
    // One comparison settles an arrival that belongs at the end. Otherwise a binary search finds
    // the first entry that sorts after it, so equals keep their order.
    if (index && compareMessages(message, result[index - 1]!) < 0) {
      for (let low = 0; low < index;) {
        const middle = (low + index) >> 1
        if (compareMessages(message, result[middle]!) < 0) index = middle
        else low = middle + 1
      }
    }
    result.splice(index, 0, message)
  }
  return result
}

export function sequenceOf({ seq }: Pick<ImMessage, 'seq'>): string | undefined {
  return seq && /^[1-9]\d*$/.test(seq) ? seq : undefined
}

export function lowestSequence(messages: readonly ImMessage[]): string | undefined {
  let lowest: string | undefined
  for (const { seq } of messages) if (seq && (!lowest || compare(seq, lowest) < 0)) lowest = seq
  return lowest
}

/**
 * Walks back from the end and skips messages without a usable sequence, so the list must already
 * be sorted. An empty list gives '0'.
 */
export function highestSequence(ordered: readonly ImMessage[]): string {
  return ordered.findLast(sequenceOf)?.seq ?? '0'
}

export function isWithdrawn({ sdkStatus, contentType }: ImMessage): boolean {
  return sdkStatus === 'revoked' || contentType === 'ntf.deleted'
}
