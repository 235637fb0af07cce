import { inject } from 'vue'
import { getToken } from '@/api/client'
import { useBusinessChatStore, type ChatIntent } from '@/stores/businessChat'
import { CHAT_SESSION_KEY } from './useChatSession'

/**
 * `const isCurrent = begin()` before a piece of work; afterwards `isCurrent()` tells whether the user still waits for
 * its result and the chat connection is still the same.
 */
export function useIntentCheck(intent: ChatIntent): () => () => boolean {
  const chat = useBusinessChatStore()
  const { client } = inject(CHAT_SESSION_KEY)!
  return () => {
    const begunWith = client.value
    return () => chat.intent === intent && intent.owner === getToken() && client.value === begunWith
  }
}
