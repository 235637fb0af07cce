/*
 * Tests the small widgets used on order lines: stock slot select, price hint, whole discount bar
 * and price reference. Each is mounted with its API mocked, and the checks read its text and
 * events. Menus, options and dialogs are looked up in the whole document, so the helpers search
 * there and not in the wrapper.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { h, ref } from 'vue'
import { getPriceReference } from '@/api/scm/pricing'
import { listStock, type StockRow } from '@/api/wms/stock'
import Form from '@/components/form/CheckedForm'
import { zonedDate } from '@/utils/date'
import PriceHint from './PriceHint.vue'
import PriceReference from './PriceReference.vue'
import StockSlotSelect from './StockSlotSelect.vue'
import WholeDiscountBar from './WholeDiscountBar.vue'

vi.mock('@/api/scm/pricing')
vi.mock('@/api/wms/stock')

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
const texts = (selector: string) => all(selector).map((element) => element.textContent.trim())

/**
 * Clicks the first element that contains the text, so the text must be distinct among the matches.
 */
async function click(selector: string, text: string) {
  all(selector)
    .find((element) => element.textContent.includes(text))!
    .click()
  await flushPromises()
}

test('slots come by expiry, from one request for all lines, and are read again at the next opening', async () => {
  // Without days there is no expiry date, and negative days give one that has passed.
  const row = (batchNo: string, days?: number, frozenQty = 0) =>
    ({
      locationId: 12,
      locationCode: 'A1',
      batchNo,
      qty: 10,
      frozenQty,
      expiryDate: days ? zonedDate().add(days, 'day').format('YYYY-MM-DD') : null,
    }) as StockRow
  const records = [row('B100', 100), row('never'), row('old', -1), row('B40', 40, 4)]
  // The first request fails and later ones get all four rows, so the failure must not be kept as
  // the answer.
  vi.mocked(listStock)
    .mockRejectedValueOnce(Object.assign(new Error(), { handled: true }))
    .mockResolvedValue({ records, total: 4 })
  // The clock stands still, so the second select's load counts as the same moment and shares the
  // rows already read.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  const props = { warehouseId: 1, materialId: 2 }
  const first = mount(StockSlotSelect, { props: { ...props, value: '0|B1' }, attachTo: document.body })
  expect(first.text()).toBe('未指定 · B1')
  await first.vm.load()
  await first.get('.ant-select').trigger('click')
  await flushPromises()
  // Soonest expiry first, then no expiry, and the expired batch last. B40 has 10 less 4 frozen, so
  // 6 are available.
  expect(texts('.ant-select-item-option')).toEqual([
    '未指定 · B1',
    'A1 · B40 · 可用 6（冻结 4）',
    'A1 · B100 · 可用 10',
    'A1 · never · 可用 10',
    'A1 · old · 可用 10 · 已过期',
  ])
  await click('.ant-select-item-option', 'B40')
  expect(first.emitted('update:value')).toEqual([['12|B40']])
  expect(first.emitted('select')).toMatchObject([
    [{ locationId: 12, batchNo: 'B40', qty: 6, label: 'A1 · B40' }],
  ])

  const second = mount(StockSlotSelect, { props: { ...props, value: '12|B40' } })
  await second.vm.load()
  await flushPromises()
  // Two requests so far: the failed one and the one at opening. The second select added none.
  expect([second.text(), vi.mocked(listStock).mock.calls.length]).toEqual(['A1 · B40', 2])
  // One row of a total of 2 is not the whole answer, so a further request follows and finds B40.
  vi.mocked(listStock)
    .mockResolvedValueOnce({ records: [row('B39', 39, 0)], total: 2 })
    .mockResolvedValueOnce({ records: [row('B40', 40, 7)], total: 2 })
  clock.mockReturnValue(1000)
  await second.setProps({ available: 6 })
  await second.vm.load()
  await flushPromises()
  // 7 of 10 are now frozen, so the available quantity passed in as 6 is corrected to 3.
  expect(second.emitted('update:available')).toEqual([[3]])
  await second.setProps({ warehouseId: 3 })
  // In another warehouse the location code is no longer known, so the id is shown, without a
  // request.
  expect([second.text(), vi.mocked(listStock).mock.calls.length]).toEqual(['库位 12 · B40', 4])
})

