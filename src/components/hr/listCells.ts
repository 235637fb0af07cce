import { h } from 'vue'
import DropMenu from '@/components/common/DropMenu.vue'
import TextButton from '@/components/common/TextButton'
import { actionColumn, type RowAction } from '@/components/table/columns'
import type { TableColumn } from '@/composables/useTable'
import { useUserStore } from '@/stores/user'
import { translate } from '@/utils/i18n'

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
    const menu = {
      items: offered.map(({ text, perm, danger }, index) => {
        return { key: String(index), label: text, danger, disabled: Boolean(perm && !hasPerm(perm)) }
      }),
      onClick: ({ key }: { key: string }) => offered[Number(key)]!.run(row),
    }
    return h(DropMenu, { menu, trigger: ['click'] }, () =>
      h(TextButton, () => translate('common.action.more')),
    )
  }

  return {
    ...column,
    width: 230,
    render: (value, row, index) => [column.render!(value, row, index), moreMenu(row)].flat(),
  }
}
