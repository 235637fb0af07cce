/** What an entry's icon and the gap behind it take. */
export const ICON_SPACE = 22
/** The arrow of the menu that holds the entries without a place. */
const ARROW_SPACE = 18
/** Its button shortens a name that finds no more room than this. */
const MENU_WIDTH = 150

export interface ModuleFit {
  /** So many entries, from the first, have a place of their own. */
  count: number
  showsIcons: boolean
}

/**
 * Places entries of these widths in a row: with icons when all fit, then without, and the last ones in a menu. That menu's
 * button may take the name of any of them, so its room doesn't depend on which one is open and nothing moves on a change.
 */
export function fitModules(widths: readonly number[], room: number): ModuleFit {
  const sum = (list: readonly number[]) => list.reduce((total, width) => total + width, 0)
  if (sum(widths) <= room) return { count: widths.length, showsIcons: true }
  const plain = widths.map((width) => width - ICON_SPACE)
  let count = plain.length
  const needed = () => {
    const hidden = plain.slice(count)
    const menu = Math.min(Math.max(...hidden) + ARROW_SPACE, MENU_WIDTH)
    return sum(plain.slice(0, count)) + (hidden.length && menu)
  }
  while (count && needed() > room) count -= 1
  return { count, showsIcons: false }
}
