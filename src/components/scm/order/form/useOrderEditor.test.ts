/*
 * Runs the order editor against a mocked server and checks which price, tax rate, currency and
 * contract a line ends up with. A test opens a form through `open`, chooses partners and materials
 * as a user would, and often holds an answer back to let it arrive late or in the wrong order.
 * What was typed, what was looked up, what a contract gave and what was stored are told apart
 * throughout, because each of them gives way to different events. The later tests turn to amounts,
 * packs, delivery dates, promotions, price limits and the check of a contract's rest before
 * saving.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { apiClient } from '@/api/client'
import type { PartnerOption } from '@/api/scm/partner'
import { typeTaxRate } from '@/composables/scm/defaultPrices'
import { deferred, mountComposable } from '@/composables/testing'
import { message, modal } from '@/ui'
import type { OrderKind } from '@/utils/scm/kinds'
import {
  emptyLine,
  emptyOrder,
  keptPrice,
  leaveContract,
  lineAmount,
  orderPayload,
  toOrderLine,
  type LineFields,
  type OrderPrefill,
} from './orderFields'
import SalesOrderContractFields from './SalesOrderContractFields.vue'
import { useOrderEditor, type OrderEditor } from './useOrderEditor'

const partner = (id: number) => ({ id, code: `P${id}`, name: '往来单位', level: 'A' }) as PartnerOption
const material = { id: 7, label: 'M7', unit: '个', serialEnabled: 0 }
const priced = (price: number, taxRate: number | null = null) => [
  { materialId: 7, price, taxRate, source: 'PRICE_LEVEL' },
]

/** An open form, and a server that answers by path; everything else is an empty list. */
async function open(kind: OrderKind, answers: Record<string, () => unknown>, prefill?: OrderPrefill) {
  // A path without an entry, or one that answers null, gives an empty list. The entry is called
  // anew at each request, so a test can change its answers while the form is open.
  const get = vi
    .spyOn(apiClient, 'get')
    .mockImplementation(async (path) => (answers[path]?.() ?? []) as never)
  vi.spyOn(apiClient, 'post').mockResolvedValue(null)
  const editor = mountComposable(() => useOrderEditor(kind, vi.fn())).result
  await editor.openCreate(prefill)
  await flushPromises()
  const { items } = editor.form.value
  // A prefilled form keeps just the lines that it was given; otherwise the tests get one empty
  // line to work on.
  if (!prefill) items.push(emptyLine())
  const count = (path: string) => get.mock.calls.filter(([asked]) => asked === path).length
  return { editor, line: items[0]!, count }
}

afterEach(() => vi.useRealTimers())

it('keeps a typed price against a late answer and a change of customer, but not of material', async () => {
  const late = deferred<unknown>()
  const { editor, line } = await open('sales', { '/scm/pricing/default': () => late.promise })
  await editor.selectPartner(partner(1))
  const picking = editor.selectMaterial(line, material)
  // Typed while the look-up is still under way: its 12 must not replace the 9, but its tax rate of
  // 6 still fills in, since nobody typed one.
  editor.setPrice(line, 9)
  late.resolve(priced(12, 6))
  await picking
  await editor.selectPartner(partner(2))
  expect(line).toMatchObject({ unitPrice: 9, taxRate: 6 })
  // Choosing a material starts the line afresh, even if it is the same one, so the typed 9 gives
  // way to 12.
  await editor.selectMaterial(line, material)
  expect(line.unitPrice).toBe(12)

  // `chosenAt` tells when the material was really chosen. The price is typed after that moment, so
  // it belongs to this material and stays, although selectMaterial runs later.
  const chosenAt = performance.now()
  editor.setPrice(line, 8)
  await editor.selectMaterial(line, { ...material, chosenAt })
  expect(line.unitPrice).toBe(8)

  // A price on a line without a material can't belong to another material, so the first choice
  // leaves it alone.
  const early = emptyLine()
  editor.setPrice(early, 7)
  await editor.selectMaterial(early, material)
  expect(early.unitPrice).toBe(7)
})

it.each([
  ['left with its customer', false, 12],
  ['cleared before', true, 12],
  ['cleared, and its price typed over', true, 9],
])(
  "doesn't sell to the next customer at the price of a contract that was %s",
  async (_, isCleared, price) => {
    const { editor } = await open('sales', { '/scm/pricing/default': () => priced(12) })
    const { form } = editor
    await editor.selectPartner(partner(1))
    const line = toOrderLine({ materialId: 7, price: 10, salesContractItemId: 5 })
    Object.assign(form.value, { salesContractId: 4, items: [line] })
    if (isCleared) {
      vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => onOk?.() as never)
      const contract = mount(SalesOrderContractFields, { props: { form: form.value } })
      contract.getComponent({ name: 'ListSelect' }).vm.$emit('update:value', undefined)
      // Clearing the contract leaves its price of 10 on the line. It is the change of customer
      // that has to replace it.
      expect(form.value).toMatchObject({ salesContractId: null, items: [{ unitPrice: 10 }] })
    }
    // Typing over the former contract's price makes it the user's own, which the next customer's
    // 12 may not replace.
    if (price === 9) editor.setPrice(form.value.items[0]!, 9)
    await editor.selectPartner(partner(2))
    expect(form.value.items[0]!.unitPrice).toBe(price)
  },
)

