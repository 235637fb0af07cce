import { apiClient } from '../client'

export interface ImportMappingRequest {
  columns: { key: string; title: string; required: boolean }[]
  headers: string[]
  /** Rows of cell texts in the order of the headers. */
  samples: string[][]
}

export interface ImportMapping {
  header: string
  /** Empty when no column fits. */
  key: string
  reason?: string
}

/** Asks which import column each header of a workbook means. */
export const mapImportColumns = (request: ImportMappingRequest) =>
  apiClient.post<{ mappings: ImportMapping[] }>('/ai/import/mapping', request, { timeout: 150_000 })
