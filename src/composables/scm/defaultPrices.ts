import { getDefaultPrices } from '@/api/scm/pricing'
import type { MaterialOption } from '@/api/wms/material'
import { asAsked } from '@/composables/inputScope'
import type { PriceSource } from '@/enums'
import { fillIn } from '@/utils/fillIn'
import { USUAL_TAX_RATE } from '@/utils/scm/lines'
import { isTypedSince, noteTyped } from '@/utils/typedSince'

interface PricedLine {
  materialId?: number | null
  materialLabel?: string
  materialCode?: string
  taxRate?: number | null
  /** Where the price is from; nothing once somebody has entered one. */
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
      // The price that stays was that of another day or quantity.
      line.priceSource = null
      fill(line, undefined)
      continue
    }
    const { price, taxRate, source } = found
    fillTaxRate(line, taxRate)
    fill(line, { price: Number(price), priceSource: source })
  }
}

export function typeTaxRate(line: PricedLine, taxRate: number | null): void {
  line.taxRate = taxRate
  noteTyped(line, 'taxRate')
}

/** Terms that name no rate have the usual one. */
export const fillTaxRate = (line: PricedLine, rate?: number | null) =>
  fillIn(line, { taxRate: Number(rate ?? USUAL_TAX_RATE) })

type Priced<Field extends string> = PricedLine & { [Name in Field]?: number | null }

/** For another partner: what was filled in were the terms of the last one. */
export function takeBackTerms<Field extends string>(line: Priced<Field>, price: Field): void {
  fillIn<PricedLine & Record<string, unknown>>(line, { [price]: null }, { priceSource: null })
  fillTaxRate(line)
}

/**
 * For another material, whose price and tax rate those of the last one are not, whoever has entered them. What was there before
 * any material, or was typed while this one was looked up, is meant for it.
 */
export function clearTerms<Field extends string>(
  line: Priced<Field>,
  price: Field,
  { chosenAt }: { chosenAt?: number },
): void {
  const hadMaterial = Boolean(line.materialLabel || line.materialCode)
  for (const field of [price, 'taxRate'] as const)
    if (hadMaterial && !isTypedSince(line, field, chosenAt)) Object.assign(line, { [field]: null })
}

/** The same where each line has a tax rate. */
export function takeAwayTerms<Field extends string>(
  line: Priced<Field>,
  price: Field,
  material: { chosenAt?: number },
): void {
  clearTerms(line, price, material)
  takeBackTerms(line, price)
}

/** What a line takes over of its new material, without the terms of the last one. */
export function takeMaterial(
  line: Priced<'price'>,
  material: Pick<MaterialOption, 'unit' | 'serialEnabled'> & { label: string; chosenAt?: number },
): void {
  takeAwayTerms(line, 'price', material)
  const { label: materialLabel, unit, serialEnabled } = material
  Object.assign(line, { materialLabel, unit, serialEnabled })
}
