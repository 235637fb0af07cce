/*
 * Writes the partner's default price, tax rate and price source into lines that have a material
 * and whose priceAuto is set. A change of partner or date reruns the lookup for a direct form's
 * lines, and callers run it through the returned function for lines of their choice.
 */
import { watch } from 'vue'
import { getDefaultPrices } from '@/api/scm/pricing'
import { asAsked, useInputScope } from '@/composables/inputScope'
import type { OrderKind } from '@/utils/scm/kinds'
import type { TradeForm, TradeFormLine } from './tradeForm'

/** Keeps the prices that nobody has typed at what the partner pays or asks; the result looks given lines up again. */
export function useDefaultPrices(kind: OrderKind, form: () => TradeForm, isDirect: () => boolean) {
  const inputs = useInputScope()

  const fillPrices = (lines: readonly TradeFormLine[]) => inputs.fills(findPrices(lines))

  async function findPrices(given: readonly TradeFormLine[]): Promise<void> {
    const doc = form()
    const { partnerId, bizDate } = doc
    const lines = given.filter(({ materialId, priceAuto }) => materialId && priceAuto)
    // Remembered from before the request, so a rate changed meanwhile is kept: asked at 13 and now
    // 9, it stays 9.
    const taxRates = lines.map(({ taxRate }) => taxRate)
    const isAsAsked = lines.map((line) =>
      asAsked(() => [doc.partnerId, doc.bizDate, line.materialId, line.qty]),
    )
    if (!lines.length || !partnerId) return

    const prices = await getDefaultPrices({
      kind,
      partnerId,
      materialIds: lines.map(({ materialId }) => materialId!),
      qtys: lines.map(({ qty }) => qty),
      date: bizDate,
    }).catch(() => null)

    // Answers are matched by position. A failed request gives null, and then no line is touched.
    lines.forEach((line, index) => {
      const found = prices?.[index]
      if (!isAsAsked[index]!() || !line.priceAuto) return
      if (found?.price == null || found.materialId !== line.materialId) return
      line.price = Number(found.price)
      if (line.taxRate === taxRates[index]) line.taxRate = found.taxRate ?? line.taxRate
      line.priceSource = found.source
    })
  }

  watch([() => form().partnerId, () => form().bizDate], () => isDirect() && fillPrices(form().items))
  return fillPrices
}
