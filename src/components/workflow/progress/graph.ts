import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { WorkflowRecordAction } from '@/enums'
import { translate } from '@/utils/i18n'

/** A document's lifecycle, laid out in pixels. */
export interface DocumentGraph {
  nodes: DocumentGraphNode[]
  edges: DocumentGraphEdge[]
  /** The id of the node where the document stands. */
  current?: string
  width: number
  height: number
  nodeWidth: number
  nodeHeight: number
}

export interface DocumentGraphNode {
  id: string
  x: number
  y: number
  label: string
  /** The document has been there. */
  recorded: boolean
  /** Who brought it there, or whom it waits for. */
  actor?: string
  time?: string
}

export type Side = 'left' | 'right' | 'top' | 'bottom'

export interface Point {
  x: number
  y: number
}

export interface DocumentGraphEdge {
  id: number | string
  from: string
  to: string
  label: string
  /** An exception. */
  alternate: boolean
  /** The document has gone this way. */
  recorded: boolean
  /** Right, unless said otherwise. */
  fromSide?: Side
  /** Left, unless said otherwise. */
  toSide?: Side
  /** Where on its side the line begins, from 0 to 1; in the middle, unless said otherwise. */
  fromRatio?: number
  toRatio?: number
  /** The bends on the way. */
  via?: Point[]
  labelX: number
  labelY: number
  align?: 'start' | 'middle' | 'end'
  /** A text that is longer goes over several lines. */
  labelWidth?: number
}

/** Texts of straight lines stand this far above them. */
const LABEL_GAP = 9

type Place = Pick<DocumentGraphNode, 'x' | 'y'>
type Box = Pick<DocumentGraph, 'nodeWidth' | 'nodeHeight'>

/** From one node to another in the same row. */
export function straightRoute(from: Place, to: Place, { nodeWidth, nodeHeight }: Box) {
  const start = from.x + nodeWidth
  return {
    labelX: (start + to.x) / 2,
    labelY: from.y + nodeHeight / 2 - LABEL_GAP,
    labelWidth: to.x - start - 6,
  }
}

/** Over a line of its own above or below the nodes. */
export function laneRoute(
  from: Place,
  to: Place,
  y: number,
  ratios: readonly [from: number, to: number],
  { nodeWidth }: Box,
) {
  const [fromRatio, toRatio] = ratios
  const start = from.x + nodeWidth * fromRatio
  const end = to.x + nodeWidth * toRatio
  return {
    fromRatio,
    toRatio,
    via: [
      { x: start, y },
      { x: end, y },
    ],
    labelX: (start + end) / 2,
    labelY: y - 8,
  }
}

/** The people whom an approval waits for, each once. */
export function pendingApprovers(instance?: ApprovalInstanceDetail): string | undefined {
  const names = (instance?.records ?? [])
    .filter(({ action, userName }) => action === WorkflowRecordAction.PENDING && userName)
    .map(({ userName }) => userName)
  return [...new Set(names)].join(translate('workflow.progress.actionSeparator')) || undefined
}
