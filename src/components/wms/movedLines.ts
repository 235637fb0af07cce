// What has come or gone since it was counted: whoever saves or confirms such a count sees it first.
import { h, type VNode } from 'vue'
import type { StockCheckLine } from '@/api/wms/check'
import {
  countDifference,
  movedSinceCount,
  slotKey,
  type MovedLine,
  type OtherPieces,
} from '@/composables/wms/stockCheck'
import { confirmed } from '@/utils/confirmed'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { stockSlotLabel } from '@/utils/scm/stockSlots'
import { formatQty, formatSerials, materialText } from '@/utils/wms/helpers'

const nameOf = (line: MovedLine | OtherPieces) => dotted(materialText(line), stockSlotLabel(line))

function describe(line: MovedLine): string {
  const difference = countDifference(line)!
  return translate('wms.checkDoc.movedLine', {
    line: nameOf(line),
    before: formatQty(line.bookBefore),
    now: formatQty(line.bookQty),
    diff: (difference > 0 ? '+' : '') + formatQty(difference),
  })
}

function describePieces(line: OtherPieces): string[] {
  const tell = (name: string, serials: string[]) =>
    serials.length
      ? [translate(`wms.checkDoc.${name}`, { line: nameOf(line), serials: formatSerials(serials) })]
      : []
  return [...tell('piecesMissing', line.missing), ...tell('piecesExtra', line.extra)]
}

const listed = (title: string, texts: string[]): VNode[] =>
  texts.length
    ? [
        h('p', translate(title)),
        h(
          'ul',
          { tabindex: 0, style: 'max-height: 40vh; overflow-y: auto; padding-inline-start: 20px' },
          texts.map((text) => h('li', text)),
        ),
      ]
    : []

export const movedList = (lines: readonly MovedLine[]): VNode[] =>
  listed('wms.checkDoc.movedSince', lines.map(describe))

export const piecesList = (lines: readonly OtherPieces[]): VNode[] =>
  listed('wms.checkDoc.piecesDiffer', lines.flatMap(describePieces))

/** A save takes over the books of now, and nobody would see any more what has moved. Answers what is to be counted again. */
export async function askToCountAgain(
  warehouseId: number,
  counts: readonly Partial<StockCheckLine>[],
): Promise<MovedLine[]> {
  const moved = await movedSinceCount(warehouseId, counts)
  if (!moved.length) return []
  const isSeen = await confirmed({
    title: translate('wms.checkDoc.movedTitle'),
    content: () => movedList(moved),
    okText: translate('wms.checkDoc.saveMoved'),
    okType: 'danger',
    cancelText: translate('wms.checkDoc.countAgain'),
  })
  if (!isSeen) return moved
  // More may have moved while the question was read.
  const seen = new Map(moved.map((line) => [slotKey(line), line]))
  return askToCountAgain(
    warehouseId,
    counts.map((line) => seen.get(slotKey(line)) ?? line),
  )
}
