/*
 * Runs the pivot queries of an analysis and lets the user drill into a result, go back and drop
 * filters. The selectors hold what is being chosen, shown holds the last answered query with its
 * result. Each of these actions combines the two through chosen and sends the query through ask,
 * which replaces shown once the answer is there and still the newest. Set up the selectors with
 * reset or open first, since run only warns when no row is selected.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import {
  runPivot,
  type ChartType,
  type DimValue,
  type OlapCube,
  type PivotQuery,
  type PivotRange,
  type PivotResult,
} from '@/api/bi/olap'
import type { Shareable } from '@/api/bi/report'
import { searchWhenFilled, useInputScope } from '@/composables/inputScope'
import { message } from '@/ui'
import { isDrillable, makeDimLabel, pickDrillDim } from '@/components/bi/olap'
import { translate } from '@/utils/i18n'

/**
 * CUSTOM exists only here: a query says the same with a null range and begin or end.
 */
interface Selectors {
  cube: string
  row?: string
  col?: string
  measures: string[]
  range: PivotRange | 'CUSTOM'
  dates?: [string | null, string | null] | null
}

/** A query with the labels of its filters' values, by dimension and value. */
interface Level {
  /**
   * The query as it was sent, so returning to a level can reuse its rows, columns and filters.
   */
  query: PivotQuery
  names: Record<string, Record<string, string>>
}

interface Shown extends Level {
  cube: OlapCube
  result: PivotResult
  /** The levels that drilling has left. */
  above: Level[]
}

/**
 * The selectors of an analysis and what it shows. Filters and the way back belong to the result, so a query that fails
 * or is overtaken changes neither.
 */
