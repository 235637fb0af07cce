/*
 * Carries a pivot query from its stored text to labels, formatted figures and a chart. The chart
 * builder picks one measure, names the rows through the dimension labels and draws either the row
 * totals or one series for each column value, whose cells it looks up in an index kept per result.
 * Labels may depend on dictionaries, which load in the background through the dictionary store.
 * The readers of stored reports and boards turn broken text into nothing instead of throwing.
 */
import {
  listCubes,
  type ChartType,
  type DimValue,
  type OlapCube,
  type OlapMeasure,
  type PivotEntry,
  type PivotQuery,
  type PivotResult,
} from '@/api/bi/olap'
import type { BoardWidget, Shareable } from '@/api/bi/report'
import { findDictItem } from '@/composables/useDict'
import { useDictStore } from '@/stores/dict'
import { cache } from '@/utils/cache'
import { formatCompactNumber, formatPercent, formatYearMonth, type ChartOption } from '@/utils/chart'
import { translate } from '@/utils/i18n'
import { formatInteger, formatMoney, formatNumber, numberOrNull } from '@/utils/number'
import { formatQty } from '@/utils/wms/helpers'
import { axisChart, bars, line, ringChart } from '@/utils/bi/charts'

export const RANGE_OPTIONS = [
  { value: 'THIS_MONTH', label: 'bi.range.thisMonth' },
  { value: 'THIS_QUARTER', label: 'bi.range.thisQuarter' },
  { value: 'THIS_YEAR', label: 'bi.range.thisYear' },
  { value: 'LAST_12M', label: 'bi.range.last12m' },
  { value: 'ALL', label: 'common.status.all' },
  { value: 'CUSTOM', label: 'bi.range.custom' },
] as const

export const CHART_TYPE_OPTIONS = [
  { value: 'bar', label: 'bi.chart.bar' },
  { value: 'line', label: 'bi.chart.line' },
  { value: 'pie', label: 'bi.chart.pie' },
  { value: 'table', label: 'bi.chart.table' },
] as const

/**
 * The options hold translation keys and are translated on each call, so a list kept from earlier
 * stays in its old language.
 */
export const translated = <Value>(options: readonly { value: Value; label: string }[]) =>
  options.map(({ value, label }) => ({ value, label: translate(label) }))

export const keyOptions = (items: readonly { key: string; label: string }[] = []) =>
  items.map(({ key, label }) => ({ value: key, label }))

export const loadCubes = () => cache('bi-cubes', listCubes, 60_000)

export const dimName = (cube: OlapCube | undefined, key: string): string =>
  cube?.dims.find((dim) => dim.key === key)?.label ?? key

/**
 * Filters the cube's list, so the measures come in the cube's order, whatever order the query
 * names them in. Keys that the cube lacks drop out, and an empty choice means all.
 */
export const selectedMeasures = (cube: OlapCube, { measures }: PivotQuery): OlapMeasure[] =>
  measures?.length ? cube.measures.filter(({ key }) => measures.includes(key)) : cube.measures

/**
 * With a choice, the first chosen measure in the cube's order; without one, the first money
 * measure, else the cube's first. Undefined if the chosen keys match nothing or the cube has no
 * measures.
 */
export function chartMeasure(cube: OlapCube, query: PivotQuery): OlapMeasure | undefined {
  if (query.measures?.length) return selectedMeasures(cube, query)[0]
  return cube.measures.find(({ format }) => format === 'MONEY') ?? cube.measures[0]
}

const MEASURE_FORMATS: Record<string, (value: number | string) => string> = {
  MONEY: (value) => formatMoney(value),
  QTY: formatQty,
  COUNT: (value) => formatInteger(value),
  PERCENT: (value) => formatPercent(value, 2),
  PRICE: (value) => formatNumber(value, { max: 4 }),
}

/**
 * Zero is a figure and gets formatted; null and a blank text show a dash. A format missing from
 * the table falls back to plain text.
 */
export const formatMeasure = (value: DimValue | undefined, format: string): string =>
  value == null || value === '' ? '-' : (MEASURE_FORMATS[format] ?? String)(value)

/**
 * A dash as a dimension value marks the total, which `makeDimLabel` names, so there is nothing to
 * drill into.
 */
export const isDrillable = (value: DimValue | undefined): value is string | number =>
  value != null && value !== '-'

/**
 * Starts loading the dictionary without waiting for it and ignores a failure. The returned
 * function reads the store on every call, so it shows raw values at first and the dictionary's
 * labels once they are there.
 */
export function makeDimLabel(cube: OlapCube, key: string, labels?: Record<string, string>) {
  const dictType = cube.dims.find((dim) => dim.key === key)?.dictType
  const dicts = useDictStore()
  if (dictType && !dicts.cache[dictType]) dicts.load(dictType).catch(() => undefined)

  return (value: DimValue | undefined): string => {
    if (value == null) return translate('bi.common.empty')
    if (value === '-') return translate('common.field.total')
    const text = String(value)
    // The result's own labels win over the dictionary. The check for an own key keeps a value such
    // as "constructor" from finding an inherited member; an empty label falls through to the next
    // rule.
    if (labels && Object.hasOwn(labels, text) && labels[text]) return labels[text]
    if (dictType) return findDictItem(dicts.cache[dictType], text)?.label ?? text
    // Six digits are taken as year and month; a period in another form is shown as it came.
    if (key === 'period' && /^\d{6}$/.test(text)) return formatYearMonth(text)
    return key === 'year' ? translate('bi.common.yearValue', { year: text }) : text
  }
}

const FINER: Record<string, string> = { year: 'quarter', quarter: 'period' }

