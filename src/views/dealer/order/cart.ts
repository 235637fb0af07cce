import type { DealerCatalogItem } from '@/api/scm/dealer'
import { toNumber } from '@/utils/number'

type Priced = Pick<DealerCatalogItem, 'price' | 'tiers' | 'minOrderQty'>

export const meetsMinimum = ({ minOrderQty }: Priced, qty: number) => qty >= toNumber(minOrderQty)

/** The price of the highest tier that the quantity reaches, in whatever order the tiers have come. */
export function tierPrice({ price, tiers }: Priced, qty: number): number {
  const reached = (tiers ?? []).filter(({ minQty }) => toNumber(minQty) <= qty)
  return toNumber(reached.toSorted((a, b) => b.minQty - a.minQty)[0]?.price ?? price)
}

export const lineAmount = (item: Priced, qty: number) =>
  meetsMinimum(item, qty) ? tierPrice(item, qty) * qty : 0
