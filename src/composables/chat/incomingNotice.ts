import type { ImWebClient } from 'ostrel'
import type { useNotifier } from '@/composables/layout/useNotifier'

export type ChatNotifier = Pick<ReturnType<typeof useNotifier>, 'ring' | 'showBanner'>

/** The messaging library decides which messages the user hears of. Its screens aren't loaded for that. */
export async function loadIncomingNotice() {
  const { createIncomingMessageNotice } = await import('ostrel/notice')
  return (client: ImWebClient, isCurrent: () => boolean, { ring, showBanner }: ChatNotifier) =>
    createIncomingMessageNotice({
      client,
      // The shell shows no conversation itself.
      getContext: () => ({ foreground: true, activeConversationId: '' }),
      async getPreferences() {
        const own = await client
          .request<Record<string, unknown> | null>('preferences.get')
          .catch(() => undefined)
        return {
          messageNotify: own?.messageNotify ?? 1,
          appNotificationVoice: own?.appNotificationVoice ?? 1,
        }
      },
      publish: () => {
        if (isCurrent()) showBanner('chat')
      },
      play: () => isCurrent() && ring(),
    })
}
