/*
 * Holds what the trade reports share: the dimensions to group by, the date ranges, the shape of a
 * request's filters and the labels for groups and dictionary values. Ranges are worked out in the
 * zone of zonedDate at each call, so a page left open past midnight gets the new day when it asks
 * again. Labels fall back to the raw key when a dictionary has no entry.
 */
import type { Dayjs } from 'dayjs'
import type { JxcGroupRow } from '@/api/bi/jxc'
import type { DictItem } from '@/api/system/dict'
import { findDictItem } from '@/composables/useDict'
import type { TableColumn } from '@/composables/useTable'
import type { JxcDimension } from '@/enums'
import { formatPercent, formatYearMonth } from '@/utils/chart'
import { getTodayDate, zonedDate } from '@/utils/date'
import { translate } from '@/utils/i18n'

export const SALES_GROUP_DIMENSIONS: JxcDimension[] = [
  'CATEGORY',
  'BRAND',
  'REGION',
  'CUSTOMER',
  'SALESMAN',
  'MATERIAL',
  'DAY',
  'MONTH',
]
export const PURCHASE_GROUP_DIMENSIONS: JxcDimension[] = [
  'CATEGORY',
  'BRAND',
  'SUPPLIER',
  'MATERIAL',
  'DAY',
  'MONTH',
]

export const TRADE_KIND_DOC = {
  SALES_OUT: 'salesOut',
  SALES_RETURN: 'salesReturn',
  PURCHASE_IN: 'purchaseIn',
  PURCHASE_RETURN: 'purchaseReturn',
} as const

export const JXC_DICT_TYPES = ['wms_material_category', 'wms_material_brand', 'scm_region'] as const

/**
 * Derived from the list above, so a new dictionary type is added there and nowhere else.
 */
type JxcDictType = (typeof JXC_DICT_TYPES)[number]
export type JxcDicts = Partial<Record<JxcDictType, DictItem[]>>

/**
 * Both days belong to the range, written as YYYY-MM-DD.
 */
export type DateRange = [begin: string, end: string]

const untilToday = (begin: Dayjs): DateRange => [begin.format('YYYY-MM-DD'), getTodayDate()]
/**
 * Goes to the first of the month before stepping back, so that the length of a month plays no
 * part: 31 March becomes 1 March, then 1 February.
 */
const monthStart = (back = 0) => zonedDate().startOf('month').subtract(back, 'month')

export const monthToDateRange = () => untilToday(monthStart())
export const yearToDateRange = () => untilToday(zonedDate().startOf('year'))
/**
 * Eleven months back, as the current one counts too: on 2027-03-31 the range begins on 2026-04-01.
 */
export const last12MonthsRange = () => untilToday(monthStart(11))

/**
 * The first, third and fourth presets must match the three ranges above. Last month ends on the
 * day before this month's first, which gives 28 to 31 without a calculation.
 */
export const jxcRangePresets = (): { label: string; value: [Dayjs, Dayjs] }[] => [
  { label: translate('jxc.common.thisMonth'), value: [monthStart(), zonedDate()] },
  { label: translate('jxc.common.lastMonth'), value: [monthStart(1), monthStart().subtract(1, 'day')] },
  { label: translate('jxc.common.thisYear'), value: [zonedDate().startOf('year'), zonedDate()] },
  { label: translate('jxc.common.last12Months'), value: [monthStart(11), zonedDate()] },
]

/** A page's filters as a request has them. */
export const toFilter = <Query extends { range: DateRange; keyword?: string }>({
  range: [begin, end],
  keyword,
  ...others
}: Query) => ({
  ...others,
  begin,
  end,
  keyword: keyword?.trim(),
})

const DIMENSION_DICTS: Partial<Record<JxcDimension, JxcDictType>> = {
  CATEGORY: 'wms_material_category',
  BRAND: 'wms_material_brand',
  REGION: 'scm_region',
}

/**
 * The order of the checks matters: an empty key first, then the dictionary, then the month format,
 * and the server's name last.
 */
export function jxcGroupLabel(
  dimension: JxcDimension,
  { groupKey, groupName }: Pick<JxcGroupRow, 'groupKey' | 'groupName'>,
  dicts: JxcDicts = {},
): string {
  // Loose equality catches undefined as well as null, while a key of 0 still counts as a key.
  if (groupKey == null || groupKey === '')
    return translate(dimension === 'SALESMAN' ? 'jxc.common.noSalesman' : 'jxc.common.unset')
  const dict = DIMENSION_DICTS[dimension]
  if (dict) return findDictItem(dicts[dict], groupKey)?.label || String(groupKey)
  if (dimension === 'MONTH') return formatYearMonth(groupKey)
  // A day is shown by its key even if the row has a name.
  return (dimension !== 'DAY' && groupName) || String(groupKey)
}

/**
 * Null, an empty text and 0 give an empty cell; a value without an entry is shown as it is.
 */
export const jxcDictLabel = (
  items: DictItem[] | undefined,
  value: string | number | null | undefined,
): string => (value ? (findDictItem(items, value)?.label ?? String(value)) : '')

export const jxcPercent = (value: number | string | null | undefined): string => formatPercent(value, 2)

/** Exports write the margin as a number, without its sign. */
export const jxcExportTitle = ({
  title = '',
  dataIndex,
}: Pick<TableColumn, 'title' | 'dataIndex'>): string =>
  dataIndex === 'margin' ? translate('components.excel.percent', { title }) : title
