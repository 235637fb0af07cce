import { expect, it } from 'vitest'
import { loadModules } from './loadModules.ts'
import { sources } from './sources.ts'

const texts = sources.map(({ text }) => text)
const rightsInSources = new Set(texts.flatMap((text) => text.match(/(?<=['"`])\w+:\w+:\w+(?=['"`])/g)))

/** Rights put together from the kind of a document and an action, such as `fin:${kind}:${action}`. */
const composed = texts.flatMap((text) =>
  [...text.matchAll(/`((?:\w+|\$\{[^}]*\})(?::(?:\w+|\$\{[^}]*\})){2})`/g)].map(([, template]) => {
    const [module = '', subject = '', action = ''] = template!.split(/:(?![^{]*\})/)
    const matches = (pattern: string, part: string) => pattern.startsWith('${') || pattern === part
    return (right: string[]) =>
      matches(module, right[0]!) &&
      matches(subject, right[1]!) &&
      (action.startsWith('${') ? new RegExp(`\\b${right[2]}\\b`).test(text) : action === right[2])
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
