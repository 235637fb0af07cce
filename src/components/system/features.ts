import type { FeatureModule } from '@/api/system/tenant'
import { walkMenus, type MenuRecord } from '@/utils/layout/menus'

export type FeatureState = 'full' | 'partial' | 'none'

export interface FeatureChange {
  menuIds: Set<number>
  /** The other modules that came or went with it. */
  others: FeatureModule[]
}

export function featureState(
  { required, menuIds }: FeatureModule,
  selected: ReadonlySet<number>,
): FeatureState {
  const count = menuIds.filter((id) => selected.has(Number(id))).length
  if (required || (count && count === menuIds.length)) return 'full'
  return count ? 'partial' : 'none'
}

export const menuIdsOf = (modules: FeatureModule[]): Set<number> =>
  new Set(modules.flatMap(({ menuIds }) => menuIds.map(Number)))

/** The named modules, all that they need, and the required ones. */
export function requiresClosure(all: FeatureModule[], keys: string[]): FeatureModule[] {
  // A set visits what is added to it meanwhile, and nothing twice.
  const queue = new Set(keys)
  const found: FeatureModule[] = []
  for (const key of queue) {
    const module = all.find((each) => each.key === key)
    if (!module) continue
    found.push(module)
    for (const needed of module.requires ?? []) queue.add(needed)
  }
  return [...new Set([...found, ...all.filter(({ required }) => required)])]
}

/** The module and the selected ones that need it, directly or through others. */
export function dependentsClosure(all: FeatureModule[], key: string, selected: ReadonlySet<number>) {
  const keys = new Set([key])
  for (const needed of keys) {
    for (const module of all) {
      if (module.requires?.includes(needed) && featureState(module, selected) !== 'none') keys.add(module.key)
    }
  }
  return all.filter((module) => keys.has(module.key))
}

export function tickFeature(all: FeatureModule[], key: string, selected: ReadonlySet<number>): FeatureChange {
  const coming = requiresClosure(all, [key])
  return {
    menuIds: new Set([...selected, ...menuIdsOf(coming)]),
    others: coming.filter((module) => module.key !== key && featureState(module, selected) !== 'full'),
  }
}

/** What a required module shares with those that go stays, since that one still shows as ticked. */
export function untickFeature(
  all: FeatureModule[],
  key: string,
  selected: ReadonlySet<number>,
): FeatureChange {
  const going = dependentsClosure(all, key, selected).filter(({ required }) => !required)
  const lost = menuIdsOf(going)
  const kept = menuIdsOf(all.filter(({ required }) => required))
  return {
    menuIds: new Set([...selected].filter((id) => kept.has(id) || !lost.has(id))),
    others: going.filter((module) => module.key !== key),
  }
}

/** With a tree: its pages and buttons among the ids, and exactly the menus that lead to them. */
export function withMenuAncestors(ids: ReadonlySet<number>, tree?: MenuRecord[]): number[] {
  if (!tree) return [...ids]
  const ways = new Map<number, number[]>()
  walkMenus(tree, (menu, _path, ancestors) => {
    if (menu.type !== 'M')
      ways.set(Number(menu.id), [...ancestors, menu].map(({ id }) => Number(id)).toReversed())
  })
  return [...new Set([...ids].flatMap((id) => ways.get(id) ?? []))]
}
