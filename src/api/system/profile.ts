/*
 * Lets users read and change their own profile. No call names a user, so who is meant has to
 * follow from the request's sign-in.
 */
import { apiClient } from '../client'

export interface ProfileUser {
  username: string
  nickname?: string | null
  avatar?: string | null
  email?: string | null
  phone?: string | null
  createTime?: string | null
  supplierId?: number | null
  customerId?: number | null
}

export interface Profile {
  user: ProfileUser
  roleNames: string[]
  deptName?: string | null
}

/** What users may change about themselves. */
export interface ProfileInfo {
  /**
   * All three fields are required, so changing one means sending the other two along.
   */
  nickname: string
  email: string
  phone: string
}

export const getProfile = () => apiClient.get<Profile>('/profile')
export const updateProfile = (info: ProfileInfo) => apiClient.put('/profile', info)
export const changePassword = (body: { oldPassword: string; newPassword: string }) =>
  apiClient.put('/profile/password', body)

/** Answers the picture's address. The page tells of a failure. */
export function uploadAvatar(file: File) {
  const form = new FormData()
  form.append('file', file)
  // Answers an address and no profile, so a profile already on screen has to be refreshed
  // separately.
  return apiClient.post<string>('/profile/avatar', form, { silent: true, timeout: 120_000 })
}
