import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { parse, type SFCTemplateBlock } from 'vue/compiler-sfc'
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

type TemplateNode = NonNullable<SFCTemplateBlock['ast']>['children'][number]

/** What changes records in a template though no condition stands on it or around it. */
function offeredToAll(node: TemplateNode): string[] {
  if (!('tag' in node)) return []
  const directives = node.props.filter((prop) => 'exp' in prop)
  if (directives.some(({ name }) => /^(if|else)/.test(name))) return []
  const own = directives.flatMap(({ name, rawName, exp }) => {
    const code = exp?.loc.source ?? ''
    const changes =
      name === 'on' && node.tag.endsWith('button') && /\b(openCreate|openEdit|remove)\(/.test(code)
    return changes || (rawName === ':remove-selected' && !code.includes('&&')) ? `${rawName}="${code}"` : []
  })
  return [...own, ...node.children.flatMap(offeredToAll)]
}

it('no page lets everybody add, edit or delete, also where another button asks for the same right', () => {
  const pages = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(index|Page|Detail)\.vue$/.test(file),
  )
  const offers = pages.flatMap((file) => {
    const { template } = parse(readFileSync(join(SOURCES, file), 'utf8')).descriptor
    return template!.ast!.children.flatMap(offeredToAll).map((offer) => `${file}: ${offer}`)
  })
  expect(offers).toEqual([])
})
