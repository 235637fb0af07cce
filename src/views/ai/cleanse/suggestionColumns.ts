/*
 * Defines the table columns for two kinds of cleansing suggestion: duplicateColumns for records
 * that repeat another, and valueColumns for a field whose value is missing or should change. Both
 * use recordColumn for the record concerned and end with the shared verdictColumns. They are
 * functions, so titles are translated when the columns are built and not when the module loads.
 */
import { CheckCircleOutlined, ExclamationCircleOutlined } from '@antdv-next/icons'
import { h } from 'vue'
import type { CleanseSuggestion } from '@/api/ai/cleanse'
import LightTag from '@/components/common/LightTag'
import type { TableColumn } from '@/composables/useTable'
import { CleanseField, CleanseSuggestionKind } from '@/enums'
import { translate } from '@/utils/i18n'

type Column = TableColumn<CleanseSuggestion>

const STATUS_COLORS = { PENDING: 'processing', APPLIED: 'success', IGNORED: 'default' }

/**
 * Returns props for h, to be passed whole or spread beside others: 'success-text' gives the color
 * var(--ant-color-success-text).
 */
const tinted = (tone: string) => ({ style: { color: `var(--ant-color-${tone})` } })
const fieldName = ({ field }: CleanseSuggestion) => translate(`ai.cleanse.field.${field}`)

const recordColumn = (titleKey: string): Column => ({
  title: translate(titleKey),
  dataIndex: 'recordName',
  width: 180,
  below: ({ recordCode }) => recordCode,
})

const verdictColumns = (): Column[] => [
  {
    title: translate('ai.cleanse.reason'),
    dataIndex: 'reason',
    width: 180,
    render: (reason: string) => reason || '-',
  },
  {
    title: translate('ai.cleanse.confidence'),
    dataIndex: 'confidence',
    width: 100,
    align: 'center',
    // A missing score shows nothing, while 0 is a score and shows as 0%. The bounds belong to the
    // higher color: 80 is success, 79 and 50 are warning, 49 is tertiary.
    render: (percent: number | null) =>
      percent == null
        ? ''
        : h(
            'span',
            tinted(percent >= 80 ? 'success-text' : percent >= 50 ? 'warning-text' : 'text-tertiary'),
            `${percent}%`,
          ),
  },
  {
    title: translate('common.field.status'),
    key: 'status',
    width: 90,
    // The title depends on the time alone, so a suggestion handled without a known name still gets
    // one, with '-' for the name.
    render(_, { status, handledByName, handledTime: time }) {
      const title = time ? translate('ai.cleanse.handledBy', { name: handledByName || '-', time }) : undefined
      return h(LightTag, { color: STATUS_COLORS[status], title }, () =>
        translate(`ai.cleanse.status.${status}`),
      )
    },
  },
]

export const duplicateColumns = (): Column[] => [
  {
    title: translate('ai.cleanse.group'),
    dataIndex: 'groupNo',
    width: 70,
    render: (group: number) => `#${group}`,
  },
  recordColumn('ai.cleanse.duplicateRecord'),
  {
    title: translate('ai.cleanse.keepRecord'),
    dataIndex: 'keepName',
    width: 190,
    // The icon only repeats what the column says, so it is hidden from screen readers.
    render: (name: string) => [
      h(CheckCircleOutlined, { ...tinted('success'), 'aria-hidden': true }),
      ` ${name}`,
    ],
    below: ({ keepCode }) => keepCode,
  },
  ...verdictColumns(),
]

/**
 * The labels come as a function that is called while a cell renders, so labels that load after the
 * columns are built are still found.
 */
export function valueColumns(categoryLabels: () => Record<string, string>): Column[] {
  function change(suggestion: CleanseSuggestion) {
    // A missing value returns here, before the old and new values are read, since there is no
    // change to show.
    if (suggestion.kind === CleanseSuggestionKind.MISSING) {
      const text = translate('ai.cleanse.missingValue', { field: fieldName(suggestion) })
      return h('span', tinted('warning-text'), [
        h(ExclamationCircleOutlined, { 'aria-hidden': true }),
        ` ${text}`,
      ])
    }
    // Both sides go through the same steps. With the labels { A1: 'Steel' }, the category A1 shows
    // as 'Steel (A1)', an unlabelled B2 stays B2, and null shows the text for empty.
    const [before, after] = [suggestion.oldValue, suggestion.newValue].map((value) => {
      if (value == null) return translate('ai.cleanse.empty')
      // hasOwn keeps a value such as 'constructor' from matching what every plain object inherits.
      const isNamed = suggestion.field === CleanseField.CATEGORY && Object.hasOwn(categoryLabels(), value)
      return isNamed ? `${categoryLabels()[value]} (${value})` : value
    })
    return [h('del', tinted('text-tertiary'), before), ' → ', h('b', tinted('success-text'), after)]
  }

  return [
    recordColumn('ai.cleanse.record'),
    {
      title: translate('ai.cleanse.fieldName'),
      key: 'field',
      width: 90,
      render: (_, suggestion) => h(LightTag, { color: 'blue' }, () => fieldName(suggestion)),
    },
    {
      title: translate('ai.cleanse.change'),
      key: 'change',
      width: 220,
      render: (_, suggestion) => change(suggestion),
    },
    ...verdictColumns(),
  ]
}
