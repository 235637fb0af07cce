/*
 * Keeps the shown messages in step with history pages, the local store, events and agent streams.
 * Messages enter the window through filterWindow, which applies deletions, event copies and
 * streams. Changes are first noted in changedIds or isStale, and readStore works them off in a
 * single loop. Work that waits holds a check from currentView and gives up once its view has
 * ended. Around a search hit, no pages are loaded and only shown messages are read again.
 */
import { ref } from 'vue'
import type { ImHistoryPage } from '../../engine/history'
import { add, compare } from '../../engine/integers'
import { newest } from '../../engine/newest'
import type { ImMessage } from '../../engine/recordTypes'
import { parseObject } from '../presentation/content'
import { isInactiveGroup, keepUnchanged } from '../presentation/conversations'
import type { FocusedMessage, ListContext } from './listContext'
import { isWithdrawn, lowestSequence, sequenceOf, withMessages } from './ordering'
import { readStoredMessages } from './storedMessages'
import type { VirtualMessageRows } from './useVirtualMessageRows'

interface WindowListener {
  /** Messages that are about to enter the window. */
  arriving(messages: readonly ImMessage[]): void
  /** The latest page or a search hit is there: what comes from now on is new. */
  opened(): void
  /**
   * An older page or one pass over the store is done; the rows may still be the same as before.
   */
  changed(): void
  /** Shown messages were revoked or deleted, here or anywhere else. */
  withdrawn(ids: readonly string[]): void
}

const PAGE_SIZE = 30
/**
 * The most ids asked for in one request. With 4500 changed messages, refreshChanged runs three
 * times.
 */
const REREAD_SIZE = 2000
/** How many messages are shown above and below a search hit. */
const AROUND = 20
/** From so many reads in a row on, arrivals are gathered for a moment: each time they are drawn costs a layout. */
const BUSY_READS = 5
const GATHERING_MS = 100
const INCOMPLETE = '部分历史消息尚未同步'
const INCOMPLETE_FOR_NOW = '部分历史消息尚未同步，可稍后重试'

