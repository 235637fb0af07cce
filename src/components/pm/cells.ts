/*
 * Holds the small cells and the table columns that project pages share. The text and tag helpers
 * turn amounts, dates and indexes into something to show, with a fallback where a value is
 * missing. The column functions build on them and translate their titles on each call, so they
 * have to be called again to follow a change of language.
 */
import { Progress } from 'antdv-next'
import { h } from 'vue'
import type { ProjectCost } from '@/api/pm/cost'
import type { TimesheetEntry } from '@/api/pm/timesheet'
import LightTag from '@/components/common/LightTag'
import { moneyColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { TimesheetStatus } from '@/enums'
import { translate } from '@/utils/i18n'
import { toNumber } from '@/utils/number'
import { performanceIndexTag } from '@/utils/pm/project'
import { formatAmount } from '@/utils/scm/lines'

/**
 * A budget of 0 or none counts as not set and can't be exceeded. Spending exactly the budget isn't
 * over it either.
 */
export const isOverBudget = (actual: unknown, budget: unknown) =>
  toNumber(budget) > 0 && toNumber(actual) > toNumber(budget)

/**
 * Takes any value as the condition and goes by whether it is truthy; the text is shown either way.
 */
export const alarming = (text: string | number, isAlarming: unknown = true) =>
  h('span', { class: { 'qty-negative': isAlarming } }, text)

export const dateSpan = (start?: string | null, end?: string | null, missing = '-') =>
  `${start || missing} ~ ${end || missing}`

export const labelled = (labelKey: string, amount: number | null | undefined) =>
  `${translate(labelKey)} ${formatAmount(amount)}`

export const budgetText = (budget: number | null | undefined) =>
  `${translate('pm.common.budget')} ${toNumber(budget) ? formatAmount(budget) : translate('pm.project.noBudget')}`

interface BarProps {
  percent: unknown
  /** In place of the percentage. */
  text?: string
  status?: 'normal' | 'success' | 'exception'
  /** Goes on to the kit's bar, like any other attribute. */
  strokeColor?: string
}

/**
 * Only the bar stops at 100: at 130 it is full, while the text still says 130%.
 */
export const ProgressBar = ({ percent, text, status = 'normal' }: BarProps) =>
  h(Progress, {
    size: 'small',
    status,
    percent: Math.min(toNumber(percent), 100),
    format: () => text ?? `${toNumber(percent)}%`,
    'aria-label': translate('pm.common.progress'),
    // A narrow table would leave nothing of the bar.
    style: { minWidth: '64px' },
  })
// Vue passes on as attributes what isn't listed here. Adding strokeColor to the list would keep it
// from the bar.
ProgressBar.props = ['percent', 'text', 'status']

export function IndexTag({ value }: { value?: number | null }) {
  const { text, color } = performanceIndexTag(value)
  return h(LightTag, { color }, () => text)
}
IndexTag.props = ['value']

const dateColumn = (dataIndex: string) => ({ title: translate('common.field.date'), dataIndex, width: 110 })

/**
 * Keyed by name so that a table can pick its columns and their order. With satisfies, each column
 * is checked while the exact keys stay known to the compiler.
 */
export const entryColumns = () =>
  ({
    date: dateColumn('workDate'),
    member: { title: translate('pm.common.member'), dataIndex: 'userName', width: 95 },
    hours: moneyColumn(translate('pm.common.hours'), 'hours', 80, Number),
    content: { title: translate('pm.common.workContent'), dataIndex: 'content', width: 180, ellipsis: true },
    status: {
      title: translate('common.field.status'),
      dataIndex: 'status',
      width: 115,
      dict: 'pm_timesheet_status',
      // Gives a falsy value, and so no second line, unless the entry is rejected and has a reason.
      below: ({ status, rejectReason }) =>
        status === TimesheetStatus.REJECTED && rejectReason && alarming(rejectReason),
    },
    cost: {
      title: translate('pm.common.laborCost'),
      key: 'cost',
      width: 130,
      align: 'right',
      // Labour cost shows only once the entry is approved; until then there is a dash.
      render: (_, { status, cost }) => (status === TimesheetStatus.APPROVED ? formatAmount(cost) : '-'),
    },
  }) satisfies Record<string, TableColumn<TimesheetEntry>>

/**
 * The columns passed in go between the description and the author.
 */
export const expenseColumns = (...beforeAuthor: TableColumn<ProjectCost>[]): TableColumn<ProjectCost>[] => [
  dateColumn('costDate'),
  { title: translate('common.field.type'), dataIndex: 'costType', width: 110, dict: 'pm_cost_type' },
  moneyColumn(translate('common.field.amount'), 'amount', 120),
  { title: translate('common.field.description'), dataIndex: 'description', width: 240, ellipsis: true },
  ...beforeAuthor,
  { title: translate('pm.common.enteredBy'), dataIndex: 'createByName', width: 110 },
]
