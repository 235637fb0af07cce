import { calcAvailableQty } from '@/utils/wms/helpers'
import { stockAt } from './stockAt'

interface PickedLine {
  /** The stock row's id. */
  key: string
  materialId: number
  /** What is free there. */
  max: number
}

/** For `isAsShown`: asks what is free now of the stock that was picked, shows it, and answers whether it is as it was. */
export async function isStillFree(warehouseId: number, lines: readonly PickedLine[]): Promise<boolean> {
  const materialIds = [...new Set(lines.map(({ materialId }) => materialId))]
  const stock = await Promise.all(materialIds.map((materialId) => stockAt({ warehouseId, materialId })))
  const free = new Map(stock.flat().map((row) => [String(row.id), calcAvailableQty(row)]))
  const isSame = lines.every(({ key, max }) => free.get(key) === max)
  for (const line of lines) line.max = free.get(line.key) ?? 0
  return isSame
}
