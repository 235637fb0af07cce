/* These functions run inside the measured page, so they use nothing around them. */

/** Waits until nothing is drawn any more, or for a second where that never ends. */
export async function rest(): Promise<void> {
  const began = performance.now()
  let changed = began
  const observer = new MutationObserver(() => (changed = performance.now()))
  observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
  do {
    await new Promise(requestAnimationFrame)
    await new Promise((resolve) => setTimeout(resolve, 10))
  } while (performance.now() - changed < 40 && performance.now() - began < 1000)
  observer.disconnect()
}

/** What somebody sees, in a text to compare. */
export function lookOf(): string {
  const places = 'main, .sub-page, .ant-drawer-content-wrapper, .ant-modal, .ant-select-dropdown'
  const shown = [...document.querySelectorAll<HTMLElement>(places)].filter((part) => part.checkVisibility())
  const parts = shown.flatMap((part) => [
    part.innerText,
    ...[...part.querySelectorAll('input, textarea')].map((field) => (field as HTMLInputElement).value),
    part.querySelectorAll('canvas, img, svg, iframe').length,
    part.querySelectorAll('.ant-spin-spinning, .ant-skeleton-active, [aria-busy=true]').length,
  ])
  return parts.join('\n')
}
