type PageFiles = Record<string, string[] | undefined>

let reading: Promise<PageFiles> | undefined

/** The built files that each page needs. */
export const readPageFiles = (): Promise<PageFiles> =>
  (reading ??= fetch('/pages.json', { cache: 'no-cache' })
    .then((answer) => answer.json() as Promise<PageFiles>)
    .catch((error: unknown) => {
      reading = undefined
      throw error
    }))

/** Whether somebody pays for every byte. */
export const savesData = (): boolean =>
  Boolean((navigator as { connection?: { saveData?: boolean } }).connection?.saveData)

export const fetchedFiles = (): Set<string> =>
  new Set(performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname))

/** Puts a file into the browser's cache without running it, and says how large it is. */
export async function fetchAhead(path: string, signal?: AbortSignal): Promise<number> {
  return (await (await fetch(path, { priority: 'low', signal })).blob()).size
}

/** What so many of all pages need will be needed by the first one, too. */
const COMMON_SHARE = 0.9

/** The part of the UI kit that nearly all pages need, for the time in which somebody types a password. */
export async function fetchCommonFiles(signal: AbortSignal): Promise<void> {
  if (!import.meta.env.PROD || savesData()) return
  const pages = Object.values(await readPageFiles()).map((files = []) => files)
  const uses = new Map<string, number>()
  for (const file of pages.flat()) uses.set(file, (uses.get(file) ?? 0) + 1)
  const fetched = fetchedFiles()
  for (const [file, count] of uses) {
    if (signal.aborted) return
    // One after the other: what is there when it ends needn't be fetched again.
    if (count >= pages.length * COMMON_SHARE && !fetched.has(`/${file}`)) await fetchAhead(`/${file}`, signal)
  }
}
