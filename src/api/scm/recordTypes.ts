import type { PageQuery } from '@/api/client'

/**
 * What the records of the supply chain have in common. Throughout it, quantities are in the material's base unit,
 * prices and amounts include tax, tax rates are percentages and dates are "YYYY-MM-DD".
 */
export interface LineMaterial {
  materialId: number
  materialCode: string
  materialName: string
  spec: string
  unit: string
}

/** 1 where the material is managed by batch or by serial number. */
export interface LineTracking {
  batchEnabled: number
  serialEnabled: number
}

export interface Created {
  createBy: number
  createByName: string
  createTime: string
}

/** What a document keeps of its approval. */
export interface Approved {
  flowInstanceId?: string | null
  approveBy?: number | null
  approveByName?: string | null
  approveTime?: string | null
}

/** Truthy when the document has gone to approval, falsy when the action took effect at once. */
export type SentToApproval = boolean | string | null

export interface DocumentQuery<Status> extends PageQuery {
  keyword?: string
  status?: Status
}
