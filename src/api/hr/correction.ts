import { apiClient, type PageQuery, type PageResult } from '../client'

export interface CorrectionAttachment {
  id: number
  fileName: string
  /** Bytes. */
  size: number
  contentType: string
}

/** An employee's request to change the check-in or check-out of one day. */
export interface AttendanceCorrection {
  id: number
  correctionNo: string
  workDate: string
  employeeName: string
  empNo?: string | null
  deptName?: string | null
  createTime?: string | null
  /** The attendance record's times when the request was made; empty without a punch. */
  oldCheckIn?: string | null
  oldCheckOut?: string | null
  targetCheckIn?: string | null
  targetCheckOut?: string | null
  reason?: string | null
  attachments?: CorrectionAttachment[] | null
  status: 'APPROVING' | 'APPROVED' | 'REJECTED' | 'CANCELED'
  approveByName?: string | null
  approveTime?: string | null
  approveComment?: string | null
  canCancel?: boolean
  canApprove?: boolean
  /** The approval that decides the request; empty when someone reviews it directly. */
  flowInstanceId?: number | string | null
}

/** One work date of the signed-in employee, as the server sees it before a request is made. */
export interface CorrectionContext {
  eligible: boolean
  blockReason?: string | null
  /** A request for this date that still awaits approval. */
  pendingId?: number | null
  originalCheckIn?: string | null
  originalCheckOut?: string | null
  /** The start and end of the reference shift. */
  suggestedCheckIn?: string | null
  suggestedCheckOut?: string | null
  shiftName?: string | null
  overnight?: boolean
  /** The shift is a frozen baseline, not the schedule of that time. */
  historicalBaseline?: boolean
}

/** A time that stays as it is is left out. */
export interface CorrectionSubmission {
  workDate: string
  checkIn?: string
  checkOut?: string
  reason: string
}

export interface CorrectionQuery {
  status?: string
  keyword?: string
  beginDate?: string
  endDate?: string
}

export interface CorrectionDecision {
  approved: boolean
  comment?: string
}

/** Whose requests: one's own, those to review, or everyone's. */
export type CorrectionMode = 'self' | 'review' | 'admin'

const basePath = (mode: CorrectionMode) =>
  mode === 'admin' ? '/hr/attendance/corrections' : '/hr/self/corrections'

export const getCorrection = (id: number | string, mode: CorrectionMode = 'self') =>
  apiClient.get<AttendanceCorrection>(`${basePath(mode)}/${encodeURIComponent(id)}`)

export const getCorrectionContext = (workDate: string) =>
  apiClient.get<CorrectionContext>('/hr/self/corrections/context', { params: { workDate } })

export const listCorrections = (mode: CorrectionMode, params: CorrectionQuery & PageQuery) =>
  apiClient.get<PageResult<AttendanceCorrection>>(
    mode === 'review' ? '/hr/self/corrections/reviews' : basePath(mode),
    { params },
  )

/** Answers the new request, or its id alone. */
export function submitCorrection(submission: CorrectionSubmission, files: readonly File[] = []) {
  const body = new FormData()
  body.append('data', new Blob([JSON.stringify(submission)], { type: 'application/json' }))
  for (const file of files) body.append('files', file)
  return apiClient.post<AttendanceCorrection | number>('/hr/self/corrections', body, { timeout: 60_000 })
}

export const cancelCorrection = (id: number) => apiClient.post(`/hr/self/corrections/${id}/cancel`)

export const approveCorrection = (id: number, decision: CorrectionDecision, mode: CorrectionMode = 'self') =>
  apiClient.post(`${basePath(mode)}/${id}/approve`, decision)

export const downloadCorrectionAttachment = (
  id: number,
  attachmentId: number,
  mode: CorrectionMode = 'self',
) =>
  apiClient.get<Blob>(`${basePath(mode)}/${id}/attachments/${attachmentId}/download`, {
    responseType: 'blob',
  })
