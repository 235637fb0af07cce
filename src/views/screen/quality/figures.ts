/*
 * Builds the quality screen's row of figures from its KPI record. Rates share one helper for
 * digits, unit and colour, while counts are coloured by whether there is anything to deal with.
 * The tiles appear in the order of the array.
 */
import type { QualityScreenData } from '@/api/bi/screen'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { SCREEN_COLORS } from '@/utils/screen/screens'
import { alarm, formatScreenNumber, yieldColor } from '../format'
import type { Kpi } from '../widgets/kpi'

const { orange, green, purple } = SCREEN_COLORS

/**
 * Gives a complete tile, which a caller can spread and extend with a sub-line. A missing value
 * keeps its tile and takes the neutral colour.
 */
const rate = (labelKey: string, value?: number | null): Kpi => ({
  label: translate(labelKey),
  value,
  digits: 1,
  unit: '%',
  color: yieldColor(value),
})

export function qualityKpis(kpi: NonNullable<QualityScreenData['kpi']>): Kpi[] {
  const unit = translate('screen.unit.order')
  // Scrap turns orange as soon as there is some, whereas open reports use the stronger alarm and
  // turn red. The month's count has a fixed colour, since its sub-line tells how many are done.
  return [
    {
      label: translate('screen.quality.inspections'),
      value: kpi.inspections,
      unit: translate('screen.unit.lot'),
    },
    rate('screen.quality.passRate', kpi.passRate),
    rate('screen.quality.iqcRate', kpi.iqcRate),
    rate('screen.quality.processRate', kpi.processRate),
    {
      ...rate('screen.quality.productionYield', kpi.productionYield),
      sub: translate('screen.quality.fromReports'),
    },
    {
      label: translate('screen.quality.scrapQty'),
      value: kpi.scrapQty,
      color: toNumber(kpi.scrapQty) ? orange : green,
    },
    { label: translate('screen.quality.openNcr'), value: kpi.openNcr, unit, ...alarm(kpi.openNcr) },
    {
      label: translate('screen.quality.monthNcr'),
      value: kpi.monthNcr,
      unit,
      color: purple,
      sub: translate('screen.quality.doneNcr', { n: formatScreenNumber(kpi.doneNcr) }),
    },
  ]
}
