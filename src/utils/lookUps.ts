import { nextTick } from 'vue'

/** Answers that fill a form: which record a typed code means, or what it costs. */
const underWay = new Set<Promise<void>>()

/** No form is checked or saved before the returned function was called. */
export function beginLookUp(): () => void {
  const { promise, resolve } = Promise.withResolvers<void>()
  underWay.add(promise)
  return () => {
    underWay.delete(promise)
    resolve()
  }
}

/** The same for a whole request, which it gives back. */
export function fillsForm<Answer>(request: Promise<Answer>): Promise<Answer> {
  return request.finally(beginLookUp())
}

export async function lookUpsDone(): Promise<void> {
  if (!underWay.size) return
  while (underWay.size) await Promise.all(underWay)
  // The page passes what came on to its fields.
  await nextTick()
}
