/** What outlasts a change of pages, but not a reload, such as a download or a question that isn't sent yet. */
const ongoing = new Set<unknown>()

export const isAnythingOngoing = () => ongoing.size > 0

/** Lets a new release wait for the end of some work. */
export async function ongoingUntilDone<T>(work: Promise<T>): Promise<T> {
  ongoing.add(work)
  try {
    return await work
  } finally {
    ongoing.delete(work)
  }
}

export function markOngoing(what: unknown, isOngoing: boolean): void {
  if (isOngoing) ongoing.add(what)
  else ongoing.delete(what)
}
