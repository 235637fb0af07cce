/*
 * Checks the screens by mounting them with small records, and the chart and figure builders by
 * what they return. `ChartView` is stubbed in mounted screens, so chart options are tested only
 * through direct calls. Whatever moves with time runs on fake timers, which `afterEach` swaps back
 * for the real ones so that no test inherits a stopped clock.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { ref, type Component } from 'vue'
import { withTextTooltips } from '@/components/common/chartTooltips'
import { loadChart, outputChart } from './factory/charts'
import FactoryScreen from './factory/FactoryScreen.vue'
import { formatMoneyScaled } from './format'
import { hourlyChart } from './progress/figures'
import ProgressScreen from './progress/ProgressScreen.vue'
import { paretoChart, supplierChart } from './quality/charts'
import QualityScreen from './quality/QualityScreen.vue'
import { topTenChart } from './sales/charts'
import { salesKpis } from './sales/figures'
import SalesScreen from './sales/SalesScreen.vue'
import { stockChart } from './warehouse/charts'
import WarehouseScreen from './warehouse/WarehouseScreen.vue'
import ScrollList from './widgets/ScrollList.vue'

// Vitest lifts this call above the imports, so the components already get the replaced function;
// the rest of the library stays real.
vi.mock('@vueuse/core', async (original) => ({
  ...(await original<object>()),
  // The test DOM does no layout and would report no height. At 80 pixels two rows of 40 fit and a
  // third doesn't, which the scrolling test relies on.
  useElementSize: () => ({ height: ref(80) }),
}))

afterEach(() => {
  vi.useRealTimers()
})

const show = (screen: Component, data: object) =>
  mount(screen, { props: { data }, global: { stubs: { ChartView: true } } })

it.each(Object.entries({ FactoryScreen, ProgressScreen, QualityScreen, SalesScreen, WarehouseScreen }))(
  '%s copes with an empty record',
  (_, screen) => {
    const shown = show(screen, {})
    expect(shown.findAll('.screen-kpi')).toHaveLength(8)
    // The first three words would be missing values that leaked into the text, and `screen.` the
    // start of a message key without a translation.
    expect(shown.text()).not.toMatch(/undefined|NaN|null|screen\./)
  },
)

it.each([
  [FactoryScreen, { workOrders: [{ woNo: 'WO1', qty: 0, planEnd: '2024-05-03' }] }],
  [WarehouseScreen, { deliveries: [{ deliveryNo: 'DN1', shipDate: '2024-05-03' }] }],
])('marks a row as overdue at midnight without new data (%#)', async (screen, data) => {
  // One second before midnight at UTC+8. Moving on by two seconds passes midnight and leaves time
  // for the check that `useToday` makes each second.
  vi.useFakeTimers({ now: new Date('2024-05-03T23:59:59+08:00') })
  const shown = show(screen, data)
  // A row due today is not overdue yet; it becomes so only when its date is before today.
  expect(shown.find('.overdue').exists()).toBe(false)
  await vi.advanceTimersByTimeAsync(2000)
  expect(shown.get('.overdue').text()).toBe('05-03')
})

/**
 * If this name were parsed as markup, it would turn into an element without text, and
 * `textContent` would no longer match it.
 */
const name = '<img src=x onerror=alert(1)>'
it.each([
  loadChart({ workCenters: [{ name, hours: 9, capacity: 8, good: 1, scrap: 0 }] }),
  supplierChart({ suppliers: [{ name, rate: 97, total: 3, fail: 0 }] }),
  topTenChart([{ name, amount: 5 }], '#00e4ff'),
  stockChart({ warehouses: [{ name, qty: 1, skus: 1 }] }),
])('shows names in tooltips as text (%#)', (option) => {
  const { formatter } = withTextTooltips(option).tooltip as unknown as { formatter: (item: object) => string }
  const tip = document.createElement('div')
  tip.innerHTML = formatter({ dataIndex: 0 })
  expect(tip.firstChild?.textContent).toBe(name)
  // The break between the tooltip's lines must stay a real element and not be escaped along with
  // the names.
  expect(tip.textContent).not.toContain('<br')
})

it('works out yields, shares and hours', () => {
  const trend = [
    { day: '2024-05-02', good: 0, scrap: 0 },
    { day: '2024-05-03', good: 2, scrap: 1 },
  ]
  // 2 good of 3 is 66.7%, while a day without output has no yield: null, not 0%. An empty object
  // stands for a part that isn't compared.
  expect(outputChart({ trend })).toMatchObject({
    yAxis: [{}, { min: 64 }],
    series: [{}, {}, { data: [null, 66.7] }],
  })
  const defects = [5, 3, 2].map((times) => ({ value: '', label: 'x', times }))
  // Shares add up along the list: 5, 8 and 10 of 10 defects.
  expect(paretoChart({ defects }).series).toMatchObject([{}, { data: [50, 80, 100] }])
  // The day starts with hour 6, and the 12 hours without a record are filled with 0.
  expect(hourlyChart({ hourly: [{ hour: 6, good: 4 }] }).series).toMatchObject([
    { data: [4, ...Array(12).fill(0)] },
    {},
  ])
})

it('scales money by its size and compares with last year', () => {
  // The sign doesn't affect the choice of unit: -25,000 is scaled like 25,000.
  expect([9999, 123_456, -25_000, null].map((amount) => formatMoneyScaled(amount).join(''))).toEqual([
    '9,999元',
    '12.35万元',
    '-2.5万元',
    '-',
  ])
  // Index 4 is the tile of the year's shipments, the one that carries the comparison.
  const changes = [100, 0].map((lastYearShipped) => salesKpis({ yearShipped: 90, lastYearShipped })[4]?.sub)
  expect(changes).toEqual(['同比 -10.0%', '上年同期无出库'])
})

it('scrolls only what does not fit, and jumps back unseen', async () => {
  vi.useFakeTimers()
  const list = mount(ScrollList, { props: { columns: [{ key: 'n' }], rows: [{ n: 1 }, { n: 2 }] } })
  const track = list.get<HTMLElement>('.viewport > div')
  await vi.advanceTimersByTimeAsync(3000)
  expect([track.text(), track.element.style.transform]).toEqual(['12', 'translateY(0px)'])
  // With three rows the list is rendered twice, hence `123123`. After 9 seconds it has moved by
  // three rows of 40 pixels, to the start of the second copy, which looks the same as the start of
  // the first.
  await list.setProps({ rows: [{ n: 1 }, { n: 2 }, { n: 3 }] })
  await vi.advanceTimersByTimeAsync(9000)
  expect([track.text(), track.element.style.transform]).toEqual(['123123', 'translateY(-120px)'])
  await vi.advanceTimersByTimeAsync(650)
  // The track is back at 0 and has no class left, so the jump itself isn't animated.
  expect([track.classes(), track.element.style.transform]).toEqual([[], 'translateY(0px)'])
})
