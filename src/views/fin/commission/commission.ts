/*
 * Supplies commission views with their translated texts, a percent format, a category column and a
 * reader for rule details that are stored as JSON text.
 */
import { h } from 'vue'
import type { CommissionLine, CommissionLineDetail } from '@/api/fin/commission'
import DictTag from '@/components/common/DictTag.vue'
import { numbered } from '@/components/fin/ledgerCells'
import type { TableColumn } from '@/composables/useTable'
import { translate } from '@/utils/i18n'

export const text = (key: string, values?: Record<string, unknown>) =>
  translate(`fin.commission.${key}`, values)

/** The rules that were applied; none when their text can't be read. */
export function detailsOf({ detail }: Pick<CommissionLine, 'detail'>) {
  try {
    // Valid JSON that is no array, such as {"rate":1}, raises no error, so it is turned into an
    // empty list here and not in the catch.
    const entries: unknown = JSON.parse(detail ?? '')
    return numbered<CommissionLineDetail>(Array.isArray(entries) ? entries : [])
  } catch {
    return []
  }
}

export const percentText = (rate: unknown) => `${Number(rate)}%`

export const categoryColumn = <Row extends object>(dataIndex: string): TableColumn<Row> => ({
  title: text('category'),
  dataIndex,
  width: 150,
  // A line without a category shows the common text for all.
  render: (value: string | null) =>
    value ? h(DictTag, { type: 'wms_material_category', value }) : translate('common.status.all'),
})
