import type { MenuNode } from '../../../src/api/system/menu.ts'
import { menus, roles, type MenuRow } from '../../access.ts'
import { Refusal } from '../../answers.ts'
import { defineModule } from '../../module.ts'
import type { Database } from '../../state.ts'
import { tenantPackages, tenants, withinTenant } from '../../tenants.ts'
import { menuTree } from '../auth.ts'
import { accessGroup } from './menuGroups.ts'

export default defineModule({
  name: 'system',
  menus: {
    '/system': [
      accessGroup({
        id: 1002,
        name: ['菜单管理', 'Menus'],
        path: 'menu',
        component: 'system/menu/index',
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
      ({ user, say }) =>
        menuTree(withinTenant(db, user.tenantId, db(menus).rows), ({ name, english }) =>
          say(name, english ?? name),
        ) as MenuNode[],
      { perm: ['sys:menu:list', 'sys:role:list'] },
    )

    resource('/system/menu', menus, {
      only: ['create', 'update', 'remove'],
      perms: 'sys:menu',
      labels: { name: ['菜单名称', 'Name'], type: ['菜单类型', 'Type'] },
      required: ['name', 'type'],
      check(values, old) {
        checkPlace(db, { parentId: 0, ...old, ...values })
        if (!old || values.name === undefined) return
        // A form opened in English sends the English name back; only another name is a renaming.
        if (values.name === old.english) values.name = old.name
        else if (values.name !== old.name) values.english = undefined
      },
      removing({ id }) {
        if (hasChildren(db, id)) throw new Refusal('请先删除下级菜单', 'Delete what stands below it first')
      },
      removed({ id }) {
        for (const holder of [...db(roles).rows, ...db(tenantPackages).rows, ...db(tenants).rows]) {
          holder.menuIds = holder.menuIds.filter((each) => each !== id)
        }
      },
    })
  },
})

const hasChildren = (db: Database, id: number) => db(menus).rows.some(({ parentId }) => parentId === id)

function checkPlace(db: Database, { id, parentId, type }: Partial<MenuRow> & { parentId: number }): void {
  const underButton = parentId && db(menus).get(parentId).type === 'F'
  if (underButton || (id && type === 'F' && hasChildren(db, id))) {
    throw new Refusal('按钮不能有下级', 'Nothing can stand below a button')
  }
  if (id && withAncestors(db, [parentId]).includes(id)) {
    throw new Refusal('上级菜单不能是本菜单或其下级', 'A menu cannot stand below itself')
  }
}

/** The menus that exist of these, and everything above them. */
export function withAncestors(db: Database, ids: number[]): number[] {
  const taken = new Set<number>()
  for (const id of ids) {
    for (let menu = db(menus).find(id); menu && !taken.has(menu.id); menu = db(menus).find(menu.parentId)) {
      taken.add(menu.id)
    }
  }
  return [...taken]
}
