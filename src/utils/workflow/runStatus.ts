import { walkFlow, type FlowBranch, type FlowNode, type NodeStatusMap } from './design'

export type RunLook = 'done' | 'running' | 'rejected' | 'pending'

const LOOKS: Partial<Record<string, RunLook>> = { DONE: 'done', RUNNING: 'running', REJECTED: 'rejected' }

const isReached = (map: NodeStatusMap, id: string) => Object.hasOwn(map, id)

/** How far a running process has come with a node. */
export function nodeRunLook(map: NodeStatusMap, id: string, start?: FlowNode | null): RunLook {
  if (isReached(map, id)) return LOOKS[map[id]!] ?? 'pending'
  return id === start?.id ? 'done' : 'pending'
}

/** A branch without a status of its own has been taken when anything inside it was reached. */
export function branchRunLook(map: NodeStatusMap, branch: FlowBranch): RunLook | undefined {
  if (isReached(map, branch.id)) return LOOKS[map[branch.id]!]
  let taken = false
  walkFlow(branch.next, ({ id }) => (taken ||= isReached(map, id)))
  return taken ? 'done' : 'pending'
}
