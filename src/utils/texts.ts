import { isPlain } from './sameContent'

/** Passwords and the names of wireless networks fit only as they were typed. */
const isExact = (name: string) => /password|^ssid$/i.test(name)

/** For `JSON.stringify`: a blank more or less at the ends of a text makes no difference, unless it must fit exactly. */
export const withoutBlanks = (name: string, value: unknown): unknown =>
  typeof value === 'string' && !isExact(name) ? value.trim() : value

/** Takes the blanks around all texts of a form, those in its lines included. */
export function trimTexts(values: object): void {
  for (const [name, value] of Object.entries(values) as [string, unknown][]) {
    const trimmed = withoutBlanks(name, value)
    if (trimmed !== value) Object.assign(values, { [name]: trimmed })
    else if (isPlain(value)) trimTexts(value)
  }
}
