// @awaited: the demo server doesn't serve all of these yet.
import { apiClient } from '../client'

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

/** Whose requests: one's own, those to review, or everyone's. */
export type CorrectionMode = 'self' | 'review' | 'admin'

const basePath = (mode: CorrectionMode) =>
  mode === 'admin' ? '/hr/attendance/corrections' : '/hr/self/corrections'

export const getCorrection = (id: number | string, mode: CorrectionMode = 'self') =>
  apiClient.get<AttendanceCorrection>(`${basePath(mode)}/${encodeURIComponent(id)}`)
