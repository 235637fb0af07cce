// The trade lines that a request asks for and its sender may see.
import type { GroupKey, JxcGroupRow, JxcReport } from '../../../src/api/bi/jxc.ts'
import type { JxcDimension } from '../../../src/enums.ts'
import { Refusal } from '../../answers.ts'
import { isDate, periodOf } from '../../clock.ts'
import { seenBy } from '../../dataScope.ts'
import type { Call } from '../../module.ts'
import { isFound } from '../../search.ts'
import { groupRows } from '../fin/stockAge.ts'
import { figuresOf, tradeLines, type TradeLine } from './tradeLines.ts'

/**
 * Refuses the request unless both ends are dates in the right order. Equal ends pass and mean a
 * single day.
 */
export function rangeOf({ query: { begin = '', end = '' } }: Call): [begin: string, end: string] {
  if (!isDate(begin) || !isDate(end) || begin > end)
    throw new Refusal('日期范围无效', 'The date range is not valid')
  return [begin, end]
}

/**
 * Serves customers and suppliers alike, since the partner of a line is whichever of them its
 * report deals with.
 */
const byPartner = ({ partnerId, partnerName }: TradeLine): [GroupKey, string] => [partnerId, partnerName]

/**
 * Each entry gives the key to group by and, where the key is an id, a name to show with it.
 * Grouping by id keeps partners, salesmen or materials of the same name apart.
 */
const GROUPS: Record<JxcDimension, (line: TradeLine) => [key: GroupKey | undefined, name?: string | null]> = {
  CATEGORY: ({ category }) => [category],
  BRAND: ({ brand }) => [brand],
  REGION: ({ region }) => [region],
  CUSTOMER: byPartner,
  SUPPLIER: byPartner,
  SALESMAN: ({ salesmanId, salesmanName }) => [salesmanId, salesmanName],
  MATERIAL: ({ materialId, materialCode, materialName }) => [materialId, `${materialCode} ${materialName}`],
  DAY: ({ bizDate }) => [bizDate],
  MONTH: ({ bizDate }) => [periodOf(bizDate)],
}

/**
 * Checks own properties, so that a name every object inherits, such as toString, is refused like
 * any other unknown grouping.
 */
function groupOf(dimension = '') {
  if (!Object.hasOwn(GROUPS, dimension)) throw new Refusal('汇总方式无效', 'There is no such grouping')
  return GROUPS[dimension as JxcDimension]
}

/**
 * The lines are built from the database as seenBy gives it for this call, so the sender's scope
 * applies before any filter.
 */
export const visibleLines = (call: Call, report: JxcReport): TradeLine[] => tradeLines(seenBy(call), report)

/**
 * A filter absent from the query lets every row pass. Fields are compared as text because the
 * query holds strings: partner 9 agrees with '9'.
 */
export const agrees = <Row>(query: Call['query'], row: Row, fields: (keyof Row & string)[]): boolean =>
  fields.every((field) => !query[field] || String(row[field]) === query[field])

/**
 * Applies the period, with both ends included, then the field filters and the keyword. With a
 * dimension the lines are further cut to one group, so a row from groupLines can be opened by
 * sending back its dimension and key.
 */
export function askedLines(call: Call, report: JxcReport): TradeLine[] {
  const { query } = call
  const [begin, end] = rangeOf(call)
  return visibleLines(call, report).filter(
    (line) =>
      line.bizDate >= begin &&
      line.bizDate <= end &&
      agrees(query, line, ['partnerId', 'salesmanId', 'category', 'brand', 'region', 'warehouseId']) &&
      isFound(query.keyword, line.materialCode, line.materialName) &&
      (!query.dim || String(groupOf(query.dim)(line)[0] ?? '') === (query.key ?? '')),
  )
}

/** Days and months in their order, other groups from the largest. */
export function groupLines(lines: TradeLine[], dimension?: string): JxcGroupRow[] {
  const group = groupOf(dimension)
  // Lines without a key, whether null or undefined, fall into a single group under null. The name
  // is taken from the group's first line.
  const rows = [...groupRows(lines, (line) => group(line)[0] ?? null)].map(([groupKey, own]) => ({
    groupKey,
    groupName: group(own[0]!)[1],
    ...figuresOf(own),
  }))
  // Time keys are sorted as text from the earliest on; the rest go by net amount, so a group with
  // more returned than sold sinks to the end.
  const isTime = dimension === 'DAY' || dimension === 'MONTH'
  return rows.toSorted((a, b) =>
    isTime ? String(a.groupKey).localeCompare(String(b.groupKey)) : b.netAmount - a.netAmount,
  )
}
