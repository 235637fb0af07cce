import { h } from 'vue'
import { actionColumn, type RowAction } from '@/components/table/columns'
import { RowMenu } from '@/components/table/RowActions'
import type { TableColumn } from '@/composables/useTable'
import { useUserStore } from '@/stores/user'

/** "E003 · 销售部", below an employee's name. */
export const employeeLine = ({ empNo, deptName }: { empNo: string; deptName?: string | null }) =>
  `${empNo} · ${deptName || '-'}`

/** The rows' buttons, and behind them a menu of the rarer actions; those without the right are disabled. */
export function actionColumnWithMenu<Row extends object>(
  buttons: RowAction<Row>[],
  entries: RowAction<Row>[],
): TableColumn<Row> {
  const { hasPerm } = useUserStore()
  const column = actionColumn(buttons)

  function moreMenu(row: Row) {
    const offered = entries.filter(({ when }) => !when || when(row))
    if (!offered.length) return undefined
    const items = offered.map(({ text, perm, danger }, index) => {
      return { key: String(index), label: text, danger, disabled: Boolean(perm && !hasPerm(perm)) }
    })
    return h(RowMenu, { items, onChoose: (key: string) => offered[Number(key)]!.run(row) })
  }

  return {
    ...column,
    width: 230,
    render: (value, row, index) => [column.render!(value, row, index), moreMenu(row)].flat(),
  }
}