it('takes only the newest look-up, converted to the unit and the currency', async () => {
  const answers = [deferred<unknown>(), deferred<unknown>()]
  // Requests take their answers in the order in which they are made, so the first partner gets
  // answers[0] and the second answers[1], whichever is resolved first.
  const queue = [...answers]
  const { editor, line } = await open('sales', { '/scm/pricing/default': () => queue.shift()!.promise })
  await editor.selectMaterial(line, { ...material, scanUnit: '箱', scanRatio: 12 })
  Object.assign(editor.form.value, { currency: 'USD', exchangeRate: 8 })
  const asked = [editor.selectPartner(partner(1)), editor.selectPartner(partner(2))]
  answers[1]!.resolve(priced(80))
  await flushPromises()
  // The older answer comes last. If it counted, the line would show 1 * 12 / 8 = 1.5.
  answers[0]!.resolve(priced(1))
  await Promise.all(asked)
  line.unitQty = 2
  // 80 CNY per piece, times 12 pieces in a box, divided by 8 CNY per USD. The payload goes back to
  // the base unit: 2 * 12 = 24 pieces at 120 / 12 = 10 USD.
  expect(line.unitPrice).toBe(120)
  expect(orderPayload('sales', editor.form.value).items[0]).toMatchObject({
    qty: 24,
    price: 10,
    unitName: '箱',
  })
})

it('asks once for the prices of all lines', async () => {
  const { editor, count } = await open('sales', {})
  await editor.addVariants([1, 2, 3].map((id) => ({ material: { ...material, id }, qty: 1 })))
  await editor.selectPartner(partner(1))
  // Three lines have a material when the partner is chosen, and a single request has to cover
  // them.
  expect(count('/scm/pricing/default')).toBe(1)
})

it("doesn't price by the agreements of a supplier that was chosen before", async () => {
  const first = deferred<unknown>()
  const { editor, line } = await open('purchase', {
    '/scm/supplier-price/supplier/1': () => first.promise,
    '/scm/supplier-price/supplier/2': () => [{ materialId: 7, price: 5, taxRate: 6 }],
  })
  await editor.selectMaterial(line, material)
  const older = editor.selectPartner(partner(1))
  await editor.selectPartner(partner(2))
  // The first supplier's terms arrive when the second's are already in use. They must neither
  // price the line nor stay behind as the agreements for later look-ups.
  first.resolve([{ materialId: 7, price: 99, taxRate: 13 }])
  await older
  expect(line).toMatchObject({ unitPrice: 5, taxRate: 6 })
})

// A past price without a currency counts as one in CNY, which is what a new order has.
it.each([
  [null, 3],
  ['USD', null],
])('fills in a last price in %s only where the currencies match', async (currency, unitPrice) => {
  const { editor, line } = await open('purchase', {
    '/scm/price-list/history': () => [{ price: 3, currency }],
  })
  await editor.selectPartner(partner(1))
  await editor.selectMaterial(line, material)
  expect([line.unitPrice, editor.prices.isLastPriceUsable(line)]).toEqual([unitPrice, unitPrice !== null])
})

it.each(['sales', 'purchase'] as const)(
  'fills in the last price of the next partner of a %s',
  async (kind) => {
    // pop takes from the end: the first look-up finds 3 and the second 5. No request is spent on
    // the first partner while the line has no material.
    const history = [5, 3]
    const { editor, line } = await open(kind, {
      '/scm/price-list/history': () => [{ price: history.pop() }],
    })
    await editor.selectPartner(partner(1))
    await editor.selectMaterial(line, material)
    expect(line.unitPrice).toBe(3)
    await editor.selectPartner(partner(2))
    expect(line.unitPrice).toBe(5)
  },
)

it.each(['sales', 'purchase'] as const)(
  'takes the last price of a %s line for no number in another currency',
  async (kind) => {
    const { editor, line } = await open(kind, { '/scm/price-list/history': () => [{ price: 3 }] })
    await editor.selectPartner(partner(1))
    await editor.selectMaterial(line, material)
    const changeCurrency = async (currency: string) => {
      // Not awaited on purpose: the lines are priced anew while the change of currency is still
      // running, and the last price must not slip back in as a number of dollars.
      editor.prices.chooseCurrency(currency)
      editor.prices.repriceLines()
      await flushPromises()
      return line.unitPrice
    }
    // The last price stays on the line to be shown, so it can be filled in again once the order is
    // back in CNY.
    expect([await changeCurrency('USD'), await changeCurrency('CNY')]).toEqual([null, 3])
  },
)

it.each(['sales', 'purchase'] as const)(
  'converts the prices of a contract that a %s has left',
  async (kind) => {
    const { editor } = await open(kind, { '/fin/currency/rate/of': () => 8 })
    const by = kind === 'sales' ? { salesContractItemId: 5 } : { contractItemId: 5 }
    const items = [toOrderLine({ materialId: 7, price: 10, ...by })]
    // A contract's line carries neither a price source nor a last price. After the contract is
    // left, its price is therefore not taken for a looked-up one and blanked, but converted: 10
    // EUR at 8 make 80 CNY.
    Object.assign(editor.form.value, { currency: 'EUR', exchangeRate: 8, items })
    leaveContract(editor.form.value)
    vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => onOk?.() as never)
    await editor.prices.chooseCurrency('CNY')
    expect(editor.form.value.items[0]!.unitPrice).toBe(80)
  },
)

