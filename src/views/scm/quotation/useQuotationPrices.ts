import type { Ref } from 'vue'
import { getDefaultPrices } from '@/api/scm/pricing'
import { asAsked, type InputScope } from '@/composables/inputScope'
import { PriceSource, TradeSide } from '@/enums'
import type { LineFields, QuotationFields } from './quotation'

/**
 * The result gives default prices to the lines whose price is automatic or empty: by one request for all the lines, by
 * default those of the whole quotation.
 */
export function useQuotationPrices({ form, inputs }: { form: Ref<QuotationFields>; inputs: InputScope }) {
  return (lines?: readonly LineFields[]): Promise<void> => inputs.fills(fillPrices(lines))

  async function fillPrices(given: readonly LineFields[] = form.value.items): Promise<void> {
    const quotation = form.value
    const { customerId, quoteDate } = quotation
    const lines = given.filter(({ materialId }) => materialId)
    if (!lines.length || !customerId) return
    const taxRates = lines.map(({ taxRate }) => taxRate)
    const isAsAsked = lines.map((line) =>
      asAsked(() => [quotation.customerId, quotation.quoteDate, line.materialId, line.qty]),
    )
    const answers = await getDefaultPrices({
      kind: TradeSide.SALES,
      partnerId: customerId,
      materialIds: lines.map(({ materialId }) => materialId!),
      qtys: lines.map(({ qty }) => qty || 1),
      date: quoteDate || undefined,
    }).catch(() => null)

    for (const [index, line] of lines.entries()) {
      if (!isAsAsked[index]!()) continue
      const found = answers?.[index]
      line.listPrice = null
      if (found?.price == null || found.materialId !== line.materialId) continue
      const price = Number(found.price)
      if (found.source === PriceSource.PRICE_LIST) line.listPrice = price
      if (!line.priceAuto && line.price != null) continue
      const isTyped = line.taxRate !== taxRates[index]
      const taxRate = isTyped || found.taxRate == null ? line.taxRate : Number(found.taxRate)
      Object.assign(line, { price, taxRate, priceAuto: true, priceSource: found.source })
    }
  }
}
