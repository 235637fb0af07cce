/*
 * Lays out the lifecycle of a purchase or sales order as boxes at fixed places with labelled ways
 * between them, and marks what has already happened. buildOrderGraph decides whether the system
 * made the order and hands that to nodesOf and edgesOf, which must agree on it: the shorter graph
 * has neither an approving nor a closed box, so none of its ways may lead there. Small helpers
 * build the ways from shared edge fields and a route computed from the same places and box size.
 */
import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { OrderSource, OrderStatus, WorkflowStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { ONCE_APPROVED_STATUSES } from '@/utils/scm/orderStatus'
import {
  laneRoute,
  pendingApprovers,
  straightRoute,
  type DocumentGraph,
  type DocumentGraphEdge,
  type DocumentGraphNode,
} from './graph'

/** What the graph and the next step read of a purchase or sales order. */
export interface OrderState {
  status?: OrderStatus
  source?: OrderSource | null
  supplierConfirm?: string | null
  flowInstanceId?: string | null
  createByName?: string | null
  createTime?: string | null
  approveByName?: string | null
  approveTime?: string | null
  items?: readonly { doneQty?: number | string | null }[] | null
}

const BOX = { nodeWidth: 164, nodeHeight: 96 }
const { DRAFT, APPROVING, APPROVED, PARTIAL, COMPLETED, CLOSED } = OrderStatus

/**
 * Columns are 220 apart, which leaves a gap of 56 beside a box of 164. CLOSED stands below PARTIAL
 * in the same column. Label positions and lanes in edgesOf are plain numbers chosen for these
 * places, so moving a box means adjusting them, too.
 */
const PLACES: Readonly<Record<OrderStatus, { x: number; y: number }>> = {
  [DRAFT]: { x: 20, y: 112 },
  [APPROVING]: { x: 240, y: 112 },
  [APPROVED]: { x: 460, y: 112 },
  [PARTIAL]: { x: 680, y: 112 },
  [COMPLETED]: { x: 900, y: 112 },
  [CLOSED]: { x: 680, y: 306 },
}

const text = (key: string, values?: Record<string, unknown>) =>
  translate(`scm.purchaseProgress.${key}`, values)

/** Purchase and sales orders branch too much for the general layout, so they have a plan of their own. */
export function buildOrderGraph(
  order: OrderState,
  instance: ApprovalInstanceDetail | undefined,
  isSales: boolean,
): DocumentGraph {
  const isGenerated = order.source === OrderSource.DIRECT || order.source === OrderSource.CONSIGN
  // The sizes follow from PLACES with a margin of 20: COMPLETED ends at 900 + 164 = 1064, hence
  // 1084, and CLOSED ends at 306 + 96 = 402, hence 422. Without CLOSED the lowest thing is the
  // lane at 255, and 282 is enough.
  return {
    ...BOX,
    width: 1084,
    height: isGenerated ? 282 : 422,
    current: order.status,
    nodes: nodesOf(order, instance, isSales, isGenerated),
    edges: edgesOf(order, instance, isSales, isGenerated),
  }
}

const isApprovedOrLater = ({ status }: OrderState) => ONCE_APPROVED_STATUSES.some((later) => later === status)
/**
 * An order that came back to DRAFT still counts as submitted while it carries its flowInstanceId.
 * The status APPROVING is enough without an id.
 */
const hasApproval = ({ flowInstanceId, status }: OrderState) =>
  Boolean(flowInstanceId) || status === APPROVING

function nodesOf(
  order: OrderState,
  instance: ApprovalInstanceDetail | undefined,
  isSales: boolean,
  isGenerated: boolean,
): DocumentGraphNode[] {
  const { status, createTime, approveTime } = order
  const isClosed = status === CLOSED
  // A closed order no longer says how far it got, so its lines tell: doneQty '2.5' becomes 2.5 and
  // counts, while '0' and null become 0 and a missing one NaN, neither of which is above 0.
  const isPartlyDone = isClosed && Boolean(order.items?.some(({ doneQty }) => Number(doneQty) > 0))
  const names = pendingApprovers(instance)
  const node = (id: OrderStatus, label: string, recorded: boolean, actor?: string, time?: string | null) => ({
    id,
    ...PLACES[id],
    label: text(label),
    recorded,
    actor,
    time: time ?? undefined,
  })

  // What is recorded and who did it are judged apart. APPROVED may be recorded from the order's
  // status or a passed instance, but it names an actor only when there is an approveTime.
  const nodes = [
    node(
      DRAFT,
      isGenerated ? 'generated' : 'draftNode',
      Boolean(createTime),
      order.createByName || text('unknownActor'),
      createTime,
    ),
    node(
      APPROVING,
      'approvingNode',
      hasApproval(order),
      names && text('pendingActor', { names }),
      instance?.startTime,
    ),
    node(
      APPROVED,
      isSales ? 'salesApprovedNode' : 'approvedNode',
      isApprovedOrLater(order) || instance?.status === WorkflowStatus.APPROVED,
      approveTime ? order.approveByName || text('unknownActor') : undefined,
      approveTime,
    ),
    node(PARTIAL, isSales ? 'salesPartialNode' : 'partialNode', status === PARTIAL || isPartlyDone),
    node(COMPLETED, 'completed', status === COMPLETED),
    node(CLOSED, 'closed', isClosed),
  ]
  return isGenerated ? nodes.filter(({ id }) => id !== APPROVING && id !== CLOSED) : nodes
}

function edgesOf(
  order: OrderState,
  instance: ApprovalInstanceDetail | undefined,
  isSales: boolean,
  isGenerated: boolean,
): DocumentGraphEdge[] {
  const isApproved = isApprovedOrLater(order)
  const isPassed = instance?.status === WorkflowStatus.APPROVED
  // A rejected and a cancelled approval share the one way back to draft.
  const isReturned =
    instance?.status === WorkflowStatus.REJECTED || instance?.status === WorkflowStatus.CANCELED
  // These ways pass no recorded flag, so they stay unmarked even when the order is COMPLETED.
  const delivery = [
    straight(APPROVED, PARTIAL, isSales ? 'partialShipment' : 'partialReceipt'),
    straight(PARTIAL, COMPLETED, isSales ? 'finishShipment' : 'finishReceipt'),
    above(APPROVED, COMPLETED, isSales ? 'fullShipment' : 'fullReceipt', 76, [0.72, 0.5]),
    below(COMPLETED, PARTIAL, isSales ? 'shipReplacement' : 'receiveReplacement', 255, [0.5, 0.72]),
  ]
  if (isGenerated) return [straight(DRAFT, APPROVED, 'autoAudit', isApproved), ...delivery]
  // The direct way is marked only without an approval, so an order that went through a process
  // doesn't seem to have skipped it. The way from APPROVED to CLOSED bends at x = 460 + 164 × 0.74
  // = 581.36 and y = 306 + 48 = 354, left of CLOSED at half its height. The one from PARTIAL runs
  // straight down at x = 680 + 41 = 721, with its label beside it at 730.
  return [
    straight(DRAFT, APPROVING, 'submitAudit', hasApproval(order)),
    straight(APPROVING, APPROVED, 'passAudit', isPassed),
    above(DRAFT, APPROVED, 'directAudit', 36, [0.5, 0.25], isApproved && !hasApproval(order)),
    below(APPROVING, DRAFT, 'returnToDraft', 239, [0.5, 0.68], isReturned),
    below(APPROVED, DRAFT, isSales ? 'salesUndoAudit' : 'undoAudit', 279, [0.26, 0.32]),
    ...delivery,
    {
      ...edge(APPROVED, CLOSED, isSales ? 'closeBeforeShipment' : 'closeBeforeReceipt'),
      alternate: true,
      fromSide: 'bottom',
      fromRatio: 0.74,
      via: [{ x: PLACES[APPROVED].x + BOX.nodeWidth * 0.74, y: PLACES[CLOSED].y + BOX.nodeHeight / 2 }],
      labelX: 630,
      labelY: 346,
      labelWidth: 90,
    },
    {
      ...edge(PARTIAL, CLOSED, 'closeRemainder'),
      alternate: true,
      fromSide: 'bottom',
      fromRatio: 0.25,
      toSide: 'top',
      toRatio: 0.25,
      labelX: 730,
      labelY: 286,
      align: 'start',
    },
  ]
}

/**
 * The translation key doubles as the id, so a key may appear once per graph. This and the helpers
 * below are constants declared after edgesOf, which works because edgesOf first runs when the
 * module has been loaded.
 */
const edge = (from: OrderStatus, to: OrderStatus, key: string, recorded = false) => ({
  id: key,
  from,
  to,
  label: text(key),
  alternate: false,
  recorded,
})

const straight = (
  from: OrderStatus,
  to: OrderStatus,
  key: string,
  recorded?: boolean,
): DocumentGraphEdge => ({
  ...edge(from, to, key, recorded),
  ...straightRoute(PLACES[from], PLACES[to], BOX),
})

/**
 * The lane's y has to clear the boxes, which reach from 112 to 208: ways above use 36 and 76, and
 * those that below() passes through here use 239 to 279. The sides are set after the route is
 * spread in, so they win over any that it brings, and below() replaces them again.
 */
const above = (
  from: OrderStatus,
  to: OrderStatus,
  key: string,
  y: number,
  ratios: [from: number, to: number],
  recorded?: boolean,
): DocumentGraphEdge => ({
  ...edge(from, to, key, recorded),
  ...laneRoute(PLACES[from], PLACES[to], y, ratios, BOX),
  fromSide: 'top',
  toSide: 'top',
})

/** Ways back. */
const below = (...lane: Parameters<typeof above>): DocumentGraphEdge => ({
  ...above(...lane),
  alternate: true,
  fromSide: 'bottom',
  toSide: 'bottom',
})
