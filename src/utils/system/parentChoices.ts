import { mapTree } from '@/utils/tree'

export interface NamedNode {
  id: number
  name: string
  children?: NamedNode[]
}

/** The tree below an entry for the top level. The node that is being moved can't go into its own branch. */
export function parentChoices(tree: NamedNode[], rootName: string, movedId?: number) {
  const children = mapTree<NamedNode, { value: number; label: string; disabled: boolean }>(
    tree,
    ({ id, name }, parent) => ({
      value: id,
      label: name,
      disabled: id === movedId || Boolean(parent?.disabled),
    }),
  )
  return [{ value: 0, label: rootName, children }]
}
