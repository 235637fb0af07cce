/*
 * Finds modules by importing what lies in the folder, so a new one needs only a default export
 * with a name.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Module } from './module.ts'

/** Every module below `modules/`, in the order of their file names. */
export async function loadModules(): Promise<Module[]> {
  const files = readdirSync(join(import.meta.dirname, 'modules'), { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .toSorted()
  // Results keep the sorted order whichever import finishes first; one failed import fails them
  // all.
  const loaded = await Promise.all(
    files.map((file) => import(/* @vite-ignore */ `./modules/${file}`) as Promise<{ default?: Module }>),
  )
  return loaded.flatMap(({ default: module }) => (module?.name ? [module] : []))
}