it.each(['sales', 'purchase'] as const)(
  'leaves a typed tax rate to a %s line until its material changes',
  async (kind) => {
    const { editor, line } = await open(kind, {
      [SALES_PRICES]: () => [{ ...terms, source: 'RETAIL' }],
      [AGREEMENTS]: () => [terms],
    })
    await editor.selectPartner(partner(1))
    await editor.selectMaterial(line, material)
    // The typed rate of 9 outlives another look-up, while the price of 5 goes on following it.
    // Only the new choice of a material brings back the 6.
    typeTaxRate(line, 9)
    editor.prices.repriceLines()
    await flushPromises()
    expect(line).toMatchObject({ unitPrice: 5, taxRate: 9 })
    await editor.selectMaterial(line, material)
    expect(line.taxRate).toBe(6)
  },
)

it.each([
  ['sales', 'partner'],
  ['sales', 'material'],
  ['purchase', 'partner'],
  ['purchase', 'material'],
] as const)('a %s line keeps neither the price nor the tax rate of another %s', async (kind, changed) => {
  const answers = {
    [SALES_PRICES]: () => [{ ...terms, source: 'CUSTOMER_PRICE' }],
    [AGREEMENTS]: () => [terms],
  }
  const { editor, line } = await open(kind, answers)
  await editor.selectPartner(partner(1))
  await editor.selectMaterial(line, material)
  expect(line).toMatchObject({ unitPrice: 5, taxRate: 6 })
  const change = () =>
    changed === 'partner'
      ? editor.selectPartner(partner(2))
      : editor.selectMaterial(line, { ...material, id: 8, label: 'M8' })
  // Reads the line's material when the request comes, so the same answer serves both the new
  // partner and the new material. It has no tax rate, which must lead to the usual one and not
  // leave the former 6.
  answers[SALES_PRICES] = () => [
    { materialId: line.materialId!, price: 8, taxRate: null as never, source: 'RETAIL' },
  ]
  await change()
  // The agreement is for supplier 1 and material 7 alone. After either change a purchase finds
  // nothing, so its price must be empty rather than the old 5.
  expect(line).toMatchObject({ unitPrice: kind === 'sales' ? 8 : null, taxRate: 13 })
})

// At a rate of 7, the given 70 becomes 10 and the typed 71 becomes 10.1429, rounded to four
// decimals. If the user declines, both stay as they were.
it.each([
  [true, [10, 10.1429], 'USD'],
  [false, [70, 71], 'CNY'],
])('converts the given and the typed prices alike: %s', async (isWanted, unitPrices, currency) => {
  const confirm = vi
    .spyOn(modal, 'confirm')
    .mockImplementation(({ onOk, onCancel }) => (isWanted ? onOk : onCancel)?.() as never)
  const items = [
    { materialId: 7, price: 70, qty: 1 },
    { materialId: 8, price: 70, qty: 1 },
  ]
  // Only material 9 has an agreement, so the third line alone has a price that was looked up.
  const answers = { '/fin/currency/rate/of': () => 7, [AGREEMENTS]: () => [{ ...terms, materialId: 9 }] }
  const { editor } = await open('purchase', answers, { partnerId: 1, items })
  await editor.addVariants([{ material: { ...material, id: 9 }, qty: 1 }])
  const [given, typed, agreed] = editor.form.value.items
  editor.setPrice(typed!, 71)
  await editor.prices.chooseCurrency('USD')
  // One question covers the whole order, however many prices it has.
  expect(confirm).toHaveBeenCalledOnce()
  expect([given!.unitPrice, typed!.unitPrice]).toEqual(unitPrices)
  // A looked-up price is not converted but blanked, to be found again when the rate is known.
  // Nothing here reprices after the change, so it stays null; when the user declines, the 5 is put
  // back.
  expect([editor.form.value.currency, agreed!.unitPrice]).toEqual([currency, isWanted ? null : 5])
})

/**
 * The tests above read these names only inside their callbacks, which run after the whole module
 * has been evaluated. The table of the next test reads them at once, so they have to stand before
 * it.
 */
const SALES_PRICES = '/scm/pricing/default'
const AGREEMENTS = '/scm/supplier-price/supplier/1'
const CONTRACTS = '/scm/contract/active'
const LAST_PRICES = '/scm/price-list/history'
const terms = { materialId: 7, price: 5, taxRate: 6 }

