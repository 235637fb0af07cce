import type { Ncr } from '@/api/qms/ncr'
import { NcrDisposition } from '@/enums'
import { translate } from '@/utils/i18n'
import { qtyText } from '@/utils/wms/helpers'

type Origin = Pick<Ncr, 'woId' | 'supplierId' | 'sourceNo'>

/** Only what a work order made can be reworked, and only what a supplier delivered can go back. */
export function allowsDisposition({ woId, supplierId, sourceNo }: Origin, disposition: string): boolean {
  if (disposition === NcrDisposition.REWORK) return Boolean(woId)
  if (disposition === NcrDisposition.RETURN) return Boolean(supplierId && sourceNo && !woId)
  return true
}

export const likelyResponsibility = ({ supplierId, woId }: Origin) =>
  supplierId && !woId ? 'SUPPLIER' : undefined

export function quantityText({ qty, unit, batchNo }: Ncr): string {
  const quantity = qtyText(qty, unit)
  return batchNo ? `${quantity} · ${translate('mes.inspection.batchNo', { no: batchNo })}` : quantity
}
