/*
 * Puts a material plan into words for display. One function lists the rules that are set, the
 * other picks a single lead time: the plan's own, then the BOM's or the supplier's depending on
 * the effective supply type, else '-'.
 */
import type { MaterialPlan } from '@/api/mes/material'
import { SupplyType } from '@/enums'
import { translate } from '@/utils/i18n'
import { formatQty } from '@/utils/wms/helpers'

/** What a plan sets, a text each. */
export function planRules(plan: MaterialPlan): string[] {
  const rule = (name: string, n: string | number) => translate(`wms.material.rule.${name}`, { n })
  const { leadDays, minLot, lotMultiple, overIssueRate, substituteCount } = plan
  // Lead days of 0 are still listed, as only null drops them. The last two go by number, so 0,
  // '0.00' and null are all left out: Number(null) is 0.
  return [
    leadDays != null && rule('lead', leadDays),
    minLot != null && rule('minLot', formatQty(minLot)),
    lotMultiple != null && rule('multiple', formatQty(lotMultiple)),
    Number(overIssueRate) !== 0 && rule('overIssue', formatQty(overIssueRate)),
    Number(substituteCount) !== 0 && rule('substitutes', substituteCount),
  ].filter((text) => text !== false)
}

/** The lead time in force, and where it comes from when the plan has none of its own. */
export function leadTimeText(plan: MaterialPlan): string {
  const { leadDays, bomLeadDays, supplierLeadDays, effectiveSupplyType: type } = plan
  if (leadDays != null) return translate('wms.material.days', { n: leadDays })
  if (type === SupplyType.MAKE && bomLeadDays != null) {
    return translate('wms.material.daysBom', { n: bomLeadDays })
  }
  // Supplier days count for outsourced materials too.
  const isBought = type === SupplyType.BUY || type === SupplyType.OUTSOURCE
  if (isBought && supplierLeadDays != null) {
    return translate('wms.material.daysSupplier', { n: supplierLeadDays })
  }
  return '-'
}
