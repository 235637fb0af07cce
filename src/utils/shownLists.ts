type Load = () => Promise<unknown>

const lists = new Set<Load>()

/** A list on the page, by the function that loads it again. */
export const noteShownList = (load: Load): void => void lists.add(load)

export const forgetShownList = (load: Load): void => void lists.delete(load)

/** The lists that are shown now, to be loaded again later. */
export function shownLists(): { reload: () => void } {
  const now = [...lists]
  return {
    reload: () => void Promise.allSettled(now.filter((load) => lists.has(load)).map((load) => load())),
  }
}
