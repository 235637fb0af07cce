/** Arrow keys, Home and End move the focus among the enabled buttons of a menu. */
export function moveMenuFocus(event: KeyboardEvent, menu: HTMLElement | null | undefined): void {
  const items = [...(menu?.querySelectorAll<HTMLElement>('button:enabled') ?? [])]
  const index = items.indexOf(document.activeElement as HTMLElement)
  const next = { Home: 0, End: -1, ArrowDown: (index + 1) % items.length, ArrowUp: Math.max(0, index) - 1 }[
    event.key
  ]
  if (next === undefined || !items.length) return
  event.preventDefault()
  event.stopPropagation()
  items.at(next)?.focus()
}
