/*
 * Sends the calls that inspect, store, publish, withdraw, delete and download app packages under
 * one base path. Both uploads build their multipart body with `withFile`, and the calls that move
 * or read a whole package share one long timeout. The two inspections answer the same shape,
 * whether the package is a local file or that of a stored release.
 */
import type { AxiosRequestConfig } from 'axios'
import { apiClient, type PageQuery, type PageResult } from '../client'

/** What the server reads from a package. */
export interface ApkInspection {
  versionName: string
  versionCode: number
  minSdkVersion: number
  packageName: string
  bytes: number
  sha256: string
  certificateSha256: string
}

export interface AppReleaseDraft {
  notes: string
  /** Users of older versions must update before they can go on. */
  forceUpdate: boolean
}

export interface AppRelease extends ApkInspection, AppReleaseDraft {
  id: number
  status: 'DRAFT' | 'PUBLISHED' | 'WITHDRAWN'
  publishedAt?: string | null
  metadataVerified?: boolean
  metadataError?: string | null
}

/**
 * Leaves callers cancelling and upload progress only; the timeout stays fixed here.
 */
type Transfer = Pick<AxiosRequestConfig, 'signal' | 'onUploadProgress'>

const BASE = '/system/app-release'
/**
 * Three minutes, in milliseconds.
 */
const timeout = 180_000

/**
 * Form parts are text, so callers must turn other values into strings first, as `createAppRelease`
 * does with its boolean.
 */
function withFile(file: File, fields: Record<string, string> = {}): FormData {
  const form = new FormData()
  form.append('file', file)
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  return form
}

export const listAppReleases = (params: PageQuery) => apiClient.get<PageResult<AppRelease>>(BASE, { params })

export const inspectApkUpload = (file: File, transfer?: Transfer) =>
  apiClient.post<ApkInspection>(`${BASE}/inspect`, withFile(file), { ...transfer, timeout, silent: true })
export const inspectAppRelease = (id: number, transfer?: Transfer) =>
  apiClient.get<ApkInspection>(`${BASE}/${id}/inspect`, { ...transfer, timeout, silent: true })

export const createAppRelease = (file: File, { notes, forceUpdate }: AppReleaseDraft, transfer?: Transfer) =>
  apiClient.post(BASE, withFile(file, { notes, forceUpdate: String(forceUpdate) }), { ...transfer, timeout })
/**
 * Takes no file, so through these calls another package means another release.
 */
export const updateAppRelease = (id: number, draft: AppReleaseDraft) => apiClient.put(`${BASE}/${id}`, draft)
export const publishAppRelease = (id: number) => apiClient.post(`${BASE}/${id}/publish`)
export const withdrawAppRelease = (id: number) => apiClient.post(`${BASE}/${id}/withdraw`)
export const deleteAppRelease = (id: number) => apiClient.delete(`${BASE}/${id}`)
export const downloadAppReleaseApk = (id: number) =>
  apiClient.get<Blob>(`${BASE}/${id}/apk`, { responseType: 'blob', timeout })
