import type { ImConversation, ImMessage, ImWebClient } from 'ostrel'
import type { useNotifier } from '@/composables/layout/useNotifier'

export type ChatNotifier = Pick<ReturnType<typeof useNotifier>, 'ring' | 'showBanner'>

interface IncomingNotice {
  notify: (message: ImMessage) => unknown
  updateConversations: (conversations: ImConversation[]) => void
  dispose: () => void
}

type CreateNotice = (options: {
  client: ImWebClient
  getContext: () => { foreground: boolean; activeConversationId: string }
  getPreferences: () => Promise<{ messageNotify: unknown; appNotificationVoice: unknown }>
  publish: () => void
  play: () => boolean
}) => IncomingNotice

const kit = import.meta.glob<CreateNotice | undefined>('/packages/ostrel/src/kit/index.ts', {
  import: 'createIncomingMessageNotice',
})

/** The messaging kit decides which messages the user hears of; without the kit there is no notice. */
export async function loadIncomingNotice() {
  const create = await Object.values(kit)[0]?.()
  return (client: ImWebClient, isCurrent: () => boolean, { ring, showBanner }: ChatNotifier) =>
    create?.({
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
