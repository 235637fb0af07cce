import { calcAvailableQty } from '@/utils/wms/helpers'
import { stockAt } from './stockAt'

interface PickedLine {
  /** The stock row's id. */
  key: string
  materialId: number
  /** What is free there. */
  max: number
}

/** For a form's `renew`: shows what is free now of the stock that was picked. Only a line that wants more stops the save. */
export async function renewFreeStock(
  warehouseId: number | null | undefined,
  lines: readonly PickedLine[],
): Promise<true> {
  const materialIds = [...new Set(lines.map(({ materialId }) => materialId))]
  const stock = await Promise.all(
    materialIds.map((materialId) => stockAt({ warehouseId: warehouseId!, materialId })),
  )
  const free = new Map(stock.flat().map((row) => [String(row.id), calcAvailableQty(row)]))
  for (const line of lines) line.max = free.get(line.key) ?? 0
  return true
}
