import { menus, roles, users, type MenuRow, type RoleRecord } from '../../demo-server/access.ts'
import type { Database } from '../../demo-server/state.ts'
import type { PageEntry } from './pages.ts'

const idOf = (route: string) => Number(route.replace('Menu', ''))

/** Somebody who has no documents yet, so that nothing is allowed for being their own, and whose rights can be changed. */
export class Newcomer {
  readonly username = 'newcomer'
  private readonly role: RoleRecord

  constructor(private readonly db: Database) {
    const [some] = db(users).rows
    this.role = db(roles).insert({
      ...db(roles).rows[0]!,
      id: 999,
      code: 'newcomer',
      name: '新人',
      menuIds: [],
    })
    const { username } = this
    db(users).insert({ ...some!, id: 999, username, nickname: '新人', roleIds: [this.role.id] })
  }

  /** Gets one page with its buttons, and no other. */
  mayUse({ route }: PageEntry): void {
    const buttons = this.db(menus).rows.filter(({ parentId }) => parentId === idOf(route))
    this.role.menuIds = [...this.withAbove(idOf(route)), ...buttons.map(({ id }) => id)]
  }

  /** Gets one page without its buttons, and no other. */
  mayLookAt({ route }: PageEntry): void {
    this.role.menuIds = this.withAbove(idOf(route))
  }

  /**
   * Gets all pages and none of their buttons. What everybody has is about one's own matters, and some pages on phones ask
   * for the right of a button, so these are left out.
   */
  mayLook(): void {
    const { rows } = this.db(menus)
    const buttonRights = new Set(rows.flatMap(({ type, perms }) => (type === 'F' ? perms : [])))
    const isToLookAt = ({ type, perms }: MenuRow) => type === 'M' || (perms && !buttonRights.has(perms))
    this.role.menuIds = rows.filter(isToLookAt).map(({ id }) => id)
  }

  has({ route }: PageEntry): boolean {
    return this.role.menuIds.includes(idOf(route))
  }

  private withAbove(id: number): number[] {
    const parentId = this.db(menus).find(id)?.parentId
    return [...(parentId ? this.withAbove(parentId) : []), id]
  }
}
