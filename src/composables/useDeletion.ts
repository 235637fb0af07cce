import type { DialogSettings } from '@/modalKit'
import { translate } from '@/utils/i18n'
import { idsOf } from '@/utils/idsOf'
import { useAction } from './useAction'
import type { Table } from './useTable'

/**
 * Deletes a row of a list, or several, after asking. It takes the rows themselves, so that what a colleague has changed about
 * them is seen first.
 */
export function useDeletion<Row extends { id: number }>(
  { selectedKeys, load }: Partial<Pick<Table<Row>, 'list' | 'selectedKeys'>> & { load: () => unknown },
  request: (ids: number[]) => Promise<unknown>,
  /** The question; without a row it is about the ticked ones, `n` in number. */
  question: (row: Row | undefined, n: number) => string | Pick<DialogSettings, 'title' | 'content'>,
): (given: Row | Row[]) => Promise<unknown> {
  return useAction((given: Row | Row[]) => request(idsOf([given].flat())), {
    successKey: 'common.msg.deleteSuccess',
    confirm(given) {
      const asked = Array.isArray(given) ? question(undefined, given.length) : question(given, 1)
      return {
        ...(typeof asked === 'string' ? { title: asked } : asked),
        okType: 'danger',
        okText: translate('common.action.delete'),
      }
    },
    reload(_, given) {
      const ids = new Set<unknown>(idsOf([given].flat()))
      if (selectedKeys) selectedKeys.value = selectedKeys.value.filter((id) => !ids.has(id))
      return load()
    },
  })
}
