/*
 * Checks when the chart component creates, redraws and disposes of its chart, and what theming
 * makes of an option. The chart library is replaced by one shared `chart` of mocks, and a stubbed
 * `ResizeObserver` hands its callback to `resizeTo`. A test therefore mounts the view, gives it a
 * width, lets promises settle, and then reads the last option through `drawn`. The last two tests
 * call `themedOption` directly and need no view.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '@/stores/app'
import type { ChartOption } from '@/utils/chart'
import { init } from './chartLibrary'
import { themedOption } from './chartTheme'
import ChartView from './ChartView.vue'

vi.mock('./chartLibrary', () => ({ init: vi.fn() }))

const chart = {
  on: vi.fn(),
  setOption: vi.fn(),
  setTheme: vi.fn(),
  resize: vi.fn(),
  dispose: vi.fn(),
  clear: vi.fn(),
  getDom: () => document.body,
}
/**
 * Set when an observer is constructed, so a view has to be mounted before this is called; a newer
 * observer takes it over.
 */
let resizeTo: (width: number) => void

beforeEach(() => {
  // All tests share one `chart`, so calls left from the test before would spoil the counts and
  // `drawn`.
  vi.clearAllMocks()
  vi.mocked(init).mockReturnValue(chart as never)
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(callback: (entries: unknown[]) => void) {
        resizeTo = (width) => callback([{ contentRect: { width, height: 300 } }])
      }
      observe() {}
      disconnect() {}
    },
  )
})
afterEach(() => void vi.unstubAllGlobals())

/**
 * Needs at least one `setOption` call; before the first drawing there is no last call to read.
 */
const drawn = () => chart.setOption.mock.lastCall![0] as ChartOption

it('draws once its box has a size, and again when the option or the theme changes', async () => {
  const option: ChartOption = { series: [{ type: 'bar', data: [1] }] }
  const view = mount(ChartView, { props: { option } })
  await nextTick()
  resizeTo(0)
  expect(init).not.toHaveBeenCalled()
  // Both widths arrive before the promises settle, and still only one chart may be made.
  resizeTo(400)
  resizeTo(500)
  await flushPromises()
  expect(init).toHaveBeenCalledTimes(1)
  expect(drawn().series).toEqual(option.series)

  useAppStore().dark = true
  await nextTick()
  expect(drawn().textStyle).toMatchObject({ color: 'rgba(255,255,255,0.65)' })
  // The `dark` prop wins over the store, which is still dark here: the text turns from white to
  // black.
  await view.setProps({ dark: false, option: { series: [] } })
  expect(drawn()).toMatchObject({ series: [], textStyle: { color: 'rgba(0,0,0,0.65)' } })

  // The click handler is expected to be the first one registered on the chart.
  const [, click] = chart.on.mock.calls[0]!
  click({ name: '一月' })
  expect(view.emitted('click')).toEqual([[{ name: '一月' }]])

  resizeTo(600)
  // Only 600 counts as a resize, because 400 and 500 came before the chart existed.
  expect(chart.resize).toHaveBeenCalledTimes(1)
  view.unmount()
  expect(chart.dispose).toHaveBeenCalled()
})

async function show(option: ChartOption) {
  const view = mount(ChartView, { props: { option } })
  await nextTick()
  resizeTo(400)
  await flushPromises()
  return view
}

// Zeros leave a ring blank, but one slice above zero is enough to draw it. A line of zeros is
// still drawn over its months, whereas a category axis with no categories is blank.
it.each<[string, ChartOption, boolean]>([
  ['a ring of zeros', { series: { type: 'pie', data: [{ name: '在途', value: 0 }] } }, true],
  ['a funnel without layers', { series: [{ type: 'funnel', data: [] }] }, true],
  ['a ring with one slice', { series: { type: 'pie', data: [{ value: 0 }, { value: 2 }] } }, false],
  ['bars without a category', { xAxis: {}, yAxis: { type: 'category', data: [] }, series: [] }, true],
  [
    'months of zeros',
    { xAxis: [{ type: 'category', data: ['1月', '2月'] }], series: { type: 'line', data: [0, 0] } },
    false,
  ],
])('says of %s whether there is nothing to draw', async (_name, option, isBlank) => {
  const view = await show(option)
  expect(view.text()).toBe(isBlank ? '暂无数据' : '')
  expect(chart.setOption).toHaveBeenCalledTimes(isBlank ? 0 : 1)
  // A blank view has to recover as soon as an option with data arrives.
  await view.setProps({ option: { series: { type: 'pie', data: [1] } } })
  expect(view.text()).toBe('')
})

