/*
 * Signs a user in by name and returns a connected chat client that also carries typing signals and
 * a hook for the end of the page. The requests must run in this order: the login needs the
 * password from the configuration, and the session needs the token from the login. A refreshed
 * session comes from the same request with the same token.
 */
import { createWebImClient, type ImClientConfig, type ImSession } from '../engine'
import { createTyping } from './typing'

type Grant = Omit<ImClientConfig, 'refreshSession'> & { session: ImSession }

/** Signs a demo account in and connects it to the chat service. */
export async function connectAs(username: string) {
  const { demoPassword: password } = await ask<{ demoPassword: string }>('auth/config')
  const { token } = await ask<{ token: string }>('auth/login', { username, password })
  const openSession = () => ask<Grant>('system/chat/session', {}, token)
  const { session, ...service } = await openSession()
  const client = createWebImClient(
    { ...service, refreshSession: async () => (await openSession()).session },
    { takeOverExistingWriter: true },
  )
  await client.connect(session)
  return Object.assign(client, { typing: createTyping(session.userId), onBeforeSessionEnd })
}

/** Here a session lasts as long as the page. */
function onBeforeSessionEnd(listener: (reason: string) => Promise<void>) {
  const end = () => void listener('dispose')
  window.addEventListener('pagehide', end)
  return () => window.removeEventListener('pagehide', end)
}

async function ask<T>(path: string, body?: object, token?: string): Promise<T> {
  const answer = await fetch(`/api/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  })
  // The HTTP status plays no part here. An answer without `data` is a failure, and its `message`
  // becomes the error text.
  const { data, message } = (await answer.json()) as { data?: T; message?: string }
  if (!data) throw new Error(`${path}: ${message}`)
  return data
}
