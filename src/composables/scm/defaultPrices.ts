import { getDefaultPrices } from '@/api/scm/pricing'
import { asAsked } from '@/composables/inputScope'
import type { PriceSource } from '@/enums'

interface PricedLine {
  materialId?: number | null
  taxRate?: number | null
}

interface Question<Line> {
  /** "sales" or "purchase", in any case. */
  kind: string
  partnerId: () => number | null | undefined
  date: () => string | null | undefined
  /** In the base unit. */
  qty: (line: Line) => number | null | undefined
}

interface FoundPrice {
  price: number
  /** The line's own where none was found, or another was typed meanwhile. */
  taxRate: number | null | undefined
  priceSource: PriceSource | null
}

/**
 * What the partner pays or asks by default, by one request for all the lines. `fill` gets each line whose price would still be
 * asked for in the same way, with nothing where none was found or the request has failed.
 */
export async function lookUpDefaultPrices<Line extends PricedLine>(
  given: readonly Line[],
  { kind, partnerId, date, qty }: Question<Line>,
  fill: (line: Line, found: FoundPrice | undefined) => void,
): Promise<void> {
  const lines = given.filter(({ materialId }) => materialId)
  const partner = partnerId()
  if (!lines.length || !partner) return
  const asked = lines.map((line) => ({
    line,
    typedTaxRate: line.taxRate,
    isAsAsked: asAsked(() => [partnerId(), date(), line.materialId, qty(line)]),
  }))
  const answer = await getDefaultPrices({
    kind,
    partnerId: partner,
    materialIds: lines.map(({ materialId }) => materialId!),
    qtys: lines.map((line) => qty(line) || 1),
    date: date() || undefined,
  }).catch(() => null)

  for (const [index, { line, typedTaxRate, isAsAsked }] of asked.entries()) {
    if (!isAsAsked()) continue
    const found = answer?.[index]
    if (found?.price == null || found.materialId !== line.materialId) {
      fill(line, undefined)
      continue
    }
    const { price, taxRate, source } = found
    const keepsTaxRate = taxRate == null || line.taxRate !== typedTaxRate
    fill(line, {
      price: Number(price),
      taxRate: keepsTaxRate ? line.taxRate : Number(taxRate),
      priceSource: source,
    })
  }
}
