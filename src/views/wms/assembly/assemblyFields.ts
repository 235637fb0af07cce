/*
 * Holds the form of an assembly document: a kit, how many of it, and its components. A document
 * comes in by toFields and leaves by toPayload, while loadKitFromBom fills the components from a
 * bill of materials. Each component remembers how much one kit needs, so when the number of kits
 * changes, partsBehind finds the lines that no longer fit and followKits corrects them. That
 * depends on quantities being set through the fill-in helpers, which tell a filled value from a
 * typed one.
 */
import { getBom, listMaterialBoms } from '@/api/mes/bom'
import type { AssemblyDoc, AssemblyPart, AssemblyPartPayload, AssemblyPayload } from '@/api/wms/assembly'
import { getMaterial, type MaterialOption } from '@/api/wms/material'
import { generateRowKey } from '@/composables/useLineItems'
import { AssemblyKind } from '@/enums'
import { getTodayDate } from '@/utils/date'
import { filledIn, fillOver, isFree } from '@/utils/fillIn'
import { round4 } from '@/utils/number'
import { materialText } from '@/utils/wms/helpers'

/** The kit, or one of its components. */
export interface PartFields extends Partial<Omit<AssemblyPart, 'materialId' | 'spec'>> {
  materialId?: number | null
  spec?: string | null
  batchNo: string
  serialNos: string
}

/**
 * The key identifies the row in the form and isn't part of the payload.
 */
export interface ComponentFields extends PartFields {
  key: string
  /** How much of it one kit has. */
  perKit?: number
}

export interface AssemblyFields extends PartFields {
  kind: AssemblyKind
  warehouseId?: number | null
  warehouseName?: string
  bizDate: string
  remark: string
  items: ComponentFields[]
}

export const emptyFields = (): AssemblyFields => ({
  kind: AssemblyKind.ASSEMBLE,
  bizDate: getTodayDate(),
  remark: '',
  qty: 1,
  batchNo: '',
  serialNos: '',
  items: [],
})

export const newComponent = (): ComponentFields => ({ key: generateRowKey(), batchNo: '', serialNos: '' })

export const partLabel = (part: Pick<PartFields, 'materialCode' | 'materialName' | 'spec'>): string =>
  materialText(part) + (part.spec ? `（${part.spec}）` : '')

/**
 * Later spreads win, so the cleaned values replace the raw ones. Stored quantities are marked as
 * filled in, which lets them follow the kits until somebody types. Without a number of kits there
 * is no quantity per kit, and the line follows nothing.
 */
export const toFields = (doc: AssemblyDoc): AssemblyFields => ({
  ...doc,
  ...partFields(doc),
  remark: doc.remark ?? '',
  items: doc.items.map((part) => ({
    ...newComponent(),
    ...partFields(part),
    ...filledIn({ qty: Number(part.qty) }),
    perKit: Number(doc.qty) ? Number(part.qty) / Number(doc.qty) : undefined,
  })),
})

/**
 * The payload is built from named fields, so names, units and row keys stay behind. The warehouse,
 * the materials and the quantities must have been filled in before, as nothing here checks them.
 */
export function toPayload(form: AssemblyFields): AssemblyPayload {
  const { kind, warehouseId, bizDate, remark, items } = form
  const head = { kind, warehouseId: warehouseId!, bizDate, remark: remark || null }
  return { ...head, ...partPayload(form), items: items.map(partPayload) }
}

/** The batch and the serial numbers of the material before don't belong to this one. */
export function applyMaterial(part: PartFields, material: MaterialOption): void {
  const {
    id: materialId,
    code: materialCode,
    name: materialName,
    spec,
    unit,
    batchEnabled,
    serialEnabled,
  } = material
  // On a first choice there is no code yet, so a batch typed before the material was picked is
  // kept.
  if (part.materialCode && part.materialCode !== materialCode)
    Object.assign(part, { batchNo: '', serialNos: '' })
  Object.assign(part, { materialId, materialCode, materialName, spec, unit, batchEnabled, serialEnabled })
}

/** The components for another number of kits, unless somebody has typed how much of them there is. */
export const partsBehind = ({ qty, items }: AssemblyFields): ComponentFields[] =>
  items.filter((part) => qty && part.perKit && isFree(part, 'qty') && part.qty !== qtyFor(part, qty))

/**
 * Meant for the lines that partsBehind answers, which leaves out the typed ones.
 */
export function followKits(parts: ComponentFields[], kits: number): void {
  for (const part of parts) fillOver(part, { qty: qtyFor(part, kits) })
}

/**
 * Both the check and the filling round here, to four decimals. If they rounded differently, a line
 * just filled would still seem to be behind.
 */
const qtyFor = ({ perKit = 0 }: ComponentFields, kits: number) => round4(perKit * kits)

/** The components of so many kits by the default bill of materials, without its losses; null where there is none. */
export async function loadKitFromBom(kitId: number, kits: number) {
  // Whoever may not read the bills is told the same as where there are none.
  const versions = await listMaterialBoms(kitId).catch(() => undefined)
  // The bill marked as default, or else the first one. An empty list gives none.
  const chosen = versions?.find(({ isDefault }) => isDefault === 1) ?? versions?.[0]
  if (!chosen) return null
  // Unlike the list, a failure here isn't caught and reaches the caller.
  const { version, items } = await getBom(chosen.id)
  const components = items.map(
    async ({ materialId, materialCode, materialName, spec, unit, qty }): Promise<ComponentFields> => {
      // A material that can't be read still gives a line, just without its batch and serial
      // settings.
      const { batchEnabled, serialEnabled } = (await getMaterial(materialId).catch(() => undefined)) ?? {}
      const material = {
        materialId,
        materialCode,
        materialName,
        spec,
        unit: unit ?? '',
        batchEnabled,
        serialEnabled,
      }
      // The quantity per kit stays unrounded, so that changing the kits doesn't pile up rounding
      // errors: 0.33333 gives 1 for 3 kits and 3.3333 for 10.
      return { ...newComponent(), ...filledIn({ ...material, qty: round4(qty * kits) }), perKit: qty }
    },
  )
  // The materials are read side by side, and the lines keep the order of the bill.
  return { version: version ?? '', components: await Promise.all(components) }
}

/**
 * Quantities may come as texts and become numbers; missing batches and serial numbers become empty
 * strings for the inputs.
 */
const partFields = (part: AssemblyPart): PartFields => ({
  ...part,
  qty: Number(part.qty),
  locationId: part.locationId || null,
  batchNo: part.batchNo ?? '',
  serialNos: part.serialNos ?? '',
})

/**
 * The way back: what is empty in the form is sent as null.
 */
const partPayload = (part: PartFields): AssemblyPartPayload => ({
  materialId: part.materialId!,
  qty: part.qty!,
  locationId: part.locationId || null,
  batchNo: part.batchNo || null,
  serialNos: part.serialNos || null,
})
