import type { ApprovalInstanceDetail } from '@/api/workflow/instance'
import { WorkflowStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import {
  APPROVING,
  type DocumentFlowDefinition,
  type DocumentRecord,
  type DocumentTransition,
} from './documentFlow'
import {
  laneRoute,
  pendingApprovers,
  straightRoute,
  type DocumentGraph,
  type DocumentGraphEdge,
  type DocumentGraphNode,
} from './graph'

/** One entry of the log that some documents keep of their changes of state, oldest first. */
export interface StateChange {
  fromStage?: string | null
  toStage: string
  userName?: string | null
  createTime?: string | null
}

interface DocumentState {
  record: DocumentRecord
  status?: string
  instance?: ApprovalInstanceDetail
  history?: readonly StateChange[]
  stateLabel: (state: string) => string
}

const BOX = { nodeWidth: 174, nodeHeight: 96 }
const COLUMN = 264
const MARGIN = 22
const LANE = 30
const MIN_WIDTH = 390
/** Texts on the outermost lines keep this far from the edge. */
const LABEL_INSET = 86

/** How an approval must have ended for the way out of it to count as taken. */
const APPROVAL_ENDS: Readonly<Record<string, readonly WorkflowStatus[]>> = {
  pass: [WorkflowStatus.APPROVED],
  returnDraft: [WorkflowStatus.REJECTED, WorkflowStatus.CANCELED],
  reject: [WorkflowStatus.REJECTED],
  withdraw: [WorkflowStatus.CANCELED],
}

/**
 * Draws any kind of document: the usual path in a row, the other states in a row below. Ways that skip a state run above
 * the first row, ways back and to the side between the two.
 */
export function buildDocumentGraph(flow: DocumentFlowDefinition, state: DocumentState): DocumentGraph {
  const { places, routes, width, height } = layOut(flow, state.status)
  const recorded = flow.transitions.map((transition) => isRecorded(transition, state))
  const touched = new Set(flow.transitions.flatMap(({ from, to }, i) => (recorded[i] ? [from, to] : [])))

  return {
    ...BOX,
    width,
    height,
    current: state.status,
    nodes: [...places].map(([id, place]) => {
      const { actor, time } = evidenceOf(id, flow, state)
      const isPassed = Boolean(actor || time) || touched.has(id)
      return { id, ...place, label: state.stateLabel(id), recorded: isPassed, actor, time }
    }),
    edges: flow.transitions.map(({ action, ...transition }, id) => ({
      id,
      ...transition,
      label: translate(`workflow.progress.actions.${action}`),
      recorded: recorded[id]!,
      ...routes[id]!,
    })),
  }
}

function isRecorded({ from, to, action }: DocumentTransition, { record, instance, history }: DocumentState) {
  if (history?.some(({ fromStage, toStage }) => fromStage === from && toStage === to)) return true
  if (to === APPROVING) return Boolean(record.flowInstanceId)
  if (from !== APPROVING || !instance) return false
  return Boolean(APPROVAL_ENDS[action]?.includes(instance.status))
}

/** Who brought the document into a state and when; for a running approval, whom it waits for and since when. */
function evidenceOf(
  id: string,
  { main, evidence }: DocumentFlowDefinition,
  { record, instance, history = [] }: DocumentState,
): Pick<DocumentGraphNode, 'actor' | 'time'> {
  const waitingFor = id === APPROVING && pendingApprovers(instance)
  if (waitingFor) {
    return {
      actor: translate('workflow.progress.pendingActor', { names: waitingFor }),
      time: instance!.startTime,
    }
  }
  const entry = history.findLast(({ toStage }) => toStage === id)
  const [actor = '', time = ''] = evidence?.[id] ?? []
  const isEntry = id === main[0]
  return {
    actor: firstText(entry?.userName, record[actor], isEntry && record.createByName),
    time: firstText(entry?.createTime, record[time], isEntry && record.createTime),
  }
}

const firstText = (...values: unknown[]) => values.find(Boolean) as string | undefined

type Route = Omit<DocumentGraphEdge, 'id' | 'from' | 'to' | 'label' | 'alternate' | 'recorded'>

function layOut({ main, transitions }: DocumentFlowDefinition, status?: string) {
  const stepsOf = ({ from, to }: DocumentTransition) =>
    main.includes(from) && main.includes(to) ? main.indexOf(to) - main.indexOf(from) : 0
  const skips = transitions.filter((transition) => stepsOf(transition) > 1).length
  const lowerLanes = transitions.filter((transition) => stepsOf(transition) < 1).length
  const mainY = MARGIN + LANE * skips
  const belowMain = mainY + BOX.nodeHeight
  const sideY = belowMain + LANE * (lowerLanes + 1)

  const sides = sideColumns({ main, transitions }, status)
  const places = new Map([
    ...main.map((state, column) => [state, { x: MARGIN + COLUMN * column, y: mainY }] as const),
    ...[...sides].map(([state, column]) => [state, { x: MARGIN + COLUMN * column, y: sideY }] as const),
  ])
  const right = Math.max(...[...places.values()].map(({ x }) => x + BOX.nodeWidth))
  const width = Math.max(MIN_WIDTH, right + MARGIN)
  const bottom = sides.size ? sideY + BOX.nodeHeight : belowMain + LANE * lowerLanes

  let above = 0
  let below = 0
  const routes = transitions.map((transition, index): Route => {
    const from = places.get(transition.from)!
    const to = places.get(transition.to)!
    const steps = stepsOf(transition)
    if (steps === 1) return straightRoute(from, to, BOX)

    const isSkip = steps > 1
    const y = isSkip ? mainY - LANE * ++above : belowMain + LANE * ++below
    // Lines that leave the same box start beside each other.
    const ratio = 0.27 + 0.14 * (index % 4)
    const route = laneRoute(from, to, y, [ratio, 1 - ratio], BOX)
    const sideOf = (state: string) => (isSkip || sides.has(state) ? 'top' : 'bottom')
    return {
      ...route,
      fromSide: sideOf(transition.from),
      toSide: sideOf(transition.to),
      labelX: Math.min(Math.max(route.labelX, LABEL_INSET), width - LABEL_INSET),
    }
  })
  return { places, routes, width, height: bottom + MARGIN }
}

/** The states off the usual path, each in the first free column behind the last state that leads there. */
function sideColumns(
  { main, transitions }: Pick<DocumentFlowDefinition, 'main' | 'transitions'>,
  status?: string,
) {
  const states = transitions.flatMap(({ from, to }) => [from, to])
  // A state that the kind doesn't know is shown, too.
  if (status) states.push(status)
  const columns = new Map<string, number>()
  for (const state of new Set(states)) {
    if (main.includes(state)) continue
    const sources = transitions.filter(({ to }) => to === state).map(({ from }) => main.indexOf(from))
    const taken = new Set(columns.values())
    let column = Math.max(-1, ...sources) + 1
    while (taken.has(column)) column++
    columns.set(state, column)
  }
  return columns
}
