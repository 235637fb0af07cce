import { suggestPutawayLocations } from '@/api/wms/location'
import { asAsked } from '../inputScope'

interface PutawayLine {
  materialId?: number | null
  batchNo?: string | null
}

/**
 * Writes the server's suggestions into the lines that have a material but no location, and answers how many. A material or
 * location that is chosen before they come counts; nothing is answered when that is another warehouse.
 */
export async function fillPutawayLocations<Field extends string = 'locationId'>(
  warehouse: () => number | null | undefined,
  lines: (PutawayLine & { [key in Field]?: number | null })[],
  field = 'locationId' as Field,
): Promise<number | undefined> {
  const warehouseId = warehouse()
  const open = lines.filter((line) => line.materialId && !line[field])
  if (!warehouseId || !open.length) return 0
  const unchanged = open.map((line) => asAsked(() => [line.materialId, line[field]]))
  const suggestions = await suggestPutawayLocations({
    warehouseId,
    lines: open.map(({ materialId, batchNo }) => ({ materialId: materialId!, batchNo: batchNo || null })),
  })
  if (warehouse() !== warehouseId) return undefined
  let filled = 0
  open.forEach((line, index) => {
    const locationId = suggestions[index]?.locationId
    if (!locationId || !unchanged[index]!()) return
    Object.assign(line, { [field]: locationId })
    filled++
  })
  return filled
}