it.each<[OrderKind, path: string, answer: object, contractId?: number]>([
  ['sales', SALES_PRICES, { ...terms, source: 'RETAIL' }],
  ['sales', LAST_PRICES, terms],
  ['purchase', AGREEMENTS, terms],
  ['purchase', CONTRACTS, { id: 3, currency: 'CNY', items: [{ id: 4, ...terms }] }, 3],
  ['purchase', LAST_PRICES, terms],
])('gives a %s line in boxes of 12 the price of %s, and takes it back with the material', async (...its) => {
  const [kind, path, answer, contractId] = its
  const { editor, line } = await open(kind, { [path]: () => [answer] })
  await editor.selectPartner(partner(1))
  // Only the contract's row has an id here. The others leave it undefined and are priced by the
  // one path that answers.
  editor.form.value.contractId = contractId
  await editor.selectMaterial(line, { ...material, scanUnit: '箱', scanRatio: 12 })
  line.unitQty = 2
  // 5 per piece makes 60 for a box of 12, whichever source it comes from. The order still stores
  // 24 pieces at 5.
  expect(line).toMatchObject({ unitPrice: 60, taxRate: 6 })
  expect(orderPayload(kind, editor.form.value).items[0]).toMatchObject({ qty: 24, price: 5 })
  // An empty unit stands for the base unit. The number that was entered stays 2 when the unit
  // changes, and only the price is worked out anew.
  editor.changeUnit(line, '')
  await flushPromises()
  expect(line.unitPrice).toBe(5)
  editor.choosePack(line, { material: material as never, unit: '盒', ratio: 3 })
  await flushPromises()
  expect(line).toMatchObject({ unitQty: 2, unitName: '盒', unitPrice: 15 })
  // The material's box has grown since.
  editor.choosePack(line, { material: material as never, unit: '盒', ratio: 4 })
  await flushPromises()
  expect(line).toMatchObject({ unitQty: 2, unitRatio: 4, unitPrice: 20 })
  // The line's own pack wins over the material's, so choosing the pack again has to replace the
  // size of 3 that the line remembered.
  expect(editor.units.of(line)).toContainEqual({ unit: '盒', ratio: 4 })

  // From here on the server knows no price for anything. What the old material was given must go
  // even though nothing takes its place.
  vi.mocked(apiClient.get).mockResolvedValue([])
  await editor.selectMaterial(line, { ...material, id: 8, label: 'M8' })
  expect(line.unitPrice).toBeNull()
})

// The sales customer has a price of 12 to go to, the supplier has none. The 65 and its tax rate
// belonged to the contract and must be left behind in both cases.
it.each([
  ['sales', { salesContractId: 3 }, { salesContractItemId: 4 }, 12],
  ['purchase', { contractId: 3, currency: 'USD', exchangeRate: 7 }, { contractItemId: 4 }, null],
] as const)(
  'the next partner of a stored %s order gets nothing of its contract',
  async (kind, head, item, unitPrice) => {
    const confirm = vi.spyOn(modal, 'confirm')
    const items = [{ materialId: 7, qty: 1, price: 65, taxRate: 6, ...item }]
    const { editor } = await open(kind, {
      [`/scm/${kind}/order/9`]: () => ({ id: 9, partnerId: 1, status: 'DRAFT', ...head, items }),
      [SALES_PRICES]: () => priced(12),
    })
    await editor.drawer.openEdit({ id: 9 })
    await editor.selectPartner(partner(2))
    await flushPromises()
    expect(editor.form.value.items).toMatchObject([{ unitPrice, taxRate: 13 }])
    // The purchase also goes from USD back to CNY. Its only price came from the contract and is
    // dropped, so there is nothing to convert and nothing to ask.
    expect(confirm).not.toHaveBeenCalled()
  },
)

it('has the prices that came while another currency was only thought of', async () => {
  const late = deferred<unknown>()
  const answers = { '/fin/currency/rate/of': () => 8, [AGREEMENTS]: () => late.promise }
  const { editor, line } = await open('purchase', answers)
  // The line has no price yet, so the discount is the one amount that the change of currency has
  // to ask about.
  Object.assign(editor.form.value, { currency: 'USD', exchangeRate: 5, wholeDiscount: 1 })
  const choosing = editor.selectPartner(partner(1))
  await editor.selectMaterial(line, material)
  vi.spyOn(modal, 'confirm').mockImplementation(({ onCancel }) => {
    late.resolve([terms])
    // The user declines only after the supplier's terms have been worked in, that is, while the
    // question is still open.
    void choosing.then(onCancel)
    return undefined as never
  })
  await editor.prices.chooseCurrency('EUR')
  // The agreed 5 CNY at the order's own rate of 5 is 1 USD. At the declined rate of 8 it would
  // have been 0.625.
  expect(editor.form.value).toMatchObject({ currency: 'USD', items: [{ unitPrice: 1 }] })
})

it('asks what a typed price is worth when its currency goes with the contract', async () => {
  const confirm = vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => onOk?.() as never)
  const head = { partnerId: 1, contractId: 3, currency: 'USD', exchangeRate: 7 }
  const { editor } = await open(
    'purchase',
    { [AGREEMENTS]: () => [] },
    { ...head, items: [{ materialId: 8 }] },
  )
  const [line] = editor.form.value.items
  // Unlike a contract's price, a typed one outlives the change of supplier. The currency goes with
  // the contract, so the user is asked, and 10 USD at 7 become 70 CNY.
  editor.setPrice(line!, 10)
  await editor.selectPartner(partner(2))
  await flushPromises()
  expect(confirm).toHaveBeenCalledOnce()
  expect([editor.form.value.currency, line!.unitPrice]).toEqual(['CNY', 70])
})

it('leaves the lines of a stored order the terms of a contract that is on offer no more', async () => {
  const items = [{ id: 1, materialId: 7, qty: 1, price: 65, taxRate: 6, contractItemId: 4 }]
  const { editor } = await open('purchase', {
    '/scm/purchase/order/9': () => ({ id: 9, partnerId: 1, status: 'DRAFT', contractId: 3, items }),
    // The supplier has an agreement at 5 for the same material. It must not replace the stored 65
    // as long as the line points to its contract.
    [AGREEMENTS]: () => [terms],
  })
  await editor.drawer.openEdit({ id: 9, partnerId: 1 })
  const [line] = editor.form.value.items
  line!.unitQty = 2
  // Both ways of pricing anew are tried, for one line and for the whole order, since each reaches
  // the contract's line by its own path.
  editor.prices.repriceLine(line!)
  editor.prices.repriceLines()
  expect(line).toMatchObject({ contractItemId: 4, unitPrice: 65, taxRate: 6 })
  // With another material the line is no longer that of the contract. The agreement is for
  // material 7, so no price is left either.
  await editor.selectMaterial(line!, { ...material, id: 8, label: 'M8' })
  expect(line).toMatchObject({ contractItemId: null, unitPrice: null })
})

