import { managers, OstrelError, type ImClientEvents, type ImWebClient } from 'ostrel'
import { markRaw } from 'vue'
import type { ChatContact } from '@/api/system/chat'

export interface DirectoryContext {
  getContacts: () => Promise<ChatContact[]>
  /** False once the user has signed out or the client has been replaced. */
  isCurrent: () => boolean
}

interface Replaced {
  request: (name: string, args?: Record<string, unknown>) => Promise<unknown>
  on?: (event: keyof ImClientEvents, listener: (payload: unknown) => void) => () => void
}

/** Behaves as the client does, except for the replaced members; the grouped requests go the replaced way too. */
export function wrapClient(client: ImWebClient, replaced: Replaced): ImWebClient {
  const grouped = managers(replaced as Pick<ImWebClient, 'request'>)
  const own: Record<PropertyKey, unknown> = { ...grouped, ...replaced }
  return new Proxy(markRaw(client), {
    get(target, name) {
      if (Object.hasOwn(own, name)) return own[name]
      const member: unknown = Reflect.get(target, name)
      return typeof member === 'function' ? member.bind(target) : member
    },
  })
}

export const sessionChanged = () => new OstrelError('session_changed')
