import { apiClient } from '@/api/client'

/** In percent. */
export interface SocialRates {
  pensionPersonal: number | null
  pensionCompany: number | null
  medicalPersonal: number | null
  medicalCompany: number | null
  unemploymentPersonal: number | null
  unemploymentCompany: number | null
  injuryCompany: number | null
}

export interface SocialSchemePayload extends SocialRates {
  name: string
  city: string | null
  baseMin: number | null
  /** 0 for no limit, as is the housing fund's. */
  baseMax: number | null
  housingMin: number | null
  housingMax: number | null
  status: number
  remark: string | null
}

export interface SocialScheme extends SocialSchemePayload {
  id: number
}

export const listSocialSchemes = () => apiClient.get<SocialScheme[]>('/hr/social-scheme')

export const createSocialScheme = (body: SocialSchemePayload) =>
  apiClient.post<number>('/hr/social-scheme', body)

export const updateSocialScheme = (id: number, body: SocialSchemePayload) =>
  apiClient.put(`/hr/social-scheme/${id}`, body)

export const deleteSocialScheme = (id: number) => apiClient.delete(`/hr/social-scheme/${id}`)
