/*
 * Checks how the menu table and the rights of roles follow from the modules' declarations. Each
 * test builds a fresh database with a few small modules and reads menus, menusOf or permsOf from
 * it.
 */
import { expect, it } from 'vitest'
import { menus, menusOf, permsOf, users } from './access.ts'
import { defineModule, loadedModules, type PageMenu } from './module.ts'
import { createDatabase } from './state.ts'

const page = (id: number, more: Partial<PageMenu> = {}): PageMenu => ({
  id,
  name: [`页面${id}`, `Page ${id}`],
  path: `page${id}`,
  component: 'dashboard/index',
  ...more,
})

/**
 * Each argument becomes a module of its own. They are added before anything reads the menus, which
 * are built from the modules loaded by then.
 */
function withMenus(...parts: NonNullable<Parameters<typeof defineModule>[0]['menus']>[]) {
  const db = createDatabase()
  db(loadedModules).push(...parts.map((menus, index) => defineModule({ name: `part${index}`, menus })))
  return db
}

// Page 7002 goes, and so does the whole of /scm, as its only group has no page left. Group 7900
// appears once, with a page from each module.
it('joins the pages of several modules, without those whose file is missing', () => {
  const reports = (pages: PageMenu[]) => [{ id: 7900, name: ['报表', 'Reports'] as const, pages }]
  const db = withMenus(
    { '/fin': [page(7001), page(7002, { component: 'fin/nowhere/index' }), ...reports([page(7003)])] },
    { '/fin': reports([page(7004)]), '/scm': reports([page(5001, { component: 'scm/nowhere/index' })]) },
  )
  const shown = db(menus).rows.map(({ id, parentId }) => [id, parentId])
  expect(shown).toEqual([
    [7, 0],
    [7001, 7],
    [7900, 7],
    [7003, 7900],
    [7004, 7900],
  ])
})

it('gives roles their pages with the menus above and the buttons below', () => {
  const db = withMenus({
    '/fin': [
      page(7001, { perms: 'fin:a:list', roles: ['sales'], buttons: { 'fin:a:edit': ['编辑', 'Edit'] } }),
      page(7002, { perms: 'fin:b:list' }),
    ],
  })
  const user = (name: string) => db(users).rows.find(({ username }) => username === name)!
  expect(permsOf(db, user('sales'))).toEqual(['fin:a:list', 'fin:a:edit'])
  // The button's id is 1,000,000 + 7001 × 100 + 0 = 1,700,100.
  expect(menusOf(db, user('sales')).map((menu) => menu.id)).toEqual([7, 7001, 1_700_100])
  expect(menusOf(db, user('warehouse'))).toEqual([])
  expect(menusOf(db, user('admin'))).toHaveLength(4)
})

it.each([
  ['two menus share an id', { '/fin': [page(7001), page(7001)] }, /7001/],
  ['the top-level menu is unknown', { '/nowhere': [page(1)] }, /\/nowhere/],
])('complains when %s', (_name, parts, message) => {
  // The error comes from reading the table, so that has to happen inside the function.
  expect(() => withMenus(parts)(menus)).toThrow(message)
})
