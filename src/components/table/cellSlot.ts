import {
  Comment,
  Fragment,
  getCurrentInstance,
  isVNode,
  onBeforeUpdate,
  shallowRef,
  Text,
  type Slot,
  type VNode,
  type VNodeChild,
} from 'vue'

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

/** A slot for cells, which are drawn again when it has become another one. */
export function useCellSlot(name: string): (cell: object) => VNode[] | undefined {
  const { slots } = getCurrentInstance()!
  const areSteady = useSteadySlots()
  const slot = shallowRef<Slot | undefined>(slots[name])
  onBeforeUpdate(() => {
    if (!areSteady()) slot.value = slots[name]
  })
  return (cell) => slot.value?.(cell)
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
