/*
 * Checks how ticking or unticking one feature module changes the selected menu ids, and how ids
 * are narrowed to pages and buttons plus the directories above them. The first two tests share one
 * small module graph and pass in their own selection.
 */
import { expect, it } from 'vitest'
import type { FeatureModule } from '@/api/system/tenant'
import type { MenuRecord } from '@/utils/layout/menus'
import { featureState, menuIdsOf, tickFeature, untickFeature, withMenuAncestors } from './features'

function module(key: string, menuIds: number[], requires: string[] = []): FeatureModule {
  return { key, name: key, description: '', group: '', required: key === 'base', requires, menuIds }
}

/**
 * Menu 2 belongs to base and stock, menu 4 to stock and reports; 'unknown' names no module and is
 * skipped.
 */
const all = [
  module('base', [1, 2]),
  module('stock', [2, 3, 4]),
  module('sales', [5], ['stock', 'unknown']),
  module('crm', [6], ['sales']),
  module('reports', [4, 7]),
]
const keys = (modules: FeatureModule[]) => modules.map(({ key }) => key)

it('ticks what a module needs, and names only what was not ticked', () => {
  const { menuIds, others } = tickFeature(all, 'crm', new Set([5]))
  expect(menuIds).toEqual(new Set([1, 2, 3, 4, 5, 6]))
  // Sales is already full through menu 5, and base counts as full because it is required.
  expect(keys(others)).toEqual(['stock'])
})

it('unticks what needs a module, but keeps what it shares with a required one', () => {
  const { menuIds, others } = untickFeature(all, 'stock', menuIdsOf(all))
  // Stock, sales and crm take 2 to 6 away, but base holds on to 2.
  expect([...menuIds]).toEqual([1, 2, 7])
  expect(keys(others)).toEqual(['sales', 'crm'])
  expect(featureState(all[4]!, menuIds)).toBe('partial')
})

it('selects a directory exactly when something below it is', () => {
  const menu = (id: number, type: MenuRecord['type'], ...children: MenuRecord[]): MenuRecord => ({
    id,
    type,
    name: '',
    path: '',
    visible: 1,
    children,
  })
  const tree = [menu(1, 'M', menu(2, 'C', menu(3, 'F'))), menu(4, 'M', menu(5, 'C'))]
  // Directory 4 has nothing selected below it and 99 is not in the tree, so only button 3 brings
  // its way up.
  expect(withMenuAncestors(new Set([4, 3, 99]), tree)).toEqual([3, 2, 1])
  expect(withMenuAncestors(new Set([4, 3, 99]))).toEqual([4, 3, 99])
})
