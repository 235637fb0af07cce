import { failureKind } from '@/api/client'
import type { DialogSettings } from '@/modalKit'
import { message } from '@/ui'
import { renewShown } from '@/utils/stored'
import { nameOf } from '@/utils/recordName'
import { translate } from '@/utils/i18n'
import { useAction } from './useAction'
import type { Table } from './useTable'

/** Deletes the given row of a list, or the selected ones, after asking. */
export function useDeletion<Row extends { id: number }>(
  {
    selectedKeys,
    selectedRows,
    load,
  }: Partial<Pick<Table<Row>, 'list' | 'selectedKeys' | 'selectedRows'>> & { load: () => unknown },
  request: (ids: number[]) => Promise<unknown>,
  /** The question; without a row it is about the selected ones, `n` in number. */
  question: (row: Row | undefined, n: number) => string | Pick<DialogSettings, 'title' | 'content'>,
): (row?: Row) => Promise<unknown> {
  const selected = () => (selectedKeys?.value ?? []) as number[]
  const run = useAction((ids: number[], _row?: Row) => send(ids), {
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

  async function send(ids: number[]): Promise<unknown> {
    const rows = selectedRows?.value ?? []
    try {
      return await request(ids)
    } catch (error) {
      if (ids.length > 1 && failureKind(error) === 'missing') await nameGone(rows, (error as Error).message)
      throw error
    }
  }

  /** The server can't name what it no longer has, and the others were kept. */
  async function nameGone(rows: readonly Row[], refusal: string): Promise<void> {
    await renewShown()
    const names = rows.filter(({ id }) => !selected().includes(id)).flatMap((row) => nameOf(row) ?? [])
    if (!names.length) return
    const content = translate('common.msg.someGone', {
      names: names.join(translate('components.excel.listSep')),
    })
    message.error({ content, key: refusal })
  }

  return (row) => run(row ? [row.id] : [...selected()], row)
}
