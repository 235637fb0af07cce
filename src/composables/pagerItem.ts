import { cloneVNode, type VNode } from 'vue'
import { translate } from '@/utils/i18n'

const PAGER_NAMES: Record<string, string> = {
  prev: 'common.table.previousPage',
  next: 'common.table.nextPage',
  'jump-prev': 'common.table.previousPages',
  'jump-next': 'common.table.nextPages',
}

/** The pager's arrows with names; a page's own number says it. */
export function pagerItem(_page: number, type: string, element: unknown): VNode {
  const name = PAGER_NAMES[type]
  if (!name) return element as VNode
  // The jumps are links without an address, and such may have no name.
  return cloneVNode(element as VNode, { role: 'button', 'aria-label': translate(name) })
}
