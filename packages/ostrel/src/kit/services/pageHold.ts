/**
 * Makes the browser ask before the page goes, for as long as the answer was last called with true. A host that asks by an event of
 * its own gets the names of what would be lost.
 */
export function pageHold(names = (): string[] => []): (isHeld: boolean) => void {
  const ask = (event: BeforeUnloadEvent) => {
    event.preventDefault()
    event.returnValue = true
    const { detail } = event as Partial<CustomEvent<unknown>>
    if (Array.isArray(detail)) detail.push(...names())
  }
  return (isHeld) => window[isHeld ? 'addEventListener' : 'removeEventListener']('beforeunload', ask)
}
