import { getDefaultPrices } from '@/api/scm/pricing'
import { asAsked } from '@/composables/inputScope'
import type { PriceSource } from '@/enums'
import { noteTyped } from '@/utils/typedSince'

interface TaxedLine {
  taxRate?: number | null
  /** The tax rate follows the look-ups until the user types one. */
  taxAuto?: boolean
}

interface PricedLine extends TaxedLine {
  materialId?: number | null
  priceSource?: PriceSource | null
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
  priceSource: PriceSource | null
}

/**
 * What the partner pays or asks by default, by one request for all the lines. `fill` gets each line whose price would still be
 * asked for in the same way, with nothing where none was found or the request has failed. The tax rate follows by itself, since
 * a price that was typed before the answer came says nothing about it.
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
    isAsAsked: asAsked(() => [partnerId(), date(), line.materialId, qty(line)]),
  }))
  const answer = await getDefaultPrices({
    kind,
    partnerId: partner,
    materialIds: lines.map(({ materialId }) => materialId!),
    qtys: lines.map((line) => qty(line) || 1),
    date: date() || undefined,
  }).catch(() => null)

  for (const [index, { line, isAsAsked }] of asked.entries()) {
    if (!isAsAsked()) continue
    const found = answer?.[index]
    if (found?.price == null || found.materialId !== line.materialId) {
      // The price that stays was somebody else's, or that of another day.
      line.priceSource = null
      fill(line, undefined)
      continue
    }
    const { price, taxRate, source } = found
    line.taxRate = taxRateOf(line, taxRate)
    fill(line, { price: Number(price), priceSource: source })
  }
}

/** The one that was found, unless the line has one of its own. */
export const taxRateOf = ({ taxRate, taxAuto }: TaxedLine, found?: number | null) =>
  found != null && (taxAuto || taxRate == null) ? Number(found) : taxRate

export function typeTaxRate(line: TaxedLine, taxRate: number | null): void {
  Object.assign(line, { taxRate, taxAuto: false })
  noteTyped(line, 'taxRate')
}
