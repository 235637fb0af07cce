/*
 * Puts the order editor under random haste: with fake timers and a seeded random sequence,
 * partner, material, quantity, date, currency and price are changed faster than a mocked server
 * answers. A small screen around the editor shows the exchange rate field, since a rate that the
 * field finds has to flow back into the form and price the lines anew. The mocked rates and prices
 * are plain functions of what was asked. So once everything has come to rest, the test works out
 * the right price and rate from the final form alone and compares them with what the editor holds.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { h } from 'vue'
import { apiClient } from '@/api/client'
import type { PartnerOption } from '@/api/scm/partner'
import ExchangeRateField from '@/components/fin/ExchangeRateField.vue'
import { testRouter } from '@/composables/testing'
import { modal } from '@/ui'
import { round4 } from '@/utils/number'
import { baseQty, emptyLine } from './orderFields'
import { useOrderEditor } from './useOrderEditor'

const DATES = ['2027-01-05', '2027-02-05']
const RATES: Record<string, number> = { CNY: 1, USD: 7, EUR: 8 }

/**
 * Dates are compared as text: '2027-02-05' is longer than its prefix '2027-02' and so sorts after
 * it, while January sorts before. USD is thus 7 on the first date and 7.5 on the second, and CNY
 * stays 1.
 */
const rateOf = (currency: string, date: string) =>
  RATES[currency]! + (date > '2027-02' && currency !== 'CNY' ? 0.5 : 0)
/** No two of them are alike. */
const priceOf = (partnerId: number, materialId: number, qty: number, date: string) =>
  partnerId * 1000 + materialId * 100 + (qty >= 10 ? 5 : 10) + Number(date > '2027-02')

function answerTo(path: string, params: Record<string, string> = {}): unknown {
  if (path === '/fin/currency/rate/of') return rateOf(params.currency!, params.date!)
  const supplierId = Number(/supplier-price\/supplier\/(\d)/.exec(path)?.[1])
  // Each price holds for a single day, so a change of date has to move the line to the other one.
  // A path that doesn't match gives NaN, which is falsy and falls through.
  if (supplierId)
    return [1, 2, 3].flatMap((materialId) =>
      DATES.map((date) => ({
        materialId,
        price: priceOf(supplierId, materialId, 1, date),
        tiers: [{ minQty: 10, price: priceOf(supplierId, materialId, 10, date) }],
        validFrom: date,
        validTo: date,
      })),
    )
  if (path !== '/scm/pricing/default') return []
  const qtys = params.qtys!.split(',').map(Number)
  // Quantities and materials are matched by their position in the two lists.
  return params.materialIds!.split(',').map((id, at) => ({
    materialId: Number(id),
    price: Number(id) < 9 ? priceOf(Number(params.partnerId), Number(id), qtys[at]!, params.date!) : null,
    source: 'RETAIL',
  }))
}

afterEach(() => vi.useRealTimers())

it.each(['sales', 'purchase'] as const)(
  'however fast the steps follow each other, a %s order ends with the prices that count',
  async (kind) => {
    vi.useFakeTimers()
    // A fixed seed makes each run take the same steps with the same delays, so a failure can be
    // repeated. The first draw is 13 * 16807 / 2147483647, about 0.0001, which any(120) turns into
    // 0.
    let seed = 13
    const any = (count: number) =>
      Math.floor(((seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647) * count)
    vi.spyOn(apiClient, 'get').mockImplementation(async (path, config) => {
      // The answer is worked out before the wait, from what was asked then. An older question can
      // therefore be answered last, with figures that no longer count.
      const answer = answerTo(path, { ...config?.params })
      await new Promise((resolve) => setTimeout(resolve, any(120)))
      return answer as never
    })
    vi.spyOn(modal, 'confirm').mockImplementation(({ onCancel }) => onCancel?.() as never)

    for (let order = 0; order < 40; order++) {
      let editor!: ReturnType<typeof useOrderEditor>
      const screen = mount(
        {
          setup() {
            editor = useOrderEditor(kind, vi.fn())
            const { form, prices } = editor
            return () =>
              h(ExchangeRateField, {
                value: form.value.exchangeRate,
                currency: form.value.currency,
                date: form.value.orderDate,
                'onUpdate:value': (rate) => (form.value.exchangeRate = rate),
                onChange: () => prices.repriceLines(),
              })
          },
        },
        { global: { plugins: [testRouter()] } },
      )
      void editor.openCreate({ orderDate: DATES[0] })
      await vi.advanceTimersByTimeAsync(200)
      const { value: form } = editor.form
      form.items.push(emptyLine(), emptyLine())
      // The second line has no material. It is there for its typed price, which makes a change of
      // currency a question.
      const [line, typed] = form.items

      const log: string[] = []
      let choosing: Promise<void> | undefined
      const steps = {
        partner: () => void editor.selectPartner({ id: 1 + any(3), code: 'P', name: '' } as PartnerOption),
        material() {
          line!.materialId = 1 + any(3)
          void editor.selectMaterial(line!, {
            id: line!.materialId,
            label: 'M',
            unit: '个',
            serialEnabled: 0,
          })
        },
        quantity() {
          // From 1 to 20, so that both sides of the tier at 10 come up.
          line!.unitQty = 1 + any(20)
          editor.prices.repriceLine(line!)
        },
        date() {
          form.orderDate = DATES[any(2)]!
          editor.prices.repriceLines()
        },
        currency() {
          const to = Object.keys(RATES)[any(3)]!
          // Its select rests until the last choice has been answered.
          choosing ??= editor.prices.chooseCurrency(to).finally(() => (choosing = undefined))
        },
        // From then on another currency is a question, of which the user thinks better.
        price: () => any(2) || editor.setPrice(typed!, 3),
      }
      steps.partner()
      steps.material()
      // Steps follow each other after at most 99 ms while an answer takes up to 119 ms, so they
      // overtake it. The 6 below is the number of steps and has to grow with them.
      for (let step = 0; step < 12; step++) {
        const name = Object.keys(steps)[any(6)] as keyof typeof steps
        log.push(name)
        steps[name]()
        await vi.advanceTimersByTimeAsync(any(100))
      }
      await vi.advanceTimersByTimeAsync(2000)

      const rate = rateOf(form.currency, form.orderDate)
      const price = priceOf(form.partnerId!, line!.materialId!, baseQty(line!), form.orderDate)
      // For example, partner 2, material 3, 12 pieces and USD on the second date give 2306 / 7.5 =
      // 307.4667. The rate is empty in CNY, hence the 1. The log names the steps if the two
      // differ.
      expect([line!.unitPrice, form.exchangeRate ?? 1], log.join()).toEqual([round4(price / rate), rate])
      screen.unmount()
    }
  },
)
