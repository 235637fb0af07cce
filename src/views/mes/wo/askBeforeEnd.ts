import { h } from 'vue'
import type { WoPostKind } from '@/api/mes/wo'
import { proposedLines, type WoPosting, type WoProgress } from '@/components/mes/wo/woDocFields'
import { modal } from '@/ui'
import { dotted } from '@/utils/format'
import { translate } from '@/utils/i18n'
import { materialText, qtyText } from '@/utils/wms/helpers'

/**
 * Names what can't go to stock any more once the order has ended with so many finished pieces: parts that they haven't taken, and
 * scrap. Answers whether it may end now. Only whoever may post such a document is led to it.
 */
export function askBeforeEnd(
  progress: WoProgress,
  endsWith: number,
  { mayPost, post }: { mayPost: (kind: WoPostKind) => boolean; post: (about: WoPosting) => void },
): boolean | Promise<boolean> {
  const postings: WoPosting[] = [
    { kind: 'return', progress, endsWith },
    { kind: 'scrap', progress },
  ]
  const left = postings.flatMap((about) => {
    const label = translate(`mes.woDocForm.kind.${about.kind}`)
    return proposedLines(about).map((line) => ({ about, label, line }))
  })
  if (!left.length) return true
  const first = left.find(({ about }) => mayPost(about.kind))
  return new Promise((resolve) => {
    const endNow = () => resolve(true)
    const endAnyway = translate('mes.wo.endAnyway')
    modal.confirm({
      title: translate('mes.wo.leftTitle', { no: progress.order.woNo }),
      content: () => [
        h('p', translate('mes.wo.leftAtEnd')),
        ...left.map(({ label, line }) =>
          h('div', dotted(label, `${materialText(line)} × ${qtyText(line.qty, line.unit)}`)),
        ),
      ],
      onCancel: () => resolve(false),
      ...(first
        ? {
            okText: translate('mes.wo.postFirst', { label: first.label }),
            other: { text: endAnyway, onClick: endNow },
            onOk() {
              resolve(false)
              post(first.about)
            },
          }
        : { okText: endAnyway, okType: 'danger', onOk: endNow }),
    })
  })
}
