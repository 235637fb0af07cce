/*
 * Builds the configuration through which the kit asks the application for faces, people, drafts
 * and dialogs. The builders look people up in the store when the kit calls them, so contacts
 * loaded later are found too. One variable is shared between calls: the conversation last seen by
 * the composer's builder, which the contact card dialog needs afterwards.
 */
import type { ImConversation } from 'ostrel'
import { createKitTextTranslator, type DirectoryQuery, type UIKitConfig } from 'ostrel/kit'
import { h, inject } from 'vue'
import type { ChatContact } from '@/api/system/chat'
import { useBusinessChatStore } from '@/stores/businessChat'
import { currentLocale, translate } from '@/utils/i18n'
import { appShell } from '@/utils/layout/appShell'
import { createCloudForwarder, ForwardRefusal } from './cards/cloudForwarder'
import { messageBuilders } from './cards/messageBuilders'
import type { PageChat } from './client/pageChat'
import { sessionChanged } from './client/wrapClient'
import { peopleById, safeHttpUrl } from './directory/people'
import PersonFace from './directory/PersonFace.vue'
import { listDirectory } from './directory/useDirectory'
import { createAndroidVoiceRecorder } from './voice/androidVoice'

export type ChatPerson = Pick<ChatContact, 'userId' | 'name' | 'avatar'>

/** The page's own dialogs, which the kit's buttons open. */
interface PageActions {
  pickPeople: (query: DirectoryQuery) => Promise<ChatContact[] | null>
  pickContactCard: (conversation: ImConversation | undefined) => void
  pickCloudFile: (conversation: ImConversation | null | undefined) => unknown
  openPerson: (person: ChatPerson) => void
}

/** Fits the messaging kit to the application: its language and zone, its people, its files and its cards. */
export function useKitConfig(chat: PageChat, page: PageActions): UIKitConfig {
  const store = useBusinessChatStore()
  const voicePort = inject<() => MessagePort | null>('androidVoicePort', () => null)
  // Undefined for somebody who isn't in the loaded contacts; the callers below each handle that.
  const employee = (userId: string) => peopleById(store.contacts).get(userId)
  // Written by composerActionsBuilder and read by the directory's pick, which passes it on as the
  // conversation a contact card is meant for.
  let composing: ImConversation | undefined

  return {
    locale: currentLocale(),
    direction: 'ltr',
    formatText: createKitTextTranslator(currentLocale()),
    // A refusal to forward already carries the text to show. For other failures undefined says
    // that the page has no wording of its own.
    formatError: (failure) => (failure instanceof ForwardRefusal ? failure.message : undefined),
    utcOffsetMinutes: 8 * 60,
    systemClock: { getUses24Hour: () => true },
    visibility: { sendContactCard: true },
    ...messageBuilders,
    ...(appShell && { mediaCapture: { voice: (hear) => createAndroidVoiceRecorder(hear, voicePort) } }),
    referenceForwarder: createCloudForwarder(chat.isCurrent),
    draftPersistence: chat.drafts,

    avatarBuilder({ userId }) {
      // With an unknown person the builder returns undefined instead of a face, so no avatar is
      // made from missing data.
      const person = employee(userId)
      return (
        person &&
        h(PersonFace, { person: { name: person.name, avatar: safeHttpUrl(person.avatar) }, size: 36 })
      )
    },

    composerActionsBuilder({ conversation }) {
      composing = conversation ?? undefined
      return [
        {
          id: 'cloudFile',
          label: translate('cloud.cloudFile'),
          icon: 'cloud',
          run: (context) => void page.pickCloudFile(context.conversation),
        },
      ]
    },

    contactCardActions(card) {
      // A card without a user id leads to nobody, and the user's own card would open a chat with
      // oneself, so neither gets a button.
      if (!card.userId || card.userId === chat.userId) return []
      // The directory's entry goes first because it is the current one; the card's own data serves
      // when the person isn't among the loaded contacts.
      const run = () => page.openPerson(employee(card.userId) ?? card)
      return [{ id: 'startChat', label: translate('chat.business.sendMessage'), run }]
    },

    hostDirectory: {
      async list() {
        const people = await listDirectory()
        // The session can end while the list loads. A late list is then rejected and doesn't reach
        // a kit that belongs to another sign-in.
        if (!chat.isCurrent()) throw sessionChanged()
        return people
      },
      async pick(query) {
        // Other purposes get copies of the chosen people, or null when the dialog gives none.
        if (query.purpose !== 'contactCard')
          return (await page.pickPeople(query))?.map((each) => ({ ...each })) ?? null
        // The page's dialog sends the card itself, so the kit is left with nothing to do.
        page.pickContactCard(composing)
        return null
      },
    },
  }
}
