import { expect, it } from 'vitest'
import { loadModules } from './loadModules.ts'
import { sources } from './sources.ts'

const texts = sources.map(({ text }) => text)
const rightsInSources = new Set(texts.flatMap((text) => text.match(/(?<=['"`])\w+:\w+:\w+(?=['"`])/g) ?? []))

/** Without times of day, and without the rights of older servers, beside which the client asks for the present ones. */
const rightsAskedFor = [...rightsInSources].filter(
  (right) => /^[a-z]/.test(right) && !right.startsWith('sys:user:'),
)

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

it('every right that the client asks for stands in the menus, and every button of theirs is asked for', async () => {
  const pages = (await loadModules())
    .flatMap(({ menus }) => Object.values(menus ?? {}).flat())
    .flatMap((entry) => ('pages' in entry ? entry.pages : [entry]))
  const rights = pages.flatMap(({ buttons }) => Object.keys(buttons ?? {}))
  const grantable = new Set([...rights, ...pages.flatMap(({ perms }) => perms ?? [])])

  const forgotten = rights.filter(
    (right) => !rightsInSources.has(right) && !composed.some((fits) => fits(right.split(':'))),
  )
  expect(rights.length).toBeGreaterThan(200)
  expect(forgotten).toEqual([])
  expect(rightsAskedFor.filter((right) => !grantable.has(right))).toEqual([])
})
