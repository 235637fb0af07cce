/*
 * Builds the short texts that describe an inspection: its source, quantities, defects and plan.
 * The limits are added only where `rejectQty` is set, and 0 counts as set.
 */
import type { Inspection } from '@/api/mes/inspection'
import { translate } from '@/utils/i18n'
import { formatQty } from '@/utils/wms/helpers'

/**
 * The first one present wins: supplier, then operation, then work order; with none of them the
 * text is empty.
 */
export function sourceNote({ supplierName, opName, woNo }: Inspection): string {
  if (supplierName) return supplierName
  if (opName) return translate('mes.inspection.opName', { name: opName })
  return woNo ? translate('mes.inspection.wo') : ''
}

export const quantitiesOf = ({ inspectQty, sampleQty, defectQty }: Inspection) => ({
  inspect: formatQty(inspectQty),
  sample: formatQty(sampleQty),
  defect: formatQty(defectQty),
})

export function defectNote(inspection: Inspection): string {
  const defects = translate('mes.inspection.defectN', { n: formatQty(inspection.defectQty) })
  return inspection.rejectQty == null ? defects : `${defects} · ${acceptance(inspection)}`
}

export function planText(inspection: Inspection): string {
  const { planName, rejectQty, sampleCode } = inspection
  const plan = planName || translate('mes.inspection.manual')
  if (rejectQty == null) return plan
  const code = sampleCode ? translate('mes.inspection.codePrefix', { code: sampleCode }) : ''
  return `${plan} · ${code}${acceptance(inspection)}`
}

/**
 * Stands below its callers, which works because they use it only when called, after the module has
 * loaded.
 */
const acceptance = ({ acceptQty, rejectQty }: Inspection) => `Ac ${acceptQty} / Re ${rejectQty}`
