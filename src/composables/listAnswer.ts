import { markHandled, showRequestError, type PageResult } from '@/api/client'
import { message } from '@/ui'
import { translate } from '@/utils/i18n'

const MOST_PAGES = 20
/** So many rows are asked for at once where more than the shown page is needed. */
export const LARGEST_PAGE = 500

interface Page<Row> extends PageResult<Row> {
  /** The server doesn't count its rows, and this page is full: its total stands for at least one more. */
  isUncounted?: true
}

/** Records and a total, whatever the server answers for a page of a list. */
export async function pageOf<Row, Answer extends PageResult<Row>>(
  answer: Answer,
  { current, size }: { current: number; size: number },
): Promise<Answer> {
  if (answer == null) return answer
  const rows = await rowsOf<Row>(answer)
  const total = Number(answer.total)
  if (total) return { ...answer, records: rows, total }
  const before = (current - 1) * size
  const beside = Array.isArray(answer) ? {} : answer
  // It knows no pages.
  if (rows.length > size)
    return { ...beside, records: rows.slice(before, before + size), total: rows.length } as Answer
  const shown = { ...beside, records: rows, total: before + rows.length }
  const more = rows.length >= size && { total: shown.total + 1, isUncounted: true }
  return { ...shown, ...more } as Answer
}

/** Some releases send a list's rows alone, others as the `records` of a page. What has no answer stays without. */
export async function rowsOf<Row>(answer: unknown): Promise<Row[]> {
  if (answer == null || Array.isArray(answer)) return answer as Row[]
  const { records, total } = answer as Partial<PageResult<Row>>
  // Of an empty list, only the total may be told.
  return records === null || total === 0 ? [] : Array.isArray(records) ? records : refuseAnswer()
}

/** An answer without a list says nothing about the rows. */
export function refuseAnswer(): Promise<never> {
  showRequestError(translate('layout.requestFailed'))
  return markHandled(new Error('The answer holds no list'))
}

export const isUncounted = (answer: unknown): boolean =>
  Boolean((answer as Page<unknown> | undefined)?.isUncounted)

/**
 * The rows of all pages, for an export and for whatever is chosen, summed or decided among them; it warns when there are more
 * than it takes.
 */
export async function allPages<Row>(
  fetchPage: (page: { current: number; size: number }) => Promise<PageResult<Row>>,
  complete?: (rows: Row[]) => Promise<unknown>,
): Promise<Row[]> {
  const rows: Row[] = []
  let total = 0
  for (let current = 1; current <= MOST_PAGES; current++) {
    const asked = { current, size: LARGEST_PAGE }
    const page = (await pageOf(await fetchPage(asked), asked)) ?? (await refuseAnswer())
    total = page.total
    if (!page.records.length) break
    await complete?.(page.records)
    rows.push(...page.records)
    if (rows.length >= total) break
  }
  if (rows.length < total) message.warning(translate('components.table.exportLimited', { n: rows.length }))
  return rows
}
