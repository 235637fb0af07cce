import axios, { type AxiosError } from 'axios'
import { currentLocale, translate } from '@/utils/i18n'
import { getToken, type ApiEnvelope, type QueryFields } from './client'
import { withPlainTimes } from './plainTimes'

const TRANSPORT_TEXTS: Record<number, string> = { 401: 'layout.relogin', 403: 'layout.forbidden' }

const failure = (text: string, code?: number) => Object.assign(new Error(text), { code })

const transportFailure = (status?: number) =>
  failure(translate(TRANSPORT_TEXTS[status ?? 0] ?? 'layout.networkError'), status)

/**
 * Nobody stands at a wall display to close a message or sign in again, so this client shows nothing and never leaves
 * the page. A failure's message is the text to put on the screen.
 */
export async function screenGet<T>(
  path: string,
  { params, auth }: { params?: QueryFields; auth?: boolean } = {},
): Promise<T> {
  const token = auth ? getToken() : null
  const headers = { 'Accept-Language': currentLocale(), ...(token && { Authorization: `Bearer ${token}` }) }
  const response = await axios
    .get<Partial<ApiEnvelope<T>> | null>(`/api${path}`, { params, headers, timeout: 20_000 })
    .catch((error: AxiosError) => Promise.reject(transportFailure(error.response?.status)))

  const { code, msg, data } = response.data ?? {}
  if (code === 200) return withPlainTimes(data as T)
  if (typeof code !== 'number') throw transportFailure(response.status)
  throw failure(msg || translate('layout.requestFailed'), code)
}
