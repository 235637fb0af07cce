// What has come or gone since it was counted: whoever saves or confirms such a count sees it first.
import { h, type VNode } from 'vue'
import { countDifference, slotKey, type MovedLine } from '@/composables/wms/stockCheck'
import { confirmed } from '@/utils/confirmed'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { stockSlotLabel } from '@/utils/scm/stockSlots'
import { formatQty, materialText } from '@/utils/wms/helpers'

function describe(line: MovedLine): string {
  const difference = countDifference(line)!
  return translate('wms.checkDoc.movedLine', {
    line: dotted(materialText(line), stockSlotLabel(line)),
    before: formatQty(line.bookBefore),
    now: formatQty(line.bookQty),
    diff: (difference > 0 ? '+' : '') + formatQty(difference),
  })
}

export const movedList = (lines: readonly MovedLine[]): VNode[] => [
  h('p', translate('wms.checkDoc.movedSince')),
  h(
    'ul',
    { tabindex: 0, style: 'max-height: 40vh; overflow-y: auto; padding-inline-start: 20px' },
    lines.map((line) => h('li', { key: slotKey(line) }, describe(line))),
  ),
]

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