it('says that the terms of a supplier are missing, and prices by them once they have come', async () => {
  let isDown = true
  const { editor, line } = await open('purchase', {
    [AGREEMENTS]: () => (isDown ? Promise.reject(new Error()) : [{ ...terms, minQty: 20 }]),
    [LAST_PRICES]: () => [{ price: 3 }],
  })
  // The failure reaches the caller, but the partner stays chosen and the form stays usable: the
  // last price of 3 fills in, and `retry` holds the function that asks again.
  await expect(editor.selectPartner(partner(1))).rejects.toThrow()
  await editor.selectMaterial(line, material)
  expect([editor.supplier.retry.value, line.unitPrice]).toEqual([expect.any(Function), 3])
  isDown = false
  await editor.retryTerms()
  expect(editor.supplier.retry.value).toBeUndefined()
  // The 3 was only filled in, so the agreed 5 may replace it once the terms have come.
  expect(line).toMatchObject({ unitPrice: 5, minQty: 20 })
})

it('takes no discount into the currency of a contract, and goes back to an expired one with its lines', async () => {
  vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => onOk?.() as never)
  const items = [{ id: 1, materialId: 7, qty: 1, price: 65, contractItemId: 2 }]
  const head = { partnerId: 1, status: 'DRAFT', contractId: 3, currency: 'EUR', exchangeRate: 8 }
  const { editor } = await open('purchase', {
    '/scm/purchase/order/9': () => ({ id: 9, ...head, wholeDiscount: 35, items }),
    // Contract 3 is not among those on offer. Going back to it relies on what the stored order
    // itself brought along.
    [CONTRACTS]: () => [{ id: 4, currency: 'USD', items: [{ id: 5, ...terms }] }],
  })
  await editor.drawer.openEdit({ id: 9, partnerId: 1 })
  // The calls are not awaited and the form is read right after them, so a switch of contract has
  // to be complete when the call returns.
  editor.supplier.selectContract(null)
  editor.supplier.selectContract(3)
  const { form } = editor
  expect(form.value).toMatchObject({ contractId: 3, currency: 'EUR', wholeDiscount: 35 })
  expect(form.value.items).toMatchObject([{ unitPrice: 65 }])
  editor.supplier.selectContract(4)
  // The 35 was an amount in EUR. It is neither converted nor kept for a contract in USD, yet it
  // returns with the stored contract below.
  expect(form.value).toMatchObject({ contractId: 4, currency: 'USD', wholeDiscount: null })
  editor.supplier.selectContract(3)
  expect(form.value).toMatchObject({ contractId: 3, currency: 'EUR', wholeDiscount: 35 })
  expect(form.value.items).toMatchObject([{ unitPrice: 65, contractItemId: 2 }])
})

it.each([
  ['before its currency', ['terms', 'currency']],
  ['after its currency', ['currency', 'terms']],
  ['only when they are asked for again', ['currency', 'failure', 'terms']],
])(
  "a chosen supplier's terms replace what was typed before, but not since, when they come %s",
  async (_, events) => {
    const answers = [deferred<unknown>(), deferred<unknown>()]
    // Requests take from this copy and the events settle from `answers`, both from the front. The
    // first event about the terms thus settles the first request, and after a failure the next one
    // settles the repeated request.
    const asked = [...answers]
    let convert: (() => unknown) | undefined
    // Keeps the consent instead of giving it at once, so that the 'currency' event decides when
    // the user agrees.
    vi.spyOn(modal, 'confirm').mockImplementation(({ onOk }) => void (convert = onOk) as never)
    const { editor } = await open(
      'purchase',
      {
        '/fin/currency/rate/of': () => 7,
        '/scm/supplier-price/supplier/2': () => asked.shift()!.promise,
      },
      { partnerId: 1, contractId: 3, currency: 'USD', exchangeRate: 7, items: [terms, terms] },
    )
    const [before, since] = editor.form.value.items
    editor.setPrice(before!, 10)
    // The choice of the supplier is the moment that divides the two lines: 10 was typed before it
    // and 11 is typed after it. The catch is for the row in which the terms fail.
    editor.selectPartner(partner(2)).catch(() => undefined)
    await flushPromises()
    editor.setPrice(since!, 11)
    for (const event of events) {
      if (event === 'currency') convert!()
      if (event === 'terms') answers.shift()!.resolve([terms])
      if (event === 'failure') answers.shift()!.reject(new Error())
      await flushPromises()
      // Asking again must go by the moment when the supplier was chosen, not by the time of the
      // retry. Otherwise the 11 would count as typed before and be replaced.
      if (event === 'failure') void editor.retryTerms()
    }
    // The first line takes the agreed 5. The second stays at 11 and is not multiplied by the rate
    // of 7 either.
    expect([before!.unitPrice, since!.unitPrice]).toEqual([5, 11])
  },
)

