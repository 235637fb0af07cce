import type { DialogSettings } from '@/modalKit'
import { translate } from '@/utils/i18n'
import { useAction } from './useAction'
import type { Table } from './useTable'

/** Deletes the given row of a list, or the selected ones, after asking. */
export function useDeletion<Row extends { id: number }>(
  { selectedKeys, load }: Partial<Pick<Table<Row>, 'list' | 'selectedKeys'>> & { load: () => unknown },
  request: (ids: number[]) => Promise<unknown>,
  /** The question; without a row it is about the selected ones, `n` in number. */
  question: (row: Row | undefined, n: number) => string | Pick<DialogSettings, 'title' | 'content'>,
): (row?: Row) => Promise<unknown> {
  const selected = () => (selectedKeys?.value ?? []) as number[]
  const run = useAction((ids: number[], _row?: Row) => request(ids), {
    successKey: 'common.msg.deleteSuccess',
    confirm(ids, row) {
      const asked = question(row, ids.length)
      return {
        ...(typeof asked === 'string' ? { title: asked } : asked),
        okType: 'danger',
        okText: translate('common.action.delete'),
      }
    },
    reload(_, ids) {
      if (selectedKeys) selectedKeys.value = selectedKeys.value.filter((id) => !ids.includes(id as number))
      return load()
    },
  })
  return (row) => run(row ? [row.id] : [...selected()], row)
}
