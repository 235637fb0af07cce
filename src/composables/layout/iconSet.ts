/*
 * Loads the complete icon set by one dynamic import, which callers share, and publishes it in a
 * shallow ref once it has arrived.
 */
import { shallowRef, type Component } from 'vue'
import { forgetFailedLoad, noteFailedLoad } from '@/utils/failedLoads'

export type IconSet = Record<string, Component>

/** Every icon of the set, once somebody has asked for one that isn't at hand. */
export const iconSet = shallowRef<IconSet>()

let loading: Promise<IconSet> | undefined

export function loadIconSet(): Promise<IconSet> {
  loading ??= fetchIconSet().catch((error: unknown) => {
    // A kept rejection would answer each later call, so it is dropped and the next call imports
    // again.
    loading = undefined
    noteFailedLoad(loadIconSet, loadIconSet)
    throw error
  })
  return loading
}

async function fetchIconSet(): Promise<IconSet> {
  forgetFailedLoad(loadIconSet)
  const icons = await import('@antdv-next/icons/all')
  return (iconSet.value = icons as unknown as IconSet)
}

export function outlinedIconNames(icons: IconSet): string[] {
  return Object.keys(icons).filter((name) => name.endsWith('Outlined'))
}
