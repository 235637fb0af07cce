/*
 * Fills sales prices into quotation lines by asking for the defaults that fit customer, date and
 * quantity, and tracks the requests in the given input scope.
 */
import type { Ref } from 'vue'
import type { InputScope } from '@/composables/inputScope'
import { lookUpDefaultPrices } from '@/composables/scm/defaultPrices'
import { PriceSource, TradeSide } from '@/enums'
import { fillIn } from '@/utils/fillIn'
import type { LineFields, QuotationFields } from './quotation'

/** The result looks up the prices of the given lines, or of all. */
export function useQuotationPrices({ form, inputs }: { form: Ref<QuotationFields>; inputs: InputScope }) {
  return (lines: readonly LineFields[] = form.value.items): Promise<void> => {
    // Held here so that the getters below keep to this quotation if the form's value is replaced
    // meanwhile.
    const quotation = form.value
    const question = {
      kind: TradeSide.SALES,
      partnerId: () => quotation.customerId,
      date: () => quotation.quoteDate,
      qty: (line: LineFields) => line.qty,
    }
    return inputs.fills(
      lookUpDefaultPrices(lines, question, (line, found) => {
        // Resets the list price whenever the answer is missing or has another source.
        line.listPrice = found?.priceSource === PriceSource.PRICE_LIST ? found.price : null
        if (found) fillIn(line, { price: found.price }, { priceSource: found.priceSource })
      }),
    )
  }
}
