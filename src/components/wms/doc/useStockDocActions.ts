/*
 * Describes the three steps of a stock document, confirm, receive and reverse, as row actions that
 * a list and a detail view can share. Each one joins a label, a permission, a test of whether it
 * applies to the row, and a run function that useAction wraps with question, success message and
 * reload. The kind is fixed for the whole set, while the document comes with each call.
 */
import { confirmStockDoc, receiveTransfer, reverseStockDoc, type StockDocRow } from '@/api/wms/doc'
import type { RowAction } from '@/components/table/columns'
import { useAction } from '@/composables/useAction'
import { StockDocStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { isReversibleStockDoc, STOCK_DOC_KINDS, type StockDocKind } from '@/utils/wms/helpers'

interface Settings {
  /** The list and the detail word the confirmation differently. */
  confirmTitle: (doc: StockDocRow) => string
  /**
   * A translation key, not a text. It is used when the document did not go into approval.
   */
  confirmedKey: string
  reload: () => unknown
}

export const isDraft = ({ status }: StockDocRow): boolean => status === StockDocStatus.DRAFT

/** The steps of a document's life; each goes to the document that it is given. */
export function useStockDocActions(
  kind: StockDocKind,
  { confirmTitle, confirmedKey, reload }: Settings,
): Record<'confirm' | 'receive' | 'reverse', RowAction<StockDocRow>> {
  return {
    confirm: {
      text: translate(`wms.doc.confirmAction.${kind}`),
      perm: `wms:${kind}:confirm`,
      when: isDraft,
      run: useAction(({ id }: StockDocRow) => confirmStockDoc(kind, id), {
        decides: true,
        confirm: (doc) => ({ title: confirmTitle(doc), content: translate('wms.doc.confirmContent') }),
        // The same step may end in two ways: a truthy answer means that the document now waits for
        // approval, and the message has to say so.
        successKey: (inApproval) => translate(inApproval ? 'wms.doc.submittedApproval' : confirmedKey),
        reload,
      }),
    },
    receive: {
      text: translate('wms.common.receive'),
      perm: 'wms:transfer:receive',
      // Receiving exists for transfers alone, so for the other kinds this is false whatever the
      // status.
      when: ({ status }) => kind === 'transfer' && status === StockDocStatus.TRANSIT,
      run: useAction(({ id }: StockDocRow) => receiveTransfer(id), {
        decides: true,
        // The question names the warehouse that the goods arrive in.
        confirm: ({ toWarehouseName: name }) => ({
          title: translate('wms.doc.confirmReceive', { name }),
          content: translate('wms.doc.receiveTip'),
        }),
        successKey: 'wms.doc.receiveSuccess',
        reload,
      }),
    },
    reverse: {
      text: translate('wms.common.reverse'),
      perm: `wms:${kind}:reverse`,
      danger: true,
      when: isReversibleStockDoc,
      run: useAction(({ id }: StockDocRow) => reverseStockDoc(kind, id), {
        decides: true,
        // All kinds share this step, so the question names the kind along with the number.
        confirm: ({ docNo: no }) => ({
          title: translate('wms.doc.confirmReverse', { kind: STOCK_DOC_KINDS[kind].label, no }),
          content: translate('wms.doc.reverseTip'),
          okType: 'danger',
        }),
        successKey: 'wms.doc.reverseSuccess',
        reload,
      }),
    },
  }
}
