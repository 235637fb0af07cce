/** Answers that nobody has taken yet, by what was asked. */
const answers = new Map<string, Promise<unknown>>()
let asking: string[] | undefined

/** A part that is drawn later than its record has this long to ask. */
const LIFETIME = 1000

/**
 * Sends requests before the parts of the page that need them are there. Whichever asks the same first gets the answer. What
 * nobody has taken is dropped a moment after the returned function was called.
 */
export function askAhead(ask: () => unknown): () => void {
  const keys = (asking = [] as string[])
  try {
    ask()
  } finally {
    asking = undefined
  }
  const mine = keys.map((key) => [key, answers.get(key)] as const)
  const drop = () => mine.forEach(([key, answer]) => answers.get(key) === answer && answers.delete(key))
  return () => void setTimeout(drop, LIFETIME)
}

/** For the client's reading requests. */
export function answerTo<T>(
  url: string,
  params: object | undefined,
  ask: (silent?: true) => Promise<T>,
): Promise<T> {
  if (!asking && !answers.size) return ask()
  const sent = Object.entries(params ?? {}).filter(([, value]) => value != null)
  const key = `${url}?${JSON.stringify(sent.toSorted())}`
  if (!asking) {
    const known = answers.get(key) as Promise<T> | undefined
    answers.delete(key)
    return known?.catch(() => ask()) ?? ask()
  }
  // Nobody may come to want it, as when the record itself can't be read. Whoever does asks again, and tells of a failure.
  const answer = ask(true)
  answer.catch(() => undefined)
  asking.push(key)
  answers.set(key, answer)
  return answer
}
