import { apiClient } from '@/api/client'

export type ContractKind = 'purchase' | 'sales'

/** One link that was issued to the other party. */
export interface SigningRecord {
  id: number
  status: 'PENDING' | 'SIGNED' | 'REVOKED' | 'EXPIRED'
  signerName: string | null
  signedTime: string | null
  expiresTime: string
}

export interface SigningLink {
  url: string
  expiresTime: string
}

export interface CompanySignature {
  signerName: string
  /** A PNG picture as a data URL. */
  signature: string
  validDays: number
  /** Left out for the standard layout. */
  templateId?: number
}

/** What the holder of a link gets to see. */
export interface PublicContractView {
  name: string
  contractNo: string
  partnerName: string
  status: string
  expiresTime: string
  consent: string
  /** Goes back with the signature, so that nobody signs anything but what was shown. */
  snapshotDigest: string
  signerName: string | null
  signedTime: string | null
}

export interface PartySignature {
  signerName: string
  signature: string
  accepted: boolean
  snapshotDigest: string
}

/** The server lays out a PDF file meanwhile. */
const SLOW = { timeout: 60_000 }

const base = (kind: ContractKind, id: number) => `/scm/contract-signing/${kind}/${id}`

/** The newest first. */
export const listSigningRecords = (kind: ContractKind, id: number) =>
  apiClient.get<SigningRecord[]>(base(kind, id), { silent: true })

export const signAsCompany = (kind: ContractKind, id: number, body: CompanySignature) =>
  apiClient.post<SigningLink>(`${base(kind, id)}/company`, body, SLOW)

export const createSigningLink = (kind: ContractKind, id: number, validDays: number) =>
  apiClient.post<SigningLink>(`${base(kind, id)}/invite`, { validDays }, SLOW)

export const revokeSigningLink = (kind: ContractKind, id: number) =>
  apiClient.post(`${base(kind, id)}/revoke`)

export const reviseContract = (kind: ContractKind, id: number) => apiClient.post(`${base(kind, id)}/revise`)

export const getSigningRecordPdf = (kind: ContractKind, id: number, recordId: number) =>
  apiClient.get<Blob>(`${base(kind, id)}/${recordId}/pdf`, { responseType: 'blob' })

export const previewContractToSign = (kind: ContractKind, id: number, templateId?: number) =>
  apiClient.get<Blob>(`${base(kind, id)}/preview`, { ...SLOW, params: { templateId }, responseType: 'blob' })
