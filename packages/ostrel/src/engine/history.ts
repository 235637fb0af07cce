import { isInactiveGroup, normalizeConversation } from './codecs'
import { check, toOstrelError } from './errors'
import {
  add,
  compare,
  integerOrZero,
  largest,
  smallest,
  smallInteger,
  subtract,
  toInt64Text,
  wireInteger,
  type IntegerText,
} from './integers'
import { savePage, type ImMessagePage, type ImMutationEvent } from './pages'
import type { ImConversation, ImMessage } from './recordTypes'
import type { ImLocalStore } from './store'
import { plainObject, textOf, trim, type PlainObject } from './values'

export interface ImHistoryCursor {
  anchorSequence: IntegerText
  direction: 'older' | 'newer'
  includeAnchor: boolean
}

export interface ImHistoryPage {
  /** Ascending by sequence. */
  messages: ImMessage[]
  nextCursor: ImHistoryCursor | null
  hasMore: boolean
  /** A gap was filled from the service during this call. */
  repairedGap: boolean
  /** The store covers the whole window. */
  complete: boolean
}

/** The client's authenticated request to the service; answers the envelope's data. */
export type ImHttp = (
  method: string,
  path: string,
  body?: unknown,
  query?: Record<string, unknown>,
) => Promise<unknown>

export type ImHistoryRequest = 'messages.load' | 'messages.loadAround'

interface HistoryRequest {
  conversationId: string
  size: number
  around?: { sequence: IntegerText; before: number; after: number }
  cursor?: ImHistoryCursor
}

/** The sequences above `lower` and up to `upper`. */
interface Window {
  older: boolean
  lower: IntegerText
  upper: IntegerText
}

const MAX_REPAIR_ROUNDS = 1000
/** After these, a page from the store would be wrong or belong to nobody. */
const FATAL_CODES: readonly string[] = [
  'session_changed',
  'disposed',
  'storage_closed',
  'stale_writer',
  'authentication_required',
  'invalid_message_page',
  'invalid_mutation_page',
  'mutation_cursor_gap',
]

/**
 * A page of a conversation's history. It comes from the store; gaps in its window are filled from the service first.
 * `announce` gets the events that came with a gap.
 */
export async function loadHistoryPage(
  store: ImLocalStore,
  http: ImHttp,
  name: ImHistoryRequest,
  args: PlainObject,
  announce: (events: ImMutationEvent[]) => void = () => {},
): Promise<ImHistoryPage> {
  const request = readRequest(name, args)
  const { conversationId, size } = request
  let conversation = await readConversation()
  let window = windowOf(request, conversation)

  let repairedGap = false
  let gap = await findGap()
  for (let round = 0; gap !== null && round < MAX_REPAIR_ROUNDS; round++) {
    const previous = gap
    try {
      await repair(gap)
    } catch (failure) {
      const { code } = toOstrelError(failure)
      if (FATAL_CODES.includes(code)) throw failure
      if (code !== 'stale_message_page') break
      // A synchronisation has moved on meanwhile: ask again from where it is now.
      gap = await findGap()
      continue
    }
    gap = await findGap()
    // An answer that leaves the gap as it was would do so again.
    if (gap === previous) break
  }

  conversation = (await store.conversation(conversationId)) ?? conversation
  const { older, lower, upper } = window
  const complete = gap === null || isInactiveGroup(conversation)
  const found = await store.queryMessages({
    conversationId,
    order: 'sequence',
    direction: older ? 'desc' : 'asc',
    minSequenceExclusive: largest(conversation.minSeq, older ? await lowestConnected() : lower),
    maxSequenceInclusive: upper,
    limit: size + 1,
  })
  const messages = found.slice(0, size)
  if (older) messages.reverse()

  const rest = older ? compare(lower, conversation.minSeq) > 0 : compare(upper, conversation.maxSeq) < 0
  const hasMore = !request.around && (found.length > size || rest)
  const anchorSequence = older ? (messages[0]?.seq ?? add(lower, '1')) : (messages.at(-1)?.seq ?? upper)
  const direction = older ? 'older' : 'newer'
  return {
    messages,
    nextCursor: hasMore ? { anchorSequence, direction, includeAnchor: false } : null,
    hasMore,
    repairedGap,
    complete,
  }

  async function readConversation(): Promise<ImConversation> {
    const stored = await store.conversation(conversationId)
    if (stored) return stored
    const answer = await http('GET', 'chat/conversation/cloud/info', undefined, { conversationId })
    const fetched = normalizeConversation(answer)
    check(fetched.conversationId === conversationId, 'invalid_conversation_response')
    return store.saveConversation(fetched)
  }

  /** The sequence just below the first one of the window that may be missing. */
  async function findGap(): Promise<IntegerText | null> {
    if (isInactiveGroup(conversation)) return null
    const missing = await store.nextUncovered(conversationId, add(window.lower, '1'), window.upper)
    return compare(missing, window.upper) > 0 ? null : subtract(missing, '1')
  }

  async function repair(from: IntegerText): Promise<void> {
    const eventCursor = integerOrZero(await store.metadata(`mutation:${conversationId}`, '0'))
    const answer = await http('POST', 'chat/msg/pullByConversation', {
      protocolVersion: 2,
      conversationId,
      minSeqExclusive: wireInteger(from),
      maxSeqInclusive: wireInteger(window.upper),
      limit: Math.min(size + 10, 100),
      afterEventSeq: wireInteger(eventCursor),
      eventLimit: 100,
    })
    const page = plainObject(answer)
    const coveredFrom = toInt64Text(page.coveredFromSeqExclusive)
    const coveredTo = toInt64Text(page.coveredToSeqInclusive)
    const serverMinSeq = integerOrZero(page.serverMinSeq)
    check(
      coveredFrom !== null &&
        coveredTo !== null &&
        compare(coveredFrom, from) >= 0 &&
        compare(coveredTo, from) >= 0 &&
        compare(coveredTo, largest(window.upper, serverMinSeq)) <= 0,
      'invalid_message_page',
    )
    check(
      compare(coveredTo, from) > 0 ||
        compare(integerOrZero(page.serverMaxSeq), from) <= 0 ||
        compare(serverMinSeq, from) > 0,
      'sync_cursor_not_advancing',
    )
    const events = await savePage(
      store,
      conversationId,
      page as unknown as ImMessagePage,
      eventCursor,
      conversation.maxSeq,
    )
    if (events.length > 0) announce(events)
    repairedGap = true
    conversation = (await store.conversation(conversationId)) ?? conversation
    window = narrowed(window, size, conversation)
  }

  /**
   * Deleted messages leave a window with fewer messages than a page holds, and older ones fill it up. They may only
   * come from where nothing is missing: the next page begins at the oldest, and would never show what lies between.
   */
  async function lowestConnected(): Promise<IntegerText> {
    if (!complete || isInactiveGroup(conversation) || compare(lower, upper) >= 0) return '0'
    return store.coveredSince(conversationId, add(lower, '1'))
  }
}

