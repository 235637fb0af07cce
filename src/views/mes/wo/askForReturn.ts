import { h } from 'vue'
import { proposedLines, type WoPosting, type WoProgress } from '@/components/mes/wo/woDocFields'
import { modal } from '@/ui'
import { translate } from '@/utils/i18n'
import { materialText, qtyText } from '@/utils/wms/helpers'

/**
 * Names the parts that are still out before an order ends with so many finished pieces: afterwards they can't be returned.
 * Answers whether it may end now. Only whoever may return them is led there.
 */
export function askForReturn(
  progress: WoProgress,
  endsWith: number,
  enterReturn: false | ((about: WoPosting) => void),
): boolean | Promise<boolean> {
  const about: WoPosting = { kind: 'return', progress, endsWith }
  const parts = proposedLines(about)
  if (!parts.length) return true
  return new Promise((resolve) => {
    const endNow = () => resolve(true)
    const endAnyway = translate('mes.wo.endAnyway')
    modal.confirm({
      title: translate('mes.wo.partsOutTitle', { no: progress.order.woNo }),
      content: () => [
        h('p', translate('mes.wo.partsOut')),
        ...parts.map((part) => h('div', `${materialText(part)} × ${qtyText(part.qty, part.unit)}`)),
      ],
      onCancel: () => resolve(false),
      ...(enterReturn
        ? {
            okText: translate('mes.wo.returnFirst'),
            other: { text: endAnyway, onClick: endNow },
            onOk() {
              resolve(false)
              enterReturn(about)
            },
          }
        : { okText: endAnyway, okType: 'danger', onOk: endNow }),
    })
  })
}
