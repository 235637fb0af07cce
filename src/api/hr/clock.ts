/*
 * Lets employees punch in and out, and maintains the rules that govern it. The context tells the
 * work date and the next action, and a punch request sends both back together with the device's
 * evidence. Readiness, precheck and submission take the same request body. A precheck may ask for
 * confirmation and hand out a token, for which the request has matching fields. Further calls
 * manage the rules and read a record's punch log and the map settings.
 */
import type { AxiosRequestConfig } from 'axios'
import { apiClient } from '@/api/client'
import type { DeviceSource, PunchEvidence } from '@/utils/hr/attendanceDevice'

export type PunchAction = 'CHECK_IN' | 'CHECK_OUT'
export type PunchAnomaly = 'LATE' | 'EARLY' | 'REST_DAY'

export interface AttendanceSite {
  name: string
  address?: string | null
  /** WGS84 degrees, as devices report them. */
  latitude: number
  longitude: number
  radiusMeters: number
}

export interface WifiAccessPoint {
  name: string
  /** Must match exactly, case and spaces included; without it the address alone counts. */
  ssid?: string | null
  bssid: string
}

export interface AttendanceRulePayload {
  name: string
  /** 1 for the rule of everybody who has none of their own. */
  isDefault: number
  employeeIds: number[]
  restDayAllowed: boolean
  locationRequired: boolean
  maxAccuracyMeters: number
  sites: AttendanceSite[]
  wifiRequired: boolean
  wifiAccessPoints: WifiAccessPoint[]
  faceRequired: boolean
  remark?: string | null
}

export interface AttendanceRule extends AttendanceRulePayload {
  id: number
  /**
   * For display when reading; the payload names the employees by employeeIds alone.
   */
  employees?: { id: number; name: string }[]
  updateTime?: string
}

export interface DayPunches {
  checkIn?: string | null
  checkOut?: string | null
  lateMinutes?: number | null
  status?: string | null
}

export interface ClockContext {
  /** The day that the next punch belongs to: after midnight in a night shift, the day before. */
  workDate: string
  serverTime?: string
  allowed: boolean
  reason?: string | null
  /**
   * DONE is no PunchAction, so it has to be ruled out before the value can go into a PunchRequest.
   */
  nextAction: PunchAction | 'DONE'
  workingDay: boolean
  leaveCovered: boolean
  shift?: { name: string; startTime: string; endTime: string; flexMinutes?: number | null } | null
  /** Take the place of the shift's times, as when leave covers half the day. */
  requiredStart?: string | null
  requiredEnd?: string | null
  attendance?: DayPunches | null
  checkInMissing: boolean
  checkOutMissing: boolean
  faceEnrolled: boolean
  faceAvailable: boolean
  policy?: AttendanceRule | null
}

export interface PunchRequest extends PunchEvidence {
  action: PunchAction
  /**
   * Take it from the context, not from the device's calendar: a night-shift punch at 01:00 on the
   * 2nd belongs to the 1st.
   */
  workDate: string
  faceToken?: string
  confirmed?: boolean
  /**
   * Returns the token of the precheck. That one may be null, which this field does not accept, so
   * turn null into undefined.
   */
  confirmationToken?: string
}

export interface ClockReadiness {
  allowed: boolean
  message?: string | null
  context: ClockContext
}

export interface ClockPrecheck extends ClockReadiness {
  requiresConfirmation?: boolean
  confirmationToken?: string | null
  anomalyCode?: PunchAnomaly | null
}

export interface PunchLog {
  id: number
  punchTime: string
  action: PunchAction
  /** A `PunchAnomaly`, or another code of the server. */
  anomalyCode?: string | null
  anomalyMinutes?: number | null
  confirmed?: boolean
  reason?: string | null
  matchedSite?: string | null
  distanceMeters?: number | null
  matchedWifi?: string | null
  wifiSsid?: string | null
  wifiBssid?: string | null
  /**
   * Handle both forms: new Date() reads a number as milliseconds, but a string made up of such
   * digits gives an invalid date.
   */
  wifiCapturedAt?: string | number | null
  faceVerified?: boolean
  faceSimilarity?: number | null
  faceThreshold?: number | null
  faceModel?: string | null
  deviceSource: DeviceSource
}

export interface MapConfig {
  provider: string
  configured: boolean
  webKey?: string | null
}

export const getClockContext = () => apiClient.get<ClockContext>('/hr/self/clock/context', { silent: true })

/**
 * The caller's options are spread last, so they can override silent; they may also carry an abort
 * signal to drop an outdated check.
 */
export const checkClockReadiness = (body: PunchRequest, options?: AxiosRequestConfig) =>
  apiClient.post<ClockReadiness>('/hr/self/clock/readiness', body, { silent: true, ...options })

/**
 * Sent as a post because the evidence travels in the body; onlyReads marks it as a request that
 * changes nothing. The punch itself takes submitClock.
 */
export const precheckClock = (body: PunchRequest) =>
  apiClient.post<ClockPrecheck>('/hr/self/clock/precheck', body, { onlyReads: true })

/**
 * The answer has the shape of the context's attendance field.
 */
export const submitClock = (body: PunchRequest) => apiClient.post<DayPunches>('/hr/self/clock', body)

export const listAttendanceRules = () => apiClient.get<AttendanceRule[]>('/hr/attendance/rules')

export const createAttendanceRule = (rule: AttendanceRulePayload) =>
  apiClient.post('/hr/attendance/rules', rule)

/**
 * A whole AttendanceRule also fits this parameter. Its id and employees would then be sent along,
 * since types remove nothing at run time.
 */
export const updateAttendanceRule = (id: number, rule: AttendanceRulePayload) =>
  apiClient.put(`/hr/attendance/rules/${id}`, rule)

export const deleteAttendanceRule = (id: number) => apiClient.delete(`/hr/attendance/rules/${id}`)

/**
 * Expects the id of the day's attendance record, not the employee's.
 */
export const listAttendancePunches = (recordId: number) =>
  apiClient.get<PunchLog[]>(`/hr/attendance/${recordId}/punches`)

export const getMapConfig = () => apiClient.get<MapConfig>('/hr/attendance/map-config')
