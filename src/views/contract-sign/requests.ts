// The link's token is the only credential here: the shared client would add that of whoever is signed in.
import type { PartySignature, PublicContractView } from '@/api/scm/contractSigning'
import { translate } from '@/utils/i18n'

export const openContract = async (token: string) => viewOf(await send('open', { token }))

export const signContract = async (token: string, signature: PartySignature) =>
  viewOf(await send('sign', { token, ...signature }))

export async function getContractPdf(token: string): Promise<Blob> {
  const response = await send('pdf', { token })
  if (response.ok && response.headers.get('Content-Type')?.includes('application/pdf')) {
    return response.blob().catch(() => fail())
  }
  await viewOf(response)
  return fail()
}

/** Signing makes the contract's file. */
const TIMEOUT = 60_000

const send = (action: string, body: object): Promise<Response> =>
  fetch(`/api/contract-sign/${action}`, {
    method: 'POST',
    credentials: 'omit',
    cache: 'no-store',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(TIMEOUT),
  }).catch(() => fail(undefined, true))

async function viewOf(response: Response): Promise<PublicContractView> {
  const envelope: { code?: number; msg?: string; data?: PublicContractView } | null = await response
    .json()
    .catch(() => null)
  if (!response.ok || envelope?.code !== 200) {
    return fail(envelope?.msg, response.ok ? !envelope : [502, 504].includes(response.status))
  }
  return envelope.data ?? fail()
}

/** The page shows the text itself. Without an answer, the contract may be signed all the same. */
function fail(text?: string, isOutcomeUnknown = false): never {
  const error = new Error(text || translate('scm.signing.loadFailed'))
  throw Object.assign(error, { handled: true, isOutcomeUnknown })
}
