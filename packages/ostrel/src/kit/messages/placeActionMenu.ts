/**
 * Measures the room around an opened message menu and writes the side, the height limit and the
 * sideways shift to the details element.
 */
const GAP = 6
const SIDE_MARGIN = 8

/** Opens the menu towards the side that has room, and keeps it inside the list. */
export function placeActionMenu(details: HTMLElement, menu: HTMLElement): void {
  const list = details.closest('.osl-message-list')?.getBoundingClientRect()
  if (!list) return
  const opener = details.getBoundingClientRect()
  const composer = details.closest('.osl-chat')?.querySelector('.osl-composer')?.getBoundingClientRect()
  const needed = menu.scrollHeight + GAP
  const above = Math.max(0, opener.top - list.top)
  const below = Math.max(0, Math.min(list.bottom, composer?.top ?? Infinity) - opener.bottom)
  const opensBelow = below >= needed || (above < needed && below >= above)
  details.dataset.menuPlacement = opensBelow ? 'below' : 'above'
  details.style.setProperty('--osl-menu-max-height', `${Math.max(48, (opensBelow ? below : above) - GAP)}px`)

  // The old shift must be cleared before measuring, or it would count into left. In a list from 0
  // to 300, a menu 100 wide at 250 belongs at 192, so the shift is -58px.
  details.style.setProperty('--osl-menu-offset', '0px')
  const { left, width } = menu.getBoundingClientRect()
  const inside = Math.max(list.left + SIDE_MARGIN, Math.min(left, list.right - width - SIDE_MARGIN))
  details.style.setProperty('--osl-menu-offset', `${inside - left}px`)
}
