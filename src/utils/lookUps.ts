import { nextTick, watch, type Ref } from 'vue'

/** Answers that fill a form: which record a typed code means, or what it costs. */
const underWay = new Set<Promise<void>>()

/** No form is checked or saved before the returned function was called. */
export function beginLookUp(): () => void {
  let end!: () => void
  const ended = new Promise<void>((resolve) => (end = resolve))
  underWay.add(ended)
  return () => {
    underWay.delete(ended)
    end()
  }
}

/** The same for a whole request, which it gives back. */
export function fillsForm<Answer>(request: Promise<Answer>): Promise<Answer> {
  return request.finally(beginLookUp())
}

const TYPING_PAUSE = 300

/** Looks up what depends on a line's typed field, once the typing rests. */
export function whenTypingRests<Line extends object>(lookUp: (line: Line) => Promise<unknown>) {
  const newest = new WeakMap<Line, object>()
  return (line: Line): void => {
    const key = {}
    newest.set(line, key)
    const rested = new Promise((resolve) => setTimeout(resolve, TYPING_PAUSE))
    void fillsForm(rested.then(() => newest.get(line) === key && lookUp(line)))
  }
}

/** No form is checked or saved while the loader, whose answer goes into it, is busy. */
export function fillsFormWhile(loading: Ref<boolean>): void {
  watch(loading, (isLoading, _, onCleanup) => isLoading && onCleanup(beginLookUp()), { immediate: true })
}

export const isLookingUp = (): boolean => underWay.size > 0

export async function lookUpsDone(): Promise<void> {
  while (underWay.size) {
    await Promise.all(underWay)
    // The page passes what came on to its fields, which may look up something more.
    await nextTick()
  }
}

/** For what must happen at once where nothing is looked up. */
export function whenFilled(run: () => void): void {
  if (isLookingUp()) void lookUpsDone().then(run)
  else run()
}
