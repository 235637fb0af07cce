/*
 * Checks that a moved node can't be put below itself or its descendants.
 */
import { expect, it } from 'vitest'
import { parentChoices } from './parentChoices'

it('offers every parent but the moved node and its branch', () => {
  const branch = { id: 2, name: 'b', children: [{ id: 3, name: 'c' }] }
  const tree = [{ id: 1, name: 'a', children: [branch, { id: 4, name: 'd' }] }]
  // Nodes 2 and 3 are disabled, while their neighbour 4 stays open.
  const below = [{ disabled: true, children: [{ disabled: true }] }, { disabled: false }]
  expect(parentChoices(tree, 'top', 2)).toMatchObject([
    { value: 0, children: [{ disabled: false, children: below }] },
  ])
})
