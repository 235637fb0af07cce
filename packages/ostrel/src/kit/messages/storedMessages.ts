import { compare, subtract } from '../../engine/integers'
import type { ImMessage } from '../../engine/recordTypes'
import { lowestSequence } from './ordering'

const LEAST_SHOWN = 50
const LARGEST_PAGE = 1000

/**
 * Everything stored from the sequence `floor` on, however much has arrived. A short window is filled up with older
 * messages only as long as they follow each other: the store also holds stretches from far back, with holes between.
 */
export async function readStoredMessages(
  readPage: (limit: number, beforeSequence?: string) => Promise<ImMessage[]>,
  floor: string | undefined,
  expected: number,
): Promise<ImMessage[]> {
  const found: ImMessage[] = []
  let wanted = Math.max(LEAST_SHOWN, expected)
  let before: string | undefined
  for (;;) {
    const limit = Math.min(LARGEST_PAGE, Math.max(LEAST_SHOWN, wanted))
    const page = await readPage(limit, before)
    const lowest = lowestSequence(page)
    found.push(...page)
    const isLast = page.filter(({ seq }) => seq).length < limit
    if (!lowest || isLast || (before && compare(lowest, before) >= 0)) break
    if (!floor || compare(lowest, floor) <= 0) break
    wanted = Number(subtract(lowest, floor))
    before = lowest
  }
  if (!floor) return found

  const kept = found.filter(({ seq }) => !seq || compare(seq, floor) >= 0)
  const bySequence = new Map(found.map((message) => [message.seq, message]))
  let older = bySequence.get(subtract(floor, '1'))
  for (; older && kept.length < LEAST_SHOWN; older = bySequence.get(subtract(older.seq!, '1')))
    kept.push(older)
  return kept
}
