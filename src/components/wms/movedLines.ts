// What has come or gone since it was counted: whoever saves or confirms such a count sees it first.
import { h, type VNode } from 'vue'
import { countDifference, type MovedLine, type OtherPieces } from '@/composables/wms/stockCheck'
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

/** A save takes over the books of now, and nobody would see any more what has moved. */
export const maySaveMoved = async (moved: readonly MovedLine[]): Promise<boolean> =>
  !moved.length ||
  confirmed({
    title: translate('wms.checkDoc.movedTitle'),
    content: () => movedList(moved),
    okText: translate('wms.checkDoc.saveMoved'),
    okType: 'danger',
    cancelText: translate('wms.checkDoc.countAgain'),
  })
