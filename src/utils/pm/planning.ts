/*
 * Flattens trees into lists and finds the Monday and Sunday of a date's week; leafNodes filters
 * what flattenTree gives.
 */
import { mondayOf, zonedDate, type DateInput } from '@/utils/date'

interface Branching<Node> {
  children?: readonly Node[] | null
}

/** Each node before its children, with its depth from 0. */
export function flattenTree<Node extends Branching<Node>>(
  nodes: readonly Node[] | null | undefined,
  level = 0,
): (Node & { level: number })[] {
  // The nodes are shallow copies: setting a field on one leaves the tree as it was, and a level of
  // their own is overwritten.
  return (nodes ?? []).flatMap((node) => [{ ...node, level }, ...flattenTree(node.children, level + 1)])
}

export function leafNodes<Node extends Branching<Node>>(nodes: readonly Node[] | null | undefined) {
  return flattenTree(nodes).filter((node) => !node.children?.length)
}

export function weekRange(date?: DateInput): [monday: string, sunday: string] {
  const monday = mondayOf(zonedDate(date ?? undefined))
  return [monday.format('YYYY-MM-DD'), monday.add(6, 'day').format('YYYY-MM-DD')]
}
