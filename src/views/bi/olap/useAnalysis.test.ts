/*
 * Checks how useAnalysis asks, drills, goes back and filters, along with helpers for drilling,
 * formatting and saved configurations. runPivot is mocked, so a test decides when and how an
 * answer comes. byYear gives the longer tests a start with one result already shown, and they then
 * compare the answered query in shown with the selectors.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createPinia, setActivePinia } from 'pinia'
import { runPivot, type OlapCube, type PivotResult } from '@/api/bi/olap'
import { describeReportConfig, formatMeasure, pickDrillDim, readReportConfig } from '@/components/bi/olap'
import { useAnalysis } from './useAnalysis'

vi.mock('@/api/bi/olap')

/**
 * The key has to be SALES, the cube that the selectors start with; otherwise run would find no
 * cube and ask nothing.
 */
const cubeWith = (...dims: string[]): OlapCube => ({
  key: 'SALES',
  label: '',
  dateFilter: 'DATE',
  dims: dims.map((key) => ({ key, label: key })),
  measures: [],
})
const answer = (r: string): PivotResult => ({ rowTotals: [{ r }] })

// A new Pinia for each test keeps store state from passing between them.
beforeEach(() => void setActivePinia(createPinia()))

async function byYear() {
  vi.mocked(runPivot).mockReset().mockResolvedValue(answer('2026'))
  const analysis = useAnalysis(() => [cubeWith('year', 'quarter', 'period')])
  // The column is quarter on purpose: drilling from year goes to quarter, which must then leave
  // the columns.
  Object.assign(analysis.selectors, { row: 'year', col: 'quarter' })
  await analysis.run()
  return analysis
}

it('drills once, comes back and drops filters, with the dates and measures chosen meanwhile', async () => {
  const { selectors, shown, drillTarget, drill, goBack, removeFilter } = await byYear()
  selectors.range = 'THIS_MONTH'
  // Both drills are built from the year level before either is answered, so one level lies above
  // afterwards, not two.
  await Promise.all([drill('2026'), drill('2026')])
  expect(shown.value!.query).toMatchObject({
    row: 'quarter',
    col: null,
    range: 'THIS_MONTH',
    filters: { year: ['2026'] },
  })
  expect([selectors.row, drillTarget.value, shown.value!.above.length]).toEqual(['quarter', 'period', 1])
  selectors.measures = ['qty']
  // Removes the only value of year, so the whole dimension must go from the filters.
  await removeFilter('year', '2026')
  expect(shown.value!.query).toMatchObject({ row: 'quarter', measures: ['qty'], filters: {} })
  // A custom range may be open at one end; the query then has a begin and no named range.
  Object.assign(selectors, { range: 'CUSTOM', dates: ['2026-01-01', null] })
  // Going back restores rows, columns and filters, but not the measures and dates, which keep what
  // was chosen since.
  await goBack()
  expect(shown.value!.query).toMatchObject({ row: 'year', col: 'quarter', begin: '2026-01-01', range: null })
  expect(selectors).toMatchObject({ measures: ['qty'], range: 'CUSTOM', dates: ['2026-01-01', null] })
  expect([shown.value!.query.filters, drillTarget.value]).toEqual([{}, 'quarter'])
})

it('keeps its level when a drill fails, and drops an answer that was overtaken', async () => {
  const { shown, drill, run, reset } = await byYear()
  // Fails the next call only; after that the answer set in byYear applies again.
  vi.mocked(runPivot).mockRejectedValueOnce(new Error('down'))
  await expect(drill('2026')).rejects.toThrow('down')
  expect([shown.value!.query.filters, shown.value!.above]).toEqual([{}, []])

  // Holds the answer back until after the reset, which must make it count as overtaken.
  let arrive!: (result: PivotResult) => void
  vi.mocked(runPivot).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const running = run()
  reset()
  arrive(answer('late'))
  await running
  expect(shown.value).toBeUndefined()
})

// From year the target is material, although period stands before it; a cube with no other
// dimension has none.
it.each([
  ['year', ['year', 'period', 'material'], 'material'],
  ['material', ['material', 'period'], 'period'],
  ['brand', ['brand'], undefined],
])('drills from %s of %j to %s', (from, dims, to) => expect(pickDrillDim(cubeWith(...dims), from)).toBe(to))

// Numbers may come as strings. Null and empty text both show '-', 2.5 rounds up to 3 as a count,
// and a price keeps four decimals.
it.each([
  [null, 'MONEY', '-'],
  ['', 'PERCENT', '-'],
  [2.5, 'COUNT', '3'],
  ['0.123456', 'PRICE', '0.1235'],
  [7, 'OTHER', '7'],
])('shows %j as %s: %s', (value, format, text) => expect(formatMeasure(value, format)).toBe(text))

it('describes a configuration, and takes none from a text that holds no query', () => {
  // Two values of one dimension count as one filter, and a configuration without a chart is
  // described as a bar chart.
  const config = { row: 'period', begin: '2026-01-01', filters: { brand: ['A', 'B'] } }
  expect(describeReportConfig(config)).toBe('按period · 2026-01-01 ~  · 柱状图 · 1 个筛选')
  expect(['{', 'null', '{}'].map(readReportConfig)).toEqual([undefined, undefined, undefined])
})
