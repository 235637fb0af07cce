/*
 * Serves the menu tree and lets menus be created, changed and removed while the tree stays usable.
 * Reading passes the rows within the caller's tenant to menuTree. Writing goes through the shared
 * resource hooks: checkPlace judges the values against the present tree, and checkMenus then
 * judges the whole table with the change in it.
 */
import type { MenuNode } from '../../../src/api/system/menu.ts'
import { addressOf, menus, roles, type MenuRow } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { tenantPackages, tenants, withinTenant } from '../../tenants.ts'
import { menuTree } from '../auth.ts'
import { accessGroup } from './menuGroups.ts'

const PAGE = 'system/menu/index'

export default defineModule({
  name: 'system',
  tenants: true,
  menus: {
    '/system': [
      accessGroup({
        id: 1002,
        name: ['菜单管理', 'Menus'],
        path: 'menu',
        component: PAGE,
        icon: 'MenuOutlined',
        perms: 'sys:menu:list',
        buttons: {
          'sys:menu:add': ['新增菜单', 'Add menus'],
          'sys:menu:edit': ['编辑菜单', 'Edit menus'],
          'sys:menu:remove': ['删除菜单', 'Delete menus'],
        },
      }),
    ],
  },

  routes({ db, get, resource }) {
    get<MenuNode[]>(
      '/system/menu',
      ({ user, say }) => menuTree(withinTenant(db, user.tenantId, db(menus).rows), say) as MenuNode[],
      { perm: ['sys:menu:list', 'sys:role:list'] },
    )

    resource('/system/menu', menus, {
      only: ['create', 'update', 'remove'],
      perms: 'sys:menu',
      labels: { name: ['菜单名称', 'Name'], type: ['菜单类型', 'Type'] },
      required: ['name', 'type'],
      check(values: Partial<MenuRow & MenuNode>, old) {
        // The tree tells it by the name, which the form sends back.
        delete values.renamed
        // Later spreads win: sent values over the old row, the old row over the default. A partial
        // update is thus judged with its final parent and type, and a new menu without a parent
        // counts as top level.
        checkPlace(db, { parentId: 0, ...old, ...values })
        // A form opened in English sends the English name back, which is no renaming.
        if (old?.given && values.name === old.given[1]) values.name = old.given[0]
      },
      // checkMenus reads its rows from the table, so the change has to be stored before it can be
      // judged.
      saved: () => checkMenus(db),
      removing({ id }) {
        if (hasChildren(db, id)) throw new Refusal('请先删除下级菜单', 'Delete what stands below it first')
      },
      removed({ id }) {
        checkMenus(db)
        // These three list menus by id, so the removed id has to leave each of them or they would
        // point at a row that is gone.
        for (const holder of [...db(roles).rows, ...db(tenantPackages).rows, ...db(tenants).rows]) {
          holder.menuIds = holder.menuIds.filter((each) => each !== id)
        }
      },
    })
  },
})

const hasChildren = (db: Database, id: number) => db(menus).rows.some(({ parentId }) => parentId === id)

/**
 * Parent 0 means top level and skips the lookup. A button, type 'F', can neither receive a menu
 * below it nor be made from a menu that has some.
 */
function checkPlace(db: Database, { id, parentId, type }: Partial<MenuRow> & { parentId: number }): void {
  const underButton = parentId && db(menus).get(parentId).type === 'F'
  if (underButton || (id && type === 'F' && hasChildren(db, id))) {
    throw new Refusal('按钮不能有下级', 'Nothing can stand below a button')
  }
  // withAncestors includes the ids it is given, so a menu chosen as its own parent is caught too.
  // With 1 above 2 above 3, moving 1 below 3 yields [3, 2, 1], which contains 1.
  if (id && withAncestors(db, [parentId]).includes(id)) {
    throw new Refusal('上级菜单不能是本菜单或其下级', 'A menu cannot stand below itself')
  }
}

/** Every page keeps an address of its own, and administrators keep the way to this one. */
function checkMenus(db: Database): void {
  const pages = db(menus).rows.filter(({ type }) => type === 'C')
  // Keyed by the address in lower case, so two addresses that differ only in case still collide.
  const names = new Map<string, string>()
  for (const page of pages) {
    const address = addressOf(db, page)
    const other = names.get(address.toLowerCase())
    if (other) {
      throw new Refusal(
        `地址 ${address} 已被「${other}」使用`,
        `"${other}" has the address ${address} already`,
      )
    }
    names.set(address.toLowerCase(), page.name)
  }
  const isOpen = (id: number) => {
    const { status, visible } = db(menus).get(id)
    return status === 1 && visible === 1
  }
  // Several pages may show this component. One of them is enough, provided it and every menu above
  // it are both enabled and visible.
  const own = pages.filter(({ component }) => component === PAGE)
  if (!own.some(({ id }) => withAncestors(db, [id]).every(isOpen))) {
    throw new Refusal(
      '菜单管理及其上级菜单须保持启用和显示，否则无人能再修改菜单',
      'The menus page and what stands above it must stay on, or nobody could change the menus any more',
    )
  }
}

/** The menus that exist of these, and everything above them. */
export function withAncestors(db: Database, ids: number[]): number[] {
  const taken = new Set<number>()
  for (const id of ids) {
    // The climb ends at an id without a row, or at a menu already taken. The latter saves walking
    // shared ancestors twice and also ends a loop of parents.
    for (let menu = db(menus).find(id); menu && !taken.has(menu.id); menu = db(menus).find(menu.parentId)) {
      taken.add(menu.id)
    }
  }
  return [...taken]
}