// The discount is a share of the list price: 66.66 of 100 leaves 33.34, shown as 33.3%. A price
// above the list price, no price or a list price of 0 shows no discount.
test.each([
  [90, 100, '价目价 ¥100.00 折扣 10%'],
  [66.66, 100, '价目价 ¥100.00 折扣 33.3%'],
  [110, 100, '价目价 ¥100.00'],
  [null, 100, '价目价 ¥100.00'],
  [5, 0, '价目价 ¥0.00'],
  [5, null, ''],
])('a price of %s against a list price of %s reads "%s"', (price, listPrice, text) => {
  expect(mount(PriceHint, { props: { price, listPrice } }).text()).toBe(text)
})

test.each([
  [1234.56, undefined, '抹分', [[0.06]]],
  [1234.56, 0.06, '抹角', [[0.56]]],
  [1234.56, undefined, '抹元', [[4.56]]],
  [1234.5, undefined, '抹分', [[undefined]]],
  [20, 20, '抹元', undefined],
  [20, 5, '清除优惠', [[undefined]]],
])('%s less %s, then %s, gives %j', async (total, value, choice, emitted) => {
  const bar = mount(WholeDiscountBar, { props: { total, value }, attachTo: document.body })
  await click('button', '抹零')
  await click('[role=menuitem]', choice)
  expect(bar.emitted('update:value')).toEqual(emitted)
})

test('a whole discount is marked while the lines come to less', async () => {
  const total = ref(20)
  const discount = { wholeDiscount: 15 }
  const bar = mount(() =>
    h(Form, { model: discount }, () =>
      h(WholeDiscountBar, { total: total.value, value: discount.wholeDiscount }),
    ),
  )
  await bar.get('input').trigger('keydown', { key: 'Tab' })
  // 15 is too much against lines of 10, but just allowed against lines of 15.
  for (const [amount, isMarked] of [
    [10, true],
    [15, false],
  ] as const) {
    total.value = amount
    await flushPromises()
    expect([amount, bar.text().includes('优惠不能超过合计')]).toEqual([amount, isMarked])
  }
})

test('the price reference shows the permitted sections, its own side first, and hands a price over', async () => {
  const sale = {
    partnerCode: 'C1',
    partnerName: '云栖',
    bizDate: '2026-01-02',
    docNo: 'S1',
    qty: 1,
    amount: 12,
    remark: null,
  }
  // One price comes as a string and must be picked as the number 12.34; the row without a price
  // gets no button.
  const sales = [
    { ...sale, price: '12.3400' as never },
    { ...sale, price: null as never },
  ]
  vi.mocked(getPriceReference).mockResolvedValueOnce({ sales, supplierCompare: [] }).mockResolvedValueOnce({})
  const dialog = mount(PriceReference, { props: { pickable: true }, attachTo: document.body })
  dialog.vm.open({ materialId: 7, partnerId: 3, kind: 'purchase' })
  await flushPromises()
  expect(vi.mocked(getPriceReference).mock.calls).toEqual([
    [{ materialId: 7, partnerId: 3, kind: 'PURCHASE' }],
  ])
  // A purchase puts the supplier comparison first, even with no rows and though sales come first
  // in the answer.
  expect(texts('[role=tab]')).toEqual(['供商对比 (0)', '销售历史 (2)'])

  await click('[role=tab]', '销售历史')
  expect(texts('.text-button')).toEqual(['12.34'])
  await click('.text-button', '12.34')
  expect(dialog.emitted('pick')).toEqual([[12.34]])

  // Without a kind the request falls back to SALES, and an answer without sections shows the
  // notice.
  dialog.vm.open({ materialId: 8 })
  await flushPromises()
  expect(getPriceReference).toHaveBeenLastCalledWith({ materialId: 8, kind: 'SALES' })
  expect(document.body.textContent).toContain('没有可查看的价格信息')
})
