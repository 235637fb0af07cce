import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { loadModules } from './loadModules.ts'

const SOURCES = join(import.meta.dirname, '../src')
const sources = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file) && !file.startsWith('locales'))
  .map((file) => readFileSync(join(SOURCES, file), 'utf8'))
const rightsInSources = new Set(sources.flatMap((source) => source.match(/(?<=['"`])\w+:\w+:\w+(?=['"`])/g)))

/** Rights put together from the kind of a document and an action, such as `fin:${kind}:${action}`. */
const composed = sources.flatMap((source) =>
  [...source.matchAll(/`((?:\w+|\$\{[^}]*\})(?::(?:\w+|\$\{[^}]*\})){2})`/g)].map(([, template]) => {
    const [module = '', subject = '', action = ''] = template!.split(/:(?![^{]*\})/)
    const matches = (pattern: string, part: string) => pattern.startsWith('${') || pattern === part
    return (right: string[]) =>
      matches(module, right[0]!) &&
      matches(subject, right[1]!) &&
      (action.startsWith('${') ? new RegExp(`\\b${right[2]}\\b`).test(source) : action === right[2])
  }),
)

it('the client asks for every right that a button of the menus stands for', async () => {
  const rights = (await loadModules())
    .flatMap(({ menus }) => Object.values(menus ?? {}).flat())
    .flatMap((entry) => ('pages' in entry ? entry.pages : [entry]))
    .flatMap(({ buttons }) => Object.keys(buttons ?? {}))

  const forgotten = rights.filter(
    (right) => !rightsInSources.has(right) && !composed.some((fits) => fits(right.split(':'))),
  )
  expect(rights.length).toBeGreaterThan(200)
  expect(forgotten).toEqual([])
})
