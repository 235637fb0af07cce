import type { Ref } from 'vue'
import { listPriceHistory } from '@/api/scm/priceList'
import { BASE_CURRENCY } from '@/composables/fin/useCurrencies'
import { asAsked, whenTypingRests, type InputScope } from '@/composables/inputScope'
import { lookUpDefaultPrices, taxRateOf } from '@/composables/scm/defaultPrices'
import { PriceSource } from '@/enums'
import { round4 } from '@/utils/number'
import type { OrderKind } from '@/utils/scm/kinds'
import { baseQty, toLinePrice, type LineFields, type OrderFields } from './orderFields'
import type { SupplierTerms } from './useSupplierTerms'

/** Which price a line gets. Look-ups replace only prices that are automatic or empty, and only the newest counts. */
export function useLinePrices(
  kind: OrderKind,
  { form, inputs }: { form: Ref<OrderFields>; inputs: InputScope },
  supplier: SupplierTerms,
) {
  const lookupTypedPrice = whenTypingRests(inputs, (line: LineFields) => findSalesPrices([line]))

  return {
    lookupSalesPrices,
    applyPurchasePrice,
    lookupLastPrice,
    repriceLine,
    repriceLines,
    changeCurrency,
    isLastPriceUsable,
  }

  function lookupSalesPrices(lines: readonly LineFields[]): Promise<void> {
    return inputs.fills(findSalesPrices(lines))
  }

  async function findSalesPrices(lines: readonly LineFields[]): Promise<void> {
    const order = form.value
    if (kind !== 'sales' || order.salesContractId) return
    const question = {
      kind,
      partnerId: () => order.partnerId,
      date: () => order.orderDate,
      qty: baseQty,
    }
    await lookUpDefaultPrices(lines, question, (line, found) => {
      if (order.salesContractId) return
      line.listPrice = found?.priceSource === PriceSource.PRICE_LIST ? found.price : null
      if (!found || !(line.priceAuto || line.unitPrice == null)) return
      const { price, priceSource } = found
      Object.assign(line, { unitPrice: toLinePrice(order, line, price), priceSource, priceAuto: true })
    })
  }

  /** The contract's price, else the agreed one; without `force` the agreed one only fills what is empty. */
  function applyPurchasePrice(line: LineFields, force: boolean): void {
    const item = supplier.contractItemOf(line)
    const agreement = item ? undefined : supplier.agreementOf(line)
    const agreed = item ?? agreement
    line.contractItemId = item?.id ?? null
    line.minQty = agreement?.minQty || null
    if (!agreed) return
    if (item || force || line.unitPrice == null) {
      line.unitPrice = supplier.agreedPrice(line)
      line.priceAuto = true
    }
    line.taxRate = item?.taxRate ?? taxRateOf(line, agreed.taxRate)
  }

  /** Asks at once, but fills the price only when the `current` one has turned out not to exist. */
  async function lookupLastPrice(line: LineFields, current?: Promise<unknown>): Promise<void> {
    const order = form.value
    const [{ partnerId }, { materialId }] = [order, line]
    const isAsAsked = asAsked(() => [order.partnerId, line.materialId])
    line.lastPrice = undefined
    if (!materialId || !partnerId) return
    const [past] = await Promise.all([
      listPriceHistory({ kind, partnerId, materialId, limit: 1 }).catch(() => null),
      current,
    ])
    if (!past?.[0] || !isAsAsked()) return
    line.lastPrice = past[0]
    fillWithLastPrice(line)
  }

  function fillWithLastPrice(line: LineFields): void {
    const { lastPrice: last, unitPrice, unitRatio } = line
    if (!last || unitPrice != null || !isLastPriceUsable(line)) return
    line.unitPrice = round4(last.price * unitRatio)
    line.taxRate = taxRateOf(line, last.taxRate)
  }

  /** A price in another currency is only worth showing. */
  function isLastPriceUsable({ lastPrice }: LineFields): boolean {
    return (lastPrice?.currency || BASE_CURRENCY) === (form.value.currency || BASE_CURRENCY)
  }

  /** Another quantity or unit may have another price. */
  function repriceLine(line: LineFields): void {
    if (kind === 'sales') lookupTypedPrice(line)
    else if (line.priceAuto) line.unitPrice = supplier.agreedPrice(line) ?? line.unitPrice
  }

  function repriceLines(): void {
    const { items } = form.value
    const fillGaps = () => items.filter(({ priceAuto }) => priceAuto).forEach(fillWithLastPrice)
    if (kind === 'sales') return void inputs.fills(findSalesPrices(items).then(fillGaps))
    for (const line of items) if (line.priceAuto) applyPurchasePrice(line, true)
    fillGaps()
  }

  /** What was looked up is no price in another currency; the lines are priced anew as soon as its rate is known. */
  function changeCurrency(currency: string): void {
    if (currency === form.value.currency) return
    form.value.currency = currency
    for (const line of form.value.items) if (line.priceAuto) line.unitPrice = null
  }
}
