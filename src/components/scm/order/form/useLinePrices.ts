import type { Ref } from 'vue'
import { listPriceHistory } from '@/api/scm/priceList'
import { getDefaultPrices } from '@/api/scm/pricing'
import { BASE_CURRENCY } from '@/composables/fin/useCurrencies'
import { asAsked, whenTypingRests, type InputScope } from '@/composables/inputScope'
import { PriceSource, TradeSide } from '@/enums'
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
    isLastPriceUsable,
  }

  /** One request for all the lines. A failure leaves their prices as they are. */
  function lookupSalesPrices(lines: readonly LineFields[]): Promise<void> {
    return inputs.fills(findSalesPrices(lines))
  }

  async function findSalesPrices(given: readonly LineFields[]): Promise<void> {
    const order = form.value
    const { partnerId } = order
    const lines = given.filter(({ materialId }) => materialId)
    if (kind !== 'sales' || order.salesContractId || !lines.length || !partnerId) return
    const taxRates = lines.map(({ taxRate }) => taxRate)
    const isAsAsked = lines.map((line) =>
      asAsked(() => [order.partnerId, order.orderDate, line.materialId, baseQty(line)]),
    )
    const found = await getDefaultPrices({
      kind: TradeSide.SALES,
      partnerId,
      materialIds: lines.map(({ materialId }) => materialId!),
      qtys: lines.map((line) => baseQty(line) || 1),
      date: order.orderDate || undefined,
    }).catch(() => null)
    if (!found || order.salesContractId) return

    for (const [index, line] of lines.entries()) {
      if (!isAsAsked[index]!()) continue
      const { price, taxRate, source } = (found[index]?.materialId === line.materialId && found[index]) || {}
      line.listPrice = source === PriceSource.PRICE_LIST ? price : null
      if (price == null || !(line.priceAuto || line.unitPrice == null)) continue
      line.unitPrice = toLinePrice(order, line, price)
      if (line.taxRate === taxRates[index]) line.taxRate = taxRate ?? line.taxRate
      line.priceAuto = true
      line.priceSource = source
    }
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
    if (item || force || line.taxRate == null) line.taxRate = agreed.taxRate ?? line.taxRate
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
    const last = past?.[0]
    if (!last || !isAsAsked()) return
    line.lastPrice = last
    if (line.unitPrice != null || !isLastPriceUsable(line)) return
    line.unitPrice = round4(last.price * line.unitRatio)
    line.taxRate = last.taxRate ?? line.taxRate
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
    if (kind === 'sales') void lookupSalesPrices(items)
    else for (const line of items) if (line.priceAuto) applyPurchasePrice(line, true)
  }
}
