import { suggestPutawayLocations } from '@/api/wms/location'

interface PutawayLine {
  materialId?: number | null
  batchNo?: string | null
}

/** Writes the server's suggestions into the lines that have a material but no location, and answers how many. */
export async function fillPutawayLocations<Field extends string = 'locationId'>(
  warehouseId: number | null | undefined,
  lines: (PutawayLine & { [key in Field]?: number | null })[],
  field = 'locationId' as Field,
): Promise<number> {
  const open = lines.filter((line) => line.materialId && !line[field])
  if (!warehouseId || !open.length) return 0
  const suggestions = await suggestPutawayLocations({
    warehouseId,
    lines: open.map(({ materialId, batchNo }) => ({ materialId: materialId!, batchNo: batchNo || null })),
  })
  let filled = 0
  open.forEach((line, index) => {
    const locationId = suggestions[index]?.locationId
    if (!locationId) return
    Object.assign(line, { [field]: locationId })
    filled++
  })
  return filled
}
