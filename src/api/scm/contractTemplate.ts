import { apiClient } from '@/api/client'

export type ContractTemplateKind = 'PURCHASE' | 'SALES' | 'GENERAL'

/** `title`, `content` and `footer` may hold placeholders in double braces. */
export interface ContractTemplateFields {
  name: string
  kind: ContractTemplateKind
  theme: string
  title: string
  content: string
  footer: string
  /** Points. */
  fontSize: number | null
  /** Millimetres. */
  margin: number | null
  enabled: boolean
}

export interface ContractTemplate extends ContractTemplateFields {
  id: number
  builtIn: boolean
}

export type ContractTemplateOption = Pick<ContractTemplate, 'id' | 'name' | 'kind' | 'builtIn'>

export interface ContractTemplateCatalog {
  variables: { key: string; group: string }[]
  themes: { key: string; accent: string; fill: string }[]
  /** What a new template starts from, one for each kind. */
  presets: ContractTemplateFields[]
}

const BASE = '/system/contract-template'

export const listContractTemplates = () => apiClient.get<ContractTemplate[]>(BASE)

export const getContractTemplateCatalog = () => apiClient.get<ContractTemplateCatalog>(`${BASE}/catalog`)

/** The enabled ones that suit such a contract. */
export const listContractTemplateOptions = (kind: 'PURCHASE' | 'SALES') =>
  apiClient.get<ContractTemplateOption[]>(`${BASE}/options`, { params: { kind } })

export const createContractTemplate = (body: ContractTemplateFields) =>
  apiClient.post<ContractTemplate>(BASE, body)

export const updateContractTemplate = (id: number, body: ContractTemplateFields) =>
  apiClient.put<ContractTemplate>(`${BASE}/${id}`, body)

export const deleteContractTemplate = (id: number) => apiClient.delete(`${BASE}/${id}`)

/** A PDF file, filled with sample data. */
export const previewContractTemplate = (body: ContractTemplateFields) =>
  apiClient.post<Blob>(`${BASE}/preview`, body, {
    responseType: 'blob',
    timeout: 60_000,
    silent: true,
    onlyReads: true,
  })
