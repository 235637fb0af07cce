/*
 * Prices the lines of a dealer's cart and keeps ordered products in sight during a search. A
 * quantity below the minimum comes to 0 before any tier is looked up.
 */
import type { DealerCatalogItem } from '@/api/scm/dealer'
import { toNumber } from '@/utils/number'
import { calcLineAmount, tierPrice } from '@/utils/scm/lines'

type Priced = Pick<DealerCatalogItem, 'price' | 'tiers' | 'minOrderQty'>

/**
 * The minimum itself is enough: with 5, a quantity of 4 fails and 5 passes.
 */
export const meetsMinimum = ({ minOrderQty }: Priced, qty: number) => qty >= toNumber(minOrderQty)

export const lineAmount = (item: Priced, qty: number) =>
  meetsMinimum(item, qty) ? calcLineAmount(qty, tierPrice(item, qty)) : 0

/** What has a quantity stays listed, above what a search has found. */
export function withOrdered<Item extends Pick<DealerCatalogItem, 'materialId'>>(
  found: readonly Item[],
  all: readonly Item[],
  quantities: ReadonlyMap<number, number | null>,
): Item[] {
  // Ordered products that were also found keep their place among the results, so they are not
  // listed twice. A quantity of 0 or null does not count as ordered.
  const listed = new Set(found.map(({ materialId }) => materialId))
  const ordered = all.filter(({ materialId }) => !listed.has(materialId) && quantities.get(materialId))
  return [...ordered, ...found]
}
