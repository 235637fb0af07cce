/*
 * Works out how worn a mold is, which movements its status allows, and the names of its products.
 * Percentage and state are computed separately from the same counts, so rounding for display
 * doesn't shift a limit. The product names need the server's search only when the joined text
 * can't be split to match the ids.
 */
import type { MoldRecord, MoldAction } from '@/api/mes/mold'
import { listMaterialOptions } from '@/api/wms/material'
import { unnamed } from '@/composables/useOffer'
import { MoldStatus } from '@/enums'
import { dotted } from '@/utils/format'

type Wear = Pick<MoldRecord, 'usedCount' | 'designLife' | 'warnRatio'>

/**
 * Rounded to one decimal: 2 of 3 shots is 666.7, rounded to 667, hence 66.7. A design life of null
 * or 0 gives undefined instead of a division.
 */
export const moldLifePercent = ({ usedCount, designLife }: Wear) =>
  designLife ? Math.min(Math.round((usedCount / designLife) * 1000) / 10, 100) : undefined

export function moldLifeState({ usedCount, designLife, warnRatio }: Wear) {
  if (!designLife) return 'normal'
  // Asked before the warning, since a worn-out mold normally meets that condition too.
  if (usedCount >= designLife) return 'exhausted'
  // Compares the raw counts: at a ratio of 90, 8996 of 10000 shots shows as 90% but is still
  // normal.
  return usedCount * 100 >= designLife * Number(warnRatio) ? 'warning' : 'normal'
}

export const currentUse = ({ woNo, equipmentName }: MoldRecord) => dotted(woNo || '-', equipmentName)

/**
 * A movement is open to a mold whose status is in from.
 */
interface Movement {
  action: MoldAction
  from: MoldStatus[]
  perm: string
  isMain?: boolean
}

/**
 * Of the movements that start from one status, exactly one is marked as main: issue when
 * available, return when in use, repaired when under repair.
 */
export const MOVEMENTS: Movement[] = [
  { action: 'scrap', from: [MoldStatus.AVAILABLE, MoldStatus.REPAIR], perm: 'mes:mold:edit' },
  { action: 'repair', from: [MoldStatus.AVAILABLE], perm: 'mes:mold:edit' },
  { action: 'issue', from: [MoldStatus.AVAILABLE], perm: 'mes:mold:issue', isMain: true },
  { action: 'return', from: [MoldStatus.IN_USE], perm: 'mes:mold:issue', isMain: true },
  { action: 'repaired', from: [MoldStatus.REPAIR], perm: 'mes:mold:edit', isMain: true },
]

/**
 * The products' names in the order of their ids. The server joins them by "、", which a name may hold too: then the
 * pieces don't pair with the ids, and the products are looked up by them.
 */
export async function productLabels({
  productIds,
  productNames,
}: Pick<MoldRecord, 'productIds' | 'productNames'>) {
  // Splitting an empty text would give one empty piece, which could pass for the name of a single
  // product.
  const pieces = productNames ? productNames.split('、') : []
  if (pieces.length === productIds.length) return pieces
  // With one product the whole text is its name, whatever separators it holds.
  if (productIds.length === 1 && productNames) return [productNames]
  // Repeated pieces are searched once, and a search that fails costs only its own results. A piece
  // is part of a name, so "上盖" can still find "上盖、下盖组件".
  const searches = await Promise.allSettled([...new Set(pieces)].map((piece) => listMaterialOptions(piece)))
  const found = searches.flatMap((search) => (search.status === 'fulfilled' ? search.value : []))
  // Going through the ids restores their order and drops products that merely contain a piece; an
  // id that wasn't found gets the substitute label.
  return productIds.map((id) => found.find((product) => product.id === id)?.name ?? unnamed())
}
