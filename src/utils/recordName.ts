import { nameBySource } from './stored'

/**
 * The record's own number or name, else what or whom it is about, which isn't who wrote it; a department only names its
 * own. Of several numbers some are those of other documents.
 */
const NAMES = [
  /No$/,
  /^(code|name|nickname|title)$/,
  /^(?!\w*(By|[dD]ept)Name$)\w*(Code|Name|Title)$/,
  /[dD]eptName$/,
]

/** For a message about any kind of record; nothing where only its page could tell. */
export function nameOf(record: object): string | undefined {
  const known = nameBySource(record)
  if (known) return String(known)
  const filled = Object.entries(record).filter(([, value]) => value)
  const [numbers = [], ...others] = NAMES.map((name) => filled.filter(([field]) => name.test(field)))
  if (numbers.length > 1) return undefined
  return [numbers, ...others].flat().at(0)?.[1] as string | undefined
}