it('gives a line that was added while the terms were read the agreed price, not the last one', async () => {
  const late = deferred<unknown>()
  const { editor } = await open('purchase', {
    [AGREEMENTS]: () => late.promise,
    [LAST_PRICES]: () => [{ price: 3 }],
  })
  const choosing = editor.selectPartner(partner(1))
  // The last price of 3 is known before the terms are. It has to wait for them, because it counts
  // only where no agreement exists.
  await editor.addVariants([{ material, qty: 1 }])
  late.resolve([terms])
  await choosing
  expect(editor.form.value.items.at(-1)).toMatchObject({ unitPrice: 5, taxRate: 6 })
})

it('keeps a price that was typed before the material was chosen', async () => {
  const { editor, line } = await open('purchase', {})
  await editor.selectPartner(partner(1))
  editor.setPrice(line, 9)
  await editor.selectMaterial(line, material)
  expect(line.unitPrice).toBe(9)
})

it('saves an order that was read from a document only with the tax rates of its look-ups', async () => {
  const late = deferred<unknown>()
  const { editor } = await open(
    'purchase',
    { [AGREEMENTS]: () => late.promise },
    { partnerId: 1, items: [{ materialId: 7, price: 4, qty: 1 }] },
  )
  // Saving starts while the supplier's terms are still being read and must wait for them. The
  // document's price of 4 is kept, but its line had no tax rate, so the agreement's 6 has to get
  // into the payload.
  const saving = editor.drawer.submit()
  await flushPromises()
  expect(apiClient.post).not.toHaveBeenCalled()
  late.resolve([terms])
  await saving
  expect(vi.mocked(apiClient.post).mock.calls[0]![1]).toMatchObject({ items: [{ price: 4, taxRate: 6 }] })
})

it('fills only the gaps of a prefilled order', async () => {
  const items = [{ materialId: 7, price: 4 }, { materialId: 8 }]
  const { editor } = await open(
    'purchase',
    { '/scm/supplier-price/supplier/1': () => [{ materialId: 7, price: 5, taxRate: 6 }] },
    { partnerId: 1, orderDate: undefined, items },
  )
  // An undefined date in the prefill must not wipe out the default of a new order.
  expect(editor.form.value.orderDate).toBeTruthy()
  // The first line has a price but no tax rate and gets just the latter. The second has no
  // agreement, so its price stays empty and its tax rate is the usual one.
  expect(editor.form.value.items).toMatchObject([
    { unitPrice: 4, taxRate: 6 },
    { unitPrice: null, taxRate: 13 },
  ])
})

// Only the price per piece is stored, with four decimals: 46.2 / 5000 = 0.00924 is kept as 0.0092,
// which makes 46 a reel and 4600 for 100 reels. 47 / 5000 = 0.0094 loses nothing.
it.each([
  [100, 46.2, 46, 4600],
  [3, 46.1234, 46, 138],
  [2, 47, 47, 94],
])('reckons %d reels of 5,000 at %d by the price that is kept', (unitQty, unitPrice, kept, amount) => {
  const line = { ...emptyLine(), unitRatio: 5000, unitQty, unitPrice }
  const { qty, price } = orderPayload('purchase', { ...emptyOrder(), items: [line] }).items[0]!
  expect([keptPrice(line), lineAmount(line), qty * price]).toEqual([kept, amount, amount])
})

it('sends stored packs back as they were entered, though the material comes in others now', async () => {
  const stored = { materialId: 7, unit: '个', unitName: '箱', unitRatio: 12 }
  const { editor } = await open(
    'purchase',
    { '/wms/material/7/units': () => [{ unit: '箱', ratio: 15 }] },
    {
      items: [
        { ...stored, qty: 24, price: 5 },
        { ...stored, qty: 10, price: 5 },
      ],
    },
  )
  await editor.units.load(7)
  const { form } = editor
  const [boxes, pieces] = form.value.items
  // 24 pieces are 2 boxes of 12. 10 pieces would be 0.8333 boxes, which come back as 9.9996, so
  // that line is shown in pieces and is sent without a pack.
  expect([boxes, pieces]).toMatchObject([
    { unitQty: 2, unitPrice: 60 },
    { unitQty: 10, unitPrice: 5 },
  ])
  expect(orderPayload('purchase', form.value).items).toMatchObject([
    { qty: 24, price: 5, unitName: '箱', unitRatio: 12 },
    { qty: 10, price: 5, unitName: null, unitRatio: null },
  ])
  // The line remembers the box of 12 that it was stored with, even while it shows pieces. The
  // material's present box of 15 would give a price of 75.
  editor.changeUnit(pieces!, '箱')
  expect(pieces).toMatchObject({ unitRatio: 12, unitPrice: 60 })
})

it('asks for no price in another currency before its rate is known', async () => {
  const { editor, line } = await open('sales', { '/scm/pricing/default': () => priced(80) })
  Object.assign(editor.form.value, { currency: 'USD', exchangeRate: null })
  await editor.selectPartner(partner(1))
  await editor.selectMaterial(line, material)
  // Without a rate the 80 CNY can't be told in USD. The field stays empty instead of showing 80,
  // and the later rate of 8 turns it into 10.
  expect(line.unitPrice ?? null).toBeNull()
  editor.form.value.exchangeRate = 8
  editor.prices.repriceLines()
  await flushPromises()
  expect(line.unitPrice).toBe(10)
})

