/** Shows an entry of a list that scrolls. After `scrollIntoView` the Tab key would begin at the entry, not at the page's start. */
export function scrollWithin(list: Element | null, selector: string): void {
  const entry = list?.querySelector(selector)?.getBoundingClientRect()
  if (!list || !entry) return
  const view = list.getBoundingClientRect()
  list.scrollTop += Math.min(0, entry.top - view.top) || Math.max(0, entry.bottom - view.bottom)
  list.scrollLeft += Math.min(0, entry.left - view.left) || Math.max(0, entry.right - view.right)
}
