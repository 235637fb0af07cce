import { compare, integerOrZero } from './integers'
import type { ImMessage, ImMessageQuery } from './recordTypes'
import { compareCodeUnits } from './values'

type Placed = Pick<ImMessage, 'seq' | 'sdkStatus' | 'sendTime' | 'clientMsgId'>

/**
 * Above 0 when `a` is the newer one, which is the only answer to that question: the service's numbers decide, and what is still
 * on its way comes last.
 */
export function compareMessages(a: Placed, b: Placed): number {
  if (a.seq != null && b.seq != null) return compare(a.seq, b.seq)
  return (
    Number(isWaiting(a)) - Number(isWaiting(b)) ||
    compare(integerOrZero(a.sendTime), integerOrZero(b.sendTime)) ||
    Number(a.seq == null) - Number(b.seq == null) ||
    compareCodeUnits(a.clientMsgId, b.clientMsgId)
  )
}

/**
 * Oldest first. Where senders' clocks disagree with the numbers, `compareMessages` alone can run in a circle; the numbers win
 * then, and messages without one are placed between them by time.
 */
export function sortMessages(messages: readonly ImMessage[]): ImMessage[] {
  const numbered = messages.filter((message) => message.seq !== null).sort(compareMessages)
  const local = messages.filter((message) => message.seq === null).sort(compareMessages)
  const sorted: ImMessage[] = []
  for (const message of numbered) {
    while (local.length > 0 && compareMessages(local[0], message) < 0) sorted.push(local.shift()!)
    sorted.push(message)
  }
  return [...sorted, ...local]
}

/** The order in which a query answers, also where no index gives it. */
export function compareForQuery(query: ImMessageQuery): (a: ImMessage, b: ImMessage) => number {
  const sign = query.direction === 'asc' ? 1 : -1
  return (a, b) =>
    sign *
    ((query.order === 'sequence' ? compare(a.seq ?? '0', b.seq ?? '0') : 0) ||
      compare(a.sendTime, b.sendTime) ||
      compareCodeUnits(a.clientMsgId, b.clientMsgId))
}

function isWaiting({ seq, sdkStatus }: Placed): boolean {
  return seq == null && (sdkStatus === 'pending' || sdkStatus === 'sending')
}
