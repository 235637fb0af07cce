/*
 * Checks the quotation's price look-up, the quantity input of its lines and the rule for expiry.
 * The price tests mock the pricing API and run the real composable on a form with one line, so
 * they cover which values an answer may overwrite and which of two overlapping answers counts.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { getDefaultPrices, type DefaultPrice } from '@/api/scm/pricing'
import { inputScope } from '@/composables/inputScope'
import { deferred } from '@/composables/testing'
import { getTodayDate } from '@/utils/date'
import { filledIn } from '@/utils/fillIn'
import { emptyLine, emptyQuotation, isQuotationExpired, type LineFields } from './quotation'
import QuotationFormLines from './QuotationFormLines.vue'
import { useQuotationPrices } from './useQuotationPrices'

vi.mock('@/api/scm/pricing')

const listed = (price: number, materialId = 1): DefaultPrice => ({
  materialId,
  price,
  taxRate: 9,
  source: 'PRICE_LIST',
})

/**
 * The line is read back through the ref, so it is the reactive object that the look-up changes,
 * not the plain one in items.
 */
function withLine(values: Partial<LineFields>) {
  const items = [{ ...emptyLine(), key: 'a', materialId: 1, ...values }]
  const form = ref({ ...emptyQuotation(), customerId: 2, items })
  return { line: form.value.items[0]!, refreshLinePrices: useQuotationPrices({ form, inputs: inputScope() }) }
}

// A price marked by filledIn gives way to the answer, while a typed one stays, even 0. The tax
// rate turns to 9 beside a typed price because emptyLine marks its own rate as filled. An answer
// for material 2 leaves the price of material 1 alone but clears its list price.
it.each<[string, Partial<LineFields>, DefaultPrice, Partial<LineFields>]>([
  [
    'replaces a filled price',
    filledIn({ price: 5, taxRate: 13 }),
    listed(8),
    { price: 8, taxRate: 9, listPrice: 8 },
  ],
  ['keeps a typed 0', { price: 0 }, listed(8), { price: 0, taxRate: 9, listPrice: 8 }],
  ['fills a cleared price', { price: null }, listed(8), { price: 8 }],
  ['ignores another material', { price: 5, listPrice: 5 }, listed(8, 2), { price: 5, listPrice: null }],
])('a look-up %s', async (_, before, answer, after) => {
  vi.mocked(getDefaultPrices).mockResolvedValue([answer])
  const { line, refreshLinePrices } = withLine(before)
  await refreshLinePrices()
  expect(line).toMatchObject(after)
})

// The first request is held open while the quantity changes and a second one is answered with 7.
// Only then does the first bring 9, which must not replace the newer price.
it('drops an older answer that comes later', async () => {
  const slow = deferred<DefaultPrice[]>()
  vi.mocked(getDefaultPrices)
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce([listed(7)])
  const { line, refreshLinePrices } = withLine({})
  const first = refreshLinePrices()
  line.qty = 100
  await refreshLinePrices()
  slow.resolve([listed(9)])
  await first
  expect(line.price).toBe(7)
})

it('takes 1.5 m of cable in the place of a material that is counted in pieces', async () => {
  // The items are reactive so that choosing another material can re-render the mounted lines.
  const items = reactive([{ ...emptyLine(), key: 'a', materialId: 1, serialEnabled: 1 }])
  const lines = mount(QuotationFormLines, { props: { items } })
  const quantity = lines.getComponent({ name: 'QtyInput' }).getComponent({ name: 'NumberInput' })
  // A material with serialEnabled 1 permits whole numbers only; after the switch to cable, four
  // decimals are allowed.
  expect(quantity.props('precision')).toBe(0)
  const cable = { id: 2, label: '电缆', unit: 'm', serialEnabled: 0 }
  lines.getComponent({ name: 'MaterialSelect' }).vm.$emit('select', cable)
  await nextTick()
  expect(quantity.props('precision')).toBe(4)
})

// The last day of validity is not yet expired, an ordered quotation no longer expires, and one
// without an end date never does.
it.each([
  [getTodayDate(), 'APPROVED', false],
  ['2020-01-01', 'APPROVING', true],
  ['2020-01-01', 'ORDERED', false],
  [null, 'DRAFT', false],
] as const)('valid to %s and %s is expired: %s', (validTo, status, isExpired) => {
  expect(isQuotationExpired({ validTo, status })).toBe(isExpired)
})