it('keeps what the user has hidden in the legend when new data come', async () => {
  const view = await show({ legend: {} })
  const [, choose] = chart.on.mock.calls.find(([name]) => name === 'legendselectchanged')!
  // The user hides 收入 and the next option hides 利润; the drawn legend must hold both, so the user's
  // choice is merged into the new option.
  choose({ name: '收入', selected: { 收入: false, 成本: true } })
  await view.setProps({ option: { legend: { selected: { 利润: false } } } })
  await vi.waitFor(() => expect(drawn().legend).toMatchObject([{ selected: { 收入: false, 利润: false } }]))
})

it('shows what a tooltip is given as text, wherever the tooltip stands', async () => {
  const item = { name: '<img src=x>', marker: '<span style="color:red"></span>' }
  // The marker is markup that has to survive, while the name is data and has to be escaped. The
  // line break becomes a br element.
  const formatter = (given: unknown) => `${(given as typeof item).marker}${(given as typeof item).name}\n5`
  await show({
    tooltip: { formatter: '<b>{b}' },
    series: [{ type: 'pie', tooltip: { formatter }, label: { formatter } }],
  })
  const [series] = drawn().series as { tooltip: { formatter: typeof formatter }; label: object }[]
  expect(series!.tooltip.formatter(item)).toBe(`${item.marker}&#60;img src=x&#62;<br>5`)
  // Labels get the formatter unchanged, because the chart draws them as text and escaped
  // characters would show.
  expect(series!.label).toEqual({ formatter })
  expect(drawn().tooltip).toEqual([{ confine: true, formatter: '&#60;b&#62;{b}' }])
})

it('makes no chart for someone who has left', async () => {
  const view = mount(ChartView, { props: { option: {} } })
  await nextTick()
  resizeTo(400)
  // Leaves after the size is known but before the promises settle, which is the gap in which a
  // chart could still be made.
  view.unmount()
  await flushPromises()
  expect(init).not.toHaveBeenCalled()
})

it('gives each of many slices a colour of its own', () => {
  const data = Array.from({ length: 45 }, (_, index) => ({ name: `${index}`, value: 1 }))
  const { color } = themedOption({ series: { type: 'pie', data } }, 'light')
  expect(new Set(color as string[]).size).toBe(45)
})

it('gives axes and legends the colours of the theme, unless they bring their own', () => {
  const themed = themedOption(
    {
      color: ['red'],
      legend: { textStyle: { fontSize: 10 } },
      xAxis: { type: 'category', axisLabel: { rotate: 30 } },
      yAxis: [{ type: 'value' }, { type: 'value', splitLine: { show: false } }],
    },
    'screen',
  )
  const color = 'rgba(255,255,255,0.65)'
  const lineStyle = { color: 'rgba(80, 160, 255, 0.15)' }
  expect(themed).toMatchObject({ color: ['red'], backgroundColor: 'transparent', tooltip: { confine: true } })
  // The legend's `textStyle` is merged with the theme's, but an `axisLabel` that the axis brings
  // replaces the themed one whole, so the x axis below has no label colour.
  expect(themed.legend).toEqual([{ top: 0, textStyle: { color, fontSize: 10 } }])
  expect(themed.xAxis).toEqual([
    { type: 'category', axisLabel: { rotate: 30 }, axisLine: { lineStyle }, splitLine: { lineStyle } },
  ])
  expect(themed.yAxis).toMatchObject([{ axisLabel: { color } }, { splitLine: { show: false } }])
  expect(Object.keys(themedOption({}, 'light'))).not.toContain('legend')
})
