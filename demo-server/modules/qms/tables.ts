/*
 * Declares the stored shape of the quality records and one table for each. Names that belong to
 * other records, such as the material's or the supplier's, are left out of the stored types, so a
 * reader has to resolve them through the ids.
 */
import type { InspectionDetail } from '../../../src/api/mes/inspection.ts'
import type { CapaDetail } from '../../../src/api/qms/capa.ts'
import type { QualityClaim } from '../../../src/api/qms/claim.ts'
import type { Ncr } from '../../../src/api/qms/ncr.ts'
import type { Made } from '../../access.ts'
import { defineTable } from '../../state.ts'

type MaterialNames = 'materialCode' | 'materialName'

/**
 * The fields of `Made` are omitted first and then added back, so their types come from `Made` and
 * not from the API type.
 */
export interface StoredInspection extends Omit<InspectionDetail, MaterialNames | keyof Made>, Made {
  supplierId: number | null
  woId: number | null
  /** The movements that brought the inspected goods in. */
  movementIds: number[]
}

export interface StoredNcr extends Omit<Ncr, MaterialNames> {
  /** The holds that keep the goods frozen. */
  holdIds: number[]
}

export type StoredCapa = Omit<CapaDetail, 'ownerName'>

export interface StoredClaim extends Omit<QualityClaim, 'supplierName' | 'billNo'>, Made {
  billId: number | null
}

export const inspections = defineTable<StoredInspection>()
export const ncrs = defineTable<StoredNcr>()
export const capas = defineTable<StoredCapa>()
export const claims = defineTable<StoredClaim>()
