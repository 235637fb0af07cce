/*
 * Joins the requests of one log to a table, a deletion and an action that empties it. The table
 * comes first, since the deletion works on it and the emptying runs its search afterwards.
 */
import type { PageResult } from '@/api/client'
import { useAction } from '@/composables/useAction'
import { useDeletion } from '@/composables/useDeletion'
import { useTable } from '@/composables/useTable'
import { translate } from '@/utils/i18n'

export type WithRange<Query> = Query & { range?: [string, string] }

interface Log<Row, Query> {
  list: (query: Query) => Promise<PageResult<Row>>
  remove: (ids: number[]) => Promise<unknown>
  clean: () => Promise<unknown>
  cleanQuestion: string
}

/** A log that is filtered by dates, and deleted row by row or as a whole. */
export function useLogList<Row extends { id: number }, Query extends object>(
  query: WithRange<NoInfer<Query>>,
  log: Log<Row, Query>,
) {
  const table = useTable(log.list, query, {
    // The range is taken out of the filters and sent as two ends; without a range both are
    // undefined.
    params: ({ range, ...filters }) => ({ ...filters, beginTime: range?.[0], endTime: range?.[1] }),
  })
  // A single deletion brings its row, one of several just the number.
  const remove = useDeletion(table, log.remove, (row, n) =>
    row ? translate('monitor.loginlog.confirmDelete') : translate('monitor.loginlog.confirmDeleteN', { n }),
  )
  const clean = useAction(log.clean, {
    confirm: { title: log.cleanQuestion, okType: 'danger' },
    successKey: 'monitor.loginlog.cleaned',
    reload: table.search,
  })
  return { table, remove, clean }
}
