/*
 * Mirrors the peer's typing state into `peerTyping`, and reports the user's own typing to the
 * client. `signal` starts or stops the report depending on the text. A report also ends on a
 * change of conversation, when the composer is blocked, busy or not allowed to tell, and on
 * unmount. Without a facility nothing is sent and `peerTyping` stays false.
 */
import { onBeforeUnmount, ref, watch } from 'vue'
import type { Composer } from './composerContext'

/** A client may be able to tell the peer that the user is typing. */
export interface TypingFacility {
  current(conversationId: string): { typing?: boolean } | null | undefined
  onChange(listener: () => void): () => void
  start(conversationId: string, peerId: string): Promise<unknown>
  stop(conversationId: string): Promise<unknown>
}

export function useTyping(composer: Composer, typing: TypingFacility | undefined) {
  const peerTyping = ref(false)
  const stopListening = typing?.onChange(readPeer)
  const openId = () => composer.conversation().conversationId

  watch(
    openId,
    (_, previousId) => {
      // `openId` already gives the new conversation here, so the old one is named. The immediate
      // first run has none.
      if (previousId) stop(previousId)
      readPeer()
    },
    { immediate: true },
  )
  watch(
    () => composer.isBlocked() || composer.sending.value || !composer.enabled('sendTyping'),
    (isSilent) => isSilent && stop(),
  )
  onBeforeUnmount(() => {
    stop()
    stopListening?.()
  })

  return { peerTyping, signal, stop }

  function readPeer() {
    peerTyping.value = typing?.current(composer.conversation().conversationId)?.typing === true
  }

  function signal(text: string) {
    const { conversationId, groupId, targetId } = composer.conversation()
    if (groupId || !text.trim() || !composer.enabled('sendTyping')) stop()
    else typing?.start(conversationId, targetId).catch(() => {})
  }

  function stop(conversationId = openId()) {
    // Failures are swallowed, as nothing waits for the answer.
    typing?.stop(conversationId).catch(() => {})
  }
}
