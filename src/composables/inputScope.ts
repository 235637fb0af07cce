import { injectLocal, provideLocal } from '@vueuse/core'
import {
  getCurrentInstance,
  nextTick,
  shallowReactive,
  watch,
  type ComponentInternalInstance,
  type InjectionKey,
  type Ref,
} from 'vue'
import { leadTo } from '@/utils/leadTo'
import { isRefused } from '@/utils/number'
import { copyOf, isSameContent } from '@/utils/sameContent'

/**
 * What is saved, searched or answered as one: a form, a filter, a dialog, or the page itself. Its fields, and whatever looks
 * something up for them, join it by `useInputScope`. What they hold up ends with it.
 */
export interface InputScope {
  /** Nothing is checked or saved here before the request is answered, which fills some of the fields. */
  fills: <Answer>(request: Promise<Answer>) => Promise<Answer>
  /** The same until the result is called, which tells whether it has failed. */
  holdUp: () => (hasFailed?: boolean) => void
  /** Whether such answers are due, here or in the whole that this is a part of. */
  isFilling: () => boolean
  /** Waits until all of them have come; false when one has failed, or nobody waits for them any more. */
  filled: () => Promise<boolean>
  /** Whether this part itself holds up the whole, and must not go before it has settled. */
  isUnsettled: () => boolean
  /** A field holds a text that it can't take; the result withdraws that. */
  refuse: (field: Element) => () => void
  isRefusing: () => boolean
  /** Leads to the first such field; answers whether there is any. */
  showRefusal: () => boolean
  /** Something with fields of its own lies above these, which nobody can reach meanwhile. */
  cover: (cover: InputScope) => () => void
  isCovered: () => boolean
  /** Where somebody can type now: here, or in what lies above. */
  top: () => InputScope
  /** What is still due, and what its fields still say, belongs to nobody from now on. */
  end: () => void
  /** Remembers for whom a field is there; the result tells whether that hasn't ended. */
  join: () => () => boolean
}

interface Due {
  /** Whether it has failed. */
  over: Promise<boolean>
  end: (hasFailed?: boolean) => void
}

/** A part of something larger, such as a line of a document, holds that up as well. */
export function inputScope(whole?: InputScope): InputScope {
  const due = shallowReactive(new Set<Due>())
  const refused = shallowReactive(new Set<Element>())
  const covers = shallowReactive(new Set<InputScope>())
  let life = {}

  function holdUp(): (hasFailed?: boolean) => void {
    const letGo = whole?.holdUp()
    let resolve!: (hasFailed: boolean) => void
    const entry: Due = {
      over: new Promise((settle) => (resolve = settle)),
      end(hasFailed = false) {
        due.delete(entry)
        letGo?.(hasFailed)
        resolve(hasFailed)
      },
    }
    due.add(entry)
    return entry.end
  }

  async function fills<Answer>(request: Promise<Answer>): Promise<Answer> {
    const end = holdUp()
    try {
      const answer = await request
      end()
      return answer
    } catch (error) {
      end(true)
      throw error
    }
  }

  function join(): () => boolean {
    const own = life
    const isInWhole = whole?.join()
    return () => own === life && (isInWhole?.() ?? true)
  }

  async function filled(): Promise<boolean> {
    const isWanted = join()
    if (whole) return (await whole.filled()) && isWanted()
    while (due.size > 0 && isWanted()) {
      if ((await Promise.all([...due].map(({ over }) => over))).includes(true)) return false
      // The page passes what came on to its fields, which may look up something more.
      await nextTick()
    }
    return isWanted()
  }

  function refuse(field: Element): () => void {
    refused.add(field)
    const withdraw = whole?.refuse(field)
    return () => {
      refused.delete(field)
      withdraw?.()
    }
  }

  /** A page that is kept alive takes its fields out of the document. */
  const refusing = () => [...refused].filter(({ isConnected }) => isConnected)

  const scope: InputScope = {
    fills,
    holdUp,
    isFilling: () => whole?.isFilling() ?? due.size > 0,
    filled,
    isUnsettled: () => due.size + refused.size > 0,
    refuse,
    isRefusing: () => refusing().length > 0,
    showRefusal() {
      const [first] = refusing().sort((one, other) => (isBefore(one, other) ? -1 : 1))
      if (first) leadTo(first)
      return Boolean(first)
    },
    cover(cover) {
      covers.add(cover)
      return () => covers.delete(cover)
    },
    isCovered: () => covers.size > 0,
    top: () => [...covers].at(-1)?.top() ?? scope,
    end() {
      life = {}
      for (const entry of due) entry.end()
    },
    join,
  }
  return scope
}

const isBefore = (one: Element, other: Element) =>
  Boolean(one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING)

const SCOPE: InjectionKey<InputScope> = Symbol('input scope')

/** Fields that stand in no form, filter or dialog belong to the page. */
const pages = new WeakMap<ComponentInternalInstance, InputScope>()

function pageScope(): InputScope {
  const root = getCurrentInstance()?.root
  const scope = (root && pages.get(root)) ?? inputScope()
  if (root) pages.set(root, scope)
  return scope
}

/** What the component belongs to: what it provides itself, or else what is around it. */
export const useInputScope = (): InputScope =>
  (getCurrentInstance() ? injectLocal(SCOPE, undefined) : undefined) ?? pageScope()

/** For the fields below this component, and for what its own set-up does after this. */
export function provideInputScope(scope: InputScope): InputScope {
  provideLocal(SCOPE, scope)
  return scope
}

/** For a dialog, drawer or sub-page, which lies above the fields around it while it is open. */
export function provideCover(isOpen: () => boolean | undefined, scope = inputScope()): InputScope {
  const beneath = useInputScope()
  provideInputScope(scope)
  watch(
    () => Boolean(isOpen()),
    (open, _, onCleanup) => {
      if (!open) return
      const uncover = beneath.cover(scope)
      onCleanup(() => {
        uncover()
        scope.end()
      })
    },
    { immediate: true, flush: 'sync' },
  )
  return scope
}

/**
 * Remembers what an answer is asked for; the result tells whether that is still the same when it comes. A field that can't take
 * what was typed may by then hold another such text, so it never is.
 */
export function asAsked(read: () => readonly unknown[]): () => boolean {
  const asked = copyOf(read())
  return () => !isRefused(asked) && isSameContent(read(), asked)
}

/** Searches by what the filters say once all that was typed there has been looked up; not while one can't take its text. */
export async function searchWhenFilled(filters: InputScope, search: () => unknown): Promise<void> {
  if (filters.isFilling() && !(await filters.filled())) return
  if (!filters.showRefusal()) await search()
}

const TYPING_PAUSE = 300

/** Looks up what depends on a line's typed field, once the typing rests. */
export function whenTypingRests<Line extends object>(
  inputs: InputScope,
  lookUp: (line: Line) => Promise<unknown>,
) {
  const newest = new WeakMap<Line, object>()
  return (line: Line): void => {
    const key = {}
    newest.set(line, key)
    const rested = new Promise((resolve) => setTimeout(resolve, TYPING_PAUSE))
    void inputs.fills(rested.then(() => newest.get(line) === key && lookUp(line)))
  }
}

/** For a loader whose answer goes into the fields. */
export function fillsWhile(loading: Ref<boolean>, inputs = useInputScope()): void {
  watch(loading, (isLoading, _, onCleanup) => isLoading && onCleanup(inputs.holdUp()), {
    immediate: true,
    flush: 'sync',
  })
}