function readRequest(name: ImHistoryRequest, args: PlainObject): HistoryRequest {
  const conversationId = textOf(args.conversationId)
  check(trim(conversationId))
  if (name === 'messages.load') {
    const size = smallInteger(args.limit, 50)
    check(size >= 1 && size <= 100, 'invalid_page_size')
    return { conversationId, size, cursor: readCursor(args.cursor) }
  }
  const around = {
    sequence: integerOrZero(args.sequence),
    before: smallInteger(args.before, 10),
    after: smallInteger(args.after, 10),
  }
  const size = around.before + around.after + 1
  check(around.before >= 0 && around.after >= 0 && size <= 100, 'invalid_page_size')
  check(compare(around.sequence, '0') > 0, 'invalid_page_size')
  return { conversationId, size, around }
}

function readCursor(input: unknown): ImHistoryCursor | undefined {
  const cursor = plainObject(input)
  if (Object.keys(cursor).length === 0) return undefined
  const { direction, includeAnchor } = cursor
  const anchorSequence = toInt64Text(cursor.anchorSequence)
  check(anchorSequence !== null && (direction === 'older' || direction === 'newer'), 'invalid_history_cursor')
  return { anchorSequence, direction, includeAnchor: includeAnchor === true }
}

function windowOf({ size, around, cursor }: HistoryRequest, { minSeq, maxSeq }: ImConversation): Window {
  if (around) {
    const lower = largest(minSeq, subtract(around.sequence, String(around.before + 1)))
    const upper = smallest(maxSeq, add(around.sequence, String(around.after)))
    return { older: false, lower, upper }
  }
  if (cursor?.direction === 'newer') {
    const { anchorSequence, includeAnchor } = cursor
    const lower = includeAnchor ? subtract(anchorSequence, '1') : largest(minSeq, anchorSequence)
    return { older: false, lower, upper: smallest(maxSeq, add(lower, String(size))) }
  }
  let upper = maxSeq
  if (cursor) {
    upper = cursor.includeAnchor ? cursor.anchorSequence : largest('0', subtract(cursor.anchorSequence, '1'))
  }
  return { older: true, lower: largest(minSeq, subtract(upper, String(size))), upper }
}

/** The window after the service has told the conversation's true bounds. */
function narrowed(window: Window, size: number, { minSeq, maxSeq }: ImConversation): Window {
  const upper = smallest(window.upper, maxSeq)
  const lower = window.older ? subtract(upper, String(size)) : window.lower
  return { ...window, upper, lower: smallest(upper, largest(lower, minSeq)) }
}
