/*
 * Turns the state of a document or an order into one translated sentence on what comes next. A
 * document is answered from the transitions of its flow definition. An order goes through
 * orderHint, which weighs status, the supplier's answer and the reader's permissions to pick a
 * translation key, and orderNextStepText translates that key.
 */
import { OrderStatus, SupplierConfirm } from '@/enums'
import { translate } from '@/utils/i18n'
import { isOpenOrder } from '@/utils/scm/orderStatus'
import { APPROVING, type DocumentFlowDefinition } from './documentFlow'
import type { OrderState } from './orderGraph'

/** What happens to a document next, in a sentence. */
export function nextStepText({ transitions }: DocumentFlowDefinition, status?: string): string {
  if (status === APPROVING) return translate('workflow.progress.waitApproval')
  // Alternate ways are left out, so a status that has no others ends in the noNext text.
  const actions = transitions
    .filter(({ from, alternate }) => from === status && !alternate)
    .map(({ action }) => translate(`workflow.progress.actions.${action}`))
  if (!actions.length) return translate('workflow.progress.noNext')
  // Two transitions may translate to the same action name; the Set names it once.
  return translate('workflow.progress.nextActions', {
    actions: [...new Set(actions)].join(translate('workflow.progress.actionSeparator')),
  })
}

const PURCHASE_HINTS: Readonly<Record<OrderStatus, string>> = {
  [OrderStatus.DRAFT]: 'nextDraft',
  [OrderStatus.APPROVING]: 'nextApproving',
  [OrderStatus.APPROVED]: 'nextApproved',
  [OrderStatus.PARTIAL]: 'nextPartial',
  [OrderStatus.COMPLETED]: 'nextCompleted',
  [OrderStatus.CLOSED]: 'nextClosed',
}

const SALES_HINTS: Readonly<Record<OrderStatus, string>> = {
  [OrderStatus.DRAFT]: 'nextDraft',
  [OrderStatus.APPROVING]: 'salesApproving',
  [OrderStatus.APPROVED]: 'salesApproved',
  [OrderStatus.PARTIAL]: 'salesPartial',
  [OrderStatus.COMPLETED]: 'salesCompleted',
  [OrderStatus.CLOSED]: 'salesClosed',
}

/** An order tells its reader what to do, or whom it waits for when the reader may not do it. */
export function orderNextStepText(
  order: OrderState,
  isSales: boolean,
  hasPerm: (code: string) => boolean,
): string {
  const hint = orderHint(order, isSales, hasPerm)
  return translate(hint ? `scm.purchaseProgress.${hint}` : 'workflow.progress.nextUnknown')
}

function orderHint(
  order: OrderState,
  isSales: boolean,
  hasPerm: (code: string) => boolean,
): string | undefined {
  const { status, supplierConfirm } = order
  if (isOpenOrder(order)) {
    // The supplier's refusal is looked at before the receiving permission, so a reader without
    // that permission hears of it, too. On a sales order it is ignored.
    if (!isSales && supplierConfirm === SupplierConfirm.REJECTED) return 'nextRejected'
    if (isSales && !hasPerm('scm:salesOut:add')) return 'waitShipment'
    if (!isSales && !hasPerm('scm:purchaseIn:add')) return 'waitReceipt'
  }
  const mayReview = hasPerm(isSales ? 'scm:sales:approve' : 'scm:purchase:approve')
  if (status === OrderStatus.DRAFT && !mayReview) return 'waitReview'
  // Without a status this gives undefined, and the caller falls back to nextUnknown.
  return status && (isSales ? SALES_HINTS : PURCHASE_HINTS)[status]
}
