import { Comment, Fragment, type VNode } from 'vue'

/** A form item of a search, and its place, which stays the same while items before it come and go. */
export interface SearchItem {
  node: VNode
  position: number
}

export const searchItems = (nodes?: VNode[]): SearchItem[] =>
  nodesOf(nodes)
    .map((node, position) => ({ node, position }))
    .filter(({ node }) => node.type !== Comment)

/** An item of several filters bears all their names. */
export const namesOf = ({ node }: SearchItem): string[] => [node.props?.name].flat().map(String)

export function isChosen(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(isChosen)
  return value != null && value !== '' && value !== false
}

const nodesOf = (nodes: VNode[] = []): VNode[] =>
  nodes.flatMap((node) => (node.type === Fragment ? nodesOf(node.children as VNode[]) : node))
