import { shallowRef, type Component } from 'vue'

export type IconSet = Record<string, Component>

/** Every icon of the set, once somebody has asked for one that isn't at hand. */
export const iconSet = shallowRef<IconSet>()

let loading: Promise<IconSet> | undefined

export function loadIconSet(): Promise<IconSet> {
  loading ??= import('@antdv-next/icons/all').then((icons) => (iconSet.value = icons as unknown as IconSet))
  return loading
}

export function outlinedIconNames(icons: IconSet): string[] {
  return Object.keys(icons).filter((name) => name.endsWith('Outlined'))
}