/**
 * Tries the finer time step first, then material, then period, then whatever dimension comes
 * first. From `year` that gives `quarter` if the cube has it; from `customer`, which has no finer
 * step, it gives `material`. Undefined when the cube has no other dimension.
 */
export function pickDrillDim(cube: OlapCube, from: string): string | undefined {
  const others = cube.dims.map(({ key }) => key).filter((key) => key !== from)
  return [FINER[from], 'material', 'period'].find((key) => key && others.includes(key)) ?? others[0]
}

/** The same for 1 and "1", another for a blank value and the text "null". */
export const valueKey = (value: DimValue | undefined) => (value == null ? null : String(value))

type CellFinder = (row: PivotEntry, column: PivotEntry) => PivotEntry | undefined
/**
 * Keyed weakly by the result object, so an index lives no longer than its result. A result changed
 * in place would keep its old index.
 */
const finders = new WeakMap<PivotResult, CellFinder>()

/** The chart and the table of a result share one. */
export function cellFinder(result: PivotResult): CellFinder {
  const finder = finders.get(result) ?? indexCells(result)
  finders.set(result, finder)
  return finder
}

/**
 * Two nested maps avoid searching all cells for each pair of row and column. If two cells share a
 * pair, the later one wins.
 */
function indexCells({ cells }: PivotResult): CellFinder {
  const byRow = new Map<string | null, Map<string | null, PivotEntry>>()
  for (const cell of cells ?? []) {
    const rowKey = valueKey(cell.r)
    let row = byRow.get(rowKey)
    if (!row) byRow.set(rowKey, (row = new Map()))
    row.set(valueKey(cell.c), cell)
  }
  // Takes entries, not keys: a row total with `r` 1 finds the cells whose `r` is "1".
  return (row, column) => byRow.get(valueKey(row.r))?.get(valueKey(column.c))
}

export function buildPivotChart(
  cube: OlapCube,
  query: PivotQuery,
  result: PivotResult | undefined,
  type: ChartType = 'bar',
): ChartOption | undefined {
  const measure = chartMeasure(cube, query)
  if (!measure || !result) return undefined
  const rows = result.rowTotals
  const rowLabel = makeDimLabel(cube, query.row, result.labels?.rows)
  const valueOf = (entry?: PivotEntry) => numberOrNull(entry?.[measure.key])
  const isPercent = measure.format === 'PERCENT'
  function format(value: unknown): string {
    if (isPercent) return formatPercent(Number(value))
    return measure!.format === 'MONEY' ? formatCompactNumber(value) : formatNumber(value, { max: 3 })
  }

  if (type === 'pie') {
    // A ring has room for one dimension, so it shows the row totals even when the query has
    // columns.
    const slices = rows.map((row) => ({ name: rowLabel(row.r), value: valueOf(row) ?? undefined }))
    return ringChart(slices, { name: measure.label, format })
  }

  const draw = (name: string, data: (number | null)[]) =>
    type === 'line' ? line(name, data) : bars(name, data, { barMaxWidth: 36 })
  // The row totals as one series, which stays if the query has no column dimension or the result
  // no column totals.
  let series = [draw(measure.label, rows.map(valueOf))]
  if (query.col && result.colTotals?.length) {
    const columnLabel = makeDimLabel(cube, query.col, result.labels?.cols)
    const cellAt = cellFinder(result)
    series = result.colTotals.map((column) =>
      draw(
        columnLabel(column.c),
        rows.map((row) => valueOf(cellAt(row, column))),
      ),
    )
  }
  return axisChart(
    rows.map(({ r }) => rowLabel(r)),
    series,
    {
      format,
      tick: isPercent ? (value) => `${value}%` : undefined,
      named: !['year', 'quarter', 'period'].includes(query.row),
    },
  )
}

/**
 * Broken JSON gives undefined, so the two readers below need to check only the shape.
 */
function parse(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text ?? '')
  } catch {
    return undefined
  }
}

/** Nothing for a text that holds no query. */
export function readReportConfig(text: string): PivotQuery | undefined {
  const config = parse(text) as Partial<PivotQuery> | null | undefined
  return config?.cube && config.row ? (config as PivotQuery) : undefined
}

/**
 * Anything but an array counts as an empty board, and empty entries are dropped, so callers can
 * read each widget directly.
 */
export function readWidgets(text: string | null | undefined): BoardWidget[] {
  const widgets = parse(text)
  return Array.isArray(widgets) ? widgets.filter(Boolean) : []
}

/**
 * Joins rows and columns, period, chart type and number of filters. Dates are written out only
 * when no range is set, and an open side stays blank; with neither range nor dates it reads as
 * all. An unknown chart type is called a bar chart, and zero filters leave no part. Without a cube
 * the raw dimension keys appear.
 */
export function describeReportConfig(config: Partial<PivotQuery>, cube?: OlapCube): string {
  const { row, col, range, begin, end, chart } = config
  const names = { row: row && dimName(cube, row), col: col && dimName(cube, col) }
  const labelIn = (options: readonly { value: string; label: string }[], wanted?: string) =>
    translated(options).find(({ value }) => value === wanted)?.label
  const filters = Object.keys(config.filters ?? {}).length
  return [
    row && translate(col ? 'bi.report.byRowCol' : 'bi.report.byRow', names),
    !range && (begin || end) ? `${begin ?? ''} ~ ${end ?? ''}` : labelIn(RANGE_OPTIONS, range || 'ALL'),
    labelIn(CHART_TYPE_OPTIONS, chart) ?? translate('bi.chart.bar'),
    filters && translate('bi.report.filtersN', { n: filters }),
  ]
    .filter(Boolean)
    .join(' · ')
}

export const nameWithOwner = ({ name, mine, createByName }: Shareable): string =>
  mine ? name : translate('bi.common.withOwner', { name, owner: createByName ?? '' })
