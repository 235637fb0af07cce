/*
 * Checks that links and row buttons to other pages appear only where the router has that page,
 * then searches the sources for places that skip this question. The first tests share one router
 * in memory; the last one reads files below `src`, so it has to run from the project's root.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { notFoundRoute } from '@/router/routes'
import { actionColumn, pageAction } from '@/components/table/columns'
import { mountComposable } from '@/composables/testing'
import PageLink from './PageLink.vue'

const page = { path: '/scm/sales', component: {} }
/**
 * Besides the not-found route only /scm/sales is registered, so /scm/purchase plays the page that
 * the user lacks.
 */
const router = createRouter({ history: createMemoryHistory(), routes: [page, notFoundRoute()] })

it.each([
  ['/scm/sales?id=7', '/scm/sales?id=7'],
  [{ path: '/scm/sales', query: { id: 7 } }, '/scm/sales?id=7'],
  ['/scm/purchase?id=7', undefined],
  [null, undefined],
])('to %j is a link only for those who have that page', (to, href) => {
  const link = mount(PageLink, {
    props: { to },
    attrs: { class: 'row' },
    slots: { default: 'SO7' },
    global: { plugins: [router] },
  })
  // Without the page there is no `href`, but the text and the class passed from outside stay.
  expect(link.attributes('href')).toBe(href)
  expect([link.text(), link.classes()]).toEqual(['SO7', expect.arrayContaining(['row'])])
})

it.each([
  ['/scm/sales', false],
  ['/scm/purchase', true],
])('a row has a button to %s only for those who have that page', (path, hidden) => {
  const column = () => actionColumn([pageAction(path, () => ({}), { text: '订单', perm: null })])
  expect(mountComposable(column, router).result.hidden).toBe(hidden)
})

/** These ask by themselves, or lead nowhere. */
const ASKING = /<page-link[^>]*>|\b(?:openMade|offerMade|pageAction)\(.*|^import .*|=== '.*/gm

it('nothing leads to another page without asking whether the user has it', () => {
  const blind = readdirSync('src', { recursive: true, encoding: 'utf8' }).flatMap((file) => {
    if (!/^(components|composables|views)\/.*(?<!\.test)\.(ts|vue)$/.test(file)) return []
    const source = readFileSync(`src/${file}`, 'utf8').replace(ASKING, '')
    if (!/router\.push|<router-link/.test(source)) return []
    // Takes quoted paths of two parts, up to the closing quote or a question mark:
    // '/scm/sales?id=7' counts as /scm/sales. Such a path passes only if the same file holds
    // hasPage('/scm/sales') in exactly this spelling.
    const pages = [...source.matchAll(/['"`](\/[a-z]+\/[a-z-]+)['"`?]/g)].map(([, page]) => page!)
    return pages.filter((page) => !source.includes(`hasPage('${page}')`)).map((page) => `${file}: ${page}`)
  })
  expect(blind).toEqual([])
})
