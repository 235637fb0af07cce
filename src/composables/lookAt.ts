import { isRefusal } from '@/api/client'
import { shownAbout } from '@/utils/shownData'

/** What has become of the records since the user looked at them. */
export type State = 'same' | 'changed' | 'gone'

export interface Look<Subjects extends unknown[]> {
  /** By what the page shows now. */
  state: () => State
  /** By what the server says now, which the page then shows. */
  again: () => Promise<State>
  /** The subjects with their rows as they are now. */
  latest: (subjects: Subjects) => Subjects
  /** For when the user has seen what has changed. */
  anew: () => Look<Subjects>
}

/** Remembers what the page shows of an action's subjects. */
export function lookAt<Subjects extends unknown[] = unknown[]>(subjects: Subjects): Look<Subjects> {
  const data = shownAbout(subjects)
  // Where nothing names them, as the checks of a month don't name the month, all that is shown counts.
  const asked = data?.about(subjects) === undefined ? [] : subjects
  // As text, since the rows that a dialog holds are kept up to date.
  const before = JSON.stringify(data?.about(asked))

  function state(): State {
    if (!data) return 'same'
    const now = data.about(asked)
    if (now === undefined) return 'gone'
    return JSON.stringify(now) === before ? 'same' : 'changed'
  }

  async function again(): Promise<State> {
    try {
      await data?.renew(subjects)
    } catch (error) {
      if (!isRefusal(error)) throw error
    }
    return state()
  }

  function latestOf(subject: unknown): unknown {
    if (!data || !subject || typeof subject !== 'object' || Array.isArray(subject)) return subject
    const now = data.about([subject])
    if (!data.isRecord) return Object.values(now ?? {})[0] ?? subject
    return now && (now as { id?: unknown }).id === (subject as { id?: unknown }).id ? now : subject
  }

  return { state, again, latest: (args) => args.map(latestOf) as Subjects, anew: () => lookAt(subjects) }
}
