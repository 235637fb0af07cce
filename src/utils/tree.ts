export interface TreeNode<T> {
  id: number | string
  name?: string | null
  children?: T[] | null
}

type Nodes<T> = readonly T[] | null | undefined

/** The ids of all nodes, each node before its children. */
export function collectTreeIds<T extends TreeNode<T>>(nodes: Nodes<T>, ids: T['id'][] = []): T['id'][] {
  for (const node of nodes ?? []) {
    ids.push(node.id)
    collectTreeIds(node.children, ids)
  }
  return ids
}

/** The ids of the nodes that have children, down to a level; level 1 is the top. */
export function collectParentIds<T extends TreeNode<T>>(nodes: Nodes<T>, levels = Infinity): T['id'][] {
  if (levels < 1) return []
  return (nodes ?? []).flatMap(({ id, children }) =>
    children?.length ? [id, ...collectParentIds(children, levels - 1)] : [],
  )
}

export function findTreeNode<T extends TreeNode<T>>(nodes: Nodes<T>, id: unknown): T | null {
  return findPath(nodes, id)?.at(-1) ?? null
}

/** The id and those of everything below it; empty when the tree doesn't hold it. */
export function collectSubtreeIds<T extends TreeNode<T>>(nodes: Nodes<T>, id: unknown): T['id'][] {
  const node = findTreeNode(nodes, id)
  return node ? collectTreeIds([node]) : []
}

export function buildParentMap<T extends TreeNode<T>>(nodes: Nodes<T>): Map<T['id'], T['id'] | null> {
  const parents = new Map<T['id'], T['id'] | null>()
  const walk = (siblings: Nodes<T>, parentId: T['id'] | null) => {
    for (const node of siblings ?? []) {
      parents.set(node.id, parentId)
      walk(node.children, node.id)
    }
  }
  walk(nodes, null)
  return parents
}

/** The parent's id, then the grandparent's and so on. */
export function getAncestorIds<Id>(parents: ReadonlyMap<Id, Id | null>, id: Id): Id[] {
  const ancestors: Id[] = []
  let parent = parents.get(id) ?? null
  // Ids that occur twice in a tree can make a ring.
  while (parent !== null && !ancestors.includes(parent)) {
    ancestors.push(parent)
    parent = parents.get(parent) ?? null
  }
  return ancestors
}

/** Keeps the nodes that pass the test, and the way to them. */
export function filterTree<T extends TreeNode<T>>(nodes: Nodes<T>, test: (node: T) => boolean): T[] {
  const kept: T[] = []
  for (const node of nodes ?? []) {
    const children = filterTree(node.children, test)
    if (children.length || test(node)) kept.push(withChildren(node, children))
  }
  return kept
}

/** The same, but with everything below the nodes that pass the test. */
export function filterBranches<T extends TreeNode<T>>(nodes: Nodes<T>, test: (node: T) => boolean): T[] {
  return (nodes ?? []).flatMap((node) => {
    if (test(node)) return node
    const children = filterBranches(node.children, test)
    return children.length ? withChildren(node, children) : []
  })
}

export type MappedNode<R> = Omit<R, 'children'> & { children?: MappedNode<R>[] }

export function mapTree<T extends TreeNode<T>, R extends object>(
  nodes: Nodes<T>,
  map: (node: T, parent: MappedNode<R> | null) => R,
  parent: MappedNode<R> | null = null,
): MappedNode<R>[] {
  return (nodes ?? []).map((node) => {
    const mapped = withChildren(map(node, parent), []) as MappedNode<R>
    const children = mapTree(node.children, map, mapped)
    if (children.length) mapped.children = children
    return mapped
  })
}

/** The names from the top down to the node. */
export function getTreePath<T extends TreeNode<T>>(nodes: Nodes<T>, id: unknown, separator = ' / ') {
  return (findPath(nodes, id) ?? []).map((node) => node.name).join(separator)
}

function findPath<T extends TreeNode<T>>(nodes: Nodes<T>, id: unknown): T[] | null {
  for (const node of nodes ?? []) {
    if (node.id === id) return [node]
    const below = findPath(node.children, id)
    if (below) return [node, ...below]
  }
  return null
}

function withChildren<T extends object>(record: T, children: unknown[]): T {
  const { children: _replaced, ...copy } = record as T & { children?: unknown }
  return (children.length ? { ...copy, children } : copy) as T
}
