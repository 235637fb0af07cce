/*
 * Decides which actions an order offers by running a table of rules over its status, its source
 * and the user's rights. It keeps no state and returns bare keys; useOrderActions gives them
 * labels, icons and handlers.
 */
import type { OrderRow } from '@/api/scm/order'
import { OrderSource, OrderStatus } from '@/enums'
import { ORDER_KINDS, type OrderKind } from '@/utils/scm/kinds'
import { ONCE_APPROVED_STATUSES, OPEN_ORDER_STATUSES } from '@/utils/scm/orderStatus'

export type OrderActionKey =
  | 'contract'
  | 'edit'
  | 'approve'
  | 'withdraw'
  | 'unapprove'
  | 'close'
  | 'change'
  | 'return'
  | 'trade'
  | 'delivery'
  | 'project'

const { DRAFT, APPROVING, APPROVED, PARTIAL, COMPLETED, CLOSED } = OrderStatus

/** What the order's status and source and the user's rights allow, in the order of the buttons. */
export function offeredActions(
  kind: OrderKind,
  { status, source, contractId }: Pick<OrderRow, 'status' | 'source' | 'contractId'>,
  can: (perm: string) => boolean,
): OrderActionKey[] {
  // The first kind of document moves the order forward, the second takes goods back; here both
  // serve only to build permission names.
  const [trade, tradeReturn] = ORDER_KINDS[kind].trades
  const isSales = kind === 'sales'
  const isOwn = source !== OrderSource.DIRECT
  // The filter takes a missing fourth entry as true, so such a rule holds for both kinds of order.
  // Withdrawing has no right of its own: an APPROVING order offers it to whoever may approve.
  const rules: [OrderActionKey, readonly OrderStatus[], perm: string, applies?: boolean][] = [
    ['contract', ONCE_APPROVED_STATUSES, 'scm:contract:add', !isSales && !contractId],
    ['edit', [DRAFT], `scm:${kind}:edit`],
    ['approve', [DRAFT], `scm:${kind}:approve`],
    ['withdraw', [APPROVING], `scm:${kind}:approve`],
    ['unapprove', [APPROVED], `scm:${kind}:approve`, isOwn],
    ['close', OPEN_ORDER_STATUSES, `scm:${kind}:close`, isOwn],
    ['change', OPEN_ORDER_STATUSES, `scm:${kind}:change`, isOwn],
    ['return', [PARTIAL, COMPLETED, CLOSED], `scm:${tradeReturn}:add`],
    ['trade', OPEN_ORDER_STATUSES, `scm:${trade}:add`],
    ['delivery', OPEN_ORDER_STATUSES, 'scm:delivery:add', isSales && isOwn],
    ['project', [...OPEN_ORDER_STATUSES, COMPLETED], 'pm:project:add', isSales],
  ]
  return rules
    .filter(([, statuses, perm, applies = true]) => applies && statuses.includes(status) && can(perm))
    .map(([key]) => key)
}
