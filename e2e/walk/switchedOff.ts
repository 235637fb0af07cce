import { depts, roles, users } from '../../demo-server/access.ts'
import { accounts } from '../../demo-server/books/accounts.ts'
import { positions } from '../../demo-server/modules/hr/staff.ts'
import { workCenters } from '../../demo-server/modules/mes/plant.ts'
import { customers, suppliers } from '../../demo-server/modules/scm/partners.ts'
import { dictItems } from '../../demo-server/modules/system/dictionaries.ts'
import { materials } from '../../demo-server/modules/wms/catalogue.ts'
import { locations, warehouses } from '../../demo-server/modules/wms/places.ts'
import type { Database } from '../../demo-server/state.ts'
import { ADMIN_ROLE_CODE, ADMIN_USER_ID } from '../../src/utils/constants.ts'

/** Years after the company began: whatever its documents name has been switched off since, but for whoever looks. */
export function switchAllOff(db: Database): void {
  const masters = [
    db(customers),
    db(suppliers),
    db(materials),
    db(warehouses),
    db(locations),
    db(accounts),
    db(depts),
    db(positions),
    db(workCenters),
  ]
  for (const { rows } of masters) for (const row of rows) row.status = 0
  for (const user of db(users).rows) if (user.id !== ADMIN_USER_ID) user.status = 0
  for (const role of db(roles).rows) if (role.code !== ADMIN_ROLE_CODE) role.status = 0
  for (const item of db(dictItems).rows) if (item.builtin) item.status = 0
}

/** Pages that are about the codes themselves. */
export const SHOWS_CODES = /^system\/(?:biz-dict|code-rule|dict)\//

/** The values that only a dictionary turns into words. */
export const dictCodes = (db: Database): string[] =>
  db(dictItems).rows.flatMap(({ value, label }) =>
    /^[A-Z_]{3,}$/.test(value) && value !== label ? value : [],
  )

/** Runs in the browser: what shows as a bare id or code. */
export function namelessTexts(part: Element, codes: string[]): string[] {
  const isCode = new Set(codes)
  const shown = [
    ...part.querySelectorAll(
      'tr:not(.row-as-text) > td, dd, .ant-select-content, .ant-select-selection-item',
    ),
  ]
  const texts = shown
    .filter((element) => element.getClientRects().length)
    .map((element) => (element as HTMLElement).innerText.trim())
  return [...new Set(texts.filter((text) => /^#\d+$/.test(text) || isCode.has(text)))]
}
