/*
 * Turns the actions that offeredActions allows into buttons with label, icon, state and handler,
 * and splits them into the primary one and the rest. Some handlers call the server after a
 * confirmation, some hand over to the host component, and some open another page. Closing and
 * unapproving first read which parts lie at the subcontractor's, because their question mentions
 * them. Everything follows the current order and kind, so handlers that wait compare the order's
 * id before they go on.
 */
import {
  CarOutlined,
  CheckOutlined,
  EditOutlined,
  ExportOutlined,
  FileProtectOutlined,
  ImportOutlined,
  ProjectOutlined,
  RollbackOutlined,
  StopOutlined,
  SwapOutlined,
  UndoOutlined,
} from '@antdv-next/icons'
import { computed, h, type Component, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { createPurchaseContractFromOrder } from '@/api/scm/contract'
import { approveOrder, closeOrder, unapproveOrder, withdrawOrder, type Order } from '@/api/scm/order'
import OpenNotices from '@/components/scm/trade/OpenNotices.vue'
import { toYuan } from '@/composables/fin/useCurrencies'
import { useAction } from '@/composables/useAction'
import { useHasPage } from '@/composables/useHasPage'
import { useLoader } from '@/composables/useLoader'
import { useOpenMade } from '@/composables/useOpenMade'
import { SupplierConfirm } from '@/enums'
import type { DialogSettings } from '@/modalKit'
import { useUserStore } from '@/stores/user'
import { translate } from '@/utils/i18n'
import { ORDER_KINDS, TRADE_DOC_KINDS, type OrderKind, type TradeDocKind } from '@/utils/scm/kinds'
import { offeredActions, type OrderActionKey } from './orderActions'
import { partsText, readParts, unneededParts } from './outsourceLines'

export interface OrderAction {
  key: OrderActionKey
  label: string
  icon: Component
  primary: boolean
  danger: boolean
  busy: boolean
  run: () => unknown
}

/**
 * What the surrounding component has to provide. changed is the reload after every server action
 * here, and the generated contract is opened only once it has finished.
 */
interface Host {
  edit: (order: Order) => void
  trade: (kind: TradeDocKind, order: Order) => void
  change: (order: Order) => void
  returnParts: () => void
  changed: () => Promise<void>
}

/** The buttons of an order's detail: its next step, and the others. */
export function useOrderActions(kind: () => OrderKind, order: Ref<Order | undefined>, host: Host) {
  const router = useRouter()
  const openMade = useOpenMade()
  const hasPage = useHasPage()
  const { hasPerm } = useUserStore()
  // Actions that open a page the user may lack. Keys not named here stay undefined and are not
  // held back.
  const leadsOn: Partial<Record<OrderActionKey, boolean>> = {
    delivery: hasPage('/scm/delivery'),
    project: hasPage('/pm/project'),
  }

  // Shared frame for the four status changes. The kind is read when the action runs, not at setup,
  // so a switch between sales and purchase takes effect.
  function confirmed<Answer>(
    call: (kind: OrderKind, id: number) => Promise<Answer>,
    question: () => DialogSettings,
    done: (answer: Answer) => string,
  ) {
    return useAction((id: number) => call(kind(), id), {
      decides: true,
      confirm: question,
      successKey: (answer) => translate(done(answer)),
      reload: host.changed,
    })
  }
  // Returns a function, so the texts are translated only when the question is put together.
  const asking = (title: string, content: string) => () => ({
    title: translate(title),
    content: translate(content),
  })

  // The server's answer picks the message: a truthy one means the order was sent for approval,
  // otherwise it is approved at once.
  const approve = confirmed(
    approveOrder,
    asking('scm.order.approveTitle', 'scm.order.approveContent'),
    (sent) => (sent ? 'scm.order.submittedForApproval' : 'scm.order.approveSuccess'),
  )
  const withdraw = confirmed(
    withdrawOrder,
    asking('scm.order.withdrawTitle', 'scm.order.withdrawContent'),
    () => 'scm.order.withdrawn',
  )

  // Read on demand by readPartsBefore, as only closing and unapproving need it. A sales order
  // yields false in place of an id.
  const parts = useLoader(readParts, () => kind() === 'purchase' && order.value?.id, {
    manual: true,
    shared: true,
  })
  // The question is built by a function because it depends on parts that are loaded only after the
  // button is pressed.
  const unapprove = confirmed(
    unapproveOrder,
    () => aboutParts(asking('scm.order.unapproveTitle', 'scm.order.unapproveContent')()),
    () => 'scm.order.unapproved',
  )
  const close = confirmed(closeOrder, askToClose, () => 'scm.order.closed')

  function askToClose(): DialogSettings {
    const content = kind() === 'sales' ? 'scm.order.closeContentOut' : 'scm.order.closeContentIn'
    const question = aboutParts(asking('scm.order.closeTitle', content)())
    const about = { kind: kind(), order: order.value! }
    // The notices go above the question's own paragraphs, which are still produced by the function
    // from aboutParts.
    return { ...question, okType: 'danger', content: () => [h(OpenNotices, about), ...question.content()] }
  }

  /** What is left at a subcontractor's is easily forgotten once nothing more comes from there. */
  function aboutParts(question: { title: string; content: string }) {
    // If nothing has been read, the rows are empty and the question stays as it was. A failed read
    // is told in its first paragraph, so it doesn't pass for nothing being left.
    const { rows = [], failure } = parts.data.value ?? {}
    // No products are given as still to come, so the whole balance counts as left over: 100 issued
    // and 70 used up leave 30 to be named.
    const left = partsText(unneededParts(rows))
    const texts = [
      failure,
      left && translate('scm.outsource.leftAtSupplier', { parts: left }),
      question.content,
    ]
    // The extra button for returning the parts first needs both something left and the right to
    // add the document.
    return {
      ...question,
      content: () => texts.filter(Boolean).map((text) => h('p', text)),
      ...(left &&
        hasPerm('scm:purchaseIn:add') && {
          other: { text: translate('scm.outsource.returnFirst'), onClick: host.returnParts },
        }),
    }
  }

  async function readPartsBefore(end: (id: number) => Promise<unknown>, id: number) {
    // Must come before the action, whose question reads the loaded parts.
    await parts.load()
    // While the parts were loading, another order may have been opened; the question must not then
    // appear for the earlier one.
    if (order.value?.id === id) await end(id)
  }

  const generateContract = useAction((id: number) => createPurchaseContractFromOrder(id), {
    successKey: 'scm.signing.generated',
    // The contract exists by now in any case. If the user has moved on to another order in the
    // meantime, only the jump to the contract is dropped.
    async reload(contractId, id) {
      await host.changed()
      if (order.value?.id === id) await openMade({ path: '/scm/contract', query: { id: contractId } })
    },
  })

  // Covers every key, offered or not, so a new OrderActionKey without an entry here is a type
  // error.
  function describe(
    shown: Order,
  ): Record<OrderActionKey, [label: string, icon: Component, run: () => unknown]> {
    const { id, orderNo, partnerId, partnerName, totalAmount } = shown
    const [trade, tradeReturn] = ORDER_KINDS[kind()].trades
    // Gives back a handler, so nothing is opened until the button is pressed. create is spread in
    // last and can't be overridden by the query.
    const go = (path: string, query: object) => () => router.push({ path, query: { ...query, create: 1 } })
    const project = {
      salesOrderId: id,
      salesOrderNo: orderNo,
      customerId: partnerId,
      customerName: partnerName,
      // A project reckons in yuan.
      contractAmount: toYuan(totalAmount, shown),
      name: `${partnerName ?? ''} ${orderNo}`.trim(),
    }
    return {
      contract: [translate('scm.signing.generateContract'), FileProtectOutlined, () => generateContract(id)],
      edit: [translate('common.action.edit'), EditOutlined, () => host.edit(shown)],
      approve: [translate('scm.order.auditOrder'), CheckOutlined, () => approve(id)],
      withdraw: [translate('scm.order.withdraw'), UndoOutlined, () => withdraw(id)],
      unapprove: [translate('common.action.unaudit'), UndoOutlined, () => readPartsBefore(unapprove, id)],
      close: [translate('scm.order.closeOrder'), StopOutlined, () => readPartsBefore(close, id)],
      change: [translate('scm.order.change'), SwapOutlined, () => host.change(shown)],
      return: [TRADE_DOC_KINDS[tradeReturn].label, RollbackOutlined, () => host.trade(tradeReturn, shown)],
      trade: [
        TRADE_DOC_KINDS[trade].label,
        kind() === 'sales' ? ExportOutlined : ImportOutlined,
        () => host.trade(trade, shown),
      ],
      delivery: [translate('scm.order.tabDelivery'), CarOutlined, go('/scm/delivery', { orderId: id })],
      project: [translate('scm.order.createProject'), ProjectOutlined, go('/pm/project', project)],
    }
  }

  const actions = computed((): OrderAction[] => {
    if (!order.value) return []
    const described = describe(order.value)
    // Its goods may come after all, but first somebody has to see to that.
    const isRefused = order.value.supplierConfirm === SupplierConfirm.REJECTED
    // Comparing with false keeps the actions that leadsOn doesn't name; a plain truth test would
    // drop them.
    const offered = offeredActions(kind(), order.value, hasPerm).filter((key) => leadsOn[key] !== false)
    return offered.map((key) => {
      const [label, icon, run] = described[key]
      // Closing and unapproving wait for the same loader, so both show as busy while it reads.
      const busy =
        (key === 'contract' && generateContract.isRunning()) ||
        ((key === 'close' || key === 'unapprove') && parts.loading.value)
      // When the supplier has refused, trade is still offered but moves to the other buttons.
      // Approving is always primary where it is offered.
      return {
        key,
        label,
        icon,
        run,
        busy,
        primary: key === 'approve' || (key === 'trade' && !isRefused),
        danger: key === 'close',
      }
    })
  })

  return {
    primary: computed(() => actions.value.find(({ primary }) => primary)),
    others: computed(() => actions.value.filter(({ primary }) => !primary)),
  }
}
