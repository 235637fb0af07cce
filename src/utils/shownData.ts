/** What a page shows, while others may change it. */
export interface ShownData {
  /**
   * Reads it again, and the subjects wherever they are now; on the screen changes only what is no longer true. Rejects when
   * the server doesn't give it.
   */
  renew: (subjects?: readonly unknown[]) => Promise<void>
  /** What it shows of the records that an action is about; undefined for nothing. */
  about: (subjects: readonly unknown[]) => unknown
  /** Whether this very object stands in it, such as the row whose button was pressed. */
  holds?: (subject: unknown) => boolean
  /** An open record lies above the lists. */
  isRecord: boolean
}

const shown = new Set<ShownData>()

/** What is noted last lies on top. */
export function noteShown(data: ShownData): void {
  shown.delete(data)
  shown.add(data)
}

export const forgetShown = (data: ShownData): void => void shown.delete(data)

/** For when the server knows better than the screen: after a refusal, or an answer that was lost. */
export async function renewShown(): Promise<void> {
  await Promise.allSettled([...shown].map(({ renew }) => renew()))
}

/** What the user looks at when deciding about these records: the open one, or their list. */
export function shownAbout(subjects: readonly unknown[]): ShownData | undefined {
  const all = [...shown].toReversed()
  const find = (asked: readonly unknown[], isRecord: boolean) =>
    all.find((data) => data.isRecord === isRecord && data.about(asked) !== undefined)
  const holder = all.find(({ holds }) => holds && subjects.some(holds))
  return holder ?? find(subjects, true) ?? find(subjects, false) ?? find([], true) ?? find([], false)
}

/** The ids, codes or months that an action's arguments name. */
export const keysOf = (subjects: readonly unknown[], key = 'id'): Set<unknown> =>
  new Set(
    subjects
      .flat()
      .map((subject) =>
        subject && typeof subject === 'object' ? (subject as Record<string, unknown>)[key] : subject,
      )
      .filter((subject) => subject != null),
  )
