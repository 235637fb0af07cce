/*
 * Manages an employee's reference photo and checks a picture taken at clocking against the server.
 * Pictures go out as multipart forms and come back as blobs. The photo calls are keyed by employee
 * id, while the clock check sends no employee id at all.
 */
import { apiClient } from '@/api/client'

export interface FacePhoto {
  registered: boolean
  updatedAt?: string | null
}

/** Faces can be verified only when it is both enabled and available. */
export interface FaceConfig {
  enabled: boolean
  available: boolean
  threshold: number
  modelVersion: string
}

export interface FaceVerification {
  file: Blob
  action: 'CHECK_IN' | 'CHECK_OUT'
  workDate: string
}

/**
 * Shared by the two calls that send a picture; the others keep the client's own timeout.
 */
const PHOTO_TIMEOUT = 30_000

export const getFacePhoto = (employeeId: number | string) =>
  apiClient.get<FacePhoto>(`/hr/employee/${employeeId}/face-photo`)

export const getFacePhotoImage = (employeeId: number | string) =>
  apiClient.get<Blob>(`/hr/employee/${employeeId}/face-photo/image`, { responseType: 'blob' })

export const deleteFacePhoto = (employeeId: number | string) =>
  apiClient.delete(`/hr/employee/${employeeId}/face-photo`)

export function uploadFacePhoto(employeeId: number | string, file: Blob & { name?: string }) {
  const form = new FormData()
  // A plain Blob has no name, so it goes out as `face-photo.jpg`; a File called `me.png` keeps its
  // name. With `||`, an empty name falls back too.
  form.append('file', file, file.name || 'face-photo.jpg')
  return apiClient.post(`/hr/employee/${employeeId}/face-photo`, form, { timeout: PHOTO_TIMEOUT })
}

export const getFaceConfig = () => apiClient.get<FaceConfig>('/hr/attendance/face-config')

export function verifyClockFace({ file, action, workDate }: FaceVerification) {
  const form = new FormData()
  form.append('file', file, 'clock-capture.jpg')
  form.append('action', action)
  form.append('workDate', workDate)
  // Both the answer and its token may be missing, so a caller has to test for the token itself.
  return apiClient.post<{ verificationToken?: string } | null>('/hr/self/clock/face-verify', form, {
    timeout: PHOTO_TIMEOUT,
  })
}
