import { shallowReactive } from 'vue'
import { listMaterialUnits } from '@/api/wms/material'
import type { LineFields, PackUnit } from './orderFields'

/** The packs that a form's materials come in: one request for each material, when its first line shows. */
export function useMaterialUnits() {
  const known = shallowReactive(new Map<number, PackUnit[]>())
  const asked = new Set<number>()

  return { load, of, clear }

  async function load(materialId?: number | null): Promise<void> {
    if (!materialId || asked.has(materialId)) return
    asked.add(materialId)
    try {
      const units = (await listMaterialUnits(materialId)) ?? []
      known.set(
        materialId,
        units.map(({ unit, ratio }) => ({ unit, ratio: Number(ratio) })),
      )
    } catch {
      asked.delete(materialId)
    }
  }

  function of({ materialId, ownUnit }: LineFields): PackUnit[] {
    const units = known.get(materialId!) ?? []
    return !ownUnit || units.some(({ unit }) => unit === ownUnit.unit) ? units : [...units, ownUnit]
  }

  function clear(): void {
    known.clear()
    asked.clear()
  }
}
