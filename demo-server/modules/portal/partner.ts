import { ADMIN_ROLE } from '../../access.ts'
import { Forbidden, NotFound } from '../../answers.ts'
import type { Call } from '../../module.ts'
import { dealerCustomerId, suppliers } from '../../people.ts'

type Caller = Pick<Call, 'user' | 'hasRole'>

/** The administrator has every menu but no partner, and gets the portals of the demo accounts. */
function partnerOf(own: number | null | undefined, { hasRole }: Caller, shownToAdmin: number): number {
  if (own) return own
  if (hasRole(ADMIN_ROLE)) return shownToAdmin
  throw new Forbidden()
}

export const supplierOf = (call: Caller) => partnerOf(call.user.supplierId, call, suppliers[0]!.id)
export const dealerOf = (call: Caller) => partnerOf(call.user.customerId, call, dealerCustomerId)

/** Another partner's record is as good as none. */
export function oneOf<T extends { id: number }>(own: T[], id: number | string): T {
  const found = own.find((row) => row.id === Number(id))
  if (!found) throw new NotFound()
  return found
}

/** Partners get the fields that are named, so that a new one of the company's never reaches them by itself. */
export const pick = <T extends object, Key extends keyof T>(row: T, keys: readonly Key[]) =>
  Object.fromEntries(keys.map((key) => [key, row[key]])) as Pick<T, Key>

export const MATERIAL = ['id', 'materialId', 'materialCode', 'materialName', 'spec', 'unit'] as const
