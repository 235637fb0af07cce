import { modal } from '@/ui'
import { translate } from '@/utils/i18n'

/** Offers to open the order that a split or a rework has just made. */
export function confirmOpenNew(title: string, content: string, open: () => void): void {
  modal.confirm({
    title,
    content,
    okText: translate('mes.wo.openNew'),
    cancelText: translate('mes.wo.stay'),
    onOk: () => open(),
  })
}
