const ongoing = new Set<unknown>()
let hasAgreed = false

// Registered before all others, which it can therefore silence. The demo server's tests read the request functions without a window.
globalThis.addEventListener?.('beforeunload', (event) => {
  if (hasAgreed) event.stopImmediatePropagation()
  else if (ongoing.size) {
    event.preventDefault()
    event.returnValue = ''
  }
  hasAgreed = false
})

/**
 * Whether a reload, a sign-out or the end of the window would cut something short. The browser's own question is the register:
 * whatever makes it ask, such as an unsaved form or a file on its way, counts for everybody who wants to leave.
 */
export const wouldCutShort = (): boolean => ask([])

/** The names of what would be lost, as far as it has any; nothing when the window may go. */
export function wouldLose(): string[] | undefined {
  const names: string[] = []
  return ask(names) ? names : undefined
}

const ask = (names: string[]) =>
  !dispatchEvent(new CustomEvent('beforeunload', { cancelable: true, detail: names }))

/** For a user who has agreed to lose it: the browser doesn't ask once more. */
export function leaveUnasked(leave: () => void): void {
  hasAgreed = true
  leave()
}

/** What outlasts a change of pages, but not a reload: a download, a failed upload, what the AI has read for a form. */
export function markOngoing(what: unknown, isOngoing: boolean): void {
  if (isOngoing) ongoing.add(what)
  else ongoing.delete(what)
}

export async function ongoingUntilDone<T>(work: Promise<T>): Promise<T> {
  markOngoing(work, true)
  try {
    return await work
  } finally {
    markOngoing(work, false)
  }
}
