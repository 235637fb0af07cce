/*
 * Turns the results of a capability analysis into the figures shown on cards. capabilityFigures
 * lists them, and takes the tone of Cp and Cpk from capabilityClass and the verdict on Cpk from
 * capabilityLabel. Values pass through numberOrNull first, as an index may arrive as text or be
 * absent.
 */
import type { SpcFigure, SpcResult } from '@/api/qms/analysis'
import type { Figure } from '@/components/common/FigureCard.vue'
import { translate } from '@/utils/i18n'
import { numberOrNull } from '@/utils/number'
import { formatSpec } from '@/utils/qms/measurement'

/**
 * Bounds belong to the better grade: 1.33 is a success, 1.32 a warning, 1 still a warning and 0.99
 * an error. Without an index there is no tone.
 */
export function capabilityClass(index: SpcFigure | undefined): Figure['tone'] {
  const value = numberOrNull(index)
  if (value === null) return undefined
  if (value >= 1.33) return 'success'
  return value >= 1 ? 'warning' : 'error'
}

/**
 * Has one grade more than capabilityClass: 1.67 and 1.33 share a tone but not a text.
 */
export function capabilityLabel(cpk: SpcFigure | undefined): string {
  const value = numberOrNull(cpk)
  if (value === null) return translate('qms.spc.cap.needSpec')
  if (value >= 1.67) return translate('qms.spc.cap.excellent')
  if (value >= 1.33) return translate('qms.spc.cap.adequate')
  return translate(value >= 1 ? 'qms.spc.cap.marginal' : 'qms.spc.cap.poor')
}

export function capabilityFigures(result: SpcResult): Figure[] {
  const { chart, points, n, sigma, cp, cpk } = result
  // Without a mean the Cpk gets no note, so the request for specification limits doesn't appear
  // where there is no result to judge.
  const mean = numberOrNull(result.meanCenter)
  return [
    { label: translate('qms.spc.spec'), value: formatSpec(result) },
    { label: translate('qms.spc.subgroups'), value: `${points.length} / ${n ?? '-'}` },
    { label: translate('qms.spc.mean'), value: mean },
    {
      label: translate('qms.spc.sigma'),
      value: numberOrNull(sigma),
      note: chart ? translate(`qms.spc.sigmaFormula.${chart}`) : undefined,
    },
    { label: 'Cp', value: numberOrNull(cp), tone: capabilityClass(cp) },
    {
      label: 'Cpk',
      value: numberOrNull(cpk),
      tone: capabilityClass(cpk),
      note: mean === null ? undefined : capabilityLabel(cpk),
    },
  ]
}
