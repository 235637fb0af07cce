import type { Ref } from 'vue'
import { getDefaultPrices } from '@/api/scm/pricing'
import { PriceSource, TradeSide } from '@/enums'
import { fillsForm } from '@/utils/lookUps'
import type { LineFields, QuotationFields } from './quotation'

export interface QuotationPrices {
  /** One request for all the lines, by default those of the whole quotation. */
  refreshLinePrices: (lines?: readonly LineFields[]) => Promise<void>
  /** Saving right after a change waits for the price that belongs to it. */
  settled: () => Promise<unknown>
}

/** Gives default prices to the lines whose price is automatic or empty. */
export function useQuotationPrices(form: Ref<QuotationFields>): QuotationPrices {
  const underWay = new Set<Promise<unknown>>()

  return {
    refreshLinePrices: (lines) => fillsForm(fillPrices(lines)),
    settled: () => Promise.all(underWay),
  }

  async function fillPrices(given: readonly LineFields[] = form.value.items): Promise<void> {
    const { customerId, quoteDate } = form.value
    const lines = given.filter(({ materialId }) => materialId)
    if (!lines.length || !customerId) return
    const tickets = lines.map((line) => ++line.priceSeq)
    const request = getDefaultPrices({
      kind: TradeSide.SALES,
      partnerId: customerId,
      materialIds: lines.map(({ materialId }) => materialId!),
      qtys: lines.map(({ qty }) => qty || 1),
      date: quoteDate || undefined,
    }).catch(() => null)
    underWay.add(request)
    const answers = await request
    underWay.delete(request)

    for (const [index, line] of lines.entries()) {
      if (line.priceSeq !== tickets[index]) continue
      const found = answers?.[index]
      line.listPrice = null
      if (found?.price == null || found.materialId !== line.materialId) continue
      const price = Number(found.price)
      if (found.source === PriceSource.PRICE_LIST) line.listPrice = price
      if (!line.priceAuto && line.price != null) continue
      const taxRate = found.taxRate == null ? line.taxRate : Number(found.taxRate)
      Object.assign(line, { price, taxRate, priceAuto: true, priceSource: found.source })
    }
  }
}
