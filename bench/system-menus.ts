/*
 * Measures the menu table and a role's menu tree on a made-up answer of 15 + 135 + 1,350 = 1,500
 * menus. Both cases replace the answer before they open their page.
 */
import type { Case, Visit } from '../scripts/bench/visit.ts'

/** 15 directories of 9 pages with 10 buttons each. */
function answerMenus(visit: Visit) {
  let id = 0
  const level = (type: string, count: number, children?: () => object[]) =>
    Array.from({ length: count }, (_, sort) => {
      // Counted before the children are made, so parents come before them: the first directory is
      // 50001, its first page 50002 and that page's first button 50003. That last row shows only
      // once all levels are expanded.
      id += 1
      const menu = { id: 50_000 + id, type, name: `菜单 ${id}`, perms: `bench:menu:${id}`, path: `p${id}` }
      return { ...menu, sort, visible: 1, status: 1, children: children?.() }
    })
  const tree = level('M', 15, () => level('C', 9, () => level('F', 10)))
  return visit.answer('/system/menu', () => tree)
}

export default [
  {
    name: 'a tree of 1,500 menus',
    async run(visit) {
      await answerMenus(visit)
      await visit.firstRows('/system/menu', '/system/menu')
      const expand = () => visit.page.getByRole('button', { name: '展开全部' }).click()
      await visit.untilShown('expand all', expand, 'main tr[data-row-key="50003"]', 500)
      await visit.scroll()
    },
  },
  {
    name: 'a tick among a role’s 1,500 menus',
    async run(visit) {
      const { page } = visit
      await answerMenus(visit)
      await visit.open('/system/role', 'main [role=tab]')
      await page.getByRole('button', { name: /^总经理/ }).click()
      await page.getByRole('tab', { name: '菜单权限' }).click()
      const expand = page.getByRole('checkbox', { name: '展开' })
      // Checking a box that is already checked does nothing, so it is cleared first to make sure
      // that the tree expands.
      await expand.uncheck()
      await expand.check()
      await visit.input('tick', () => page.getByRole('treeitem').nth(3).getByRole('checkbox').click())
    },
  },
] satisfies Case[]
