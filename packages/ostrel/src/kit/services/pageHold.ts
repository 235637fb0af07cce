/** Makes the browser ask before the page goes, for as long as the answer was last called with true. */
export function pageHold(): (isHeld: boolean) => void {
  const ask = (event: BeforeUnloadEvent) => {
    event.preventDefault()
    event.returnValue = true
  }
  return (isHeld) => window[isHeld ? 'addEventListener' : 'removeEventListener']('beforeunload', ask)
}
