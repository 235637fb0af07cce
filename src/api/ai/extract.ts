import { apiClient } from '../client'
import type { AiTokens } from './config'

/** A kind of record that a document can be read into. */
export interface AiExtractTarget {
  key: string
  label: string
}

export interface AiExtractCandidate extends AiExtractTarget {
  /** From 0 to 1. */
  confidence: number
  reason?: string | null
}

export interface AiWarning {
  /** The doubtful field of the form, such as `partnerId` or `items[0].qty`. */
  field: string
  message: string
}

export interface AiExtraction extends Partial<AiTokens> {
  /** The key of the form that it is meant for, and the page that holds this form. */
  form: string
  route: string
  label: string
  /** How the content was read. */
  source: string
  /** What was read: single values and lists of rows. */
  extracted: Record<string, unknown>
  /** The same under the form's own field names. */
  data?: Record<string, unknown> | null
  warnings: AiWarning[]
}

/** Reading pictures takes minutes. */
const READING = { timeout: 300_000, onlyReads: true }

export const listExtractTargets = () => apiClient.get<AiExtractTarget[]>('/ai/extract/targets')

/** The likeliest first. */
export const detectExtractTarget = (text: string, files: readonly File[]) =>
  apiClient.post<AiExtractCandidate[]>('/ai/extract/detect', buildExtractForm('', text, files), READING)

export const extractDocument = (target: string, text: string, files: readonly File[]) =>
  apiClient.post<AiExtraction>('/ai/extract', buildExtractForm(target, text, files), READING)

function buildExtractForm(target: string, text: string, files: readonly File[]): FormData {
  const form = new FormData()
  if (target) form.append('target', target)
  if (text) form.append('text', text)
  for (const file of files) form.append('files', file)
  return form
}
