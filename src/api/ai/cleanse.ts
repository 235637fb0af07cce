/*
 * Types and requests for two AI helpers. For cleansing, a task is started on a source, its state
 * is fetched by id, and its suggestions are listed page by page, then applied or ignored by their
 * own ids. For imports, the headers of a workbook are matched with the columns of an import.
 */
import type { CleanseField, CleanseSuggestionKind, CleanseSuggestionStatus, CleanseTaskStatus } from '@/enums'
import { apiClient, type PageQuery, type PageResult } from '../client'

export interface CleanseSource {
  key: string
  label: string
  /** Labels by value. */
  categories?: Record<string, string> | null
  /** What it examines; none means all. */
  fields?: CleanseField[] | null
  canApply: boolean
  /** Applying a duplicate's suggestion disables that record. */
  supportsDisable: boolean
}

/**
 * Starting a task, listing tasks and fetching a single one all give this shape; only the single
 * one adds the counts of suggestions.
 */
export interface CleanseTask {
  id: number
  sourceKey: string
  sourceLabel: string
  keyword?: string | null
  status: CleanseTaskStatus
  phase?: string | null
  createTime: string
  createByName?: string | null
  totalSteps: number
  doneSteps: number
  recordCount: number
  groupCount: number
  duplicateCount: number
  normalizeCount: number
  missingCount: number
  tokens: number
  errorMessage?: string | null
  /** Not all records were examined. */
  truncated?: boolean
  failedSteps?: number
  discardedCount?: number
}

export interface CleanseTaskDetail {
  task: CleanseTask
  /**
   * One count for each pair of kind and status, so the total of a kind is the sum over its
   * statuses.
   */
  stats: { kind: CleanseSuggestionKind; status: CleanseSuggestionStatus; cnt: number }[]
}

export interface CleanseSuggestion {
  id: number
  kind: CleanseSuggestionKind
  status: CleanseSuggestionStatus
  recordName: string
  recordCode: string
  /** Of a duplicate: its group, and the record that stays. */
  groupNo?: number | null
  keepName?: string | null
  keepCode?: string | null
  field?: CleanseField | null
  oldValue?: string | null
  newValue?: string | null
  reason?: string | null
  /** In percent. */
  confidence?: number | null
  handledTime?: string | null
  handledByName?: string | null
}

export interface SuggestionQuery extends PageQuery {
  /** Joined by commas. */
  kinds: string
  status?: CleanseSuggestionStatus
  field?: CleanseField
  minConfidence?: number
  keyword?: string
}

/**
 * Success is told for each suggestion, so an answered request doesn't mean that everything was
 * applied.
 */
export interface CleanseOutcome {
  id: number
  success: boolean
  message?: string | null
}

const TASKS = '/ai/cleanse/tasks'

export const listCleanseSources = () => apiClient.get<CleanseSource[]>('/ai/cleanse/sources')
export const listCleanseTasks = (params: PageQuery) =>
  apiClient.get<PageResult<CleanseTask>>(TASKS, { params })
export const startCleanseTask = (body: { sourceKey: string; keyword?: string }) =>
  apiClient.post<CleanseTask>(TASKS, body)
export const getCleanseTask = (id: number) => apiClient.get<CleanseTaskDetail>(`${TASKS}/${id}`)
export const cancelCleanseTask = (id: number) => apiClient.post(`${TASKS}/${id}/cancel`)
export const listCleanseSuggestions = (id: number, params: SuggestionQuery) =>
  apiClient.get<PageResult<CleanseSuggestion>>(`${TASKS}/${id}/suggestions`, { params })
/**
 * Takes ids without their task. Callers have to look through the outcomes, as one can fail beside
 * others that succeed.
 */
export const applyCleanseSuggestions = (ids: number[]) =>
  apiClient.post<CleanseOutcome[]>('/ai/cleanse/suggestions/apply', { ids })
/**
 * Answers a single number instead of outcomes, so it can't tell which ids were affected.
 */
export const ignoreCleanseSuggestions = (ids: number[]) =>
  apiClient.post<number>('/ai/cleanse/suggestions/ignore', { ids })

/**
 * `samples[0][2]` is the first sample row's cell under `headers[2]`, so leaving out an empty cell
 * would shift the rest of its row.
 */
export interface ImportMappingRequest {
  columns: { key: string; title: string; required: boolean }[]
  headers: string[]
  /** Rows of cell texts in the order of the headers. */
  samples: string[][]
}

/**
 * Tied to the request by the header's text and the column's key, not by position.
 */
export interface ImportMapping {
  header: string
  /** Empty when no column fits. */
  key: string
  reason?: string
}

/** Asks which import column each header of a workbook means. */
export const mapImportColumns = (request: ImportMappingRequest) =>
  apiClient.post<{ mappings: ImportMapping[] }>('/ai/import/mapping', request, {
    timeout: 150_000,
    onlyReads: true,
  })
