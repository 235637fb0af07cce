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

/** The same for a loader whose answer goes into the form. */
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
