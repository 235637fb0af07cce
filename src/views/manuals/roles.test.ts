/*
 * Checks which one role a user is taken for, and that each role has a manual address.
 */
import { expect, it } from 'vitest'
import type { CurrentUser } from '@/api/system/auth'
import { detectRole, MANUAL_ROLES, manualAddress } from './roles'

const user = (more: Partial<CurrentUser> = {}): CurrentUser => ({ id: 1, username: 'a', ...more })

// A supplier id wins over a customer id, and both win over the roles. "hr" beats the two general
// roles; with only those two, the later one in MANUAL_ROLES is taken, "staff".
it.each([
  [user({ supplierId: 3, customerId: 4 }), ['sales', 'admin'], 'supplier'],
  [user({ customerId: 4 }), [], 'dealer'],
  [user(), ['sales', 'admin'], 'admin'],
  [user(), ['staff', 'common', 'hr'], 'hr'],
  [user(), ['common', 'staff'], 'staff'],
  [user({ supplierId: null }), ['somebody'], undefined],
])('takes %o with %j for %s', (who, roles, role) => {
  expect(detectRole(who, roles)).toBe(role)
})

it('has a manual for every role', () => {
  for (const role of MANUAL_ROLES) expect(manualAddress(role)).toContain(`${role}`)
})
