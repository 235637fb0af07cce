/*
 * Turns a performance plan's period, its pay month and its grade counts into what the page shows,
 * with labels taken from the option list, the dictionary and the translations.
 */
import type { GradeCount, PerfPlan } from '@/api/hr/perf'
import type { DictItem } from '@/api/system/dict'
import { findDictItem } from '@/composables/useDict'
import type { ChartOption } from '@/utils/chart'
import { dotted, dateSpan } from '@/utils/format'
import { formatHrPeriod, periodTypeOptions } from '@/utils/hr/hr'
import { translate } from '@/utils/i18n'

/**
 * Keyed by the grade's code, not its label; a code that isn't here gives no colour, and the chart
 * falls back to its own palette.
 */
const GRADE_COLORS: Record<string, string> = {
  S: '#faad14',
  A: '#52c41a',
  B: '#1677ff',
  C: '#fa8c16',
  D: '#f5222d',
}

export function periodText({ periodType, startDate, endDate }: PerfPlan): string {
  // A type that the options lack is shown as its raw code.
  const label = periodTypeOptions.find(({ value }) => value === periodType)?.label ?? periodType
  return dotted(label, dateSpan(startDate, endDate))
}

/**
 * Zero counts as no pay month, just as null does.
 */
export const payPeriodText = (period: number | null) =>
  period ? formatHrPeriod(period) : translate('hr.perf.noPay')

export const gradeChart = (counts: GradeCount[], grades: DictItem[]): ChartOption => ({
  tooltip: {
    trigger: 'item',
    // The chart's type allows one slice or an array of them; flattening takes both, and the first
    // is the one pointed at.
    formatter(slices) {
      const { name, value, percent } = [slices].flat()[0]!
      return translate('hr.perf.gradeTip', { name, value, percent })
    },
  },
  series: [
    {
      type: 'pie',
      radius: ['45%', '72%'],
      data: counts.map(({ grade, count }) => ({
        name: findDictItem(grades, grade)?.label ?? grade,
        value: count,
        itemStyle: { color: GRADE_COLORS[grade] },
      })),
    },
  ],
})
