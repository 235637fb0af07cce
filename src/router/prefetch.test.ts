/*
 * Checks which pages are chosen for fetching ahead, with two modules of two pages each.
 */
import { expect, it } from 'vitest'
import type { MenuRecord } from '@/utils/layout/menus'
import { pagesNear } from './prefetch'

const menu = (path: string, more: Partial<MenuRecord>): MenuRecord => ({
  id: 1,
  name: path,
  path,
  type: 'C',
  visible: 1,
  ...more,
})
const menus = ['wms', 'fin'].map((module) =>
  menu(`/${module}`, {
    type: 'M',
    children: ['a', 'b'].map((page) => menu(page, { component: `${module}/${page}` })),
  }),
)

// The dashboard lies in no module, so the links decide: their order holds, and the second /fin/b
// is dropped.
it.each([
  ['/fin/b', ['fin/a', 'fin/b']],
  ['/dashboard', ['fin/b', 'wms/a']],
])('on %s the pages %j are fetched ahead', (path, pages) => {
  expect(pagesNear(menus, path, ['/dashboard', '/fin/b', '/wms/a', '/fin/b'])).toEqual(pages)
})
