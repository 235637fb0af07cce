import { check } from '../../engine/errors'
import type { PlainObject } from '../../engine/values'
import type { KitClient } from '../services/config'

export interface GuardedSession {
  /** Fails once another user or device has the client, or the session has ended. */
  verify: () => void
  /** Verifies before and after. */
  request: <T = unknown>(name: string, args: PlainObject) => Promise<T>
}

/** Keeps a long procedure from going on under another sign-in than the one that started it. */
export async function withinSession<T>(
  client: KitClient & { onBeforeSessionEnd?: (ending: () => Promise<void>) => () => void },
  steps: (session: GuardedSession) => Promise<T>,
): Promise<T> {
  const sessionKey = () => {
    const session = client.getSessionSnapshot()
    return `${session?.userId}:${session?.deviceCode}`
  }
  const started = sessionKey()
  let ended = false
  const release = client.onBeforeSessionEnd?.(async () => void (ended = true))
  const verify = () => check(!ended && sessionKey() === started, 'session_changed', '会话已切换')

  async function request<Answer>(name: string, args: PlainObject): Promise<Answer> {
    verify()
    try {
      return await client.request<Answer>(name, args)
    } finally {
      verify()
    }
  }

  try {
    const result = await steps({ verify, request })
    verify()
    return result
  } finally {
    release?.()
  }
}