// 15,000 at 4.1083 are 61,624.50, half a yuan short of what was signed. A part is therefore
// reckoned from the signed amount: a third of 61,625 is 20,541.67, where the rounded price would
// give 20,541.50.
it('shows for a part of a discounted contract line its part of what was signed', () => {
  const line = toOrderLine({ qty: 15_000, price: 4.1083, agreed: { qty: 15_000, amount: 61_625 } })
  expect(lineAmount(line)).toBe(61_625)
  expect(lineAmount({ ...line, unitQty: 5000 })).toBe(20_541.67)
})

const tiers = [
  { minQty: 50_000, price: 0.0008 },
  { minQty: 10_000, price: 0.0094 },
]

it('follows the agreed tiers with the quantity, the unit and the date, but leaves a typed price', async () => {
  const agreement = { ...terms, price: 0.01, tiers, validTo: '2026-06-30' }
  const { editor, line } = await open('purchase', {
    [AGREEMENTS]: () => [agreement],
    '/wms/material/7/units': () => [{ unit: '卷', ratio: 5000 }],
  })
  const { form, prices } = editor
  // The last day on which the agreement holds still counts.
  form.value.orderDate = '2026-06-30'
  await editor.selectPartner(partner(1))
  await editor.selectMaterial(line, material)
  await editor.units.load(7)
  const priceOf = (unitQty: number) => {
    line.unitQty = unitQty
    prices.repriceLine(line)
    return line.unitPrice
  }
  // A tier starts at exactly its minimum, and below the lowest one the agreement's own price of
  // 0.01 holds. The final 1 shows that a smaller quantity leads back to it.
  expect([priceOf(9999), priceOf(10_000), priceOf(50_000), priceOf(1)]).toEqual([0.01, 0.0094, 0.0008, 0.01])
  Object.assign(form.value, { currency: 'USD', exchangeRate: 7.12 })
  line.unitQty = 2
  editor.changeUnit(line, '卷')
  // Two rolls are 10,000 pieces and reach the tier of 0.0094. That makes 47 CNY a roll, and 47 /
  // 7.12 = 6.6011 USD.
  expect(line.unitPrice).toBe(6.6011)

  form.value.orderDate = '2026-07-01'
  expect(priceOf(10)).toBeNull()
  form.value.orderDate = '2026-06-30'
  editor.setPrice(line, 5)
  // Ten rolls are 50,000 pieces, for which the agreement has a price again on this date. The typed
  // 5 stays all the same.
  expect(priceOf(10)).toBe(5)
})

it.each([
  ['that was agreed is followed by the last one', 7.34, () => {}],
  ['that was typed stays', 6.5, (editor: OrderEditor, line: LineFields) => editor.setPrice(line, 6.5)],
  [
    'of a contract that the order has left stays',
    6.4,
    ({ form }: OrderEditor) => {
      // The line is built anew, without a price source, so its 6.4 is not mistaken for an agreed
      // price that has ended. The checks below read the line from the form, since `line` is no
      // longer in it.
      form.value.items = [toOrderLine({ materialId: 7, price: 6.4, contractItemId: 3 })]
      leaveContract(form.value)
    },
  ],
])('when an agreement has ended on the new date, a price %s', async (_, expected, priceIt) => {
  const { editor, line } = await open('purchase', {
    [AGREEMENTS]: () => [{ ...terms, price: 6.6, validTo: '2026-06-30' }],
    [LAST_PRICES]: () => [{ price: 7.34, taxRate: 13 }],
  })
  const { form, prices } = editor
  form.value.orderDate = '2026-06-30'
  await editor.selectPartner(partner(1))
  await editor.selectMaterial(line, material)
  expect(line).toMatchObject({ unitPrice: 6.6, taxRate: 6 })
  priceIt(editor, line)
  form.value.orderDate = '2026-07-01'
  prices.repriceLines()
  expect(form.value.items[0]!.unitPrice).toBe(expected)
  // Pricing the single line again must come to the same result as pricing the whole order.
  prices.repriceLine(form.value.items[0]!)
  expect(form.value.items[0]!.unitPrice).toBe(expected)
})

it.each([
  ['sales', '/crm/contract/active'],
  ['purchase', '/scm/contract/active'],
] as const)(
  'a %s that is called off asks for nothing before its own date, wherever that moves',
  async (kind, path) => {
    const dates = ['2026-02-01', '2026-02-12', '2026-02-13', '2026-02-14', null]
    const items = dates.map((deliveryDate, id) => ({ ...terms, id, remainingQty: 5, deliveryDate }))
    const { editor } = await open(kind, { [path]: () => [{ id: 4, items }] })
    // Sets today's date, which a new order takes as its own. The hook after each test brings back
    // the real clock.
    vi.setSystemTime('2026-02-12T10:00:00+08:00')
    await editor.openCallOff(4, { partnerId: 1 })
    const { form } = editor
    const datesOn = (orderDate: string) => {
      form.value.orderDate = orderDate
      return form.value.items.map(({ deliveryDate }) => deliveryDate)
    }
    // A contract's date before the order's is left out, while one on the very same day is kept.
    expect(datesOn('2026-02-12')).toEqual([null, '2026-02-12', '2026-02-13', '2026-02-14', null])
    // One date is typed over and one is cleared. Both are the user's decisions from then on and no
    // longer move with the order.
    form.value.items[2]!.deliveryDate = '2026-02-15'
    form.value.items[3]!.deliveryDate = null
    expect(datesOn('2026-02-13')).toEqual([null, null, '2026-02-15', null, null])
    expect(datesOn('2026-02-16')).toEqual([null, null, '2026-02-15', null, null])
    // Back on an earlier day, the first two lines regain the dates that had been left out, so the
    // contract's date has to be remembered while it isn't shown. The typed and the cleared one
    // stay as they are.
    expect(datesOn('2026-02-01')).toEqual(['2026-02-01', '2026-02-12', '2026-02-15', null, null])
  },
)