export function useAnalysis(cubes: () => OlapCube[]) {
  const inputs = useInputScope()
  const selectors = reactive<Selectors>({ cube: 'SALES', measures: [], range: 'LAST_12M' })
  const chart = ref<ChartType>('bar')
  const drillTarget = ref<string>()
  const report = shallowRef<Shareable>()
  const shown = shallowRef<Shown>()
  const loading = ref(false)
  /** Set while there is no result because its query failed. */
  const retry = shallowRef<() => Promise<void>>()
  const cubeOf = (wanted: string) => cubes().find(({ key }) => key === wanted)
  const cube = computed(() => cubeOf(selectors.cube))
  /** The filters of a report whose first query hasn't been answered. */
  let waitingFilters: PivotQuery['filters']
  // Marks the latest request by identity. While it is undefined, no request under way counts as
  // the newest.
  let newest: object | undefined

  // The reverse of chosen, for a saved query. A named range wins over dates; without one, a begin
  // or an end alone makes it CUSTOM, and neither makes it ALL. Filters and chart are left to open.
  function select({ cube: key, row, col, measures, range, begin = null, end = null }: PivotQuery): void {
    const isCustom = !range && Boolean(begin || end)
    Object.assign(selectors, { cube: key, row, col: col || undefined, measures: measures ?? [] })
    Object.assign(selectors, {
      range: range || (isCustom ? 'CUSTOM' : 'ALL'),
      dates: isCustom ? [begin, end] : null,
    })
  }

  // Sends the query of level, and on success shows it with above as its way back. onShown runs
  // after shown is set, and not at all for a failed or overtaken request.
  async function ask(level: Level, above: Level[], onShown?: (source: OlapCube) => void): Promise<void> {
    // With an unknown cube nothing changes, and a request under way stays the newest.
    const source = cubeOf(level.query.cube)
    if (!source) return
    const request = (newest = {})
    loading.value = true
    retry.value = undefined
    try {
      const result = await runPivot(level.query)
      // Another request or forget may have come during the wait; this answer must then not replace
      // what they left.
      if (request !== newest || !result) return
      shown.value = { ...level, cube: source, result, above }
      const { row } = level.query
      // Keeps a target the user has picked, unless it has become the row itself.
      if (!drillTarget.value || drillTarget.value === row) drillTarget.value = pickDrillDim(source, row)
      onShown?.(source)
    } finally {
      // An overtaken request must not end the loading of the newer one. Retry is offered only if
      // nothing is shown, and repeats the same query with the same way back; the error itself
      // still reaches the caller.
      if (request === newest) {
        loading.value = false
        if (!shown.value) retry.value = () => ask(level, above, onShown)
      }
    }
  }

  /** Goes from the shown level to another; the selectors follow in rows and columns. */
  const move = (level: Level, above: Level[]) =>
    searchWhenFilled(inputs.top(), () =>
      ask(level, above, (source) => {
        // Done after the answer, so a move that fails leaves the selectors as they were.
        Object.assign(selectors, { row: level.query.row, col: level.query.col || undefined })
        // A new depth gets a new target, even over one the user picked. Dropping a single filter
        // keeps the depth, and so the target.
        if (above.length !== depth) drillTarget.value = pickDrillDim(source, level.query.row)
        depth = above.length
      }),
    )
  // The number of levels above at the last move. It is declared after move, which works because
  // move runs only once this setup has finished.
  let depth = 0

  // Clearing newest disowns a request under way, whose finally block will then skip its own
  // cleanup, so loading has to be switched off here.
  function forget(): void {
    newest = waitingFilters = undefined
    shown.value = report.value = drillTarget.value = retry.value = undefined
    loading.value = false
    depth = 0
  }

  function reset(): void {
    forget()
    // Keeps the selected cube if it exists, else takes the first; with no cubes the key stays.
    if (!cube.value) selectors.cube = cubes()[0]?.key ?? selectors.cube
    const dims = cube.value?.dims ?? []
    // Starts with period where the cube has it, else with its first dimension.
    const row = (dims.find(({ key }) => key === 'period') ?? dims[0])?.key
    Object.assign(selectors, { row, col: undefined, measures: [] })
  }

  // Prepares a saved report without asking for it; run does that. forget must come first, since it
  // would clear the report and the waiting filters. A report saved as a table gets bar, because
  // chart holds the kind of chart to draw.
  function open(saved: Shareable, config: PivotQuery): void {
    forget()
    select(config)
    report.value = saved
    waitingFilters = config.filters
    chart.value = !config.chart || config.chart === 'table' ? 'bar' : config.chart
  }

  /** The selectors as they are now, with the filters of what is shown. */
  function chosen(): PivotQuery {
    // A column equal to the row is sent as null. Filters come from the shown result, and from the
    // opened report only until there is one, so a filter dropped later doesn't return.
    const { cube: key, row = '', col, measures, range, dates } = selectors
    const [begin, end] = (range === 'CUSTOM' && dates) || [null, null]
    return {
      cube: key,
      row,
      col: col && col !== row ? col : null,
      measures: [...measures],
      range: range === 'CUSTOM' ? null : range,
      begin: begin || null,
      end: end || null,
      filters: shown.value?.query.filters ?? waitingFilters ?? {},
      chart: chart.value,
    }
  }

  async function run(): Promise<void> {
    if (!selectors.row) return void message.warning(translate('bi.olap.selectRow'))
    // Keeps the names and the way back, so running again with other measures or dates stays at the
    // same level.
    await searchWhenFilled(inputs.top(), () =>
      ask({ query: chosen(), names: shown.value?.names ?? {} }, shown.value?.above ?? []),
    )
  }

  // Goes one level down into a value of the shown rows, which becomes a filter there.
  async function drill(value: DimValue | undefined): Promise<void> {
    if (!shown.value || !isDrillable(value)) return
    const { cube: source, names, result, above } = shown.value
    const query = chosen()
    // The value belongs to the result on screen, so its dimension is read from there and not from
    // the selector, which may have changed since.
    const from = shown.value.query.row
    const row =
      drillTarget.value && drillTarget.value !== from ? drillTarget.value : pickDrillDim(source, from)
    if (!row) return
    const label = makeDimLabel(source, from, result.labels?.rows)(value)
    // Replaces an earlier filter on the same dimension: 2026 in year gives year: ['2026'], beside
    // the filters of other dimensions.
    const filters = { ...query.filters, [from]: [String(value)] }
    await move(
      {
        query: { ...query, row, col: query.col === row ? null : query.col, filters },
        names: { ...names, [from]: { [value]: label } },
      },
      [...above, { query, names }],
    )
  }

  async function goBack(): Promise<void> {
    const level = shown.value?.above.at(-1)
    if (!shown.value || !level) return
    // Only these three come from the level above; measures, dates and chart stay as chosen now.
    const { row, col, filters } = level.query
    await move(
      { query: { ...chosen(), row, col, filters }, names: level.names },
      shown.value.above.slice(0, -1),
    )
  }

  async function removeFilter(dim: string, value: string): Promise<void> {
    if (!shown.value) return
    const { names, above } = shown.value
    const query = chosen()
    const { [dim]: values = [], ...others } = query.filters ?? {}
    // Without its last value the dimension is removed whole, so no empty list is sent. The levels
    // above keep their own filters, which going back brings in again.
    const left = values.filter((each) => each !== value)
    await move(
      { query: { ...query, filters: left.length ? { ...others, [dim]: left } : others }, names },
      above,
    )
  }

  // Empties the way back too, as the levels above may hold filters of their own.
  async function clearFilters(): Promise<void> {
    if (shown.value) await move({ query: { ...chosen(), filters: {} }, names: {} }, [])
  }

  return {
    selectors,
    cube,
    chart,
    drillTarget,
    report,
    shown,
    loading,
    retry,
    reset,
    open,
    run,
    drill,
    goBack,
    removeFilter,
    clearFilters,
  }
}