/** The messages that the list shows: the latest and whatever was loaded above them, or those around a search hit. */
export function useMessageWindow(list: ListContext, rows: VirtualMessageRows, listener: WindowListener) {
  const { messages, notice } = list
  const loading = ref(false)
  const hasMore = ref(true)
  const searching = ref(false)
  const isLoaded = ref(false)
  /** The window holds every message from this sequence on; older pages continue right below it. */
  let floor: string | undefined
  const beginView = newest()
  let isShown = beginView()
  // Keeps removed messages out even if a page or a read still brings them. Only reset empties it.
  const deleted = new Set<string>()
  /** Copies that came with events, which a page asked for earlier must not undo. */
  const arrived = new Map<string, ImMessage>()
  // Ids whose stored copies have to be read again.
  const changedIds = new Set<string>()
  // Shown messages that came from agent streams. The store may not know them, so filterWindow and
  // tellWithdrawn treat them apart.
  let streamedIds: string[] = []
  // Asks for the whole window to be read again, and goes before changedIds.
  let isStale = false
  let reading: Promise<void> | undefined
  let readsInARow = 0
  let lastRead = 0

  return {
    loading,
    hasMore,
    searching,
    isLoaded,
    loadLatest,
    loadOlder,
    enterSearchContext,
    leaveSearchContext,
    refreshFromCache,
    messageChanged,
    remove,
    redraw,
    reset,
    clear,
    suspend,
    groupEnded,
  }

  // isShown is copied first because startOver replaces it. Reading the variable later would test
  // the new view and let old work through.
  function currentView() {
    const isView = isShown
    const isOpen = list.current()
    return () => isView() && isOpen()
  }

  // Work of the ended view no longer passes its checks, so it cannot clear loading or reading
  // itself. Both must be reset here, or the next view would stay blocked.
  function startOver() {
    isShown = beginView()
    changedIds.clear()
    isStale = loading.value = false
    reading = undefined
  }

  function reset() {
    startOver()
    deleted.clear()
    arrived.clear()
    messages.value = []
    floor = undefined
    notice.value = ''
    searching.value = isLoaded.value = false
    hasMore.value = true
  }

  /** What was said meanwhile is still there. */
  function clear() {
    // This must come first, since it resets the flag that refreshFromCache sets. The floor '0'
    // then lets the read go through all stored pages, while undefined would end it after one.
    suspend()
    floor = '0'
    hasMore.value = false
    void refreshFromCache()
  }

  // Unlike reset, this keeps floor, isLoaded and deleted, so a later refresh covers the same
  // range.
  function suspend() {
    startOver()
    arrived.clear()
    messages.value = []
  }

  function groupEnded() {
    if (notice.value !== list.t(INCOMPLETE) && notice.value !== list.t(INCOMPLETE_FOR_NOW)) return
    notice.value = ''
    hasMore.value = false
  }

  function filterWindow(
    base: readonly ImMessage[],
    arrivals: readonly ImMessage[],
    removedIds: readonly string[] = [],
  ) {
    // An event copy wins over the one being added. If a page asked for before a revocation still
    // brings the sent message, the revoked copy from arrived takes its place.
    const latest = arrivals.map((message) => arrived.get(message.clientMsgId) ?? message)
    const hiddenIds = latest.filter(isHidden).map(({ clientMsgId }) => clientMsgId)
    const shown = hiddenIds.length ? latest.filter((message) => !isHidden(message)) : latest
    const storedIds = new Set(shown.map(({ clientMsgId }) => clientMsgId))
    // Streamed messages without a stored copy are taken out here and put back below if their
    // stream still has them. One whose stream has ended therefore disappears, and a stored copy
    // replaces the streamed one.
    const stored = withMessages(base, shown, [
      ...removedIds,
      ...hiddenIds,
      ...streamedIds.filter((id) => !storedIds.has(id)),
    ])
    const streamed = (list.agentStreams?.messagesForConversation(list.conversationId()) ?? []).filter(
      ({ clientMsgId }) =>
        !deleted.has(clientMsgId) &&
        (!searching.value || streamedIds.includes(clientMsgId)) &&
        !stored.some((message) => message.clientMsgId === clientMsgId),
    )
    streamedIds = streamed.map(({ clientMsgId }) => clientMsgId)
    messages.value = streamed.length ? withMessages(stored, streamed) : stored
  }

  function isHidden({ clientMsgId, content }: ImMessage) {
    // The plain text test comes first, so only content containing that word is parsed.
    return (
      deleted.has(clientMsgId) || (content.includes('temporary') && parseObject(content)?.temporary === true)
    )
  }

  function update(arrivals: readonly ImMessage[], removedIds?: readonly string[]) {
    return rows.keepPlace(() => filterWindow(messages.value, arrivals, removedIds), !searching.value)
  }

  function redraw() {
    return update([])
  }

  function remove(ids: readonly string[]) {
    for (const id of ids) {
      deleted.add(id)
      arrived.delete(id)
    }
    return update([], ids)
  }

  async function load(work: (isCurrent: () => boolean) => Promise<void>) {
    const isCurrent = currentView()
    loading.value = true
    notice.value = ''
    try {
      await work(isCurrent)
    } catch (failure) {
      if (isCurrent()) notice.value = list.errorText(failure)
    } finally {
      // An ended view must not clear the flag, which may by now belong to a newer load.
      if (isCurrent()) loading.value = false
    }
  }

  function requestPage(anchorSequence?: string) {
    const cursor = anchorSequence && { cursor: { anchorSequence, direction: 'older', includeAnchor: false } }
    const conversationId = list.conversationId()
    return list.request<ImHistoryPage>('messages.load', { conversationId, limit: PAGE_SIZE, ...cursor })
  }

  function takeBounds(page: ImHistoryPage) {
    // The cursor names the lower edge if there is one, then the lowest sequence of the page. A
    // page with neither leaves the floor alone, or sets '0' if there was none.
    floor = page.nextCursor?.anchorSequence ?? lowestSequence(page.messages) ?? floor ?? '0'
    hasMore.value = page.hasMore
    if (page.complete === false) reportGap(INCOMPLETE_FOR_NOW)
  }

  function reportGap(text: string) {
    if (!isInactiveGroup(list.conversation())) notice.value = list.t(text)
  }

  async function loadLatest() {
    if (loading.value || searching.value) return
    await load(async (isCurrent) => {
      const page = await requestPage()
      if (!isCurrent()) return
      // A synchronisation may have shown stored messages first, and the user may already be reading further up.
      const readMeanwhile = isLoaded.value || rows.isNearBottom() ? [] : messages.value
      floor = undefined
      takeBounds(page)
      const lowest = lowestSequence(readMeanwhile)
      // If the page reaches down to 71 but the user already sees messages from 40 on, the floor
      // becomes 40. Otherwise the next read would drop 40 to 70.
      if (lowest && compare(lowest, floor!) < 0) floor = lowest
      if (readMeanwhile.length) void rows.keepPlace(() => filterWindow(readMeanwhile, page.messages), false)
      else {
        filterWindow([], page.messages)
        void rows.scrollToBottom()
      }
      // Stored messages are taken in before opened is called, so they do not count as new.
      await refreshFromCache()
      if (!isCurrent()) return
      isLoaded.value = true
      listener.opened()
    })
  }

  async function loadOlder() {
    if (!isLoaded.value) return loadLatest()
    if (loading.value || searching.value) return
    await load(async (isCurrent) => {
      const page = await requestPage(floor)
      if (!isCurrent()) return
      const shownIds = idsInWindow()
      const older = page.messages.filter(({ clientMsgId }) => !shownIds.has(clientMsgId))
      await rows.keepPlace(() => {
        takeBounds(page)
        filterWindow(messages.value, older)
      }, false)
      if (isCurrent()) listener.changed()
    })
  }

  /** Answers whether the hit is there to be shown. */
  async function enterSearchContext(hit: FocusedMessage): Promise<boolean> {
    // Any running load is ended before the new one begins. Afterwards it would cancel the search
    // itself.
    startOver()
    searching.value = true
    listener.opened()
    let isFound = false
    await load(async (isCurrent) => {
      const conversationId = list.conversationId()
      const sequence = sequenceOf({ seq: hit.seq ?? null })
      const around = { conversationId, sequence, before: AROUND, after: AROUND }
      const page = sequence
        ? await list.request<Partial<ImHistoryPage>>('messages.loadAround', around)
        : undefined
      // Without a usable sequence the hit is looked for among the latest 100 stored messages.
      const found =
        page?.messages ??
        (await list.request<ImMessage[]>('messages.cachedPage', { conversationId, limit: 100 }))
      if (!isCurrent()) return
      filterWindow([], found)
      hasMore.value = false
      isFound = idsInWindow().has(hit.clientMsgId)
      if (!isFound) notice.value = list.t('这条消息已不可用，可以返回最新消息')
      else if (page?.complete === false) reportGap(INCOMPLETE)
      else if (sequence && isAmongLatest(sequence)) joinLatest()
    })
    return isFound
  }

  function isAmongLatest(sequence: string) {
    const newestSequence = list.conversation()?.maxSeq ?? '0'
    // With the newest at 100, a hit at 85 reaches 105 and counts as joined to the end, while one
    // at 70 reaches only 90. A maxSeq of '0' or none gives false.
    return compare(newestSequence, '0') > 0 && compare(add(sequence, String(AROUND)), newestSequence) >= 0
  }

  /** What surrounds the hit reaches down to the latest message, so this is the usual list. */
  function joinLatest() {
    // searching must be off before the refresh below, which would otherwise reread only the shown
    // messages.
    searching.value = false
    isLoaded.value = true
    floor = lowestSequence(messages.value)
    // With a minSeq of 10, a floor of 12 means that older messages remain, and a floor of 11 that
    // none do.
    hasMore.value = !!floor && compare(floor, add(list.conversation()?.minSeq ?? '0', '1')) > 0
    void refreshFromCache()
  }

  function leaveSearchContext() {
    startOver()
    messages.value = []
    void rows.scrollToBottom()
    floor = undefined
    searching.value = isLoaded.value = false
    hasMore.value = true
    return loadLatest()
  }

  function idsInWindow() {
    return new Set(messages.value.map(({ clientMsgId }) => clientMsgId))
  }

  function messageChanged(message: ImMessage, showAtOnce: boolean) {
    arrived.set(message.clientMsgId, message)
    changedIds.add(message.clientMsgId)
    // Only a message already in the window is replaced at once; a new one waits for the store
    // read.
    if (showAtOnce && idsInWindow().has(message.clientMsgId)) void update([message])
    return readStore()
  }

  /** Around a search hit nothing is added: only what is shown is read again. */
  function refreshFromCache() {
    if (searching.value) for (const id of idsInWindow()) changedIds.add(id)
    else isStale = true
    return readStore()
  }

  /** One read at a time, so that none is overtaken by an older one; what is asked for meanwhile comes next. */
  function readStore(): Promise<void> {
    const isCurrent = currentView()
    // Callers during a running loop share its promise, and the loop picks up what they noted. The
    // work starts a moment later, so that reading is assigned before the finally block can clear
    // it.
    return (reading ??= Promise.resolve().then(async () => {
      try {
        while (isCurrent() && (isStale || changedIds.size)) {
          await (isStale ? readWindow(isCurrent) : refreshChanged(isCurrent))
          if (isCurrent()) listener.changed()
        }
      } catch (failure) {
        if (isCurrent()) notice.value = list.errorText(failure)
      } finally {
        if (isCurrent()) reading = undefined
      }
    }))
  }

  async function readWindow(isCurrent: () => boolean) {
    // Cleared before reading, so a refresh asked for meanwhile sets it again and causes another
    // pass.
    isStale = false
    const from = floor
    const conversationId = list.conversationId()
    const stored = await readStoredMessages(
      (limit, beforeSequence) =>
        list.request('messages.cachedPage', {
          conversationId,
          limit,
          ...(beforeSequence && { beforeSequence }),
        }),
      from,
      messages.value.length,
    )
    if (!isCurrent()) return
    // A page has come meanwhile, which this read does not reach down to.
    if (floor !== from) {
      isStale = true
      return
    }
    // An id still waiting in changedIds keeps its event copy, because this read may be older than
    // the event.
    for (const id of arrived.keys()) if (!changedIds.has(id)) arrived.delete(id)
    const lowest = lowestSequence(stored)
    // A short window may have been filled with messages below the floor. Moving it down makes the
    // next older page start beneath them.
    if (floor && lowest && compare(lowest, floor) < 0) floor = lowest
    listener.arriving(stored)
    const shown = new Map(messages.value.map((message) => [message.clientMsgId, message]))
    const current = stored.map((message) => keepUnchanged(shown.get(message.clientMsgId), message))
    // Compares with the old window, so it has to run before filterWindow replaces that.
    tellWithdrawn(messages.value, stored)
    await rows.keepPlace(() => filterWindow([], current))
  }

  function tellWithdrawn(before: readonly ImMessage[], stored: readonly ImMessage[]) {
    const kept = new Set(
      stored.filter((message) => !isWithdrawn(message)).map(({ clientMsgId }) => clientMsgId),
    )
    for (const id of streamedIds) kept.add(id)
    // Reports a message that is missing from the store or withdrawn there, unless the window
    // already showed it as withdrawn. That way it is not reported twice.
    const gone = before.filter((message) => !kept.has(message.clientMsgId) && !isWithdrawn(message))
    if (gone.length) listener.withdrawn(gone.map(({ clientMsgId }) => clientMsgId))
  }

  async function gatherArrivals() {
    // Reads less than 100 ms apart raise the count. The first sets 0, the seventh reaches 6 and is
    // the first to wait; a longer pause sets it back to 0.
    readsInARow = Date.now() - lastRead < GATHERING_MS ? readsInARow + 1 : 0
    if (readsInARow > BUSY_READS) await new Promise((resolve) => setTimeout(resolve, GATHERING_MS))
    lastRead = Date.now()
  }

  async function refreshChanged(isCurrent: () => boolean) {
    await gatherArrivals()
    if (!isCurrent()) return
    const ids = [...changedIds].slice(0, REREAD_SIZE)
    // Taken out before the request, so a change that comes during it is noted anew and read in the
    // next pass.
    for (const id of ids) changedIds.delete(id)
    const stored = await list.request<ImMessage[]>('messages.getMany', { clientMessageIds: ids })
    if (!isCurrent()) return
    const shownIds = idsInWindow()
    const storedIds = new Set(stored.map(({ clientMsgId }) => clientMsgId))
    const own = stored.filter(({ conversationId }) => conversationId === list.conversationId())
    // A message that changed again during the request keeps its newer event copy.
    for (const message of own)
      if (!changedIds.has(message.clientMsgId)) arrived.set(message.clientMsgId, message)
    tellWithdrawn(
      messages.value.filter(({ clientMsgId }) => ids.includes(clientMsgId)),
      own,
    )
    // A changed message from far back stays out: it would stand above a hole.
    const belongs = ({ clientMsgId, seq }: ImMessage) =>
      shownIds.has(clientMsgId) || (!searching.value && (!seq || !floor || compare(seq, floor) >= 0))
    // Ids that the store did not return are removed from the window.
    await update(
      own.filter(belongs),
      ids.filter((id) => !storedIds.has(id)),
    )
  }
}
