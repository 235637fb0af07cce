import { computed, inject, type InjectionKey, provide, shallowRef } from 'vue'
import type { ImConversation, ImMessage } from '../../engine/recordTypes'
import type { LocationRecord } from '../location/location'
import { createGeoVisMapProvider } from '../location/provider'
import { asText, type Fields } from '../presentation/content'
import { avatarUrlOf } from '../presentation/people'
import { useClockPreference, useMinuteClock, wallClock } from '../services/clock'
import type { MessageContext } from '../services/config'
import { sameUserId } from '../services/content'
import type { Kit } from '../services/context'

/** What the message list tells its rows. */
export interface RowSources {
  conversation: () => ImConversation | null | undefined
  conversationId: () => string
  selfProfile: () => Fields | null | undefined
  memberAvatar: (userId: string) => string | null | undefined
  /** The loaded messages, among which the gallery browses. */
  messages: () => readonly ImMessage[]
  geovisToken: () => string | undefined
}

export interface ForwardedRecords {
  title: string
  messages: ImMessage[]
}

export interface CardPerson {
  userId: string
  name: string
  avatar: string
}

type Rows = ReturnType<typeof createRows>

const ROWS_KEY: InjectionKey<Rows> = Symbol('message rows')

/** Serves the `MessageRow`s and `MessageDialogs` below the calling list, which gets the means to close the dialogs. */
export function provideMessageRows(kit: Kit, sources: RowSources) {
  const rows = createRows(kit, sources)
  const { gallery, forwarded, location, contact } = rows.dialogs
  provide(ROWS_KEY, rows)
  return { closeAll, closeMedia }

  /** All but the contact card. */
  function closeMedia() {
    gallery.value = forwarded.value = location.value = undefined
  }

  function closeAll() {
    closeMedia()
    contact.value = undefined
  }
}

export function useRows(): Rows {
  return inject(ROWS_KEY)!
}

function createRows(kit: Kit, sources: RowSources) {
  const now = useMinuteClock()
  return {
    ...sources,
    uses24Hour: useClockPreference(() => kit.config.value),
    /** The last midnight, so that the rows are drawn anew once a day and not every minute. */
    today: computed(() => wallClock(now.value, kit.config.value).setHours(0, 0, 0, 0)),
    map: computed(() => kit.config.value.map ?? createGeoVisMapProvider(sources.geovisToken() ?? '')),
    /** Apart from the conversation's record, which changes with every message. */
    conversationAvatar: computed(() => avatarUrlOf(sources.conversation())),
    isGroup: () => sources.conversationId().startsWith('g_'),
    selfId: () => asText(sources.selfProfile()?.userId) || kit.userId(),
    contextOf: (message: ImMessage): MessageContext => ({
      client: kit.client.value,
      // Read only by builders that need it: every message changes the record, and all rows would be drawn again.
      get conversation() {
        return sources.conversation()
      },
      conversationId: sources.conversationId(),
      message,
      isSelf: sameUserId(message.senderId, kit.userId()),
    }),
    dialogs: {
      gallery: shallowRef<{ messages: ImMessage[]; initialId: string }>(),
      forwarded: shallowRef<ForwardedRecords>(),
      location: shallowRef<LocationRecord>(),
      contact: shallowRef<CardPerson>(),
    },
  }
}
