import { injectLocal, provideLocal } from '@vueuse/core'
import { getCurrentInstance, onScopeDispose, type InjectionKey } from 'vue'
import { hasMovedOn, isFromSource, latest, readAgain, shownWith, statusOf } from '@/utils/stored'

/** What has become of the records since the user looked at them. */
export type State = 'same' | 'changed' | 'gone'

export interface Look {
  /** By what the page shows now; nothing where it is about no record. */
  state: () => State | undefined
  /** What is no longer as it was. */
  changed: () => object[]
  /** A record with which somebody else has dealt since. Where many work at one, its status tells nothing of that. */
  handled: () => object | undefined
  /** By what the server says now, which the page then shows. */
  again: () => Promise<State>
  /** For when the user has seen what has changed: about the records that are left, if there are any. */
  anew: () => Look
}

/** What a step or a form stands on, where many work at one record and most of their changes don't concern it. */
export interface Standing {
  /** Gives, of such a record, what must still be as the user has seen it. */
  standsOn?(record: object): unknown
  /** It stands on the record itself, without the rest of its detail, and goes on when that has come further. */
  statusMayChange?: true
}

/**
 * Remembers what the page shows of the records that somebody does something about: in a detail all of it, with the lists
 * beside the record, unless `standsOn` names less. Other things are left out.
 */
export function lookAt(given: readonly unknown[], standing: Standing = {}): Look {
  const { statusMayChange, standsOn = statusMayChange && ((itself: object): unknown => itself) } = standing
  const records = given.filter(isFromSource)
  const shown = standsOn ? records : [...new Set(records.flatMap(shownWith))]
  // As text, since the rows that a dialog holds are kept up to date.
  const textOf = (record: object) => {
    const now = latest(record)
    return JSON.stringify(standsOn ? now && standsOn(now) : now)
  }
  const before = shown.map(textOf)
  const changed = () => shown.filter((record, at) => textOf(record) !== before[at])

  function state(): State | undefined {
    if (!records.length) return undefined
    if (!records.every(latest)) return 'gone'
    return changed().length ? 'changed' : 'same'
  }

  const statuses = records.map((record) => statusOf(latest(record)))
  const handled = () =>
    standsOn ? undefined : records.find((record, at) => hasMovedOn(statuses[at], statusOf(latest(record))))

  async function again(): Promise<State> {
    await readAgain(shown)
    return state() ?? 'same'
  }

  function anew(): Look {
    const left = records.filter(latest)
    return lookAt(left.length ? left : records, standing)
  }

  return { state, changed, handled, again, anew }
}

/** The same for what somebody decides about, which a page must have read. */
export function lookAtDecided(records: readonly unknown[], standing?: Standing): Look {
  if (!records.some(isFromSource)) console.error('Something is decided about a record that no page has read')
  return lookAt(records, standing)
}

export interface Detail {
  /** Its record, with all that was read together with it. */
  answer: () => unknown
  /** What its parts have read. */
  lists: Set<() => unknown>
}

const DETAIL: InjectionKey<Detail> = Symbol('detail')

/** The detail around this component, or of its own. */
export const useOpenDetail = (): Detail | undefined =>
  getCurrentInstance() ? injectLocal(DETAIL, undefined) : undefined

/** For the parts below this component, and for what its own set-up does after this. */
export function provideDetail(answer: () => unknown): Detail {
  const detail = { answer, lists: new Set<() => unknown>() }
  if (getCurrentInstance()) provideLocal(DETAIL, detail)
  return detail
}

/** A list beside the record is read and compared with it. */
export function joinDetail(read: () => unknown): void {
  const lists = useOpenDetail()?.lists
  if (!lists) return
  lists.add(read)
  onScopeDispose(() => lists.delete(read))
}
