/*
 * Holds the direction and amount columns for fund flows. Their titles are translated once, when
 * the module loads.
 */
import { Tag } from 'antdv-next'
import { h } from 'vue'
import { moneyColumn } from '@/components/table/moneyColumns'
import type { TableColumn } from '@/composables/useTable'
import { FundFlowDirection } from '@/enums'
import { translate } from '@/utils/i18n'
import { formatYuan } from '@/utils/number'

export const directionColumn: TableColumn = {
  title: translate('fin.fundPlan.direction'),
  dataIndex: 'direction',
  width: 90,
  // Any value other than IN is shown as a red outflow, so a further direction would need its own
  // branch.
  render: (direction: FundFlowDirection) =>
    direction === FundFlowDirection.IN
      ? h(Tag, { color: 'green' }, () => translate('fin.fundPlan.in'))
      : h(Tag, { color: 'red' }, () => translate('fin.fundPlan.out')),
}

export const amountColumn = moneyColumn(translate('common.field.amount'), 'amount', 150, formatYuan)
