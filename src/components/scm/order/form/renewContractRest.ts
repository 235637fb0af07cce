import { listActiveContracts } from '@/api/crm/contract'
import { toNumber } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'
import type { OrderFields } from './orderFields'

/**
 * Others may have ordered from the same sales contract. The lines take what it has left now; answers for those where that has
 * changed, as text.
 */
export async function renewContractRest(order: OrderFields): Promise<string[]> {
  const { id, partnerId, orderDate, salesContractId, items } = order
  const limited = items.filter((line) => line.salesContractItemId && line.remainingQty != null)
  if (!partnerId || !salesContractId || !limited.length) return []
  const inForce = await listActiveContracts(partnerId, orderDate, id)
  // Whether it still holds is for the server to tell.
  const contract = inForce?.find((each) => each.id === salesContractId)
  return limited.flatMap((line) => {
    const now = contract?.items.find((item) => item.id === line.salesContractItemId)
    if (!now || toNumber(now.remainingQty) === toNumber(line.remainingQty)) return []
    line.remainingQty = toNumber(now.remainingQty)
    return `${line.materialLabel} ${formatQty(line.remainingQty)}`
  })
}
