import {
  computed,
  onScopeDispose,
  shallowRef,
  toValue,
  watch,
  type ComputedRef,
  type MaybeRefOrGetter,
  type Ref,
} from 'vue'
import { askAhead } from '@/api/ahead'
import { failureKind, isExactId, isHandled } from '@/api/client'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'
import { newest } from '@/utils/newest'
import { copyOf, isSameContent } from '@/utils/sameContent'
import { isFromSource, noteShown, noteSource } from '@/utils/stored'
import { searchWhenFilled, useInputScope } from './inputScope'
import { joinDetail, provideDetail } from './lookAt'

export interface Loader<Data, Query = unknown> {
  /** The answer to the present query; undefined until it is there, and after a failure. Shallow. */
  data: Ref<Data | undefined>
  /**
   * The same, also after it could not be read again: what holds input hangs on this. It goes with its query, and when the
   * server has it no more.
   */
  lastRead: Readonly<Ref<Data | undefined>>
  /** The query that `data` answer, for their heading, printout and export. */
  answered: ComputedRef<Query | undefined>
  loading: ComputedRef<boolean>
  failed: ComputedRef<boolean>
  /** What the failed request threw. */
  error: ComputedRef<unknown>
  /** Asks the same again; the data stay meanwhile. Never rejects. */
  reload: () => Promise<void>
  /** Asks with the query as it is now, as when a `manual` loader's dialog opens. */
  load: () => Promise<void>
  /** The same for its Search button: once the filters are filled, and not while one can't take its text. */
  search: () => Promise<void>
  /** The data turn out to be of no use, as when the screen can't show them: they count as failed to load. */
  refuse: (error: unknown) => void
}

export interface LoaderOptions<Data, Query, Empty> {
  /** While false nothing is asked and the data stay, as in a closing dialog; turning true starts afresh. */
  when?: () => unknown
  /** The query is read at the start and by `load` and `search`, not whenever it changes. */
  manual?: boolean
  /** What an answer of null stands for, such as `[]`; without it null is a failure. */
  ifNull?: Empty
  /** Only for an answer that still counts. */
  onLoaded?: (data: NoInfer<NonNullable<Data> | Empty>, query: Query) => void
  onFailed?: (error: unknown) => void
  /**
   * Sends, together with the first request, those of the parts that the data bring to the screen, such as attachments: each
   * then finds its answer there. They must ask exactly the same.
   */
  beside?: (query: Query) => unknown
  /**
   * Others change it too: it is read again when a refusal tells that the screen is behind. For data that hold input, a
   * function writes what is new into them.
   */
  shared?: boolean | ((fresh: NonNullable<Data>, shown: NonNullable<Data>) => NonNullable<Data>)
  /**
   * The answer is the record of a detail, which others change, too. What is decided there is about all of it, with what the
   * `shared` loaders of its parts have read.
   */
  detail?: boolean
}

type Nothing = null | undefined | false

interface State<Data, Query> {
  key?: string
  query?: Query
  data?: Data
  loading?: boolean
  failure?: { error: unknown }
  /** What was there before the failure. */
  before?: Data
}

/**
 * A record, report or unpaged list that follows its query. Queries are compared by content; one that is null, undefined or
 * false asks for nothing.
 */
