import { mapTree } from '@/utils/tree'

export interface NamedNode {
  id: number
  name: string
  status?: number
  children?: NamedNode[]
}

interface Choice {
  value: number
  label: string
  status?: number
  disabled: boolean
}

/** The tree below an entry for the top level. The node that is being moved can't go into its own branch. */
export function parentChoices(tree: NamedNode[], rootName: string, movedId?: number) {
  const children = mapTree<NamedNode, Choice>(tree, ({ id, name, status }, parent) => ({
    value: id,
    label: name,
    status,
    disabled: id === movedId || Boolean(parent?.disabled),
  }))
  return [{ value: 0, label: rootName, children }]
}
