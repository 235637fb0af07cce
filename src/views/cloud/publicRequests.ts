/*
 * Lets visitors open a public share, unlock it with a code and address its content. Both requests
 * pass through landingOf, which gives the landing data or throws an Error whose message can be
 * shown.
 */
import axios, { type AxiosError, type AxiosResponse } from 'axios'
import type { ApiEnvelope } from '@/api/client'
import type { PublicShareLanding } from '@/api/cloud/sharing'
import { currentLocale } from '@/utils/i18n'

const BASE = '/api/public/cloud/shares'

/** Visitors have no session: this client sends no token, shows no message and never leads to the sign-in page. */
const publicShareClient = axios.create({ baseURL: BASE, timeout: 15_000, xsrfCookieName: '' })

publicShareClient.interceptors.request.use((config) => {
  config.headers.set('Accept-Language', currentLocale())
  return config
})

async function landingOf(request: Promise<AxiosResponse<ApiEnvelope<PublicShareLanding>>>) {
  const { data, status } = await request.catch((error: AxiosError<Partial<ApiEnvelope>>) => {
    // The server's own message goes first; without a response, as after a timeout, axios's message
    // remains.
    throw new Error(error.response?.data?.msg || error.message)
  })
  // A successful HTTP status isn't enough: the envelope's code must be 200 as well.
  if (data?.code !== 200) throw new Error(data?.msg || String(status))
  return data.data
}

export const getPublicShare = (id: string, ticket?: string) =>
  landingOf(publicShareClient.get(`/${encodeURIComponent(id)}`, { params: { ticket } }))

export const unlockPublicShare = (id: string, code: string) =>
  landingOf(publicShareClient.post(`/${encodeURIComponent(id)}/unlock`, { code }))

/**
 * Gives an address and sends nothing. The id is encoded, so 'a/b' stays one path segment as
 * 'a%2Fb', and an empty ticket adds no query.
 */
export const publicShareContentUrl = (id: string, ticket?: string): string =>
  `${BASE}/${encodeURIComponent(id)}/content${ticket ? `?ticket=${encodeURIComponent(ticket)}` : ''}`