it('has promotions and the rebate reckoned in CNY, and none for prices that were agreed elsewhere', async () => {
  const { editor, line } = await open('sales', {})
  const lines = [{ price: 400, origPrice: 420 }]
  vi.mocked(apiClient.post).mockResolvedValue({ lines, gifts: [], discountAmount: 1000 })
  vi.useFakeTimers()
  Object.assign(line, { materialId: 7, unitQty: 150, unitPrice: 60 })
  const usd = { partnerId: 1, currency: 'USD', exchangeRate: 7, rebateAmount: 424 }
  Object.assign(editor.form.value, usd)
  await vi.advanceTimersByTimeAsync(500)
  // The server reckons in CNY, so 60 USD go out as 420. Its discount of 1000 comes back as 142.86
  // USD, and the rebate of 424 takes off another 60.57.
  expect(vi.mocked(apiClient.post).mock.calls[0]![1]).toMatchObject({ items: [{ qty: 150, price: 420 }] })
  expect(editor.checks.preview.value!.discountAmount).toBe(142.86)
  expect(editor.checks.netTotal.value).toBe(9000 - 142.86 - 60.57)

  line.unitPrice = null
  await vi.advanceTimersByTimeAsync(500)
  // With the price gone, the old preview must not stay on screen.
  expect(editor.checks.preview.value).toBeUndefined()
  Object.assign(line, { unitPrice: 60 })
  editor.form.value.source = 'QUOTATION'
  await vi.advanceTimersByTimeAsync(500)
  // The order is complete again, but its prices now come from a quotation, so no second request
  // may go out.
  expect(apiClient.post).toHaveBeenCalledOnce()
})

// The price per piece is rounded to four decimals before it is compared: 29.9999 / 3 counts as 10,
// but 29.9998 / 3 as 9.9999. In USD, 3.7496 / 3 is kept as 1.2499 and makes 9.9992 CNY at a rate
// of 8.
it.each([
  [29.9999, 1, undefined],
  [29.9998, 1, '低于最低销售价 ¥10，不能保存'],
  [3.75, 8, undefined],
  [3.7496, 8, '低于最低销售价 ¥10，不能保存'],
])('checks %d for a pack of three at a rate of %d against a minimum of 10', async (price, rate, warning) => {
  const limits = [{ materialId: 7, minSalePrice: 10, controlMode: 'BLOCK' }]
  const { editor, line } = await open('sales', { '/scm/price-list/control/of': () => limits })
  vi.useFakeTimers()
  await editor.selectMaterial(line, { ...material, scanUnit: '盒', scanRatio: 3 })
  editor.setPrice(line, price)
  if (rate !== 1) Object.assign(editor.form.value, { currency: 'USD', exchangeRate: rate })
  await vi.advanceTimersByTimeAsync(300)
  expect(editor.checks.checkPriceControl(line)).toBe(warning)
})

// The two kinds tell the rest differently: a sales contract gives it directly, a purchase contract
// gives its limit and what has been ordered.
it.each([
  ['sales', '/crm/contract/active', (remainingQty: number) => ({ qtyLimit: 100, remainingQty })],
  ['purchase', '/scm/contract/active', (left: number) => ({ qtyLimit: 100, orderedQty: 100 - left })],
] as const)(
  'a %s contract that a colleague has used meanwhile is looked at again',
  async (kind, path, rest) => {
    let left = 100
    // Built anew for each request, so that it shows the value that `left` has by then.
    const item = () => ({
      id: 5,
      materialId: 7,
      materialCode: 'M7',
      materialName: '阀',
      price: 10,
      ...rest(left),
    })
    const { editor } = await open(kind, { [path]: () => [{ id: 4, contractNo: 'C4', items: [item()] }] })
    const { form, drawer } = editor
    await editor.selectPartner(partner(1))
    const line = { materialId: 7, materialCode: 'M7', materialName: '阀', qty: 50, price: 10 }
    if (kind === 'sales')
      Object.assign(form.value, {
        salesContractId: 4,
        items: [toOrderLine({ ...line, salesContractItemId: 5, remainingQty: left })],
      })
    else Object.assign(form.value, { contractId: 4, items: [toOrderLine({ ...line, contractItemId: 5 })] })
    const warn = vi.spyOn(message, 'warning')
    // The 50 that are left would still cover the line's 50. Saving stops nevertheless, because the
    // figure that the user saw has changed.
    left = 50
    await drawer.submit()
    expect(apiClient.post).not.toHaveBeenCalled()
    expect(warn).toHaveBeenCalledWith(expect.stringContaining('M7 阀 50'))
    // The first attempt took over the new rest, so the second finds nothing changed and goes
    // through.
    await drawer.submit()
    expect(apiClient.post).toHaveBeenCalledOnce()
  },
)
