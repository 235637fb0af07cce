import type { DealerCatalogItem } from '@/api/scm/dealer'
import { toNumber } from '@/utils/number'
import { tierPrice } from '@/utils/scm/lines'

type Priced = Pick<DealerCatalogItem, 'price' | 'tiers' | 'minOrderQty'>

export const meetsMinimum = ({ minOrderQty }: Priced, qty: number) => qty >= toNumber(minOrderQty)

export const lineAmount = (item: Priced, qty: number) =>
  meetsMinimum(item, qty) ? tierPrice(item, qty) * qty : 0
