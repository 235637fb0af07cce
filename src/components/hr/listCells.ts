import { h } from 'vue'
import { actionColumn, type RowAction } from '@/components/table/columns'
import MoreActions from '@/components/table/MoreActions.vue'
import type { TableColumn } from '@/composables/useTable'

/** "E003 · 销售部", below an employee's name. */
export const employeeLine = ({ empNo, deptName }: { empNo: string; deptName?: string | null }) =>
  `${empNo} · ${deptName || '-'}`

/** The rows' buttons, and behind them a menu of the rarer actions; those without the right are disabled. */
export function actionColumnWithMenu<Row extends object>(
  buttons: RowAction<Row>[],
  entries: RowAction<Row>[],
): TableColumn<Row> {
  const column = actionColumn(buttons)
  return {
    ...column,
    width: 230,
    render: (value, row, index) => [
      column.render!(value, row, index),
      h(MoreActions<Row>, { actions: entries, row, showsForbidden: true }),
    ],
  }
}
