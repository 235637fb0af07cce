import { copyOf, isSameContent } from './sameContent'

/** What was filled in stands in the record itself: a line that is copied by spreading keeps it, and nothing that is sent has it. */
const FILLED = Symbol('filled in')

type Filled<Fields> = Fields & { [FILLED]?: Partial<Fields> }
type Name<Fields> = keyof Fields & string

/**
 * Fills a form or a line for what has been chosen. Each field that is empty, or still holds what an earlier choice has filled
 * in, takes its new value, which may be none. Anything else somebody has entered, and it stays. `beside` describes the values,
 * as a name does its id, and comes only with them. Answers whether all were taken.
 */
export function fillIn<Fields extends object>(
  target: Fields,
  values: Partial<Fields>,
  beside?: Partial<Fields>,
): boolean {
  const names = Object.keys(values) as Name<Fields>[]
  const free = names.filter((name) => isFree(target, name))
  fillOver(target, Object.fromEntries(free.map((name) => [name, values[name]])) as Partial<Fields>)
  const isWhole = free.length === names.length
  if (isWhole) Object.assign(target, beside)
  return isWhole
}

/** For a form or a line that begins with what was filled in, or with a usual value. */
export const filledIn = <Fields extends object>(values: Fields): Fields => fillOver({} as Fields, values)

/** Whether the next choice may fill the field: nobody has entered anything there. */
export function isFree<Fields extends object>(target: Fields, name: Name<Fields>): boolean {
  const filled = (target as Filled<Fields>)[FILLED]
  const value = target[name] as unknown
  return (
    value == null || value === '' || Boolean(filled && name in filled && isSameContent(filled[name], value))
  )
}

/** The same in another measure, such as the price of a pack: it stays whose it is. */
export function restate<Fields extends object>(target: Fields, values: Partial<Fields>): void {
  for (const [name, value] of Object.entries(values) as [Name<Fields>, never][]) {
    if (isFree(target, name)) fillOver(target, { [name]: value } as unknown as Partial<Fields>)
    else target[name] = value
  }
}

/** The same over whatever stands there, for what a choice decides, such as the lines of a kit. */
export const fillOver = <Fields extends object>(
  target: Fields,
  values: Partial<Fields>,
  beside?: Partial<Fields>,
): Fields =>
  Object.assign(target, values, beside, {
    [FILLED]: { ...(target as Filled<Fields>)[FILLED], ...copyOf(values) },
  })
