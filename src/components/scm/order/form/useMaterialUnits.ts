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

  /** The line's own pack keeps its size, whatever the material's has become. */
  function of({ materialId, ownUnit }: LineFields): PackUnit[] {
    const units = known.get(materialId!) ?? []
    if (!ownUnit) return units
    const isKnown = units.some(({ unit }) => unit === ownUnit.unit)
    return isKnown ? units.map((each) => (each.unit === ownUnit.unit ? ownUnit : each)) : [...units, ownUnit]
  }

  function clear(): void {
    known.clear()
    asked.clear()
  }
}
