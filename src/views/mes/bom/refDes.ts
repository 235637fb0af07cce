// Reference designators: the positions of a component on its board, typed as in "R1-R5, C10".
import { translate } from '@/utils/i18n'

/**
 * A bigint, because it is compared with a difference of bigints. R1-R5000 differs by 4999 and
 * passes; R0-R5000 differs by 5000 and is refused before anything is expanded.
 */
const MOST_IN_RANGE = 5000n

interface Placed {
  refDes?: string | null
}

/**
 * Gives either a list or an error, and stops at the first piece it refuses. Empty or missing text
 * gives an empty list without an error.
 */
export function parseRefDes(text?: string | null): { list?: string[]; error?: string } {
  const list: string[] = []
  for (const piece of (text ?? '').toUpperCase().split(/[,，;；、\s]+/)) {
    if (!piece) continue
    const refuse = (key: string) => ({ error: translate(key, { v: piece }) })
    // The dash variants are replaced for matching only, so a message still shows the piece as it
    // was typed (in upper case). The prefix after the dash may be left out: R1-2 means R1-R2.
    const match = /^([A-Z]+)(\d+)(?:-([A-Z]*)(\d+))?$/.exec(piece.replace(/[－~～]/g, '-'))
    if (!match) return refuse('mes.bom.refInvalid')
    const [, prefix, first, endPrefix, last] = match
    if (!last) {
      list.push(piece)
      continue
    }
    if (endPrefix && endPrefix !== prefix) return refuse('mes.bom.refPrefix')
    // Beyond 2^53 an ordinary number no longer counts up.
    const [start, end] = [BigInt(first!), BigInt(last)]
    if (end < start) return refuse('mes.bom.refRange')
    if (end - start >= MOST_IN_RANGE) return refuse('mes.bom.refTooMany')
    for (let number = start; number <= end; number++) list.push(`${prefix}${number}`)
  }
  return { list }
}

export const countRefDes = (text?: string | null): number => parseRefDes(text).list?.length ?? 0

/** Why an item's designators can't be saved beside those of the other items. */
export function refDesFault(item: Placed, items: readonly Placed[]): string | undefined {
  const { list, error } = parseRefDes(item.refDes)
  // Text that can't be read returns its error here; an item without designators returns undefined,
  // as there is nothing to compare.
  if (!list?.length) return error
  // The item is left out by identity, so it must be the very object held in the array. A copy
  // would find its own designators taken.
  const taken = new Set(
    items.flatMap((other) => (other === item ? [] : (parseRefDes(other.refDes).list ?? []))),
  )
  const repeated = list.find((designator) => taken.has(designator))
  return repeated && translate('mes.bom.refDup', { v: repeated })
}

export function refDesHint(
  item: Placed & { qty?: number | null },
): { text: string; warns: boolean } | undefined {
  const n = countRefDes(item.refDes)
  if (!n) return undefined
  const qty = Number(item.qty)
  // A missing quantity becomes 0 or NaN and a fraction is no count of positions, so none of these
  // warn. With R1-R3, a quantity of 4 warns and 2.5 doesn't.
  const warns = Number.isInteger(qty) && qty > 0 && qty !== n
  return { warns, text: translate(warns ? 'mes.bom.refMismatch' : 'mes.bom.refCount', { n, qty }) }
}
