import type { PartnerKind } from '@/api/scm/partner'
import { WarehouseType } from '@/enums'

/** Who owns or keeps the goods of a consignment warehouse; other warehouses have no partner. */
export function consignmentPartner(type: WarehouseType | null): PartnerKind | undefined {
  if (type === WarehouseType.CONSIGN_OUT) return 'customer'
  if (type === WarehouseType.CONSIGN_IN) return 'supplier'
  return undefined
}
