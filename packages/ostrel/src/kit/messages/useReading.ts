/*
 * Tracks whether the user is really reading a conversation, meaning that its end is in view and
 * the page is visible and focused. Nothing is counted or marked before `begin` sets the baseline,
 * and after `reset` it has to be called again. From then on `evaluate` is the one path that clears
 * the unseen ids, moves the baseline and sends the read mark, while `countUnseen` fills the ids as
 * long as nobody reads. Focus and visibility events lead into the same functions, so the caller
 * only has to report scrolling and new messages.
 */
import { onBeforeUnmount, onMounted, shallowReactive } from 'vue'
import { compare, largest } from '../../engine/integers'
import type { ImMessage } from '../../engine/recordTypes'
import type { ListContext } from './listContext'
import { highestSequence, isWithdrawn, sequenceOf } from './ordering'

/** Marks the conversation read while the user can see its end, and counts what arrives while they cannot. */
export function useReading(list: ListContext, seesLatest: () => boolean) {
  const unseen = shallowReactive(new Set<string>())
  /** Only messages above it are new; unknown until the first page is there. */
  let baseline: string | undefined
  let acknowledged = '0'
  let wanted = '0'
  let marking: (() => boolean) | undefined
  let reported: string | undefined

  onMounted(() => {
    document.addEventListener('visibilitychange', evaluate)
    window.addEventListener('focus', evaluate)
    window.addEventListener('blur', report)
  })
  onBeforeUnmount(() => {
    document.removeEventListener('visibilitychange', evaluate)
    window.removeEventListener('focus', evaluate)
    window.removeEventListener('blur', report)
    list.request('setActiveConversation', {}).catch(() => {})
  })

  return { unseen, begin, countUnseen, evaluate, report, reset }

  function isReading() {
    return baseline !== undefined && !document.hidden && document.hasFocus?.() !== false && seesLatest()
  }

  function reset() {
    unseen.clear()
    baseline = marking = undefined
    acknowledged = wanted = '0'
    report()
  }

  function begin() {
    baseline ??= newestKnown()
    evaluate()
  }

  function newestKnown() {
    return largest(highestSequence(list.messages.value), list.conversation()?.maxSeq ?? '0')
  }

  /** The baseline moves only while reading, since a gap may be filled after later messages have come. */
  function countUnseen(batch: readonly ImMessage[]) {
    const since = baseline
    if (since === undefined || isReading()) return
    // With a baseline of 10, message 12 counts, while message 9 that fills a gap does not. One
    // without a sequence is taken as 0 and so never counts.
    const newer = batch.filter((message) => compare(sequenceOf(message) ?? '0', since) > 0)
    for (const message of newer) {
      if (isWithdrawn(message)) unseen.delete(message.clientMsgId)
      else if (!list.isOwn(message)) unseen.add(message.clientMsgId)
    }
  }

  function report() {
    const conversationId = isReading() ? list.conversationId() : undefined
    // Asked on every scroll and focus change, so a request goes out only when the answer differs
    // from the last one.
    if (conversationId === reported) return
    reported = conversationId
    list.request('setActiveConversation', conversationId ? { conversationId } : {}).catch(() => {})
  }

  function evaluate() {
    report()
    if (!isReading()) return
    unseen.clear()
    // Only loaded messages move the baseline, although the read mark below may reach further, up
    // to the conversation's `maxSeq`.
    baseline = largest(baseline!, highestSequence(list.messages.value))
    void markReadUpTo(newestKnown())
  }

  async function markReadUpTo(sequence: string) {
    wanted = largest(wanted, sequence)
    // A loop that is still current picks up the raised `wanted` on its next turn, so requests
    // never overlap for one conversation.
    if (marking?.()) return
    const isCurrent = (marking = list.current())
    try {
      while (isCurrent() && isReading() && compare(wanted, acknowledged) > 0) {
        const readSequence = wanted
        await list.request('conversations.markRead', {
          conversationId: list.conversationId(),
          readSequence,
          sendReadReceipt: list.enabled('sendReadReceipts'),
        })
        // After a `reset` the counters belong to another run, and a late answer must not raise
        // them.
        if (isCurrent()) acknowledged = readSequence
      }
    } catch {
      // The next scroll or message tries again.
    } finally {
      // A newer loop may have put its own check here, which this one must leave alone.
      if (marking === isCurrent) marking = undefined
    }
  }
}
