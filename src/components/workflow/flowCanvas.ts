import {
  ApartmentOutlined,
  AuditOutlined,
  BranchesOutlined,
  SendOutlined,
  UserOutlined,
} from '@antdv-next/icons'
import { inject, toRaw, type Component, type InjectionKey } from 'vue'
import {
  FlowNodeType,
  type ConditionField,
  type FlowBranch,
  type FlowNode,
  type ProcessFormField,
} from '@/utils/workflow/design'
import type { RunLook } from '@/utils/workflow/runStatus'

/** What the canvas shares with its cards, however deep they lie. */
export interface FlowDesignerContext {
  readonly readonly: boolean
  readonly fields: readonly ConditionField[]
  readonly invalidIds: ReadonlySet<string>
  statusClass: (id: string) => RunLook | undefined
  branchStatusClass: (branch: FlowBranch) => RunLook | undefined
  openNode: (node: FlowNode) => void
  openBranch: (node: FlowNode, branch: FlowBranch) => void
  /** Runs an edit and keeps an element where the user sees it. */
  editBeside: (element: Element | null, edit: () => void) => void
}

export const flowDesignerKey: InjectionKey<FlowDesignerContext> = Symbol('flow designer')

export const useFlowDesigner = () => inject(flowDesignerKey)!

interface NodeLook {
  icon: Component
  color: string
  tint: string
}

const LOOKS: Record<FlowNodeType, NodeLook> = {
  [FlowNodeType.START]: { icon: UserOutlined, color: '#576a95', tint: 'rgba(87, 106, 149, 0.12)' },
  [FlowNodeType.APPROVER]: { icon: AuditOutlined, color: '#ff943e', tint: 'rgba(255, 148, 62, 0.12)' },
  [FlowNodeType.CC]: { icon: SendOutlined, color: '#3296fa', tint: 'rgba(50, 150, 250, 0.12)' },
  [FlowNodeType.CONDITION]: { icon: BranchesOutlined, color: '#15bc83', tint: 'rgba(21, 188, 131, 0.12)' },
  [FlowNodeType.PARALLEL]: { icon: ApartmentOutlined, color: '#718dff', tint: 'rgba(113, 141, 255, 0.12)' },
}

/** Kinds that we don't know look like an approver. */
export const nodeLook = (type: FlowNodeType): NodeLook => LOOKS[type] ?? LOOKS[FlowNodeType.APPROVER]

const listKeys = new WeakMap<object, number>()
let lastKey = 0

/** Tells nodes and form fields apart where their ids can't, since a design may hold one twice. */
export function listKey(item: FlowNode | FlowBranch | ProcessFormField): number {
  const raw = toRaw(item)
  const key = listKeys.get(raw) ?? ++lastKey
  listKeys.set(raw, key)
  return key
}
