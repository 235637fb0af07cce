/** What holds buttons. When one takes itself away, the keyboard goes on here, and not at the top of the page. */
const FRAMES = '.ant-table-wrapper, .ant-modal, .sub-page, main'

function framesAround(element: Element | null): HTMLElement[] {
  const frame = element?.closest<HTMLElement>(FRAMES)
  // Menus are drawn apart from the page.
  if (!frame) return [...document.querySelectorAll('main')]
  return [frame, ...framesAround(frame.parentElement)]
}

/** Remembers what has the focus; the result gives it back once what has opened over the page is closed. */
export function rememberFocus(): () => void {
  const opener = document.activeElement
  const frames = framesAround(opener)

  function focusFrame(): void {
    const frame = frames.find((each) => each.isConnected && !each.closest('[inert]'))
    if (frame?.getAttribute('tabindex') === null) frame.tabIndex = -1
    frame?.focus({ preventScroll: true })
  }

  return () => {
    if (opener === document.body || !(opener instanceof HTMLElement)) return focusFrame()
    opener.focus({ preventScroll: true })
    if (document.activeElement !== opener) return focusFrame()
    // A list that loads again may take the button away.
    const observer = new MutationObserver(() => {
      if (opener.isConnected) return
      observer.disconnect()
      if (document.activeElement === document.body) focusFrame()
    })
    observer.observe(document.body, { childList: true, subtree: true })
    opener.addEventListener('blur', () => setTimeout(() => observer.disconnect()), { once: true })
  }
}
