/*
 * Decides which actions a work order offers and words what scrap or closing means for it. One
 * table holds the actions; actionsFor filters it by status and permission, then adapts it once all
 * good pieces are received. nextStep applies the same test, so the highlighted button and the hint
 * point the same way.
 */
import type { WoCloseCost, WorkOrder } from '@/api/mes/wo'
import { WorkOrderStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { isInProgress, leftToReceive, withoutReplacements, type Made } from '@/utils/mes/wo'
import { formatMoney, toNumber } from '@/utils/number'
import { qtyText } from '@/utils/wms/helpers'

const { DRAFT, RELEASED, STARTED, COMPLETED } = WorkOrderStatus
const IN_PROGRESS: WorkOrderStatus[] = [RELEASED, STARTED]
const OPEN = [DRAFT, ...IN_PROGRESS]

interface WoAction<Key> {
  key: Key
  label: string
  /**
   * The action is offered in these statuses only.
   */
  statuses: WorkOrderStatus[]
  /** One of them is enough. */
  perm: string | string[]
  look?: 'primary' | 'danger'
}

const action = <Key extends string>(
  key: Key,
  label: string,
  statuses: WorkOrderStatus[],
  perm: string | string[],
  look?: WoAction<Key>['look'],
): WoAction<Key> => ({ key, label, statuses, perm, look })

/**
 * Their order here is the order in which they are offered. The generic helper keeps each key as a
 * literal type, from which WoActionKey below is derived.
 */
const ACTIONS = [
  action('schedule', 'mes.wo.schedule', OPEN, ['mes:capacity:edit', 'mes:wo:edit']),
  action('split', 'mes.wo.split', OPEN, 'mes:wo:change'),
  action('rework', 'mes.wo.addRework', [STARTED, COMPLETED], 'mes:wo:add'),
  action('release', 'mes.wo.release', [DRAFT], 'mes:wo:release', 'primary'),
  action('qty', 'mes.wo.changeQty', IN_PROGRESS, 'mes:wo:change'),
  action('close', 'common.action.close', IN_PROGRESS, 'mes:wo:release', 'danger'),
  action('return', 'mes.woDocForm.kind.return', IN_PROGRESS, 'mes:wo:issue'),
  action('issue', 'mes.woDocForm.kind.issue', IN_PROGRESS, 'mes:wo:issue'),
  action('supplement', 'mes.supplementForm.title', IN_PROGRESS, 'mes:supplement:add'),
  action('scrap', 'mes.woDocForm.kind.scrap', IN_PROGRESS, 'mes:wo:finish'),
  action('finish', 'mes.woDocForm.kind.finish', IN_PROGRESS, 'mes:wo:finish', 'primary'),
]

export type WoActionKey = (typeof ACTIONS)[number]['key']

type Progress = Made & Pick<WorkOrder, 'status'>

/** All good pieces are in stock, but scrap keeps the order from its quantity: it needs more material, or is closed. */
const isAllReceived = (order: Progress): boolean =>
  isInProgress(order) && !leftToReceive(withoutReplacements(order))

export const actionsFor = (order: Progress, hasPerm: (perm: string | string[]) => boolean) =>
  ACTIONS.filter(({ statuses, perm }) => statuses.includes(order.status) && hasPerm(perm)).flatMap(
    (offered) => {
      // Until all good pieces are in stock, the table's own emphasis applies.
      if (!isAllReceived(order)) return offered
      // The empty array makes flatMap drop the entry: with 19 of 20 received and 1 scrapped there
      // is nothing to finish.
      if (offered.key === 'finish') return []
      // Zero means that no scrapped piece can be made up with the material so far, so asking for
      // more is the next step.
      const isNext = offered.key === 'supplement' && !leftToReceive(order)
      // A copy carries the changed look, because the entries of ACTIONS are shared by all orders.
      return isNext ? { ...offered, look: 'primary' as const } : offered
    },
  )

/** What comes next where scrap keeps the order from its quantity. */
export function nextStep(order: Progress & Pick<WorkOrder, 'unit'>): string | undefined {
  if (!isAllReceived(order)) return undefined
  // Unlike the test above, this counts the replacements that are possible: with 2 of 20 scrapped
  // and enough parts again for both, it is 2.
  const most = leftToReceive(order)
  return most
    ? translate('mes.wo.nextMakeUp', { qty: qtyText(most, order.unit) })
    : translate('mes.wo.nextAfterScrap')
}

/** What closing will do with the cost that the order has collected. */
export function closeCostText({
  standard,
  finishedQty,
  costVisible,
  total,
  toStock,
  toExpense,
}: WoCloseCost) {
  // Standard costing goes first, whatever the other fields hold.
  if (standard) return translate('mes.wo.closeCostStandard')
  const hasOutput = toNumber(finishedQty) > 0
  // Returns before any amount is formatted, so the text for a user who may not see costs contains
  // none.
  if (!costVisible)
    return translate(hasOutput ? 'mes.wo.closeCostFinishedHidden' : 'mes.wo.closeCostWipHidden')
  const amounts = {
    total: formatMoney(total),
    toStock: formatMoney(toStock),
    toExpense: formatMoney(toExpense),
  }
  if (!hasOutput) return translate('mes.wo.closeCostWip', amounts)
  // An expense of 0 or null gets the text for everything going to stock; 900 of 1000 to stock and
  // 100 to expense gets the one that names both.
  return translate(toNumber(toExpense) ? 'mes.wo.closeCostFinished' : 'mes.wo.closeCostFinishedAll', amounts)
}
