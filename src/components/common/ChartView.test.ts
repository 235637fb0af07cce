import { flushPromises, mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '@/stores/app'
import type { ChartOption } from '@/utils/chart'
import { init } from './chartLibrary'
import { themedOption } from './chartTheme'
import ChartView from './ChartView.vue'

vi.mock('./chartLibrary', () => ({ init: vi.fn() }))

const chart = { on: vi.fn(), setOption: vi.fn(), setTheme: vi.fn(), resize: vi.fn(), dispose: vi.fn() }
let resizeTo: (width: number) => void

beforeEach(() => {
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

const drawn = () => chart.setOption.mock.lastCall![0] as ChartOption

it('draws once its box has a size, and again when the option or the theme changes', async () => {
  const option: ChartOption = { series: [{ type: 'bar', data: [1] }] }
  const view = mount(ChartView, { props: { option } })
  resizeTo(0)
  expect(init).not.toHaveBeenCalled()
  resizeTo(400)
  resizeTo(500)
  await flushPromises()
  expect(init).toHaveBeenCalledTimes(1)
  expect(drawn().series).toEqual(option.series)

  useAppStore().dark = true
  await nextTick()
  expect(drawn().textStyle).toEqual({ color: 'rgba(255,255,255,0.65)' })
  await view.setProps({ dark: false, option: { series: [] } })
  expect(drawn()).toMatchObject({ series: [], textStyle: { color: 'rgba(0,0,0,0.65)' } })

  const [, click] = chart.on.mock.calls[0]!
  click({ name: '一月' })
  expect(view.emitted('click')).toEqual([[{ name: '一月' }]])

  resizeTo(600)
  expect(chart.resize).toHaveBeenCalledTimes(1)
  view.unmount()
  expect(chart.dispose).toHaveBeenCalled()
})

it('makes no chart for someone who has left', async () => {
  const view = mount(ChartView, { props: { option: {} } })
  resizeTo(400)
  view.unmount()
  await flushPromises()
  expect(init).not.toHaveBeenCalled()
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
  expect(themed.legend).toEqual([{ top: 0, textStyle: { color, fontSize: 10 } }])
  expect(themed.xAxis).toEqual([
    { type: 'category', axisLabel: { rotate: 30 }, axisLine: { lineStyle }, splitLine: { lineStyle } },
  ])
  expect(themed.yAxis).toMatchObject([{ axisLabel: { color } }, { splitLine: { show: false } }])
  expect(Object.keys(themedOption({}, 'light'))).not.toContain('legend')
})
