/*
 * Checks the tree helpers for collecting, finding, filtering and mapping on one small department
 * tree, and the walk to the ancestors also on a tree with a repeated id.
 */
import { expect, it } from 'vitest'
import {
  buildParentMap,
  collectSubtreeIds,
  collectTreeIds,
  filterTree,
  findTreeNode,
  getAncestorIds,
  getTreePath,
  mapTree,
} from './tree'

interface Dept {
  id: number
  name: string
  children?: Dept[] | null
}

/**
 * The leaves come in three forms, with `children` missing, empty or null, and the helpers must
 * treat them alike.
 */
const group: Dept = {
  id: 1,
  name: '集团',
  children: [
    {
      id: 2,
      name: '生产部',
      children: [
        { id: 3, name: '一车间' },
        { id: 4, name: '二车间', children: [] },
      ],
    },
    { id: 5, name: '财务部', children: null },
  ],
}

it('collects ids, each node before its children', () => {
  expect(collectTreeIds([group])).toEqual([1, 2, 3, 4, 5])
  expect(collectTreeIds(undefined)).toEqual([])
  expect(collectSubtreeIds([group], 2)).toEqual([2, 3, 4])
  expect(collectSubtreeIds([group], 9)).toEqual([])
})

it('finds nodes by the exact id', () => {
  expect(findTreeNode([group], 4)?.name).toBe('二车间')
  // Ids are compared strictly, so the text '4' doesn't find the number 4.
  expect(findTreeNode([group], '4')).toBeNull()
  expect(getTreePath([group], 5)).toBe('集团 / 财务部')
  expect(getTreePath([group], 3, '-')).toBe('集团-生产部-一车间')
  expect(getTreePath([group], 9)).toBe('')
})

it('walks up to the top', () => {
  const parents = buildParentMap([group])
  expect(parents.get(1)).toBeNull()
  expect(getAncestorIds(parents, 3)).toEqual([2, 1])
  expect(getAncestorIds(parents, 1)).toEqual([])
})

interface Node {
  id: number
  children?: Node[]
}

it('ends even when an id occurs again below itself', () => {
  // The inner 1 overwrites the null parent of the outer one, so 1 points to 2 and 2 to 1. The walk
  // from 1 takes 2, then 1, and stops because 2 is already listed.
  const parents = buildParentMap<Node>([{ id: 1, children: [{ id: 2, children: [{ id: 1 }] }] }])
  expect(getAncestorIds(parents, 1)).toEqual([2, 1])
})

it('keeps matches and the way to them, without touching the source', () => {
  const before = structuredClone(group)
  expect(filterTree([group], ({ name }) => name === '一车间')).toEqual([
    { id: 1, name: '集团', children: [{ id: 2, name: '生产部', children: [{ id: 3, name: '一车间' }] }] },
  ])
  // Node 2 matches but its children don't, so they are dropped. The strict comparison also proves
  // that no `children` key is left with an undefined value.
  expect(filterTree([group], ({ id }) => id === 2)).toStrictEqual([
    { id: 1, name: '集团', children: [{ id: 2, name: '生产部' }] },
  ])
  expect(filterTree([group], () => false)).toEqual([])
  expect(group).toEqual(before)
})

it('maps every node with its mapped parent', () => {
  // Each path is built from the parent's, which works only if a parent is mapped before its
  // children. The text given as `children` must give way to the mapped nodes, or vanish on a leaf.
  type Option = { path: string; children?: unknown }
  const options = mapTree<Dept, Option>([group], (node, parent) => ({
    path: (parent ? `${parent.path}/` : '') + node.id,
    children: 'replaced',
  }))
  expect(options).toStrictEqual([
    {
      path: '1',
      children: [{ path: '1/2', children: [{ path: '1/2/3' }, { path: '1/2/4' }] }, { path: '1/5' }],
    },
  ])
})
