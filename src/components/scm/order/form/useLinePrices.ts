import type { Ref } from 'vue'
import { listPriceHistory } from '@/api/scm/priceList'
import { changeCurrency } from '@/composables/fin/changeCurrency'
import { BASE_CURRENCY, getExchangeRate } from '@/composables/fin/useCurrencies'
import { asAsked, whenTypingRests, type InputScope } from '@/composables/inputScope'
import { fillTaxRate, lookUpDefaultPrices, takeBackTerms } from '@/composables/scm/defaultPrices'
import { PriceSource } from '@/enums'
import { fillIn, fillOver, isFree } from '@/utils/fillIn'
import { round4 } from '@/utils/number'
import type { OrderKind } from '@/utils/scm/kinds'
import { USUAL_TAX_RATE } from '@/utils/scm/lines'
import { isTypedSince } from '@/utils/typedSince'
import { baseQty, toLinePrice, type LineFields, type OrderFields } from './orderFields'
import type { SupplierTerms } from './useSupplierTerms'

/** Which price a line gets. Look-ups replace only what was filled in, and only the newest counts. */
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
    chooseCurrency,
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
      const unitPrice = found && toLinePrice(order, line, found.price)
      // The lines are priced anew as soon as the order has a rate.
      if (unitPrice != null) fillIn(line, { unitPrice }, { priceSource: found!.priceSource })
    })
  }

  /** The contract's terms, else those agreed with the supplier, also over what was typed before these were `chosenAt`. */
  function applyPurchasePrice(line: LineFields, chosenAt = -Infinity): void {
    const item = supplier.contractItemOf(line)
    // A stored line keeps the terms of a contract that isn't on offer any more.
    if (!item && line.contractItemId) return
    const agreement = item ? undefined : supplier.agreementOf(line)
    line.contractItemId = item?.id ?? null
    line.minQty = agreement?.minQty || null
    const agreed = item ?? agreement
    if (!agreed) return leaveAgreement(line)
    /** A contract's terms replace anything, a supplier's what was filled in, or was typed before that supplier was chosen. */
    const mayReplace = (field: 'taxRate' | 'unitPrice') =>
      Boolean(item) || isFree(line, field) || !isTypedSince(line, field, chosenAt)
    if (mayReplace('taxRate')) fillOver(line, { taxRate: Number(agreed.taxRate ?? USUAL_TAX_RATE) })
    const unitPrice = supplier.agreedPrice(line)
    const priceSource = item ? null : PriceSource.SUPPLIER_PRICE
    if (unitPrice !== null && mayReplace('unitPrice')) fillOver(line, { unitPrice }, { priceSource })
  }

  /** What was agreed doesn't hold on the order's date. */
  function leaveAgreement(line: LineFields): void {
    if (line.priceSource !== PriceSource.SUPPLIER_PRICE) return
    takeBackTerms(line, 'unitPrice')
    fillWithLastPrice(line)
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
    fillIn(line, { unitPrice: round4(last.price * unitRatio) }, { priceSource: null })
    fillTaxRate(line, last.taxRate)
  }

  /** A price in another currency is only worth showing. */
  function isLastPriceUsable({ lastPrice }: LineFields): boolean {
    return (lastPrice?.currency || BASE_CURRENCY) === (form.value.currency || BASE_CURRENCY)
  }

  /** Another quantity or unit may have another price. */
  function repriceLine(line: LineFields): void {
    if (kind === 'sales') lookupTypedPrice(line)
    else applyPurchasePrice(line)
  }

  function repriceLines(): void {
    const { items } = form.value
    const fillGaps = () => items.forEach(fillWithLastPrice)
    if (kind === 'sales') return void inputs.fills(findSalesPrices(items).then(fillGaps))
    for (const line of items) applyPurchasePrice(line)
    fillGaps()
  }

  /** Whether the price was looked up, and will be again. That of a contract which the order has left was not. */
  function isLookedUp(line: LineFields): boolean {
    const { priceSource, lastPrice } = line
    return isFree(line, 'unitPrice') && Boolean(priceSource || lastPrice || supplier.agreementOf(line))
  }

  /** What was looked up is no price in another currency; the lines are priced anew as soon as its rate is known. */
  async function chooseCurrency(currency: string): Promise<void> {
    const order = form.value
    if (currency === order.currency) return
    const filled = order.items.filter(isLookedUp).map((line) => ({ line, unitPrice: line.unitPrice }))
    for (const { line } of filled) line.unitPrice = null
    const { orderDate } = order
    if ((await inputs.fills(changeCurrency(order, currency, orderDate))) !== 'cancelled') return
    // The user has thought better of it. Another day or another partner's prices may have come meanwhile.
    if (order.orderDate !== orderDate)
      order.exchangeRate = await inputs.fills(getExchangeRate(order.currency, order.orderDate))
    for (const { line, unitPrice } of filled) fillIn(line, { unitPrice })
    repriceLines()
  }
}
