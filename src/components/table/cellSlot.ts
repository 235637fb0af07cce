import {
  Comment,
  Fragment,
  getCurrentInstance,
  isVNode,
  onBeforeUpdate,
  shallowRef,
  Text,
  triggerRef,
  type Slot,
  type VNodeChild,
} from 'vue'
import type { TableColumn } from '@/composables/useTable'
import { columnKey } from '@/composables/useTableColumns'

export interface Cell<Row extends object> {
  column: TableColumn<Row>
  record: Row
  index: number
  text: never
}

/** Tables have a slot for each column: `#cell.status` draws the cells of the column `status`. */
export type CellSlots<Row extends object> = { [name: `cell.${string}`]: (cell: Cell<Row>) => unknown }

export const slotNameOf = (column: Pick<TableColumn, 'key' | 'dataIndex'>): string =>
  `cell.${columnKey(column)}`

/** Finds the slot of that name. */
export type CellsOf = (slotName: string) => Slot | undefined

/**
 * Whether the current component's slots are still the ones they were. A template's slots read the page's state
 * themselves, so new functions for them are no reason to draw anything again; inside a v-for, or after a change of
 * the source, their content may be another one.
 */
export function useSteadySlots(): () => boolean {
  const instance = getCurrentInstance()!
  return () => {
    const given = instance.vnode.children as { _?: number } | null
    return !import.meta.env.DEV && (!given || given._ === 1)
  }
}

/**
 * The slots for the columns' cells, which are drawn again when these have become other ones. A component around a table hands
 * them on as its `cells`, and so the table takes both its own and those `given` to it.
 */
export function useCellSlots(given?: () => CellsOf | undefined): CellsOf {
  const instance = getCurrentInstance()!
  const areSteady = useSteadySlots()
  const shown = shallowRef(instance.slots)
  let drawn = instance.vnode.children
  onBeforeUpdate(() => {
    if (instance.vnode.children !== drawn && !areSteady()) triggerRef(shown)
    drawn = instance.vnode.children
  })
  return (name) => shown.value[name] ?? given?.()?.(name)
}

/** Whether a slot has drawn anything: comments stand where a condition hides the content. */
export function hasRenderableContent(nodes: VNodeChild): boolean {
  if (Array.isArray(nodes)) return nodes.some((node) => hasRenderableContent(node as VNodeChild))
  if (nodes == null || typeof nodes === 'boolean') return false
  if (!isVNode(nodes)) return String(nodes).trim() !== ''
  if (nodes.type === Comment) return false
  if (nodes.type === Fragment) return hasRenderableContent(nodes.children as VNodeChild)
  return nodes.type !== Text || String(nodes.children).trim() !== ''
}

/** Whether a cell says only that it has no value. */
export function isDash(nodes: VNodeChild): boolean {
  if (typeof nodes === 'string') return nodes.trim() === '-'
  if (Array.isArray(nodes)) {
    const drawn = nodes.filter((node) => hasRenderableContent(node as VNodeChild))
    return drawn.length === 1 && isDash(drawn[0] as VNodeChild)
  }
  if (!isVNode(nodes)) return false
  const isMarkup = typeof nodes.type === 'string' || nodes.type === Text || nodes.type === Fragment
  return isMarkup && isDash(nodes.children as VNodeChild)
}