export function useLoader<Data, Query = void, Empty = never>(
  fetch: (query: Query) => Promise<Data>,
  query: MaybeRefOrGetter<Query | Nothing> = {} as Query,
  options: LoaderOptions<Data, Query, Empty> = {},
): Loader<NonNullable<Data> | Empty, Query> {
  type Answer = NonNullable<Data> | Empty
  // Later typing in a filter must not change the query that was asked.
  const readQuery = () => copyOf(toValue(query))
  const searched = shallowRef(options.manual ? readQuery() : undefined)
  const wanted = computed(() => (options.manual ? searched.value : readQuery()))
  const key = computed(() => (isNothing(wanted.value) ? undefined : JSON.stringify(wanted.value)))
  const active = computed(() => !options.when || Boolean(options.when()))
  const state = shallowRef<State<Answer, Query>>({})
  // The request waits until all fields of the query have changed; the old data don't.
  const shown = computed<State<Answer, Query>>(() =>
    state.value.key === key.value || !active.value ? state.value : { loading: key.value !== undefined },
  )
  const lastRead = computed(() => shown.value.data ?? shown.value.before)
  const inputs = useInputScope()
  const begin = newest()
  /** Whether no other request has begun since the last one, and its answer is still wanted. */
  let isNewest = begin()
  let underWay: Promise<void> | undefined
  const beginRenewal = newest()
  let renewal: Promise<boolean> | undefined
  let ended = false
  let forgetShown = () => {}
  const detail = options.detail && provideDetail(() => shown.value.data)
  const beside = detail ? () => [...detail.lists].map((read) => read()).filter(isFromSource) : undefined

  /** What is edited or decided about later can be asked for again as long as it is on the screen. */
  function noteRecords(data: unknown, askedKey = key.value): void {
    noteSource(data, { renew, now: () => shownAnswerTo(askedKey, data) as object | undefined, beside })
  }
  const shownAnswerTo = (askedKey: string | undefined, given: unknown) =>
    shown.value.key === askedKey ? shown.value.data : given

  async function ask(asked: Query): Promise<Answer> {
    if (detail && !isExactId(asked)) throw new Error('The id is inexact')
    const answer = await fetch(copyOf(asked))
    if (answer != null) return answer
    if ('ifNull' in options) return copyOf(options.ifNull as Empty)
    throw new EmptyAnswer()
  }

  const reload = (): Promise<void> => (underWay = request())

  async function request(): Promise<void> {
    if (ended || !active.value) return
    forgetFailedLoad(reload)
    const isCurrent = (isNewest = begin())
    const asked = wanted.value
    if (isNothing(asked)) {
      state.value = {}
      return
    }
    const about = { key: key.value, query: asked as Query }
    const before = lastRead.value
    state.value = { ...about, data: shown.value.data, before, loading: true }
    const counts = () => isCurrent() && about.key === key.value
    const isFirst = state.value.data === undefined
    let endAhead: (() => void) | undefined
    try {
      const answer = ask(about.query)
      if (options.beside && isFirst) endAhead = askAhead(() => options.beside?.(about.query))
      const data = await answer
      if (!counts()) return
      noteRecords(data)
      state.value = { ...about, data }
      options.onLoaded?.(data, about.query)
    } catch (error) {
      if (!counts()) return
      if (!isHandled(error) && !(error instanceof EmptyAnswer)) console.error(error)
      const isGone = failureKind(error) === 'missing'
      showFailure(error, about, isGone ? undefined : before)
    } finally {
      endAhead?.()
    }
  }

  function showFailure(error: unknown, about: State<Answer, Query>, before?: Answer): void {
    state.value = { key: about.key, query: about.query, failure: { error }, before }
    noteFailedLoad(reload, reload)
    options.onFailed?.(error)
  }

  /** Several parts may say so of the same data. */
  function refuse(error: unknown): void {
    const { data } = shown.value
    if (!ended && data !== undefined) showFailure(error, shown.value, data)
  }

  /** Answers whether the data have changed. What failed to load is asked for again only by who needs a record of it. */
  async function renew(records: readonly object[] = []): Promise<boolean> {
    // What is on its way may have been asked for too early.
    await underWay
    const { data, failure } = shown.value
    if (ended || !active.value || (data === undefined && !(failure && records.length))) return false
    return (renewal = readShown(records, beginRenewal()))
  }

  /** Of several readings only the last one counts: the others may have been asked before the user's own last change. */
  async function readShown(records: readonly object[], isLast: () => boolean): Promise<boolean> {
    const { data: before, query: asked, key: askedKey } = shown.value
    const isCurrent = isNewest
    const counts = () => isCurrent() && askedKey === key.value
    try {
      let data = await ask(asked as Query)
      if (!isLast()) return await renewal!
      if (before !== undefined && typeof options.shared === 'function')
        data = options.shared(data as NonNullable<Data>, before as NonNullable<Data>) as typeof data
      if (!counts()) return await renew(records)
      if (isSameContent(data, shown.value.data)) return false
      forgetFailedLoad(reload)
      noteRecords(data)
      state.value = { ...state.value, data, failure: undefined }
      options.onLoaded?.(data, asked as Query)
      return true
    } catch (error) {
      // Only what is gone may take along what was typed into it.
      if (failureKind(error) !== 'missing') throw error
      if (!isLast()) return renewal!
      if (!counts()) return renew(records)
      state.value = { key: askedKey, query: asked, failure: { error } }
      options.onFailed?.(error)
      return true
    }
  }

  function load(): Promise<void> {
    searched.value = readQuery()
    return reload()
  }

  watch(
    [key, active],
    ([, isActive], [, wasActive]) => {
      if (!isActive) {
        isNewest = begin()
        forgetFailedLoad(reload)
        state.value = { ...state.value, loading: false }
        return
      }
      if (!wasActive) state.value = {}
      // A search or reload may have asked for this query already.
      if (state.value.key !== key.value) void reload()
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    ended = true
    begin()
    forgetFailedLoad(reload)
    forgetShown()
  })
  if (options.shared || detail) forgetShown = noteShown({ renew })
  if (options.shared && !detail) joinDetail(() => shown.value.data)

  return {
    data: computed({
      get: () => shown.value.data,
      set(data) {
        noteRecords(data)
        state.value = { ...state.value, data }
      },
    }),
    lastRead,
    answered: computed(() => (shown.value.data === undefined ? undefined : shown.value.query)),
    loading: computed(() => Boolean(shown.value.loading)),
    failed: computed(() => Boolean(shown.value.failure)),
    error: computed(() => shown.value.failure?.error),
    reload,
    load,
    search: () => searchWhenFilled(inputs.top(), load),
    refuse,
  }
}

class EmptyAnswer extends Error {}

type Whole<Answers> = { -readonly [At in keyof Answers]: Exclude<Awaited<Answers[At]>, null> }

/** Several answers that only count together: one of null is a failure of them all. */
export async function loadAll<const Requests extends readonly unknown[]>(
  requests: Requests,
): Promise<Whole<Requests>> {
  const answers = await Promise.all(requests)
  if ((answers as unknown[]).includes(null)) throw new EmptyAnswer()
  return answers as Whole<Requests>
}

const isNothing = (query: unknown): query is Nothing => query == null || query === false
